/** The place that a picture takes in a text. */
import type { Token, Tokens } from 'marked';
import type { MarkdownBlock } from './model.ts';
import { MD_IMAGE_DEFAULT_ASPECT, MD_IMAGE_DEFAULT_WIDTH, MD_IMAGE_MAX_HEIGHT } from './style.ts';

interface Size {
  width: number;
  height: number;
}

export function imageBlock(token: Tokens.Image, width: number, indent = 0): MarkdownBlock {
  const size = imageSizeFromUrl(token.href) ?? {
    width: MD_IMAGE_DEFAULT_WIDTH,
    height: MD_IMAGE_DEFAULT_WIDTH / MD_IMAGE_DEFAULT_ASPECT,
  };
  return {
    lines: [],
    marginTop: 4,
    marginBottom: 8,
    image: { url: token.href, ...fitIntoBox(size, width, MD_IMAGE_MAX_HEIGHT), indent },
  };
}

/** Pasted pictures carry their size at the end of their address: "#800x200". */
function imageSizeFromUrl(url: string): Size | null {
  const match = /#(\d+)x(\d+)$/.exec(url);
  const width = Number(match?.[1]);
  const height = Number(match?.[2]);
  return width > 0 && height > 0 ? { width, height } : null;
}

/** Scales down to the width first, then to the height; deep inside lists there may be no width left. */
export function fitIntoBox(size: Size, maxWidth: number, maxHeight: number): Size {
  const room = Math.max(1, maxWidth);
  let { width, height } = size;
  if (width > room) {
    height = Math.round((height * room) / width);
    width = room;
  }
  if (height > maxHeight) {
    width = Math.max(1, Math.round((width * maxHeight) / height));
    height = maxHeight;
  }
  return { width, height };
}

export function collectImageTokens(tokens: readonly Token[], found: Tokens.Image[]): void {
  for (const token of tokens) {
    if (token.type === 'image') found.push(token as Tokens.Image);
    else if ('tokens' in token && token.tokens) collectImageTokens(token.tokens, found);
  }
}
