/** The loaded pictures and diagrams, kept once for the whole page. */
import { appImageUrlToWeb, isWebMode, onEventsResumed } from '../../../bridge/webBridge.ts';
import { highlightedDiagramDataUrl } from '../../diagrams/highlight.ts';
import type { LitTerms } from '../../diagrams/lit.ts';

/** A diagram is a new picture for each sentence that lights a part of it. */
const MAX_DIAGRAM_PICTURES = 60;

type Pictures = Map<string, HTMLImageElement | null>;

/** By address; null stands for a picture that failed to load, which is tried again when the host is back. */
const pictures: Pictures = new Map();
const diagramPictures: Pictures = new Map();
const lastDiagramPicture: Pictures = new Map();
const listeners = new Set<() => void>();
onEventsResumed(() => {
  for (const [address, picture] of pictures) if (!picture) pictures.delete(address);
  tellAll();
});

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
    tellAll();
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

function tellAll(): void {
  for (const listener of listeners) listener();
}

export function onCanvasImageLoaded(listener: () => void): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}
