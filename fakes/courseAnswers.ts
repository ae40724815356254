/** Lessons and their plans, made of the headings of the user's own document. */
import type { Answer } from './answer.ts';

export const COURSE_ANSWERS: Answer[] = [
  { fits: /^\{"window":/, answer: (prompt) => ({ lessons: JSON.parse(prompt).window.flatMap(lessonsOf) }) },
  { fits: /^【本课原文】/, answer: planOf },
];

interface WindowSegment {
  segment_id: number;
  title: string;
  source_text: string;
}

/** A whole book falls into its sections, a chapter stays together. */
function lessonsOf({ segment_id, title, source_text }: WindowSegment) {
  const sections = Array.from(source_text.matchAll(/^## +(.+)$/gm), ([, heading]) => heading!.trim());
  const lesson = (name: string, length: number, segment: object) => ({
    title: withoutNumber(name),
    goal: `不看书，能说清「${withoutNumber(name)}」，并答对这一课的思考题`,
    est_minutes: Math.min(60, 20 + 5 * Math.ceil(length / 500)),
    segments: [{ segment_id, ...segment }],
  });
  if (sections.length < 2) return [lesson(title, source_text.length, { role: 'main' })];
  const length = source_text.length / sections.length;
  return sections.map((name) => lesson(name, length, { role: 'part', range_hint: name }));
}

function planOf(prompt: string) {
  const headings = Array.from(prompt.matchAll(/^(?:#{2,6}|\d+\.\d+) +(.+)$/gm), ([, heading]) =>
    heading!.trim(),
  );
  const title = /^【原文片段：(.*?)】/m.exec(prompt)?.[1] ?? '';
  const names = headings.length > 0 ? headings.slice(0, 8) : [withoutNumber(title)];
  return {
    goal: `不看书，能依次说清：${names.join('；')}`,
    spine: names.join(' → '),
    diagram: ['```mermaid', 'flowchart LR', ...names.map(station), '```'].join('\n'),
    steps: names.map((name, index) => ({
      n: index + 1,
      name,
      question: `${name}？`,
      builds_on: index === 0 ? [] : [index],
      new_terms: [],
      check: `用自己的话说一说：${name}？`,
    })),
    exit_question: /^思考：(.+)$/m.exec(prompt)?.[1] ?? `${names.at(-1)}？`,
  };
}

function station(name: string, index: number): string {
  const link = index === 0 ? '' : `S${index - 1} --> `;
  return `  ${link}S${index}["${name.replaceAll('"', '')}"]`;
}

function withoutNumber(heading: string): string {
  return heading.replace(/^(?:第[^章节]+[章节]|[\d.]+)\s+/, '');
}
