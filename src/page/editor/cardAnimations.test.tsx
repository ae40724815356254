import { render } from 'solid-js/web';
import { expect, it, vi } from 'vitest';
import type { CanvasEngine } from '../canvas/engine/CanvasEngine.ts';
import { createCanvasViewStore } from '../canvas/stores.ts';
import { createCardAnimations } from './cardAnimations.tsx';

it('says at the card why there is no animation, until the user goes on', async () => {
  const generateSlideAnimation = vi.fn();
  vi.stubGlobal('desktopAPI', { ai: { generateSlideAnimation } });
  const cv = createCanvasViewStore();
  const engine = { onFrame: () => () => {} } as unknown as CanvasEngine;
  let animate!: ReturnType<typeof createCardAnimations>['animate'];
  const dispose = render(() => {
    const animations = createCardAnimations(cv, () => engine);
    animate = animations.animate;
    return <animations.MissingAnimation />;
  }, document.body);

  generateSlideAnimation.mockRejectedValueOnce(new Error('欠费'));
  await animate('1', 0);
  expect(document.body.textContent).toBe('欠费');
  cv.selectNode('2');
  expect(document.body.textContent).toBe('');
  generateSlideAnimation.mockResolvedValueOnce({ ready: false, reason: '一张图就够' });
  await animate('1', 0);
  expect(document.body.textContent).toBe('一张图就够');
  generateSlideAnimation.mockResolvedValueOnce({ ready: true, html: '<p>' });
  await animate('1', 0);
  expect(document.body.textContent).toBe('');
  dispose();
  vi.unstubAllGlobals();
});
