/** One learner before one map's exam: what stage he has reached, and what he has written. */
import { createSignal } from 'solid-js';
import type { ExamMap, ExamPaper } from '../../../shared/records/exam.ts';
import { keepDraft, readDraft } from '../../ui/draft.ts';
import { cleanChannelError } from '../../ui/text.ts';

type ExamPhase = 'loading' | 'confirm' | 'paper' | 'grading' | 'result' | 'failed';

type Answers = Record<number, string>;

/** Until it is graded: a slip of the finger closes the dialog, and twenty minutes of writing must stay. */
const draftName = (paperId: number) => `exam/${paperId}`;

export function createSitting(mindmapId: number) {
  const [phase, setPhase] = createSignal<ExamPhase>('loading');
  const [map, setMap] = createSignal<ExamMap>();
  const [paper, setPaper] = createSignal<ExamPaper>();
  const [gradedPapers, setGradedPapers] = createSignal<ExamPaper[]>([]);
  const [answers, setAnswers] = createSignal<Answers>({});
  const [error, setError] = createSignal('');

  const show = (next: ExamPaper, at: ExamPhase) => {
    setPaper(next);
    setAnswers({ ...answersByOrdinal(next), ...readDraft<Answers>(draftName(next.id)) });
    setPhase(at);
  };
  const step = async (during: ExamPhase, afterFailure: ExamPhase, work: () => Promise<void>) => {
    setPhase(during);
    setError('');
    try {
      await work();
    } catch (cause) {
      console.error('Failed to go on with the exam:', cause);
      setError(cleanChannelError(cause));
      setPhase(afterFailure);
    }
  };

  void step('loading', 'failed', async () => {
    const [maps, papers] = await Promise.all([
      desktopAPI.exam.listMaps(),
      desktopAPI.exam.history(mindmapId),
    ]);
    setMap(maps.find(({ mindmap_id }) => mindmap_id === mindmapId));
    setGradedPapers(papers.filter(({ status }) => status === 'graded'));
    const open = papers.find(({ status }) => status !== 'graded');
    if (!open) return void setPhase('confirm');
    if (open.status === 'failed') setError(open.error);
    show(open, 'paper');
  });

  return {
    phase,
    map,
    paper,
    gradedPapers,
    answers,
    error,
    writtenCount: () => Object.values(answers()).filter((text) => text.trim() !== '').length,
    write(ordinal: number, text: string): void {
      keepDraft(draftName(paper()!.id), setAnswers({ ...answers(), [ordinal]: text }));
    },
    start: () => step('loading', 'failed', async () => show(await desktopAPI.exam.start(mindmapId), 'paper')),
    submit: () =>
      step('grading', 'paper', async () => {
        const { id, answers: questions } = paper()!;
        const texts = questions.map(({ ordinal }) => ({ ordinal, answer: answers()[ordinal] ?? '' }));
        // The learner is told that new cards will come up in review, and only collected ones do.
        const graded = await desktopAPI.exam.submit(id, texts, true);
        keepDraft(draftName(id), null);
        setGradedPapers((before) => [graded, ...before]);
        show(graded, 'result');
      }),
    showLastResult: () => show(gradedPapers()[0]!, 'result'),
  };
}

export type Sitting = ReturnType<typeof createSitting>;

const answersByOrdinal = (paper: ExamPaper): Answers =>
  Object.fromEntries(paper.answers.map(({ ordinal, answer }) => [ordinal, answer]));
