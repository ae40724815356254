export type Chunks = AsyncIterable<string> | Iterable<string>;

const [QUOTE, BACKSLASH, LIST, LIST_END, OBJECT, OBJECT_END] = Array.from('"\\[]{}', (character) =>
  character.charCodeAt(0),
);

/**
 * Reads a JSON file that may be longer than any text: gives the text of every object in the lists of its topmost object,
 * with the name of the list, and at last, without a name, what is left of the file with `{}` in their places.
 */
export async function* readListedObjects(chunks: Chunks): AsyncGenerator<{ list?: string; text: string }> {
  let left = '';
  let object = '';
  let list: string | undefined;
  let depth = 0;
  let isInObject = false;
  let isInText = false;
  let isEscaped = false;
  for await (const chunk of chunks) {
    let start = 0;
    for (let index = 0; index < chunk.length; index++) {
      const code = chunk.charCodeAt(index);
      if (isInText) {
        if (isEscaped) isEscaped = false;
        else if (code === BACKSLASH) isEscaped = true;
        else if (code === QUOTE) isInText = false;
      } else if (code === QUOTE) {
        isInText = true;
      } else if (code === LIST || code === OBJECT) {
        if (depth === 1) {
          left += chunk.slice(start, index);
          start = index;
          list = code === LIST ? /"(\w+)"\s*:\s*$/.exec(left.slice(-100))?.[1] : undefined;
        } else if (depth === 2 && code === OBJECT && list) {
          left += `${chunk.slice(start, index)}{}`;
          start = index;
          isInObject = true;
        }
        depth++;
      } else if (code === LIST_END || code === OBJECT_END) {
        depth--;
        if (depth !== 2 || !isInObject) continue;
        yield { list: list!, text: object + chunk.slice(start, index + 1) };
        object = '';
        start = index + 1;
        isInObject = false;
      }
    }
    if (isInObject) object += chunk.slice(start);
    else left += chunk.slice(start);
  }
  yield { text: left + object };
}
