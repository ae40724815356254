import { createMemo, Show } from 'solid-js';
import { createActions } from '../ui/actions.ts';
import { ErrorLine } from '../ui/ErrorLine.tsx';
import { createHostData } from '../ui/hostData.ts';
import type { LearningController } from './learningSession.ts';

/** Where words that were taken back still stand, until the class goes on. */
export function TakenBack(props: { learning: LearningController }) {
  const { learningState, turnUndo } = props.learning;
  const sessionId = () => learningState().session?.id ?? 0;
  const turns = () => learningState().session?.taken_back ?? [];
  const onMap = createMemo(() => turns().filter((turn) => turnUndo.changesHere(turn).length > 0));
  const nodes = () =>
    new Set(onMap().flatMap((turn) => turnUndo.changesHere(turn).map(({ nodeId }) => nodeId)));

  const asked = createMemo(() =>
    turns()
      .flatMap(({ quiz }) => quiz?.questions.map(({ card_id }) => card_id) ?? [])
      .join(),
  );
  const stored = createHostData(
    'flashcards of what was taken back',
    (ids) => desktopAPI.review.collectedFlags(ids.split(',').map(Number)),
    { of: () => asked() || null, on: [desktopAPI.onReviewChanged] },
  );
  const flashcards = () => Object.keys(stored() ?? {}).map(Number);

  const places = () =>
    [
      nodes().size > 0 && `导图的 ${nodes().size} 张卡片`,
      flashcards().length > 0 && `${flashcards().length} 张闪卡`,
    ].filter(Boolean);
  const canRemove = () => onMap().length === 0 || turnUndo.canTakeBack(sessionId(), onMap().at(-1)!);
  const actions = createActions();
  const settle = () => desktopAPI.learning.forgetTakenBack(sessionId());
  const remove = async () => {
    const cards = flashcards();
    if (!(await turnUndo.takeBack(sessionId(), onMap()))) return;
    if (cards.length > 0) await desktopAPI.review.remove(cards);
    await settle();
  };

  return (
    <Show when={places().length > 0}>
      <p class="class-changes" role="status">
        撤回的内容还留在{places().join('和 ')}里。
        <span>
          <Show when={canRemove()}>
            <button
              type="button"
              title="这些卡片也不要了"
              onClick={() => actions.run('remove what was taken back', remove)}
            >
              撤销
            </button>
          </Show>
          <button
            type="button"
            title="卡片留着，关闭提示"
            onClick={() => actions.run('keep what was taken back', settle)}
          >
            关闭
          </button>
        </span>
      </p>
      <ErrorLine text={actions.error} />
    </Show>
  );
}
