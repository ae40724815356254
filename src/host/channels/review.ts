import { changeImportance, collectCards, gradeInReview, removeCards } from '../../cards/cardChanges.ts';
import { nodeStats, stats } from '../../cards/due.ts';
import { syncMindmap } from '../../cards/filing.ts';
import { readMaterial } from '../../cards/materials.ts';
import { ask } from '../../cards/questions.ts';
import { getCollectedMap } from '../../db/cards/flashcards.ts';
import { deleteMaterial, listMaterials, listReviewMessages } from '../../db/cards/questions.ts';
import { listCards, listDue } from '../../db/cards/reviewCards.ts';
import type { ChannelGroup } from '../../shared/api/desktopApi.ts';
import { requireMindmapId, requireRoundId } from './arguments.ts';

/** One round of review. */
const MOST_DUE = 200;

export const reviewHandlers: ChannelGroup<'review'> = {
  'review:listDue': (courseId, options) =>
    listDue(MOST_DUE, {
      courseId,
      nodeId: options?.node_id,
      includeNotDue: options?.include_not_due === true,
    }),
  'review:nodeStats': (mindmapId) => nodeStats(requireMindmapId(mindmapId)),
  'review:listAll': (filter) =>
    listCards({
      courseId: filter?.course_id,
      nodeId: filter?.node_id,
      keyword: filter?.keyword,
      collected: filter?.collected,
    }),
  'review:delete': (cardIds) => ({ deleted: removeCards(cardIds) }),
  'review:setImportance': (cardIds, importance) => ({ changed: changeImportance(cardIds, importance) }),
  'review:setCollected': (cardIds, collected) => ({ changed: collectCards(cardIds, collected === true) }),
  'review:collectedFlags': (cardIds) => Object.fromEntries(getCollectedMap(cardIds)),
  'review:stats': () => stats(),
  'review:grade': ({ card_id, rating }) => gradeInReview(card_id, rating),
  'review:ask': async ({ round_id, history, materials, agent_id, ...question }) => ({
    answer: await ask({
      ...question,
      round_id: requireRoundId(round_id),
      history: Array.isArray(history) ? history : [],
      materials: Array.isArray(materials) ? materials : [],
      agent_id: Number.isInteger(agent_id) ? agent_id : null,
    }),
  }),
  'review:readMaterial': ({ filepath, file_type }) => readMaterial(filepath, file_type),
  'review:listMaterials': ({ round_id, ...subject }) => listMaterials(subject, requireRoundId(round_id)),
  'review:removeMaterial': (id) => {
    deleteMaterial(id);
    return { ok: true };
  },
  'review:messages': (filter) => listReviewMessages(filter ?? {}),
  'review:sync': ({ round_id }) => syncMindmap(requireRoundId(round_id)),
};
