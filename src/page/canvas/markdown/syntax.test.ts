/*
 * Checks how lines of code are cut into coloured tokens, written as "class:text" and joined by
 * bars so that a whole line compares as one string.
 */
import { expect, it } from 'vitest';
import { tokenizeCodeLine } from './syntax.ts';

function colored(language: string | undefined, ...lines: string[]): string[] {
  // One state for all lines of a call, so that an open comment reaches the next line.
  const state = { inBlockComment: false };
  return lines.map((line) =>
    tokenizeCodeLine(line, language, state)
      .map(({ text, cls }) => `${cls}:${text}`)
      .join('|'),
  );
}

// "JS" finds its profile in any case, yet its keywords stay case-sensitive: "Const" is a type.
it.each([
  [
    'js',
    'if (x) return f(1) // done',
    'keyword:if|base: (x) |keyword:return|base: |func:f|base:(|number:1|base:) |comment:// done',
  ],
  ['py', 'a#b # c', 'base:a#b |comment:# c'],
  ['sql', 'SELECT Select select', 'keyword:SELECT|base: |keyword:Select|base: |keyword:select'],
  ['JS', 'Const const u8', 'type:Const|base: |keyword:const|base: |type:u8'],
  ['java', '@Override "a\\"b" "open', 'type:@Override|base: |string:"a\\"b"|base: |string:"open'],
  ['constructor', 'if 0x1F', 'base:if |number:0x1F'],
  [undefined, 'x // y', 'base:x // y'],
])('colours %s: %s', (language, line, tokens) => expect(colored(language, line)).toEqual([tokens]));

it('carries an open comment to the following lines', () => {
  expect(colored('c', 'int a; /* x', 'int b;', 'y */ int c;')).toEqual([
    'keyword:int|base: a; |comment:/* x',
    'comment:int b;',
    'comment:y */|base: |keyword:int|base: c;',
  ]);
});
