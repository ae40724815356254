import { composeDeckFromArticle, stopDeckFromArticle } from '../../ai/deckFromArticle.ts';
import { getDefaultProvider, testProvider } from '../../ai/providers.ts';
import { generateSlideAnimation } from '../../ai/slideAnimations.ts';
import { deleteTask, requestTask, stopTask } from '../../ai/tasks.ts';
import { getLogById, getLogsByTaskId } from '../../db/callLog.ts';
import { findDefaultProvider, getProvider } from '../../db/providers.ts';
import { getSlideAnimation } from '../../db/slideAnimations.ts';
import { getTaskById, getTasks, listTaskSummaries } from '../../db/tasks.ts';
import type { ChannelGroup } from '../../shared/api/desktopApi.ts';
import type { SlideRef } from '../../shared/records/slideAnimation.ts';

export const aiHandlers: ChannelGroup<'ai'> = {
  'ai:startTask': (request) => {
    const provider = request.provider_id ? getProvider(request.provider_id) : findDefaultProvider();
    if (!provider) throw new Error('No AI provider configured');
    return requestTask(request, provider);
  },
  'ai:stopTask': stopTask,
  'ai:getTasks': getTasks,
  'ai:listTaskSummaries': listTaskSummaries,
  'ai:getTask': getTaskById,
  'ai:deleteTask': deleteTask,
  'ai:testProvider': testProvider,
  'ai:getTaskLlmLogs': getLogsByTaskId,
  'ai:getLlmLog': getLogById,
  'ai:deckFromArticle': async ({ id = '', nodeTitle = '', article = '' }) => {
    const text = article.trim();
    if (text === '') throw new Error('请先粘贴文章内容');
    return composeDeckFromArticle(id, nodeTitle.trim(), text, getDefaultProvider());
  },
  'ai:stopDeckFromArticle': stopDeckFromArticle,
  'ai:generateSlideAnimation': async (slide) => {
    if (!isSlideRef(slide)) throw new Error('不知道该做哪一页的动画');
    return generateSlideAnimation(slide.nodeId, slide.slideIndex, getDefaultProvider());
  },
  'ai:getSlideAnimation': (slide) =>
    isSlideRef(slide) ? getSlideAnimation(slide.nodeId, slide.slideIndex) : null,
};

function isSlideRef(slide: Partial<SlideRef> | null | undefined): slide is SlideRef {
  return typeof slide?.nodeId === 'number' && typeof slide.slideIndex === 'number';
}
