import { expect, test } from 'vitest';
import { parseModelJson } from './modelJson.ts';

/** Both as they stand: what a model wrote between two quotes, and the text that it meant. */
const read = (written: string) => parseModelJson(`{"text": "${written}"}`);

test.each([
  String.raw`v = \frac{s}{t} \times 2 \neq \rho \beta`,
  String.raw`$\theta$\text{ 角}，\nabla f，\alpha，\sqrt{2}，\underline{x}，100\%`,
  String.raw`能量 $E = h\nu$，$x \to 0$，$a \ne b$，\(\tau = RC\)，$$\nu = \frac{c}{\lambda}$$`,
  String.raw`E = h\nu`,
  String.raw`\[ \nu = \frac{c}{\lambda} \]`,
  String.raw`当 x \to 0 时，\text{速度}`,
  String.raw`\d+\b 和 C:\Users`,
])('a backslash that a model wrote once: %s', (text) => {
  expect(read(text)).toEqual({ text });
});

test.each([
  String.raw`第一行\n但是\ntext of the next line\n\t缩进\r\n\"好\" \u4e2d \/`,
  String.raw`lo, hi = 0, n\nmid = 3\ni = 0\nnot_found\n\ttext := 1\n\tto := x\n再见\tau revoir`,
  String.raw`printf(\"%d\\n\")，C:\\new\\temp，/\\bword\\b/，$\\frac{s}{t} \\ne \\nu$`,
  String.raw`$$\ni\\hbar = 1\n$$，$$\nu = at\n$$，$$\\begin{aligned}\nu &= at \\\\\ne &= 1\\end{aligned}$$`,
  String.raw`价格 $5 和 $9\nu 是初速度`,
  String.raw`$a = 1;\ni = 0;\necho $b;`,
  String.raw`h\ni`,
  String.raw`import re\n\f\nclass A:`,
])('what is right stays: %s', (written) => {
  expect(read(written)).toEqual(JSON.parse(`{"text": "${written}"}`));
});

test('a formula of such a model that stands on lines of its own', () => {
  expect(read(String.raw`$$\nE = h\nu\n$$，\[\n\tan\theta = \frac{a}{b}\n\]`)).toEqual({
    text: '$$\nE = h\\nu\n$$，\\[\n\\tan\\theta = \\frac{a}{b}\n\\]',
  });
});

test('what else small models leave in their JSON', () => {
  const reply = `{
    // "步骤"
    "steps": ["第一行
\t第二行", "http://a.b/*", "don\\'t",], /* 完 */
  }`;
  expect(parseModelJson(reply)).toEqual({ steps: ['第一行\n\t第二行', 'http://a.b/*', "don't"] });
  expect(() => parseModelJson('{"a": "b')).toThrow(SyntaxError);
});

test('a long reply that is cut off in an escape holds up nobody', () => {
  const before = process.cpuUsage();
  expect(() => parseModelJson(`{"html": "${'\\"'.repeat(50_000)}\\`)).toThrow(SyntaxError);
  expect(process.cpuUsage(before).user).toBeLessThan(2_000_000);
});
