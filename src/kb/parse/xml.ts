import { SaxesParser, type SaxesTagPlain } from 'saxes';

/** Parts of this size keep a long file from lying in memory twice. */
const PART_BYTES = 1024 * 1024;

interface XmlListener {
  onOpen: (tag: SaxesTagPlain) => void;
  onText: (text: string) => void;
  onClose: (tag: SaxesTagPlain) => void;
}

/** Faults are passed over: books are rarely flawless. Entities that the file itself defines are not expanded. */
export function parseXml(bytes: Uint8Array, { onOpen, onText, onClose }: XmlListener): void {
  const parser = new SaxesParser();
  parser.on('error', () => {});
  parser.on('opentag', onOpen);
  parser.on('text', onText);
  parser.on('closetag', onClose);
  const decoder = new TextDecoder();
  for (let start = 0; start < bytes.length; start += PART_BYTES) {
    parser.write(decoder.decode(bytes.subarray(start, start + PART_BYTES), { stream: true }));
  }
  parser.close();
}

interface XmlElement {
  /** Without its prefix. */
  name: string;
  attributes: Record<string, string>;
  /** How many elements it stands in. */
  depth: number;
  /** Everything inside, without its tags. */
  text: () => string;
}

/** Shows every element when it ends, so an inner one before the one around it. */
export function readElements(bytes: Uint8Array, visit: (element: XmlElement) => void): void {
  const starts: number[] = [];
  const texts: string[] = [];
  parseXml(bytes, {
    onOpen: () => starts.push(texts.length),
    onText: (text) => texts.push(text),
    onClose: ({ name, attributes }) => {
      const start = starts.pop()!;
      const plainName = name.slice(name.indexOf(':') + 1);
      visit({ name: plainName, attributes, depth: starts.length, text: () => texts.slice(start).join('') });
    },
  });
}
