/** The size of an SVG text. Drawn as a picture, an SVG without one gets an arbitrary box. */

export interface SvgSize {
  width: number;
  height: number;
}

const ROOT_TAG = /<svg[^>]*>/i;

export function readSvgSize(svg: string): SvgSize | null {
  const root = ROOT_TAG.exec(svg)?.[0];
  if (!root) return null;
  const width = parseSvgLength(attribute(root, 'width'));
  const height = parseSvgLength(attribute(root, 'height'));
  if (width && height) return { width, height };

  const viewBox = attribute(root, 'viewBox')
    .trim()
    .split(/[\s,]+/)
    .map(Number);
  const [, , boxWidth = 0, boxHeight = 0] = viewBox;
  return viewBox.length === 4 && boxWidth > 0 && boxHeight > 0
    ? { width: boxWidth, height: boxHeight }
    : null;
}

function parseSvgLength(text: string): number {
  const length = Number(text.replace(/[^\d.-]/g, ''));
  return Number.isFinite(length) && length > 0 ? length : 0;
}

export function fixSvgSize(svg: string): string {
  const size = readSvgSize(svg);
  if (!size) return svg;
  return svg.replace(ROOT_TAG, (root) => {
    const bare = root.replace(/\s(?:width|height)\s*=\s*(?:"[^"]*"|'[^']*')/gi, '');
    return bare.replace(/\s*(\/?>)$/, ` width="${size.width}" height="${size.height}"$1`);
  });
}

function attribute(tag: string, name: string): string {
  const match = new RegExp(`\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`, 'i').exec(tag);
  return match?.[1] ?? match?.[2] ?? '';
}
