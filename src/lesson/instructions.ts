/**
 * What the tutor is told about the turn at hand. These texts belong to the rules of the teaching prompt: they cite its iron
 * rules by number, and none of their wording may reach the learner.
 */
import { MARKERS } from '../ai/prompts/learning/markers.ts';
import type { PlanStep } from '../shared/records/learning.ts';

const BETWEEN_US = '这些安排只在你和系统之间，不对学习者说。';

const STEP_INSTRUCTION = `这一步是一个里程碑，通常用几个回合讲完。这一回合只讲它还没讲过的一部分：一个新概念，或一步推导，或一个例子，讲完就停下来等学习者回应，不要一次抛出四五个新术语。先交代背景，也就是前面遇到什么问题、为什么需要它，再讲结论和细节；术语先说出名称，再解释。step_completed 记录里程碑讲完了没有：question 完整回答了、new_terms 个个下过定义、formulas 全部给出了，才是 true；否则是 false，下一回合在原处接着讲。check 留给随堂测验去问，你不问，只要讲到他答得上来。${BETWEEN_US}`;

const PREVIEW_INSTRUCTION = `这是这一段的第一个回合，只预告，不讲课：action 是 preview_segment，话写在 reply 里，不建卡，也不播放卡片。依次说三件事，一件一句：这一步解决什么问题（它的 question）；它接过已经上完的哪一步的哪个结论（说出那一步的名称，没有就不提）；学完以后学习者自己能做什么。不提后面的步骤。最后请学习者回复「继续」开始。整节课的第一段，在前面再加一句，沿教案的主线说出这节课的路径；只有这一句可以提到后面的内容。学习者刚问了问题、要求改卡片，或转达了同学的提问，就先在 reply 里简短地答完，再预告；他要下课，就下课，不预告。${BETWEEN_US}`;

const QUIZ_REVIEW_INSTRUCTION = `最近一次${MARKERS.quiz}刚刚判完分，这一回合按铁律 11 讲评，只处理答错和没答的题。每道答错的题建一张新卡，只有一页，讲清他的选择与正确的说法差在哪里；没答的题讲过没有，讲过就在 reply 里说它在哪张卡上，没讲过才补上。答对的题不复述，也不展开。学习者自己的话和他转达的同学提问，也在这一回合里回答（属于后面步骤的按铁律 13），两部分互不重复。除此以外不讲新内容，不提问，action 是 explain，step_completed 是 false，进度停在原处。${BETWEEN_US}`;

const ALL_TAUGHT_INSTRUCTION = `教案给讲解排好了先后，但不是原文要点的完整清单。复习之前，先在${MARKERS.lessonSource}里找还没讲过的要点：有，就用 explain 回合讲一小部分，step_completed 是 true；一点也不剩了，才用 recap_segment 沿教案的主线把整节课从头到尾复习一遍。${BETWEEN_US}`;

const NO_PLAN_INSTRUCTION = `这一课没备出教案：通读${MARKERS.lessonSource}自己规划讲解路径，一个回合只讲一步`;

/** Asks for the whole turn again, after a page of its slides came without a word to say. */
export const SCRIPT_RETRY_NOTE =
  '上一份输出里，有幻灯片页缺少 steps。请把这一回合的 JSON 完整地重新输出一遍：每一页都要有 steps，每一步都有 say，以及从屏幕上显示的正文里逐字抄写、不带 Markdown 标记的 light。各步的 say 合起来是这一页的全部口播，用严谨的书面陈述，只靠听也能学会，不删短任何内容；正文里的代码、公式和表格不照念。body 照原样给出。';

type TurnKind = 'step' | 'preview' | 'quizReview';

/** Where the class stands in its plan, as the tutor gets it under the name `current_step`. */
export function currentStep(steps: readonly PlanStep[], index: number, kind: TurnKind) {
  const step = steps[index];
  const position = step
    ? `第 ${index + 1}/${steps.length} 步`
    : steps.length === 0
      ? '这一课没有教案'
      : `教案的 ${steps.length} 步已经全部讲完`;
  return { position, ...(step && stepFields(step)), instruction: instructionFor(step, steps.length, kind) };
}

function stepFields({ n, name, question, new_terms, formulas, pitfall, check }: PlanStep) {
  return { n, name, question, new_terms, formulas, pitfall, check };
}

function instructionFor(step: PlanStep | undefined, count: number, kind: TurnKind): string {
  if (kind === 'quizReview') return QUIZ_REVIEW_INSTRUCTION;
  if (step) return kind === 'preview' ? PREVIEW_INSTRUCTION : STEP_INSTRUCTION;
  return count === 0 ? NO_PLAN_INSTRUCTION : ALL_TAUGHT_INSTRUCTION;
}

/** Empty when the plan has no step at the place. */
export function branchNote(
  steps: readonly PlanStep[],
  index: number,
  taught: readonly Pick<PlanStep, 'name' | 'question'>[],
): string {
  const step = steps[index];
  if (!step) return '';
  const dependencies =
    taught.length > 0
      ? `${MARKERS.stepsTakenOver}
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
