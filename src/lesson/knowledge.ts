import { getCourse } from '../db/course/courses.ts';
import { retrieve } from '../kb/search/retrieve.ts';
import { log } from '../shared/log.ts';

/** What the tutor has looked up in the other documents of the knowledge base. */
export interface Passages {
  text: string;
  /** They are numbered through the whole turn. */
  count: number;
  /** What he has asked for. */
  queries: readonly string[];
}

const SEARCH_OPTIONS = { topK: 5, maxTokens: 1200, scene: 'learning' };

export const NO_PASSAGES: Passages = { text: '', count: 0, queries: [] };

/** Adds what a search has found, once; never fails, since the tutor can also answer without. */
export async function searchKnowledge(
  courseId: number,
  query: string,
  known: Passages,
  /** What the tutor has before him already. */
  sourceText: string,
): Promise<Passages> {
  if (known.queries.includes(query)) return known;
  const found = await findPassages(courseId, query, known, sourceText);
  const text = [known.text, ...found.blocks].filter(Boolean).join('\n\n');
  return { text, count: known.count + found.count, queries: [...known.queries, query] };
}

async function findPassages(courseId: number, query: string, known: Passages, sourceText: string) {
  const note = (text: string) => ({ blocks: [text], count: 0 });
  const kbId = getCourse(courseId)?.kb_id;
  if (!kbId) return note('（这门课没有绑定知识库，查不到补充材料）');
  try {
    const excludeText = `${sourceText}\n${known.text}`;
    const { chunks } = await retrieve(kbId, query, { ...SEARCH_OPTIONS, excludeText });
    if (chunks.length === 0) return note(`（检索「${query}」没有找到与本课原文不重复的段落）`);
    const blocks = chunks.map(
      ({ headingPath, filename, content }, index) =>
        `[${known.count + index + 1}] 出处：${headingPath || filename}\n${content}`,
    );
    return { blocks, count: chunks.length };
  } catch (error) {
    log.warn('[LearningController] 知识库检索失败，这一问按无补充材料继续:', error);
    return note('（这次检索没能完成，先用已有材料继续）');
  }
}
