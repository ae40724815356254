/** For tests: small documents of each kind, as programs write them. */

/** A zip archive without compression. */
function zipOf(files: Record<string, string>): Buffer {
  const [contents, directory]: [Buffer[], Buffer[]] = [[], []];
  let offset = 0;
  for (const [name, text] of Object.entries(files)) {
    const [nameBytes, data] = [Buffer.from(name), Buffer.from(text)];
    // A file's local header and its directory record share these 26 bytes: the checksum at 10,
    // both sizes at 14 and 18, the length of the name at 22. The checksum stays 0, so a reader
    // that verifies it would refuse the file.
    const fields = Buffer.alloc(26);
    fields.writeUInt32LE(0, 10);
    fields.writeUInt32LE(data.length, 14);
    fields.writeUInt32LE(data.length, 18);
    fields.writeUInt16LE(nameBytes.length, 22);
    const local = Buffer.concat([Buffer.from('PK\x03\x04'), fields, nameBytes, data]);
    const place = Buffer.alloc(14);
    place.writeUInt32LE(offset, 10);
    directory.push(Buffer.concat([Buffer.from('PK\x01\x02\x14\0'), fields, place, nameBytes]));
    contents.push(local);
    // The directory finds each file by its distance from the archive's start. A name of 1 byte
    // with 3 bytes of data takes 30 + 1 + 3, so the next file begins at 34.
    offset += local.length;
  }
  const list = Buffer.concat(directory);
  const end = Buffer.alloc(22);
  end.write('PK\x05\x06');
  end.writeUInt16LE(directory.length, 8);
  end.writeUInt16LE(directory.length, 10);
  end.writeUInt32LE(list.length, 12);
  // By now `offset` is the length of all contents, which is where the directory begins.
  end.writeUInt32LE(offset, 16);
  return Buffer.concat([...contents, list, end]);
}

/** Files by their names; `spine` names those that are read, in order. */
export function epubOf(files: Record<string, string>, spine: string[], items = '', guide = ''): Buffer {
  // Each name is id and href at once. One without an entry in `files` gives a book that lists a
  // file it does not hold.
  const manifest = spine.map((name) => `<item id="${name}" href="${name}"/>`).join('');
  const order = spine.map((name) => `<itemref idref="${name}"/>`).join('');
  return zipOf({
    'META-INF/container.xml': '<container><rootfile full-path="book.opf"/></container>',
    'book.opf': `<package>${items}${manifest}${order}${guide}</package>`,
    ...files,
  });
}

/**
 * The style "mine" has neither an outline level nor the name of a built-in heading, so only the
 * style it is based on can make it one. Outline levels count from 0: 1 is the second.
 */
const wordStyles = `<w:styles>
  <w:style w:styleId="1"><w:name w:val="heading 1"/></w:style>
  <w:style w:styleId="2"><w:name w:val="heading 2"/><w:pPr><w:outlineLvl w:val="1"/></w:pPr></w:style>
  <w:style w:styleId="mine"><w:name w:val="章标题"/><w:basedOn w:val="1"/></w:style>
  <w:style w:styleId="t"><w:name w:val="toc 1"/></w:style>
</w:styles>`;

/**
 * `style` is a styleId, not a name. `text` goes into the XML as it is, so "<" and "&" must come
 * escaped.
 */
export function wordParagraph(text: string, style = ''): string {
  return `<w:p><w:pPr><w:pStyle w:val="${style}"/></w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`;
}

/** `files` are more parts of the document, by their names. */
export function docxOf(body: string, files: Record<string, string> = {}): Buffer {
  return zipOf({
    '_rels/.rels':
      '<Relationships><Relationship Type="x/officeDocument" Target="word/document.xml"/></Relationships>',
    'word/document.xml': `<w:document><w:body>${body}</w:body></w:document>`,
    'word/styles.xml': wordStyles,
    ...files,
  });
}

export interface PrintedLine {
  text: string;
  x?: number;
  y: number;
  size?: number;
}

/**
 * Each letter is as wide as high. The fonts stay outside, as in many Chinese files. `outline` has a title for each page from
 * the first one on, or for those at `places`.
 */
export function pdfOf(
  pages: PrintedLine[][],
  outline: string[] = [],
  [width, height] = [600, 800],
  places = outline.map((_, at) => at),
): string {
  // Objects 1 to 5 are fixed, then each page takes two, itself and its content. With 3 pages these
  // are 6 to 11, and the outline begins at 12. The pushes below must keep this order, as
  // references are computed from it.
  const firstEntry = 6 + 2 * pages.length;
  const objects = [
    `<</Type/Catalog/Pages 2 0 R${outline.length > 0 ? `/Outlines<</First ${firstEntry} 0 R>>` : ''}>>`,
    `<</Type/Pages/Count ${pages.length}/Kids[${pages.map((_, page) => `${6 + 2 * page} 0 R`).join(' ')}]>>`,
    '<</Type/Font/Subtype/Type0/BaseFont/STSong-Light/Encoding/UniGB-UCS2-H/DescendantFonts[4 0 R]>>',
    '<</Type/Font/Subtype/CIDFontType0/BaseFont/STSong-Light/FontDescriptor 5 0 R/DW 1000/CIDSystemInfo<</Registry(Adobe)/Ordering(GB1)/Supplement 2>>>>',
    '<</Type/FontDescriptor/FontName/STSong-Light/Flags 6/FontBBox[0 0 1000 880]/ItalicAngle 0/Ascent 880/Descent 0/CapHeight 880/StemV 93>>',
  ];
  for (const [page, lines] of pages.entries()) {
    const content = lines
      .map(({ text, x = 50, y, size = 10 }) => {
        // The font's encoding takes two bytes for a letter, the high one first: "文" becomes 6587.
        const codes = Buffer.from(text, 'utf16le').swap16().toString('hex');
        return `BT /F ${size} Tf ${x} ${y} Td <${codes}> Tj ET`;
      })
      .join('\n');
    // The content is plain ASCII, its letters being hex codes, so its length in characters is also
    // its length in bytes.
    objects.push(
      `<</Type/Page/Parent 2 0 R/MediaBox[0 0 ${width} ${height}]/Contents ${7 + 2 * page} 0 R/Resources<</Font<</F 3 0 R>>>>>>`,
      `<</Length ${content.length}>>stream\n${content}\nendstream\n`,
    );
  }
  for (const [at, title] of outline.entries()) {
    const next = at + 1 < outline.length ? `/Next ${firstEntry + at + 1} 0 R` : '';
    const text = Buffer.from(`\ufeff${title}`, 'utf16le').swap16().toString('hex');
    objects.push(`<</Title<${text}>/Dest[${6 + 2 * places[at]!} 0 R/XYZ 0 760 0]${next}>>`);
  }
  // No table of object positions is written, so a reader has to scan for the objects.
  return `%PDF-1.4\n${objects.map((object, i) => `${i + 1} 0 obj${object}endobj\n`).join('')}trailer<</Root 1 0 R>>`;
}
