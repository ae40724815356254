/** For tests: a lesson of the sample book on an empty map, and a class that attends it. */
import { readFileSync } from 'node:fs';
import type { Engine } from '../src/ai/engine.fixture.ts';
import { addLesson } from '../src/course/course.fixture.ts';
import { getOrCreateCourse } from '../src/db/course/courses.ts';
import { insertSegments, listSegmentPlaces } from '../src/db/course/segments.ts';
import { cutIntoSegments } from '../src/kb/segments/cutIntoSegments.ts';
import { createSession } from '../src/lesson/sessions.ts';

export function openSampleLesson(engine: Engine): { mindmapId: number; sessionId: number } {
  const { mindmap_id } = engine.node({ title: '光合作用', node_type: 'root' });
  const name = '光合作用讲义.txt';
  const text = readFileSync(`${import.meta.dirname}/${name}`, 'utf8');
  const chapters = cutIntoSegments({ text }, 'txt', name);
  const { id: courseId } = getOrCreateCourse(1, '课');
  insertSegments(
    courseId,
    1,
    chapters.map(({ title, content }, chapter_index) => ({ title, chapter_index, source_text: content })),
  );
  const [first] = listSegmentPlaces(courseId);
  const lesson = addLesson(courseId, [{ segment_id: first!.id }], { title: '叶绿体怎样捕获光能' });
  return { mindmapId: mindmap_id, sessionId: createSession(courseId, mindmap_id, lesson.id).id };
}
