/** The curves that move while the other side of a call thinks or speaks. */

export const CALL_FLOW_WIDTH = 240;
export const CALL_FLOW_HEIGHT = 44;
const STEP = 3;

interface Wave {
  wavelength: number;
  amplitude: number;
  phase: number;
}

/** Every wavelength fits the width, so that a curve of twice the width can run on without a seam. */
export const CALL_WAVE_LAYERS = [
  { path: wavePath({ wavelength: 60, amplitude: 9, phase: 0 }), duration: '2.6s', opacity: 0.9 },
  { path: wavePath({ wavelength: 80, amplitude: 12, phase: 26 }), duration: '3.9s', opacity: 0.5 },
  { path: wavePath({ wavelength: 120, amplitude: 7, phase: 52 }), duration: '5.4s', opacity: 0.7 },
];

export const CALL_BAND_PATH = `M ${[
  ...points({ wavelength: 80, amplitude: 11, phase: 0 }),
  ...points({ wavelength: 60, amplitude: 11, phase: 34 }).reverse(),
].join(' L ')} Z`;

function wavePath(wave: Wave): string {
  return `M ${points(wave).join(' L ')}`;
}

function points({ wavelength, amplitude, phase }: Wave): string[] {
  return Array.from({ length: (2 * CALL_FLOW_WIDTH) / STEP + 1 }, (_, i) => {
    const x = i * STEP;
    const y = CALL_FLOW_HEIGHT / 2 + amplitude * Math.sin((2 * Math.PI * (x + phase)) / wavelength);
    return `${x} ${y.toFixed(1)}`;
  });
}
