/**
 * Completes a prompt file when it is loaded, so that a rule or a number that several prompts need stands in one place:
 * `[[> slides/light]]` takes in the paragraph "light" of paragraphs/slides.md, `[[NAME]]` the limit of that name.
 */
import { limits } from './limits.ts';
import cards from './paragraphs/cards.md?raw';
import slides from './paragraphs/slides.md?raw';

const PARAGRAPHS = new Map([...readParagraphs('cards', cards), ...readParagraphs('slides', slides)]);

const INSERTION = /\[\[(> )?([A-Za-z0-9_/]+)\]\]/g;

export function promptText(file: string): string {
  return file.replace(INSERTION, (insertion, isParagraph: string | undefined, name: string) => {
    const text = isParagraph ? PARAGRAPHS.get(name) : limits[name as keyof typeof limits];
    if (text === undefined) throw new Error(`A prompt file asks for ${insertion}, which does not exist`);
    return promptText(String(text));
  });
}

function readParagraphs(family: string, file: string): [string, string][] {
  return file
    .split(/^<!-- /m)
    .slice(1)
    .map((section) => {
      const [name, text] = section.split(/ -->\r?\n/, 2) as [string, string];
      return [`${family}/${name}`, text.trim()];
    });
}
