/** Free talk about a map from the photosynthesis material, what of it goes onto the map, and the map put in order. */
import type { ChatMessage } from '../src/shared/records/prompt.ts';
import type { Answer } from './answer.ts';
import {
  ANSWER,
  EXPANSION,
  PHOTOSYNTHESIS_MAP,
  type SampleNode,
  type SampleSlide,
} from './photosynthesis.ts';
import { byLikeness } from './textAnswers.ts';

export const TALK_ANSWERS: Answer[] = [
  { fits: /^\[用户\]/, answer: talk },
  { fits: /^【整理这一段】/, answer: (_, messages) => ({ node_proposals: cardsOf(messages) }) },
  { fits: /^\{"mindmap_tree"/, answer: tidy },
];

const slidesOf = ({ slides, children = [] }: SampleNode): SampleSlide[] => [
  ...slides,
  ...children.flatMap(slidesOf),
];
const SLIDES = [...ANSWER, ...[...PHOTOSYNTHESIS_MAP, ...EXPANSION].flatMap(slidesOf)];

function talk(prompt: string): object {
  const slide = byLikeness(prompt, SLIDES, (each) => each.title + spoken(each))[0]!;
  return { reply: `**${slide.title}**\n\n${spoken(slide)}`, session_title: slide.title.slice(0, 12) };
}

const spoken = ({ steps }: SampleSlide) => steps.map(({ say }) => say).join('');

/** One card for each answer that the map doesn't have yet. */
function cardsOf(messages: ChatMessage[]): object[] {
  const map = messages.find(({ content }) => content.startsWith('【思维导图全貌】'))!.content;
  const nodes = Array.from(map.matchAll(/^ *- #(\d+) (.*)$/gm), ([, id, title]) => ({ id, title: title! }));
  const said = SLIDES.filter(
    ({ title }) =>
      messages.some(({ role, content }) => role === 'assistant' && content.startsWith(`**${title}**`)) &&
      !nodes.some((node) => node.title === title),
  );
  return said.map((slide, index) => ({
    type: 'create',
    title: slide.title,
    content: slide.steps[0]!.say,
    parent_id: Number(byLikeness(slide.title, nodes, ({ title }) => title)[0]!.id),
    slides: [slide],
    teach_order: index + 1,
  }));
}

interface Line {
  /** A card's id, or the key of a group. */
  ref: number | string;
  title: string;
  children: Line[];
}

const MOST_CHILDREN = 7;
const MOST_CHANGES = 60;

/** What is called after its sibling goes below it, and long rows are gathered into groups, as many as a round may bring. */
function tidy(prompt: string): object {
  const lines = readTree(JSON.parse(prompt).mindmap_tree);
  const moves: object[] = [];
  const new_groups: object[] = [];
  const changes = () => moves.length + new_groups.length;
  for (const { ref, children } of lines) {
    const loose = children.filter((child) => {
      const topic = children.find((each) => each !== child && child.title.startsWith(each.title));
      if (!topic || typeof child.ref === 'string' || changes() >= MOST_CHANGES) return true;
      moves.push({ node_id: child.ref, to_parent: topic.ref, reason: `判据 4：它说的是「${topic.title}」` });
      return false;
    });
    const cards = loose.filter((child) => typeof child.ref === 'number');
    if (loose.length <= MOST_CHILDREN || changes() + MOST_CHILDREN + 1 > MOST_CHANGES) continue;
    const gathered = cards.slice(0, MOST_CHILDREN);
    const key = `k${new_groups.length}`;
    new_groups.push({ key, title: `${gathered[0]!.title}等`, under: ref, reason: '判据 11：一层超过 7 个' });
    for (const { ref: node_id } of gathered) moves.push({ node_id, to_parent: key, reason: '判据 11' });
  }
  const gaps = [{ title: '光合作用的意义', why: '讲完过程，还没说它对生物圈有什么用', under: lines[0]!.ref }];
  return { new_groups, moves, ...(changes() < MOST_CHANGES && { gaps }) };
}

function readTree(outline: string): Line[] {
  const open: Line[] = [];
  return Array.from(
    outline.matchAll(/^( *)- (?:#(\d+) |(g\d+:\S+?)「)(.*)$/gm),
    ([, indent, id, key, rest]) => {
      const line = { ref: key ?? Number(id), title: rest!.split(/[｜」]/)[0]!, children: [] };
      const level = indent!.length / 2;
      open.splice(level, open.length, line);
      open[level - 1]?.children.push(line);
      return line;
    },
  );
}
