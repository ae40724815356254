/** The elements that draw a diagram. */
export const SHAPES = 'path, rect, circle, ellipse, polygon, line, polyline';
export const TEXTS = 'text, tspan';
