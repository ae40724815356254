import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { useTemporaryFolder } from '../library.fixture.ts';
import { readDocument } from './readDocument.ts';

const folder = useTemporaryFolder();
const sample = (name: string) => join(import.meta.dirname, 'samples', name);

const CHAPTERS = ['第一章 光合作用', '第二章 呼吸作用', '第三章 蒸腾作用'];

it('reads a Word file with headings and a table, a blank line after every paragraph', async () => {
  const { text, chapters } = await readDocument(sample('notes.docx'), 'docx');
  expect(text).toContain('\n\n第一章 光合作用\n\n光合作用是绿色植物利用光能，');
  expect(text).toContain('\n\n类囊体膜\n\nATP、NADPH、氧气\n\n');
  expect(chapters).toBeUndefined();
});

it.each(['epub', 'mobi'])(
  'reads the chapters of an %s book with the titles of its contents',
  async (type) => {
    const { text, chapters = [] } = await readDocument(sample(`notes.${type}`), type);
    expect(chapters.slice(-3).map(({ title }) => title)).toEqual(CHAPTERS);
    expect(chapters.at(-1)!.content).toContain('水分以水蒸气的形式从叶片的气孔散失。');
    expect(text).toBe(chapters.map(({ content }) => content).join('\n\n'));
  },
);

it('reads the paragraphs of a page one column after the other', async () => {
  const { text } = await readDocument(sample('columns.pdf'), 'pdf');
  expect(text).toMatch(
    /^第一章 引论\n\n光合作用.+二氧化碳和水合成有机物.+来自水。\n\n第二章 光反应\n\n色素吸收光能.+速率下降。$/,
  );
});

it('reads a Chinese file that says only by its encoding which characters it means', async () => {
  const path = join(folder(), 'old.pdf');
  writeFileSync(path, pdfInGbk(['b9e2bacfd7f7d3c3'.repeat(8), 'cfb8b0fbbaf4cefc'.repeat(8)]));
  const { text } = await readDocument(path, 'pdf');
  expect(text).toBe('光合作用'.repeat(8) + '细胞呼吸'.repeat(8));
  writeFileSync(path, pdfInGbk(['b9e2bacfd7f7d3c3']));
  const scanned = await readDocument(path, 'pdf');
  expect(scanned).toEqual({ text: '[PDF file - text extraction limited. Pages: 1]' });
});

it.each([
  ['utf-8', Buffer.from('\ufeff第一章\r\n')],
  ['utf-16', Buffer.from('\ufeff第一章\r\n', 'utf16le')],
  ['gbk', Buffer.from('b5dad2bbd5c20d0a', 'hex')],
])('reads a text file in %s', async (_, bytes) => {
  const path = join(folder(), 'a.txt');
  writeFileSync(path, bytes);
  expect(await readDocument(path, 'txt')).toEqual({ text: '第一章\r\n' });
});

it('reads a text whose last character was cut in two', async () => {
  const path = join(folder(), 'cut.txt');
  writeFileSync(path, Buffer.from('植物用光合作用').subarray(0, -1));
  expect((await readDocument(path, 'txt')).text).toBe('植物用光合作\ufffd');
});

it('says what is wrong with a file', async () => {
  await expect(readDocument('/nowhere/a.txt', 'txt')).rejects.toThrow('ENOENT: no such file');
  await expect(readDocument('/nowhere/a.epub', 'epub')).rejects.toThrow('Failed to parse EPUB: ENOENT');
  await expect(readDocument(sample('notes.epub'), 'pdf')).rejects.toThrow('Failed to parse PDF: ');
  await expect(readDocument(sample('notes.epub'), 'PDF')).rejects.toThrow('Unsupported file type: PDF');
  await expect(readDocument(sample('notes.epub'), 'toString')).rejects.toThrow('Unsupported file type');
});

/** As programs of the nineties wrote it: no font inside, the lines in GBK. */
function pdfInGbk(lines: string[]): string {
  const content = `BT /F 12 Tf 14 TL 50 700 Td ${lines.map((line) => `<${line}> Tj T*`).join(' ')} ET`;
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>>',
    `<</Length ${content.length}>>stream\n${content}\nendstream`,
    '<</Type/Font/Subtype/Type0/BaseFont/STSong-Light/Encoding/GBK-EUC-H/DescendantFonts[6 0 R]>>',
    '<</Type/Font/Subtype/CIDFontType0/BaseFont/STSong-Light/FontDescriptor 7 0 R/CIDSystemInfo<</Registry(Adobe)/Ordering(GB1)/Supplement 2>>>>',
    '<</Type/FontDescriptor/FontName/STSong-Light/Flags 6/FontBBox[0 0 1000 880]/ItalicAngle 0/Ascent 880/Descent 0/CapHeight 880/StemV 93>>',
  ];
  return `%PDF-1.4\n${objects.map((object, i) => `${i + 1} 0 obj${object}endobj\n`).join('')}trailer<</Root 1 0 R>>`;
}
