/** The canvas element as a surface to draw on: its size, its sharpness, and one frame at a time when one is asked for. */
import { clamp, type Size } from '../geometry.ts';

/** Browsers refuse a larger canvas. */
const MAX_CANVAS_PIXELS = 16384;

interface Painter {
  /** In CSS pixels. */
  paint(context: CanvasRenderingContext2D): void;
  /** A new size, before it is drawn. */
  resized(): void;
  failed(error: unknown): void;
}

export function createSurface(canvas: HTMLCanvasElement, painter: Painter) {
  const context = canvas.getContext('2d');
  if (!context) throw new Error('Failed to get 2D rendering context');
  let request = 0;
  let pixelRatio = 1;
  let size: Size = { w: 0, h: 0 };
  let hidden = true;
  let stopped = false;

  function draw(): void {
    if (hidden) return;
    try {
      // Also clears away whatever a failed frame has left behind.
      context!.reset();
      context!.scale(pixelRatio, pixelRatio);
      painter.paint(context!);
    } catch (error) {
      painter.failed(error);
    }
  }

  function requestFrame(): void {
    if (request !== 0 || hidden || stopped) return;
    request = requestAnimationFrame(() => {
      request = 0;
      draw();
    });
  }

  return {
    requestFrame,
    /** In CSS pixels, as the canvas was last seen: a hidden one keeps its size. */
    get size(): Size {
      return size;
    },
    get hidden(): boolean {
      return hidden;
    },

    /** Follows the size of the element. A hidden one has none: then nothing is drawn, and its picture takes no memory. */
    resize(): void {
      const { clientWidth, clientHeight } = canvas;
      const wasHidden = hidden;
      hidden = clientWidth === 0 || clientHeight === 0;
      if (hidden) {
        canvas.width = 0;
        return;
      }
      const ratio = window.devicePixelRatio || 1;
      const width = clamp(Math.floor(clientWidth * ratio), 1, MAX_CANVAS_PIXELS);
      const height = clamp(Math.floor(clientHeight * ratio), 1, MAX_CANVAS_PIXELS);
      const same = width === canvas.width && height === canvas.height && ratio === pixelRatio;
      if (same && !wasHidden) return;
      pixelRatio = ratio;
      size = { w: width / ratio, h: height / ratio };
      if (!same) {
        canvas.width = width;
        canvas.height = height;
      }
      painter.resized();
      // A new size has emptied the canvas; waiting for the next frame would let it blink.
      draw();
    },

    stop(): void {
      stopped = true;
      cancelAnimationFrame(request);
    },
  };
}
