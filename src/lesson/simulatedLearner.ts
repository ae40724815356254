/** The next words of an AI that sits in the learner's seat. The model sees the roles reversed: the tutor is the assistant. */
import { askModel } from '../ai/askModel.ts';
import { preclassLearner } from '../ai/prompts/learning/classmates.ts';
import type { ReplyTo } from '../ai/prompts/learning/learningSpec.ts';
import { MARKERS } from '../ai/prompts/learning/markers.ts';
import { errorMessage } from '../shared/errorMessage.ts';
import { log } from '../shared/log.ts';
import { asText } from '../shared/looseValues.ts';
import { QUESTION_TYPES } from '../shared/questionTypes.ts';
import type { QuizPick, QuizQuestion, SessionMessage } from '../shared/records/learning.ts';
import type { ChatMessage } from '../shared/records/prompt.ts';

/** What the learner has before him: what was said, and the quiz that he has not handed in. */
interface ClassroomRecord {
  history: ChatMessage[];
  paper: { messageIndex: number; questions: readonly QuizQuestion[] } | null;
}

interface LearnerReply {
  say: string;
  /** One for each question of the paper. */
  picks: QuizPick[];
  logId: number | null;
}

/** Each step of a lesson is attended by itself: what was said for another one stays out. */
export function buildClassroomRecord(messages: readonly SessionMessage[], step?: number): ClassroomRecord {
  const record: ClassroomRecord = { history: [], paper: null };
  for (const [messageIndex, message] of messages.entries()) {
    const { role, action, asked, quiz } = message;
    const content = message.content.trim();
    const isElsewhere = step !== undefined && message.step !== undefined && message.step !== step;
    if (isElsewhere || content === '' || (role === 'buddy' && !asked)) continue;
    if (role === 'buddy') record.history.push({ role: 'user', content: `${MARKERS.classmate} ${content}` });
    else if (role === 'user') record.history.push({ role, content });
    else if (action !== 'quiz') record.history.push({ role, content });
    else if (quiz?.questions.length && !quiz.answers) {
      record.paper = { messageIndex, questions: quiz.questions };
    } else record.history.push({ role: 'user', content: `${MARKERS.quiz}\n${content}` });
  }
  return record;
}

/** Never fails: without a usable reply the learner lets the tutor go on, and hands in a paper as it is. */
export async function askSimulatedLearner(record: ClassroomRecord): Promise<LearnerReply> {
  if (record.history.length === 0 && !record.paper) {
    return fallbackLearnerReply('课堂记录是空的，这一回合没有可回应的话');
  }
  try {
    const { reply, logId } = await askModel({
      title: '学习 · 替身发言',
      spec: preclassLearner,
      messages: [...record.history, { role: 'user', content: buildTail(record) }],
      proseField: 'say',
      emptyMessage: '替身没有给出回答',
    });
    const say = collapseWhitespace(reply.say);
    const picks = readPicks(reply.quiz_picks, record);
    return say || picks.length > 0
      ? { say, picks, logId }
      : fallbackLearnerReply('替身这一回合没给出可说的话');
  } catch (error) {
    return fallbackLearnerReply(`替身这一回合没问出结果（${errorMessage(error)}），先给一句推进的话`);
  }
}

function buildTail({ paper }: ClassroomRecord): string {
  return [
    `${MARKERS.learnerTurn}课堂记录到上面为止，老师最后那段话就是要你回应的那一段。`,
    paper && renderPaper(paper.questions),
    '只输出一个 JSON 对象，字段是 say、quiz_picks。',
  ]
    .filter(Boolean)
    .join('\n\n');
}

function renderPaper(questions: readonly QuizQuestion[]): string {
  const entries = questions.map(({ front, question_type, options }, index) => {
    const { name, choices } = QUESTION_TYPES[question_type];
    const answers = choices
      ? `（${name}：这一题写 ${choices.join(' 或 ')}）`
      : `选项：${options.map((option) => option.trim()).join(' ｜ ')}`;
    return `${index + 1}. ${front}\n   ${answers}`;
  });
  return [`【这张卷子还没交，共 ${questions.length} 题】`, ...entries].join('\n');
}

type PickedOption = ReplyTo<typeof preclassLearner>['quiz_picks'][number];

/** A pick that isn't on the paper leaves its question unanswered. */
function readPicks(picks: readonly PickedOption[], { paper }: ClassroomRecord): QuizPick[] {
  return (paper?.questions ?? []).map(({ card_id, question_type, options }, index) => {
    const choices = ['', ...(QUESTION_TYPES[question_type].choices ?? options)];
    const picked = picks
      .filter((pick) => Number(pick?.q) === index + 1)
      .flatMap(
        (pick) => choices.find((each) => collapseWhitespace(each) === collapseWhitespace(pick?.pick)) ?? [],
      );
    return { card_id, picked: picked.at(-1) ?? '' };
  });
}

function fallbackLearnerReply(reason: string): LearnerReply {
  log.warn(`[PreclassLearner] ${reason}`);
  return { say: '你往下讲吧', picks: [], logId: null };
}

const collapseWhitespace = (text: unknown) => asText(text).replace(/\s+/g, ' ').trim();
