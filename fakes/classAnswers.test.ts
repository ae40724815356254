import { readFileSync } from 'node:fs';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Engine, startEngine } from '../src/ai/engine.fixture.ts';
import { addLesson } from '../src/course/course.fixture.ts';
import { cutIntoSegments } from '../src/course/segments.ts';
import { getOrCreateCourse } from '../src/db/course/courses.ts';
import { insertSegments, listSegmentPlaces } from '../src/db/course/segments.ts';
import { listOutline } from '../src/db/maps/mindmaps.ts';
import { getSession } from '../src/db/sessions.ts';
import { listPreclass, startPreclass } from '../src/lesson/aiLearner.ts';
import { buddyAsk } from '../src/lesson/classmate.ts';
import { sendMessage, startSession } from '../src/lesson/controller.ts';
import { createSession } from '../src/lesson/sessions.ts';
import { renderMindmapOutline } from '../src/maps/outline.ts';
import { eventually } from '../src/shared/eventually.fixture.ts';

let engine: Engine;
beforeEach(async () => {
  engine = await startEngine();
  engine.provider('ok');
});
afterEach(() => engine.close());

test('a lesson of the sample book can be taken from its first word to its last', async () => {
  const root = engine.node({ title: '光合作用', node_type: 'root' });
  const name = '光合作用讲义.txt';
  const text = readFileSync(`${import.meta.dirname}/${name}`, 'utf8');
  const chapters = cutIntoSegments({ text }, 'txt', name);
  const { id: courseId } = getOrCreateCourse(1, '课');
  insertSegments(
    courseId,
    1,
    chapters.map(({ title, content }, chapter_index) => ({ title, chapter_index, source_text: content })),
  );
  const [, segment] = listSegmentPlaces(courseId);
  const lesson = addLesson(courseId, [{ segment_id: segment!.id }], { title: '叶绿体怎样捕获光能' });
  const { id } = createSession(courseId, root.mindmap_id, lesson.id);

  const first = await startSession(id);
  expect(first.reply!.action).toBe('preview_segment');
  const second = await sendMessage(id, { answer: '继续' });
  expect(second.reply!.playbill).toHaveLength(1);
  const [question] = await buddyAsk(id);
  const index = getSession(id)!.messages.findIndex(({ role }) => role === 'buddy');
  const relayed = { classmateQuestions: [question!.content], classmateIndices: [index] };
  const third = await sendMessage(id, { answer: '', ...relayed });
  expect(third.reply!.content).toMatch(/叶肉细胞里有几十个/);
  const fourth = await sendMessage(id, { answer: '继续' });
  expect(fourth.reply!.content).toMatch(/^接下来解决一个问题：色素吸收哪些光？/);

  startPreclass({ kb_id: 1, course_name: '课', session_id: id });
  await eventually(() => expect(listPreclass()[0]).toMatchObject({ state: 'done', message: null }));
  expect(renderMindmapOutline(listOutline(root.mindmap_id)).replace(/#\d+ /g, '')).toBe(`\
- 光合作用
  - 叶绿体怎样捕获光能
    - 光合作用发生在哪里
      - 叶肉细胞里有几十个到上百个叶绿体
    - 色素吸收哪些光
      - 多数植物的叶片看上去是绿色的
      - 用棱镜把白光分成彩虹
    - 光能怎样交给电子
      - 反应中心失去电子以后带正电
      - 思考`);
});
