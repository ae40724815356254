const reduced = matchMedia('(prefers-reduced-motion: reduce)');

/** Whether the system was told to keep things still, as the style sheets have it. */
export const isMotionReduced = () => reduced.matches;
