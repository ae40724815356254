/** One learner before one map's exam: its papers as the host has them, and what he is writing. */
import { createEffect, createMemo, createSignal, on, onCleanup } from 'solid-js';
import type { ExamAnswer, ExamPaper } from '../../../shared/records/exam.ts';
import { createActions } from '../../ui/actions.ts';
import { keepDraft, readDraft } from '../../ui/draft.ts';
import { createHostData } from '../../ui/hostData.ts';

type ExamPhase = 'loading' | 'confirm' | 'paper' | 'grading' | 'result' | 'failed';

type Answers = Record<number, string>;

/** Until it is handed in: a slip of the finger closes the dialog, and twenty minutes of writing must stay. */
const draftName = (paperId: number) => `exam/${paperId}`;

export function createSitting(mindmapId: number) {
  const map = createHostData('exam readiness', async () => {
    const maps = await desktopAPI.exam.listMaps();
    return maps.find(({ mindmap_id }) => mindmap_id === mindmapId) ?? null;
  });
  // A paper is set and graded to the end also when the dialog is closed, and whichever device has asked for it.
  const papers = createHostData('exams', () => desktopAPI.exam.history(mindmapId), {
    on: [desktopAPI.onTaskCreated, desktopAPI.onTaskComplete, desktopAPI.onTaskError],
  });
  const setting = createActions();
  const handingIn = createActions();

  const openPaper = () => papers()?.find(({ status }) => status !== 'graded');
  const gradedPapers = () => papers()?.filter(({ status }) => status === 'graded') ?? [];
  /** Its marks are shown once it has them. */
  const [resultId, setResultId] = createSignal<number>();
  const result = () => gradedPapers().find(({ id }) => id === resultId());

  const [written, setWritten] = createSignal<Answers>({});
  /** With what another device has handed in of a paper that could not be graded. */
  const answers = () => ({ ...answersByOrdinal(openPaper()), ...written() });
  createEffect(
    on(
      createMemo(() => openPaper()?.id),
      (id) => {
        if (id === undefined) return;
        setResultId(id);
        setWritten(readDraft<Answers>(draftName(id)) ?? {});
      },
    ),
  );
  // Another window of this browser may write on the same paper, and hand it in.
  const takeDraft = () => {
    const paper = openPaper();
    if (paper) setWritten({ ...written(), ...readDraft<Answers>(draftName(paper.id)) });
  };
  window.addEventListener('storage', takeDraft);
  onCleanup(() => window.removeEventListener('storage', takeDraft));

  /** What was written here of a paper that was handed in on another device. */
  const unsent = (paper: ExamPaper): Answers => {
    const draft = readDraft<Answers>(draftName(paper.id)) ?? {};
    const isUnsent = ({ ordinal, answer }: ExamAnswer) =>
      Boolean(draft[ordinal]?.trim()) && draft[ordinal] !== answer;
    return Object.fromEntries(
      paper.answers.filter(isUnsent).map(({ ordinal }) => [ordinal, draft[ordinal]!]),
    );
  };
  createEffect(() => {
    for (const paper of gradedPapers()) {
      const rest = unsent(paper);
      keepDraft(draftName(paper.id), Object.keys(rest).length > 0 ? rest : null);
    }
  });

  const phase = (): ExamPhase => {
    if (setting.busy) return 'loading';
    const paper = openPaper();
    if (paper) return handingIn.busy || paper.status === 'grading' ? 'grading' : 'paper';
    if (setting.error) return 'failed';
    if (result()) return 'result';
    if (papers.loading || map.loading) return 'loading';
    return papers() && map() !== undefined ? 'confirm' : 'failed';
  };

  return {
    phase: createMemo(phase),
    map,
    paper: () => openPaper() ?? result(),
    gradedPapers,
    answers,
    unsent,
    error(): string {
      const paper = openPaper();
      if (!paper) return setting.error || papers.error || map.error;
      return handingIn.error || (paper.status === 'failed' ? paper.error : '');
    },
    writtenCount: () => Object.values(answers()).filter((text) => text.trim() !== '').length,
    write(ordinal: number, text: string): void {
      const name = draftName(openPaper()!.id);
      setWritten({ ...written(), [ordinal]: text });
      // Another window may have written since this one was told.
      keepDraft(name, { ...readDraft<Answers>(name), [ordinal]: text });
    },
    start: () =>
      setting.run('set an exam', async () => {
        await desktopAPI.exam.start(mindmapId);
        await papers.reload();
      }),
    submit: () =>
      handingIn.run('hand in an exam', async () => {
        const { id, answers: questions } = openPaper()!;
        const texts = questions.map(({ ordinal }) => ({ ordinal, answer: answers()[ordinal] ?? '' }));
        try {
          // The learner is told that new cards will come up in review, and only collected ones do.
          await desktopAPI.exam.submit(id, texts, true);
        } finally {
          await papers.reload();
        }
      }),
    showLastResult: () => setResultId(gradedPapers()[0]!.id),
  };
}

export type Sitting = ReturnType<typeof createSitting>;

const answersByOrdinal = (paper?: ExamPaper): Answers =>
  Object.fromEntries(paper?.answers.map(({ ordinal, answer }) => [ordinal, answer]) ?? []);
