/**
 * The people of a class: a tutor who turns the lesson's own text into cards, paragraph by paragraph, a classmate, and an AI
 * that sits in the learner's seat.
 */
import type { ChatMessage } from '../src/shared/records/prompt.ts';
import type { Answer } from './answer.ts';
import type { SampleSlide } from './photosynthesis.ts';
import { byLikeness, sentencesOf, shortTitle, slidesFromText } from './textAnswers.ts';

export const CLASS_ANSWERS: Answer[] = [
  { fits: /^【(?:用户最新回答|同学的提问|本回合任务)】/, answer: teach },
  { fits: /^【老师刚讲完这段】/, answer: (prompt) => ({ questions: doubtsAbout(prompt) }) },
  { fits: /^【轮到你说话】/, answer: learn },
];

/** What the tutor has before him. */
interface Desk {
  step: { name?: string; question?: string; check?: string; instruction: string };
  lessonTitle: string;
  spine: string;
  diagram: string;
  exitQuestion: string;
  source: string;
  /** The map, and all that was said in this part of the class. */
  known: string;
  quiz: string;
}

/** The book's question at the end of a lesson: the tutor asks it when he has taught the rest. */
const EXIT_QUESTION = '思考：';
const HEADING_LINE = /^(?:#{1,6}|\d+(?:\.\d+)+|第.{1,4}[章节讲])\s+/;

function teach(prompt: string, messages: ChatMessage[]): object {
  const desk = readDesk(messages);
  const { question, check, instruction } = desk.step;
  const name = desk.step.name ?? desk.lessonTitle;
  const words = partOf(prompt, '【用户最新回答】');
  if (/^(?:下课|结束|就到这里)/.test(words)) {
    return { action: 'complete_session', reply: '好，这节课就到这里，我们下次再见。' };
  }
  const relayed = partOf(prompt, '【同学的提问】').split('\n').slice(1);
  const questions = /[？?]|为什么/.test(words) ? [...relayed, words] : relayed;
  const answers = questions.map((each) => answerCard(each, name, desk.source));
  if (prompt.includes('【本回合任务】')) {
    const cards = [...wrongAnswers(desk.quiz, name), ...answers];
    return cards.length > 0 ? show(cards, false) : speak(`都答对了，「${name}」这一部分就讲到这里。`, false);
  }
  if (prompt.includes('【本回合讲法】')) {
    return { action: 'ask_reasoning', reply: `这个问题值得先想一想。${check ?? '你会从哪里入手？'}` };
  }
  if (answers.length > 0) return show(answers, false);
  if (instruction.includes('preview_segment')) {
    const reply = `接下来解决一个问题：${question}\n\n学完以后，你能自己回答：${check}\n\n准备好了，就回复「继续」。`;
    return { action: 'preview_segment', reply };
  }
  if (instruction.includes('recap_segment')) {
    const reply = `这节课讲完了，主线是：${desk.spine}。\n\n最后请你想一想：${desk.exitQuestion}`;
    return { action: 'recap_segment', reply };
  }
  return question ? explain(desk, name) : speak('这节课讲完了，说「下课」就结束。', false);
}

function readDesk(messages: ChatMessage[]): Desk {
  const find = (label: string) => messages.find(({ content }) => content.startsWith(label))?.content ?? '';
  const map = messages.findIndex(({ content }) => content.startsWith('【思维导图全貌】'));
  const plan = find('【本课教案】');
  return {
    step: JSON.parse(find('【会话状态】').replace('【会话状态】', '')).current_step,
    lessonTitle: /「(.*?)」/.exec(plan)?.[1] ?? '',
    spine: /^主线：(.*)/m.exec(plan)?.[1] ?? '',
    exitQuestion: /^这一课的落点问题：(.*)/m.exec(plan)?.[1] ?? '',
    diagram: /骨架图：\n([\s\S]*?)\n讲解步骤/.exec(plan)?.[1] ?? '',
    source: find('【本课原文】').replace(/^【.*\n/gm, ''),
    known: messages
      .slice(map)
      .map(({ content }) => content)
      .join('\n'),
    quiz: messages.findLast(({ content }) => content.startsWith('[随堂测验]'))?.content ?? '',
  };
}

/** The next paragraph of the step's section that the learner has not heard. */
function explain({ lessonTitle, diagram, source, known }: Desk, name: string): object {
  const [paragraph, ...left] = sectionOf(source, name).filter(
    (text) => !known.includes(sentencesOf(text)[0]!),
  );
  if (!paragraph) return speak(`「${name}」就讲到这里。`, true);
  const isOnMap = (title: string) => known.includes(` ${title}\n`) || known.includes(`「${title}」新增`);
  const slides = slidesFromText(paragraph);
  if (isOnMap(name)) return show([card(shortTitle(paragraph), name, slides)], left.length === 0);
  const mainLine: SampleSlide = {
    title: '这节课的主线',
    body: diagram,
    steps: [{ say: '先看这节课的主线，后面讲的每一部分都在这张图上。', light: [] }],
  };
  const first = card(name, lessonTitle, isOnMap(lessonTitle) ? slides : [mainLine, ...slides]);
  const heading = {
    type: 'create',
    parent_id: rootOf(known),
    title: lessonTitle,
    content: '这节课要讲的内容',
  };
  return show(isOnMap(lessonTitle) ? [first] : [heading, first], left.length === 0);
}

function sectionOf(source: string, name: string): string[] {
  const lines = source.split('\n');
  const start = lines.findIndex((line) => HEADING_LINE.test(line) && line.includes(name)) + 1;
  const length = lines.slice(start).findIndex((line) => HEADING_LINE.test(line));
  const section = lines.slice(start, length < 0 ? undefined : start + length).join('\n');
  return section
    .split(/\n\s*\n/)
    .map((text) => text.trim())
    .filter((text) => text !== '' && !text.startsWith(EXIT_QUESTION));
}

const rootOf = (known: string) => Number(/- #(\d+)/.exec(known)?.[1]);

function answerCard(question: string, parent: string, source: string) {
  const title = /「(.*?)」/.exec(question)?.[1] ?? shortTitle(question);
  return card(title, parent, slidesFromText(answerTo(question, source)));
}

/** What the lesson says that has most in common with the question. */
export function answerTo(question: string, source: string): string {
  return byLikeness(question, sentencesOf(source)).slice(0, 2).join('');
}

function wrongAnswers(quiz: string, parent: string) {
  const wrong = quiz.matchAll(/^\d+\. (.*)\n(?: {3}选项：.*\n)? {3}作答：(.*)（答错，正确的是：(.*)）$/gm);
  return Array.from(wrong, ([, front, picked, expected]) =>
    card(shortTitle(front!), parent, [
      {
        title: '差在哪里',
        body: `- 容易选成：${picked}\n- 正确的是：${expected}`,
        steps: [{ say: `${front}容易选成「${picked}」，正确的是「${expected}」。`, light: ['正确的是'] }],
      },
    ]),
  );
}

function card(title: string, parent_title: string, slides: SampleSlide[]) {
  return { type: 'create', title, parent_title, content: slides.at(-1)!.title, slides };
}

function show(cards: { title: string; slides?: unknown }[], step_completed: boolean): object {
  const playbill = cards.filter(({ slides }) => slides).map(({ title }) => title);
  const node_proposals = cards.map((each, index) => ({ ...each, teach_order: index + 1 }));
  return { action: 'explain', correctness: 'correct', step_completed, node_proposals, playbill };
}

function speak(reply: string, step_completed: boolean): object {
  return { action: 'explain', reply, correctness: 'correct', step_completed };
}

function doubtsAbout(prompt: string): string[] {
  const [, ...sentences] = sentencesOf(prompt.replace(/\*\*.*\*\*/g, ''));
  return sentences.slice(0, 2).map((sentence) => `我没听出来，为什么说「${shortTitle(sentence)}」？`);
}

function learn(prompt: string, messages: ChatMessage[]): object {
  const taught = messages.findLast(({ role }) => role === 'assistant')?.content ?? '';
  const papers = prompt.matchAll(/^(\d+)\. .*\n {3}(?:选项：(.*?)(?: ｜ .*)?|（判断题.*)$/gm);
  const quiz_picks = Array.from(papers, ([, q, option]) => ({ q: Number(q), pick: option ?? '对' }));
  const say = /[？?]\s*$/.test(taught) ? `我的理解是：${sentencesOf(taught)[0]}` : '听明白了，请接着讲。';
  return { say: quiz_picks.length > 0 ? '' : say, quiz_picks };
}

function partOf(prompt: string, label: string): string {
  const [, after = ''] = prompt.split(label);
  return after.split('\n\n【')[0]!.trim();
}
