import GraduationCap from 'lucide-solid/icons/graduation-cap';
import { Show } from 'solid-js';
import type { ScheduleProgress } from '../../shared/records/learning.ts';
import { describeCourse } from './course.ts';

interface CourseBarProps {
  status: ScheduleProgress;
  canDivide: boolean;
  onDivide: () => void;
  onLearn: () => void;
}

/** How far the documents have become lessons, with the two next steps. */
export function CourseBar(props: CourseBarProps) {
  return (
    <section class="library-course">
      <GraduationCap size={18} />
      <div>
        <p>{describeCourse(props.status)}</p>
        <Show when={props.status.error}>
          <p class="library-course-problem">{props.status.error}</p>
        </Show>
      </div>
      <Show when={props.canDivide}>
        <button
          type="button"
          class="btn btn-small"
          disabled={props.status.running}
          onClick={() => props.onDivide()}
        >
          {props.status.running ? '正在划课…' : '划课'}
        </button>
      </Show>
      <Show when={props.status.lessons > 0}>
        <button type="button" class="btn btn-primary btn-small" onClick={() => props.onLearn()}>
          学习
        </button>
      </Show>
    </section>
  );
}
