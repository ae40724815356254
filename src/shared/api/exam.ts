import type { ExamMap, ExamPaper } from '../records/exam.ts';

export interface ExamChannels {
  /** Maps with cards, archived ones left out. */
  'exam:listMaps': () => ExamMap[];
  /** A new paper, or the one that is not graded yet. */
  'exam:start': (mindmapId: number) => ExamPaper;
  /** Gives the graded paper. After a failure the paper can be handed in again. New cards can be collected at once. */
  'exam:submit': (
    examId: number,
    answers: { ordinal: number; answer: string }[],
    collectsCards?: boolean,
  ) => ExamPaper;
  /** The newest 20 papers, newest first. */
  'exam:history': (mindmapId: number) => ExamPaper[];
}
