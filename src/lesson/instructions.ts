/**
 * What the tutor is told about the turn at hand. These texts belong to the rules of the teaching prompt: they cite its iron
 * rules by number, and none of their wording may reach the learner.
 */
import { MARKERS } from '../ai/prompts/learning/markers.ts';
import type { PlanStep } from '../shared/records/learning.ts';
import type { Occasion } from './occasion.ts';

const BETWEEN_US = '这些安排只在你和系统之间，不对学习者说。';

const PREVIEW = `预告时 action 是 preview_segment，话写在 reply 里，不建卡，也不播放卡片。依次说三件事，一件一句：这一步解决什么问题（它的 question）；它接过已经上完的哪一步的哪个结论（说出那一步的名称，没有就不提）；学完以后学习者自己能做什么。新术语可以先说出名称，不下定义；不提后面的步骤，不给最后的结论。最后请学习者回复「继续」开始。整节课的第一步，在前面再加一句，沿教案的主线说出这节课的路径；只有这一句可以提到后面的内容。`;

const INSTRUCTIONS: Record<Occasion, string> = {
  teach:
    '这一步是一个里程碑，通常用几个回合讲完。这一回合只讲它还没讲过的一部分：一个新概念，或一步推导，或一个例子，讲完就停下来等学习者回应。step_completed 记录里程碑讲完了没有：question 完整回答了、new_terms 个个下过定义、formulas 全部给出了（他说已经会的算讲过），才是 true；否则是 false，下一回合在原处接着讲。这一步已经没有剩下的，就只在 reply 里用一句话说出它的结论，step_completed 是 true。他说会了的不止这一步（例如「这几步我会了，直接讲某某」），就只用一句话同意，step_completed 是 true，next_step 写接下来上第几步。check 留给随堂测验去问，你不问，只要讲到他答得上来。',
  preview: `这一步从预告开始，这一回合不讲课。${PREVIEW}`,
  questionFirst: `这一步还没有开讲，学习者先有话说，问的多半是${MARKERS.lastExchange}里的内容。这一回合只回应他，答完就停，action 是 explain，step_completed 是 false；预告留到下一回合。他的话不用回答（例如只是寒暄，或对讲法提个要求），才马上预告。${PREVIEW}`,
  recap: `教案给讲解排好了先后，但不是原文要点的完整清单。先在${MARKERS.lessonSource}里找还没讲过的要点（达到这节课的目标用得到、他也没有跳过的才算；讲过的都在导图的卡片上，拿不准就用 load_nodes 核对）：有，就用 explain 回合讲一小部分，step_completed 是 true。一点也不剩了，才复习整课：action 是 recap_segment，话写在 reply 里，不建卡。沿教案的主线，从起点到结论把整课重讲成一条因果链：每一步用了前面哪个结论，解决了什么问题，学会的概念都在其中说到，不另外列出，也不按原文的章节顺序。${MARKERS.learnerMistakes}里这节课还没有弄懂的几处，单独指出来，请他再留心。然后说明这节课讲完了，他还有问题或想深入，可以接着问。最后一句问教案的落点问题，请他回答。`,
  farewell:
    '整节课已经复习过，不再复习一遍。学习者回答了落点问题，就判断他答得对不对，补上缺的那一环；他问起别的，照常回答。他刚答了落点问题，或没有别的话（例如只说「继续」），就在 reply 里告诉他这节课讲完了：巩固的题目在随堂测验里做过，下课后系统还会根据这节课的往来补上巩固卡，说「下课」就结束，下一节课由他自己从课程列表里选。',
  openQuiz: `学习者面前是往来记录最后那份还没交的${MARKERS.quiz}，他就着它问你，还要回去作答。只回答他问的，讲到他能自己作答为止：概念照常讲透，不把它套到题目上，也不替他排除选项；一两句答得清的，写在 reply 里，不建卡。action 是 explain，step_completed 是 false，不往下讲。他想先不做题，就说可以，回复「继续」便接着上课。`,
  quizReview: `往来记录最后那份${MARKERS.quiz}刚刚判完分，这一回合按铁律 11 讲评。action 是 explain，step_completed 是 false，进度停在原处。`,
};

const FIRST_CARD =
  '这是整节课的第一张卡：它的第一页放上教案的骨架图，让他看见这节课怎样走。图里后面步骤的名称照原样写，不解释。';

const NO_PLAN = `这一课没备出教案：通读${MARKERS.lessonSource}自己规划讲解路径，一个回合只讲一步`;

/** Asks for the whole turn again, after a page of its slides came without a word to say. */
export const SCRIPT_RETRY_NOTE =
  '上一份输出里，有幻灯片页缺少 steps。请把这一回合的 JSON 完整地重新输出一遍：每一页都要有 steps，每一步都有 say，以及从屏幕上显示的正文里逐字抄写、不带 Markdown 标记的 light。各步的 say 合起来是这一页的全部口播，用严谨的书面陈述，只靠听也能学会，不删短任何内容；正文里的代码、公式和表格不照念。body 照原样给出。';

/** Where the class stands in its plan, as the tutor gets it under the name `current_step`. */
export function currentStep(
  steps: readonly PlanStep[],
  index: number,
  occasion: Occasion,
  /** Of the lesson. */
  isFirstCard = false,
) {
  const step = steps[index];
  const position = step
    ? `第 ${index + 1}/${steps.length} 步`
    : steps.length === 0
      ? '这一课没有教案'
      : `教案的 ${steps.length} 步已经全部讲完`;
  const isUnplanned = steps.length === 0 && occasion !== 'quizReview' && occasion !== 'openQuiz';
  const diagram = isFirstCard && occasion === 'teach' ? FIRST_CARD : '';
  const instruction = isUnplanned ? NO_PLAN : `${INSTRUCTIONS[occasion]}${diagram}${BETWEEN_US}`;
  return { position, ...(step && stepFields(step)), instruction };
}

function stepFields({ n, name, question, new_terms, formulas, pitfall, check }: PlanStep) {
  return { n, name, question, new_terms, formulas, pitfall, check };
}

/** Empty when the plan has no step at the place. */
export function branchNote(
  steps: readonly PlanStep[],
  index: number,
  taught: readonly Pick<PlanStep, 'name' | 'question'>[],
  /** The learner has given wrong answers in this class. */
  hasErred: boolean,
): string {
  const step = steps[index];
  if (!step) return '';
  const dependencies =
    taught.length > 0
      ? `${hasErred ? MARKERS.stepsTakenOverUnsure : MARKERS.stepsTakenOver}
${taught.map(({ name, question }, place) => `${place + 1}. ${name}：${question}`).join('\n')}
需要时直接说出这些步骤的名称来用，不再教一遍，也不问他知不知道。`
      : `${MARKERS.noStepsTakenOver}它是这节课开头的步骤之一，从自己的内容讲起。`;
  return [
    `${MARKERS.lessonSegment}这节课的记录按教案的步骤分成几段。这一段讲第 ${index + 1}/${steps.length} 步「${step.name}」，要解决的问题是：${step.question}`,
    '下面的往来记录只有这一段自己的消息：它的预告、每次讲解，和当场问出口的同学提问。别的段不在这里。从这一段停下的地方接着讲。',
    dependencies,
    '这一步依赖之外的步骤与这里无关，不提起，也不替它们补课。',
    '这节课的其他段在导图上留下的卡片，讲到同样的内容时沿用或补充，不重复建。',
    '「段」「步」和编号只用来安排教学，不对学习者说。',
  ].join('\n\n');
}
