import { createSignal, For, Show } from 'solid-js';
import type { GoalCourse, GoalSummary } from '../../../shared/records/studyPlan.ts';
import { firstClick } from '../../ui/firstClick.ts';
import { courseColor } from './dayTexts.ts';
import type { StudyPlan } from './studyPlan.ts';

/** The courses that are to be finished, and the choice of another one. */
export function GoalList(props: { plan: StudyPlan }) {
  return (
    <section class="goals-panel sheet">
      <h2>目标</h2>
      <Show
        when={props.plan.overview()?.goals.length !== 0}
        fallback={<p>还没有目标。下面选一门课，把它上完就是一个目标。</p>}
      >
        <ul class="goals-list">
          <For each={props.plan.overview()?.goals}>
            {(goal) => (
              <li style={{ '--course': courseColor(props.plan, goal.course_id) }}>
                <strong>{goal.course_name}</strong>
                <button
                  type="button"
                  class="btn btn-ghost btn-small"
                  disabled={props.plan.busy}
                  onClick={firstClick(() => props.plan.removeGoal(goal))}
                >
                  撤掉
                </button>
                <div class="progress-bar">
                  <span style={{ width: `${(goal.lessons_done / goal.lessons_total) * 100 || 0}%` }} />
                </div>
                <small>{describeGoal(goal)}</small>
              </li>
            )}
          </For>
        </ul>
      </Show>
      <AddGoal plan={props.plan} />
      <Show when={props.plan.courses()?.length === 0}>
        <p>课程来自知识库：先到那里上传文档，再点「划课」。</p>
      </Show>
    </section>
  );
}

function AddGoal(props: { plan: StudyPlan }) {
  const [chosen, setChosen] = createSignal('');
  const open = () => props.plan.courses()?.filter((course) => !course.chosen) ?? [];

  const add = async (event: Event) => {
    event.preventDefault();
    if (await props.plan.addGoal(chosen() === '' ? null : Number(chosen()))) setChosen('');
  };

  return (
    <form class="goals-add" onSubmit={add}>
      <select
        class="form-input"
        aria-label="选一门课"
        disabled={props.plan.busy || open().length === 0}
        value={chosen()}
        onChange={(event) => setChosen(event.currentTarget.value)}
      >
        <option value="">
          {props.plan.courses() && open().length === 0 ? '没有可选的课程了' : '选一门课'}
        </option>
        <For each={open()}>{(course) => <option value={course.id}>{describeCourse(course)}</option>}</For>
      </select>
      <button type="submit" class="btn" disabled={props.plan.busy}>
        定为目标
      </button>
    </form>
  );
}

function describeGoal({ undivided, lessons_done, lessons_total, finish_day }: GoalSummary): string {
  if (undivided) return '课还没划完 · 到知识库点「划课」，划完这里就出预计哪天上完';
  const progress = `已上 ${lessons_done} / ${lessons_total} 节`;
  if (finish_day) return `${progress} · 预计 ${finish_day} 上完`;
  return lessons_done === lessons_total ? `${progress} · 这门课已经上完了` : progress;
}

const describeCourse = ({ name, lessons }: GoalCourse) =>
  `${name}（${lessons > 0 ? `${lessons} 节` : '原文待排'}）`;
