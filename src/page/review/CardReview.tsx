import { Match, Show, Switch } from 'solid-js';
import { formatDueAt } from '../ui/cardLabels.ts';
import { CardQuestion } from './CardQuestion.tsx';
import type { CardRound } from './cardRound.ts';
import { RoundDone } from './RoundDone.tsx';

/** The second half of the review panel: the card that is asked, or what comes before and after a round. */
export function CardReview(props: { round: CardRound }) {
  const { round } = props;
  return (
    <Switch fallback={<NothingDue round={round} />}>
      <Match when={round.current()}>
        {(card) => (
          <>
            <div class="round-progress">
              <span>
                {round.index() + 1} / {round.cards().length}
              </span>
              <span>已复习 {round.graded().length}</span>
            </div>
            <CardQuestion round={round} card={card()} />
          </>
        )}
      </Match>
      <Match when={round.cards().length > 0}>
        <CardsDone round={round} />
      </Match>
    </Switch>
  );
}

function CardsDone(props: { round: CardRound }) {
  const { round } = props;
  const forgotten = () => round.graded().filter(({ rating }) => rating === 1);
  const left = () =>
    [
      round.unanswered() > 0 && `${round.unanswered()} 张没答`,
      round.ungraded() > 0 && `${round.ungraded()} 张没评分`,
    ]
      .filter(Boolean)
      .join('、');
  return (
    <RoundDone
      title={round.node() ? '这个知识点的闪卡已复习完' : '本轮到期卡片已全部复习'}
      left={left()}
      returns={round.laterToday() > 0 ? [round.stats()!.next_due!] : round.returns()}
      returning={round.laterToday() > 0 ? `还有 ${round.laterToday()} 张` : ''}
      hasAnswers={round.graded().length > 0}
      lookBack="回看本轮卡片"
      onLookBack={() => round.moveTo(round.cards().length - 1)}
      again={round.node() ? '再复习一遍' : '再查一次到期'}
      onAgain={() => round.load()}
    >
      本轮复习 {round.graded().length} 张，其中 {forgotten().length} 张标记为「忘记」
    </RoundDone>
  );
}

function NothingDue(props: { round: CardRound }) {
  const isWithoutCards = () => props.round.node() && !props.round.isAsleep();
  const nextDue = () => (props.round.node() ? null : props.round.stats()?.next_due);
  return (
    <div class="empty-state">
      <Show
        when={isWithoutCards()}
        fallback={
          <>
            <h3>当前没有到期的闪卡</h3>
            <p>
              <Show
                when={nextDue()}
                fallback="闪卡要点「收藏」才排进复习。新卡上课答完随堂测验就有了；已经在的卡到闪卡页选「只看未收藏」，勾一批点「收藏所选」。"
              >
                {(time) => `下一张${formatDueAt(time())}到期。`}
              </Show>
            </p>
          </>
        }
      >
        <h3>这个知识点还没有闪卡</h3>
        <p>回到导图，点开这个节点的闪卡面板，可以让 AI 按缺失考点补卡。</p>
      </Show>
    </div>
  );
}
