/** `slideIndex` counts the slides of the node's deck from 0. */
export interface SlideRef {
  nodeId: number;
  slideIndex: number;
}

/** The page that was made for a slide, or why there is none. */
export type SlideAnimationResult = { ready: true; html: string } | { ready: false; reason: string };
