import { For, type JSX, Show } from 'solid-js';
import type { LessonPlan, LessonPlanView, PlanStatus } from '../../shared/records/learning.ts';
import { DrawnMarkdown } from '../slides/DrawnMarkdown.tsx';
import type { HostData } from '../ui/hostData.ts';

interface LessonPlanPaneProps {
  view: HostData<LessonPlanView | null>;
  fontPx: number;
}

/** How the tutor means to teach the lesson. */
export function LessonPlanPane(props: LessonPlanPaneProps) {
  const plan = () => props.view()?.plan;
  return (
    <div class="class-view class-text class-plan" style={{ 'font-size': `${props.fontPx}px` }}>
      <Show
        when={plan()}
        fallback={
          <p class="class-note">
            {props.view.error || noPlanText(props.view()?.plan_status, props.view.loading)}
          </p>
        }
      >
        {(shown) => <Plan plan={shown()} />}
      </Show>
    </div>
  );
}

function noPlanText(status: PlanStatus | undefined, isLoading: boolean): string {
  if (isLoading) return '教案读取中…';
  if (status === 'drafting' || status === 'reviewing') return '这节课正在备课，备好了这里自动出现内容。';
  if (status === 'failed') return '这节课备课没成功。回对话页继续上课，它会再备一次。';
  return status === 'ready' ? '这节课没有教案内容。' : '这节课还没备课。开始上课后会自动备好。';
}

function Plan(props: { plan: LessonPlan }) {
  const nameOf = (n: number) => props.plan.steps.find((step) => step.n === n)?.name ?? `第 ${n} 步`;
  return (
    <>
      <Part text={props.plan.goal}>{(goal) => <p class="class-plan-goal">{goal}</p>}</Part>
      <Part text={props.plan.spine}>{(spine) => <p class="class-plan-spine">{spine}</p>}</Part>
      <Part text={props.plan.diagram}>
        {(diagram) => (
          <>
            <h3>骨架图</h3>
            <DrawnMarkdown text={diagram} />
          </>
        )}
      </Part>
      <Show when={props.plan.steps.length > 0}>
        <h3>讲解顺序 · 共 {props.plan.steps.length} 步</h3>
        <ol class="class-plan-steps">
          <For each={props.plan.steps}>
            {(step) => (
              <li>
                <strong>
                  <span>{step.n}</span>
                  {step.name}
                </strong>
                <dl>
                  <Fact label="基于" text={step.builds_on.map(nameOf).join('、')} />
                  <Fact label="回答" text={step.question} />
                  <Fact label="新名词" text={step.new_terms.filter((term) => term.trim()).join('、')} />
                  <For each={step.formulas}>{(formula) => <dd class="class-plan-formula">{formula}</dd>}</For>
                  <Fact label="别搞混" text={step.pitfall} />
                  <Fact label="讲完问" text={step.check} />
                </dl>
              </li>
            )}
          </For>
        </ol>
      </Show>
      <Part text={props.plan.exit_question}>
        {(question) => (
          <>
            <h3>下课要会答</h3>
            <p>{question}</p>
          </>
        )}
      </Part>
      <Show when={props.plan.reordered_from_source.length > 0}>
        <h3>这里不按原文顺序讲</h3>
        <ul>
          <For each={props.plan.reordered_from_source}>{(item) => <li>{item}</li>}</For>
        </ul>
      </Show>
    </>
  );
}

/** Older plans lack some of their parts. */
function Part(props: { text: string | undefined; children: (text: string) => JSX.Element }) {
  return <Show when={props.text?.trim()}>{(text) => props.children(text())}</Show>;
}

function Fact(props: { label: string; text: string | undefined }) {
  return (
    <Part text={props.text}>
      {(text) => (
        <div>
          <dt>{props.label}</dt>
          <dd>{text}</dd>
        </div>
      )}
    </Part>
  );
}
