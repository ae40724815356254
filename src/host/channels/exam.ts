import { listExams } from '../../db/practice/exams.ts';
import { submit } from '../../practice/exam/grading.ts';
import { listMaps } from '../../practice/exam/maps.ts';
import { start } from '../../practice/exam/paper.ts';
import type { ChannelGroup } from '../../shared/api/desktopApi.ts';
import { asText } from '../../shared/looseValues.ts';
import { requireExamId, requireMindmapId } from './arguments.ts';

export const examHandlers: ChannelGroup<'exam'> = {
  'exam:listMaps': listMaps,
  'exam:start': (mindmapId) => start(requireMindmapId(mindmapId)),
  'exam:submit': (examId, answers, collectsCards) =>
    submit(
      requireExamId(examId),
      Array.isArray(answers)
        ? answers.map(({ ordinal, answer }) => ({ ordinal: Number(ordinal), answer: asText(answer) }))
        : [],
      collectsCards === true,
    ),
  'exam:history': (mindmapId) => listExams(requireMindmapId(mindmapId)),
};
