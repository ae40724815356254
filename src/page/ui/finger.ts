const coarse = matchMedia('(pointer: coarse)');

/** Whether the page is pressed with fingers, as the style sheets have it. */
export const isFinger = () => coarse.matches;
