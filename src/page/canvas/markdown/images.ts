/** Pictures on the canvas: their place in a text, and one cache of the loaded ones for the whole page. */
import type { Token, Tokens } from 'marked';
import { appImageUrlToWeb, isWebMode } from '../../../bridge/webBridge.ts';
import { highlightedDiagramDataUrl } from '../../slides/diagrams/highlight.ts';
import type { LitTerms } from '../../slides/diagrams/lit.ts';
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
export function imageSizeFromUrl(url: string): Size | null {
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

/** A diagram is a new picture for each sentence that lights a part of it. */
const MAX_DIAGRAM_PICTURES = 60;

type Pictures = Map<string, HTMLImageElement | null>;

/** By address; null stands for a picture that failed to load and is not tried again. */
const pictures: Pictures = new Map();
const diagramPictures: Pictures = new Map();
const lastDiagramPicture: Pictures = new Map();
const listeners = new Set<() => void>();

/** The picture, perhaps still loading, or null when it can't be had. */
export function loadCanvasImage(url: string): HTMLImageElement | null {
  return load(pictures, isWebMode() ? appImageUrlToWeb(url) : url);
}

function load(cache: Pictures, address: string): HTMLImageElement | null {
  const known = cache.get(address);
  if (known !== undefined) return known;
  const image = new Image();
  const settle = (result: HTMLImageElement | null) => () => {
    cache.set(address, result);
    for (const listener of listeners) listener();
  };
  cache.set(address, image);
  image.onload = settle(image);
  image.onerror = settle(null);
  image.src = address;
  return image;
}

/** The diagram with its lit parts; until that picture is loaded, the one shown last, so that nothing flashes. */
export function diagramPicture(code: string, lit: LitTerms | null): HTMLImageElement | null {
  const url = highlightedDiagramDataUrl(code, lit);
  const picture = url ? load(diagramPictures, url) : null;
  if (!isImageReady(picture)) return lastDiagramPicture.get(code) ?? null;
  keepNewest(diagramPictures, url!, picture);
  keepNewest(lastDiagramPicture, code, picture);
  return picture;
}

function keepNewest(cache: Pictures, key: string, picture: HTMLImageElement): void {
  cache.delete(key);
  cache.set(key, picture);
  for (const oldest of cache.keys()) {
    if (cache.size <= MAX_DIAGRAM_PICTURES) break;
    cache.delete(oldest);
  }
}

export function isImageReady(image: HTMLImageElement | null): image is HTMLImageElement {
  return image?.complete === true && image.naturalWidth > 0;
}

export function onCanvasImageLoaded(listener: () => void): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}
