/** A round of flashcards: what the learner has answered and graded. */
import { batch, createSignal, onCleanup } from 'solid-js';
import type { Grade, ReviewCard, ReviewStats } from '../../shared/records/flashcard.ts';
import { createActions } from '../ui/actions.ts';
import { isOutOfReview } from '../ui/cardLabels.ts';
import type { HostData } from '../ui/hostData.ts';
import { createRound } from './round.ts';

/** Limits a review to the cards of one node, due or not. */
export interface ReviewedNode {
  id: number;
  title: string;
}

/** Cards from very old files don't know their answer: the learner reads the back and judges for himself. */
export const isCheckable = ({ correct_answer }: ReviewCard) => correct_answer !== '';

interface CardAnswer {
  /** Empty when he has only looked at the answer. */
  selected: string;
  correct: boolean;
  /** Null until the learner has said how well he remembered. */
  rating: Grade | null;
  /** When the card comes back, in Unix seconds; null until it has its grade. */
  nextReview: number | null;
}

const GONE = '刚才那张卡已经在别处删掉了，这一轮不再问它';
const AGAIN = 1;
const GOOD = 3;

/** `openSource` shows the card's node on the map, and tells whether it is still there. */
export function createCardRound(
  start: ReviewedNode | null,
  openSource: (card: ReviewCard) => Promise<boolean | null>,
  stats: HostData<ReviewStats>,
) {
  const [node, setNode] = createSignal(start);
  const [answers, setAnswers] = createSignal<ReadonlyMap<number, CardAnswer>>(new Map());
  /** Cards whose node the learner has opened before he answered. */
  const [peeked, setPeeked] = createSignal<ReadonlySet<number>>(new Set());
  /** A high grade for a peeked card, to be confirmed. */
  const [pendingGrade, setPendingGrade] = createSignal<Grade | null>(null);
  /** The node has cards, but none that is reviewed. */
  const [isAsleep, setAsleep] = createSignal(false);
  const actions = createActions();
  const round = createRound<ReviewCard>({
    read: async () => {
      const scope = node();
      actions.clearError();
      void stats.reload();
      const due = await desktopAPI.review.listDue(
        null,
        scope && { node_id: scope.id, include_not_due: true },
      );
      const cardsAtRest =
        scope && due.length === 0 ? await desktopAPI.review.listAll({ node_id: scope.id }) : [];
      setAsleep(cardsAtRest.length > 0);
      return due;
    },
    due: () => stats()?.due,
    failure: '加载到期卡片失败，请重试',
    onStart: () => {
      setAnswers(new Map());
      setPeeked(new Set<number>());
      setPendingGrade(null);
    },
  });
  const { items: cards, setItems: setCards, index, current, load } = round;
  const answer = () => answers().get(current()?.id ?? 0);
  /** How the round went with the cards that the learner hasn't taken out of review meanwhile. */
  const results = () => cards().flatMap((card) => (isOutOfReview(card) ? [] : [answers().get(card.id)]));

  function moveTo(next: number): void {
    round.moveTo(next);
    setPendingGrade(null);
  }

  function drop(cardId: number): void {
    batch(() => {
      round.drop(({ id }) => id === cardId);
      setAnswers((before) => new Map([...before].filter(([id]) => id !== cardId)));
      setPendingGrade(null);
    });
  }

  // A card that was answered on another device need not be asked again here.
  onCleanup(
    desktopAPI.onReviewChanged(({ card_id }) => {
      const isOpen = !answers().has(card_id) && cards().some(({ id }) => id === card_id);
      if (isOpen && !node() && !actions.busy) drop(card_id);
    }),
  );

  const note = (id: number, given: CardAnswer) => setAnswers((before) => new Map(before).set(id, given));

  const saveGrade = (card: ReviewCard, selected: string, rating: Grade) =>
    actions.run(
      'grade card',
      async () => {
        const { next_review } = await desktopAPI.review
          .grade({ card_id: card.id, rating })
          .catch((failure) => dropIfGone(card, failure));
        const correct = selected === card.correct_answer;
        note(card.id, { selected, correct, rating, nextReview: next_review });
      },
      (reason) => (reason === GONE ? GONE : '评分保存失败'),
    );

  /** Another device may have deleted it since the round began. */
  async function dropIfGone({ id }: ReviewCard, failure: unknown): Promise<never> {
    const known = await desktopAPI.review.collectedFlags([id]);
    if (id in known) throw failure;
    drop(id);
    throw new Error(GONE);
  }

  async function choose(option: string): Promise<void> {
    const card = current();
    if (!card || answer() || actions.busy) return;
    if (isCheckable(card) && option !== card.correct_answer) await saveGrade(card, option, AGAIN);
    else note(card.id, { selected: option, correct: true, rating: null, nextReview: null });
  }

  async function grade(rating: Grade, isSure = false): Promise<void> {
    const card = current();
    const given = answer();
    if (!card || !given || actions.busy) return;
    if (rating >= GOOD && peeked().has(card.id) && !isSure) {
      setPendingGrade(rating);
      return;
    }
    setPendingGrade(null);
    // Meanwhile the learner may have gone on by himself.
    if ((await saveGrade(card, given.selected, rating)) && current()?.id === card.id) moveTo(index() + 1);
  }

  const peek = (card: ReviewCard) =>
    actions.run(
      'open the source of a card',
      async () => {
        const found = await openSource(card);
        if (found === false) throw new Error('这张卡的出处知识点已经不在思维导图上了');
        if (found && !answers().has(card.id)) setPeeked((before) => new Set(before).add(card.id));
      },
      (reason) => reason,
    );

  const setImportance = (card: ReviewCard, importance: number) =>
    actions.run(
      'set flashcard importance',
      async () => {
        await desktopAPI.review.setImportance([card.id], importance);
        setCards(cards().map((each) => (each.id === card.id ? { ...each, importance } : each)));
      },
      () => '档位没改成，这张卡还是原来的重要程度；可以再选一次那一档',
    );

  const remove = (card: ReviewCard) =>
    actions.run(
      'delete flashcard',
      async () => {
        await desktopAPI.review.remove([card.id]);
        batch(() => {
          drop(card.id);
          moveTo(Math.min(index(), cards().length - 1));
        });
      },
      () => '删除失败，请重试',
    );

  return {
    node,
    cards,
    index,
    current,
    answer,
    /** The answers that have their grade. */
    graded: () => [...answers().values()].filter(({ rating }) => rating !== null),
    unanswered: () => results().filter((given) => !given).length,
    ungraded: () => results().filter((given) => given?.rating === null).length,
    /** When each forgotten card comes back, in Unix seconds. */
    returns: () => results().flatMap((given) => (given?.rating === AGAIN && given.nextReview) || []),
    /** How many of all cards come back today, as the forecast has them: what was hard does so, too. */
    laterToday(): number {
      const counts = node() ? undefined : stats();
      return counts ? counts.forecast[0]!.count - counts.due : 0;
    },
    isPeeked: () => peeked().has(current()?.id ?? 0),
    isAsleep,
    pendingGrade,
    cancelGrade: () => setPendingGrade(null),
    stats,
    loading: round.loading,
    busy: () => actions.busy,
    error: () => round.error() || actions.error,
    load,
    /** Leaves the one node for everything that is due. */
    showAllDue: () => {
      setNode(null);
      return load();
    },
    moveTo,
    advance: () => moveTo(index() + 1),
    choose,
    grade,
    peek,
    setImportance,
    remove,
  };
}

export type CardRound = ReturnType<typeof createCardRound>;
