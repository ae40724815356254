import { Match, Show, Switch } from 'solid-js';
import type { RecallDueItem } from '../../shared/records/recall.ts';
import { RecallGradeLine } from '../talks/recall/RecallGradeLine.tsx';
import { Chip } from '../ui/Chip.tsx';
import { usePhone } from '../ui/narrowScreen.ts';
import type { NodeRound } from './nodeRound.ts';
import { RoundDone } from './RoundDone.tsx';
import { RoundSteps } from './RoundSteps.tsx';

interface NodeReviewProps {
  round: NodeRound;
  /** The recall of the current one is under way beside the map. */
  isRecalling: boolean;
  /** The panel in which he recalls is not folded. */
  isTalkOpen: boolean;
  onStart: () => void;
  onLocate: () => void;
}

/** The first half of the review panel: the knowledge point to recall, or what comes before and after a round. */
export function NodeReview(props: NodeReviewProps) {
  const { round } = props;
  return (
    <Switch fallback={<NothingDue />}>
      <Match when={round.current()}>
        {(item) => (
          <>
            <div class="round-progress">
              <span>
                {round.index() + 1} / {round.items().length}
              </span>
              <span>已回想 {round.grades().size}</span>
            </div>
            <Item {...props} item={item()} />
          </>
        )}
      </Match>
      <Match when={round.items().length > 0}>
        <NodesDone round={round} />
      </Match>
    </Switch>
  );
}

function Item(props: NodeReviewProps & { item: RecallDueItem }) {
  const { round } = props;
  const isPhone = usePhone();
  const talkPlace = () => (isPhone() ? '「回想」那一格' : '左边那一格');
  const isLast = () => round.index() === round.items().length - 1;
  const next = () => round.moveTo(round.index() + 1);
  return (
    <>
      <article class="review-card">
        <p class="review-card-head">
          <Chip title="在这张思维导图上把这个知识点摆到画面中间" onClick={props.onLocate}>
            {sourceLabel(props.item)} ◎
          </Chip>
        </p>
        <p class="review-front">{round.title()}</p>
        <Switch
          fallback={
            <>
              <p>这个节点讲了什么、它下面挂着哪些分支，一条一条说给{talkPlace()}听。</p>
              <div class="round-actions">
                <button type="button" class="btn btn-primary" onClick={() => props.onStart()}>
                  开始回想
                </button>
                <button type="button" class="btn" onClick={next}>
                  跳过这个知识点
                </button>
              </div>
            </>
          }
        >
          <Match when={props.isRecalling}>
            <p>回想在{talkPlace()}里进行：讲到哪一条，画布上就把那一条亮出来。</p>
            <Show when={!props.isTalkOpen}>
              <button type="button" class="btn btn-primary" onClick={() => props.onStart()}>
                继续回想
              </button>
            </Show>
          </Match>
          <Match when={round.grade()}>
            {(grade) => (
              <>
                <RecallGradeLine grade={grade()} />
                <button type="button" class="btn btn-primary" onClick={next}>
                  {isLast() ? '完成本轮' : '继续下一个知识点'}
                </button>
              </>
            )}
          </Match>
        </Switch>
      </article>
      <footer class="review-tools">
        <RoundSteps round={round} isLast={isLast()} unit="个知识点" kept="判分结果留着" onNext={next} />
      </footer>
    </>
  );
}

function sourceLabel({ mindmap_title, parent_title }: RecallDueItem): string {
  const place = parent_title ? `挂在 ${parent_title} 下面` : '这张图的头一格';
  return `来自 · ${mindmap_title} · ${place}`;
}

function NodesDone(props: { round: NodeRound }) {
  const { round } = props;
  const forgotten = () => [...round.grades().values()].filter(({ rating }) => rating === 1);
  const left = () => round.items().length - round.grades().size;
  return (
    <RoundDone
      title="本轮到期知识点已全部回想"
      left={left() > 0 ? `${left()} 个没回想` : ''}
      returns={forgotten().flatMap(({ next_review }) => next_review ?? [])}
      hasAnswers={round.grades().size > 0}
      lookBack="回看本轮知识点"
      onLookBack={() => round.moveTo(round.items().length - 1)}
      again="再查一次到期"
      onAgain={() => round.load()}
    >
      本轮回想 {round.grades().size} 个，其中 {forgotten().length} 个判成「忘记」
    </RoundDone>
  );
}

function NothingDue() {
  return (
    <div class="empty-state">
      <h3>当前没有到期的知识点</h3>
      <p>
        在思维导图上点开一个节点，用「主动回想」把记得的一条一条说出来。排期一旦建立，到期的知识点就会出现在这里。
      </p>
    </div>
  );
}
