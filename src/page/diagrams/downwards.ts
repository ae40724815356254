import { diagramHasError, diagramSvgSize } from './cache.ts';

/**
 * What runs from left to right goes from top to bottom where it would shrink below a share of its own size, so that its
 * end is seen.
 */
export function codeToFit(
  code: string,
  smallestScale: number,
  width: number,
  height = Number.POSITIVE_INFINITY,
): string {
  const scaleOf = (drawing: string) => {
    const size = diagramSvgSize(drawing);
    return size ? Math.min(width / size.width, height / size.height) : 1;
  };
  const scale = scaleOf(code);
  if (width <= 0 || scale >= smallestScale) return code;
  const downwards = code.replace(/^(\s*(?:flowchart|graph|direction)\s+)(?:LR|RL)\b/gm, '$1TB');
  return diagramHasError(downwards) || scaleOf(downwards) < scale ? code : downwards;
}
