import './fontSize.css';
import { sharedSetting } from '../ui/pageSettings.ts';

/** In pixels. */
const MIN_FONT_SIZE = 12;
const MAX_FONT_SIZE = 22;
const DEFAULT_FONT_SIZE = 13;

/** How large the text of a talk is. The user's choice is kept under the key and holds in every open map. */
export function useFontSizeSetting(settingKey: `font_${string}_size`) {
  const { value: size, save } = sharedSetting(settingKey, DEFAULT_FONT_SIZE, isFontSize);
  return {
    size,
    step(delta: number): void {
      const next = Math.max(MIN_FONT_SIZE, Math.min(MAX_FONT_SIZE, size() + delta));
      if (next !== size()) save(next);
    },
  };
}

function isFontSize(value: unknown): value is number {
  return typeof value === 'number' && value >= MIN_FONT_SIZE && value <= MAX_FONT_SIZE;
}

export function FontSizeStepper(props: { size: number; step: (delta: number) => void }) {
  return (
    <span class="fs-group">
      <button
        type="button"
        class="fs-btn"
        title={`缩小字号（当前 ${props.size}px）`}
        disabled={props.size <= MIN_FONT_SIZE}
        onClick={() => props.step(-1)}
      >
        <span class="fs-a-sm">A</span>
        <span class="fs-sign">−</span>
      </button>
      <button
        type="button"
        class="fs-btn"
        title={`放大字号（当前 ${props.size}px）`}
        disabled={props.size >= MAX_FONT_SIZE}
        onClick={() => props.step(1)}
      >
        <span class="fs-a-lg">A</span>
        <span class="fs-sign">+</span>
      </button>
    </span>
  );
}
