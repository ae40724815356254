/** Has the model make an animation for one slide, or say why it needs none, and keeps the outcome for each slide. */
import { joinWork } from '../base/joinWork.ts';
import { getNode } from '../db/maps/mindmaps.ts';
import { getSlideAnimation, saveSlideAnimation } from '../db/slideAnimations.ts';
import { parseDeck } from '../shared/deck.ts';
import { deckForPrompt } from '../shared/deckText.ts';
import { log } from '../shared/log.ts';
import { trimmedText } from '../shared/looseValues.ts';
import type { AiProvider } from '../shared/records/provider.ts';
import type { SlideAnimationResult } from '../shared/records/slideAnimation.ts';
import { estimateNarrationSeconds } from '../shared/sentences.ts';
import { executeRaw } from './modelCall.ts';
import { nodePathTitles } from './nodeContext.ts';
import { buildSlideAnimationPrompt } from './prompts/editor/messages.ts';
import { SLIDE_ANIMATION_SCHEMA } from './prompts/editor/schemas.ts';
import { questionKey } from './questionKey.ts';
import { runTracked } from './tasks.ts';

/** What the page calls and reads in an animation: without them it can't be played. */
const CONTRACT_MARKERS = ['__qo_setTime', '__qo_duration'];
const EXTERNAL_REF = /(?:src|href)\s*=\s*["']?(?:https?:|\/\/)/i;

const underWay = new Map<string, Promise<unknown>>();

export async function generateSlideAnimation(
  nodeId: number,
  slideIndex: number,
  provider: AiProvider,
): Promise<SlideAnimationResult> {
  const node = getNode(nodeId);
  if (!node) throw new Error('这张卡片不在了，刷新导图后重试');
  const slides = parseDeck(node.description);
  const slide = slides[slideIndex];
  if (!slide?.steps.length) throw new Error('这一页还没有分步讲稿，放映讲到这一页后再来做动画');

  const messages = buildSlideAnimationPrompt({
    pathTitles: nodePathTitles(nodeId),
    nodeTitle: node.title,
    nodeSummary: node.content,
    nodeDeck: deckForPrompt(node.description),
    slideIndex,
    slideCount: slides.length,
    slideTitle: slide.title || node.title,
    slideBody: slide.body,
    steps: slide.steps.map((step) => ({
      say: step.say,
      lights: [...step.light],
      seconds: estimateNarrationSeconds(step.say),
      hasChart: step.chart !== undefined,
      hasSimulation: step.simulation !== undefined,
    })),
  });
  const title = `动画制作 · ${node.title || '未命名'} 第 ${slideIndex + 1}/${slides.length} 页`;
  const work = async (taskId: number) => {
    const options = { model: provider.model_id, result_schema: SLIDE_ANIMATION_SCHEMA };
    const answer = await executeRaw(provider, messages, options, taskId, 'slide_animation');
    const result = validateAnimationResult(answer);
    saveSlideAnimation(nodeId, slideIndex, result);
    log.info(`[SlideAnimator] node ${nodeId} slide ${slideIndex} ready=${result.ready}`);
    return { ready: result.ready, reason: result.ready ? '' : result.reason };
  };
  await joinWork(underWay, questionKey([nodeId, messages], provider), () =>
    runTracked('slide_animation', title, work, { mindmapId: node.mindmap_id }),
  );
  return (
    getSlideAnimation(nodeId, slideIndex) ?? {
      ready: false,
      reason: '这一页的动画没存下来——再点一次「动画演示」重做。',
    }
  );
}

export function validateAnimationResult(answer: unknown): SlideAnimationResult {
  const { ready, html, reason } = (answer ?? {}) as Record<string, unknown>;
  if (typeof ready !== 'boolean') throw new Error('这次没有拿到动画结果，再点一次「动画演示」重试');
  if (!ready) {
    return { ready, reason: trimmedText(reason) || '这一页用定格的图和讲稿就能讲清，不需要动画' };
  }
  const page = trimmedText(html);
  if (CONTRACT_MARKERS.every((marker) => page.includes(marker)) && !EXTERNAL_REF.test(page)) {
    return { ready, html: page };
  }
  return { ready: false, reason: '这次做的动画放不进放映，已经丢弃——再点一次「动画演示」重做。' };
}
