import './courseTable.css';
import { For, Show } from 'solid-js';
import type { KnowledgeBase } from '../../shared/records/knowledge.ts';
import { LEARNING_LANGUAGES, type LearningLanguage } from '../../shared/records/settings.ts';
import { AgentPicker } from '../panel/AgentPicker.tsx';
import { ErrorLine } from '../ui/ErrorLine.tsx';
import { createHostData } from '../ui/hostData.ts';
import { readSetting, saveSetting } from '../ui/pageSettings.ts';
import type { Workspace } from '../workspace/workspace.ts';
import { AfterClass } from './AfterClass.tsx';
import { createCourseList } from './courseList.ts';
import { LessonTable } from './LessonTable.tsx';
import type { LearningController } from './learningSession.ts';

interface CourseTableProps {
  ws: Workspace;
  learning: LearningController;
  /** The table is what the user sees now. */
  inView: boolean;
}

/** What can be taught on this map, by whom and in which language. */
export function CourseTable(props: CourseTableProps) {
  const courses = createCourseList(props.ws.mindmapId, () => props.inView);
  const { bases, base, course } = courses;
  const isBusy = () => props.learning.opening();

  return (
    <div class="course-table">
      <Show when={props.learning.learningState().endedCourse}>
        {(courseId) => <AfterClass courseId={courseId()} />}
      </Show>
      <p class="course-table-intro">
        选择知识库，从会话或片段开始上课
        <span>当前导图：{props.ws.title() || '未命名'}</span>
      </p>
      <div class="course-table-setup">
        <label class="form-group">
          <span>知识库</span>
          <select
            class="form-input"
            disabled={isBusy() || !base()}
            onChange={({ currentTarget }) => courses.chooseBase(Number(currentTarget.value))}
          >
            <For each={bases()}>
              {({ id, name }: KnowledgeBase) => (
                <option value={id} selected={id === base()?.id}>
                  {name}
                </option>
              )}
            </For>
          </select>
        </label>
        <LanguageSelect disabled={isBusy()} inView={props.inView} />
        <p class="class-note">AI 用所选语言讲解；教材原文不是这种语言时，先译成这种语言再讲。</p>
        <AgentPicker surface="learning" label="谁来上课" />
      </div>
      <ErrorLine text={bases.error || course.error} />
      <Show when={bases()?.length === 0}>
        <p class="class-note">没有可用的知识库，请先去知识库页面上传文档。</p>
      </Show>
      <Show when={base() && course.loading}>
        <p class="class-note">加载课程中…</p>
      </Show>
      <Show when={course()?.lessons.length === 0}>
        <p class="class-note">这门课还没有课。到知识库打开这门课，点「划课」，划完回来就能上课。</p>
      </Show>
      <Show when={course()?.lessons.length}>
        <LessonTable mindmapId={props.ws.mindmapId} courses={courses} learning={props.learning} />
      </Show>
    </div>
  );
}

function LanguageSelect(props: { disabled: boolean; inView: boolean }) {
  // Read again each time: another device may have changed it.
  const language = createHostData('learning language', () => readSetting('learning_language'), {
    of: () => props.inView,
    keepsLast: true,
  });
  const save = (value: LearningLanguage) => {
    language.change(() => value);
    saveSetting('learning_language', value).catch((error) =>
      console.error('Failed to save learning language:', error),
    );
  };
  return (
    <label class="form-group">
      <span>学习语言</span>
      <select
        class="form-input"
        disabled={props.disabled}
        onChange={({ currentTarget }) => save(currentTarget.value as LearningLanguage)}
      >
        <For each={Object.entries(LEARNING_LANGUAGES)}>
          {([value, label]) => (
            <option value={value} selected={value === (language() ?? 'zh')}>
              {label}
            </option>
          )}
        </For>
      </select>
    </label>
  );
}
