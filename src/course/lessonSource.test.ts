import { expect, it } from 'vitest';
import { insertSegments, listSegmentPlaces } from '../db/course/segments.ts';
import { useTemporaryDatabase } from '../db/temporaryDatabase.fixture.ts';
import { lessonSourceText } from './lessonSource.ts';

useTemporaryDatabase();

it('shows of a whole book only the sections that the lesson names, if it names any', () => {
  const sections = '## 3.2 光合作用的意义\n固定\n### 细节\n还原\n## 3.3 呼吸\n别的';
  const text = `# 光合作用\n${'长'.repeat(50_000)}\n${sections}`;
  insertSegments(1, 1, [{ chapter_index: 0, title: '讲义', source_text: text }]);
  const segment_id = listSegmentPlaces(1)[0]!.id;
  const sourceOf = (range_hint: string) =>
    lessonSourceText({ segment_refs: [{ segment_id, role: 'part', range_hint }] });

  expect(sourceOf('3.2 光合作用的意义；3.4')).toBe(`\
【原文片段：讲义】（只讲指定范围）
本课只用到其中：3.2 光合作用的意义；3.4
光合作用 > 3.2 光合作用的意义

固定

光合作用 > 3.2 光合作用的意义 > 细节

还原`);
  expect(sourceOf('后半章')).toBe(`【原文片段：讲义】（只讲指定范围）\n本课只用到其中：后半章\n${text}`);
});
