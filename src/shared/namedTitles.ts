/** Which of these titles a text names, in its order. A long title can hold a shorter one, such as that of the book. */
export function namedTitles(text: string, titles: readonly string[]): string[] {
  let rest = text;
  const named = [...new Set(titles)]
    .toSorted((one, other) => other.length - one.length)
    .filter((title) => {
      const isNamed = title !== '' && rest.includes(title);
      if (isNamed) rest = rest.replaceAll(title, '\n');
      return isNamed;
    });
  return named.toSorted((one, other) => text.indexOf(one) - text.indexOf(other));
}
