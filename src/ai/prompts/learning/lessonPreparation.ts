/** The two calls that prepare a course: segments become lessons, and a lesson gets its plan. */
import { SEGMENT_ROLES } from '../../../shared/records/learning.ts';
import { limits } from '../limits.ts';
import { learningSpec } from './learningSpec.ts';
import lessonDivideText from './lesson_divide.md?raw';
import lessonPlanText from './lesson_plan.md?raw';

export const lessonDivide = learningSpec('lesson_divide', lessonDivideText, {
  title: '备课 · 划课',
  callSites: ['course/divider（学习 · 划课）'],
  payload: '窗口里的教材片段和先前排好的课',
  schema: {
    type: 'object',
    properties: {
      lessons: {
        type: 'array',
        description:
          '这次划出的课，按讲课的先后，至少一课。第一课必须包含窗口的第一个片段，否则划课走不下去。',
        items: {
          type: 'object',
          properties: {
            title: {
              type: 'string',
              description: '课名，十几个字，说出这一课讲什么。不带「第N课」，编号由系统加上。',
            },
            goal: { type: 'string', description: '一句可以检验的话：学完这一课，学习者能做什么。' },
            est_minutes: {
              type: 'number',
              description:
                '从开讲到随堂测验结束的整分钟数，按要讲透的新概念的数量和原文的篇幅估计，引入、推导和答题都算在内。',
            },
            segments: {
              type: 'array',
              description: '这一课用到的窗口片段。',
              items: {
                type: 'object',
                properties: {
                  segment_id: { type: 'number', description: '窗口里一个片段的 segment_id。' },
                  role: {
                    type: 'string',
                    enum: SEGMENT_ROLES,
                    description: 'main：要讲的材料；context：只作背景，不展开；part：只用片段的一部分。',
                  },
                  range_hint: {
                    type: 'string',
                    description: 'role 是 part 时必填：取片段的哪几节，照抄原文的小标题。',
                  },
                },
                required: ['segment_id', 'role'],
              },
            },
            assumes: { type: 'string', description: '一句话：这一课默认学习者已经知道什么。' },
          },
          required: ['title', 'goal', 'segments'],
        },
      },
      leftover: { type: 'string', description: '没有排进任何一课的片段，以及为什么留到下一次。' },
      reason: { type: 'string', description: '为什么这样划：依赖在哪里跨界。' },
    },
    required: ['lessons'],
  },
});

export const lessonPlan = learningSpec('lesson_plan', lessonPlanText, {
  title: '备课 · 排步骤',
  callSites: ['course/preparer（学习 · 备课教案）'],
  schema: {
    type: 'object',
    properties: {
      goal: { type: 'string', description: '学完这一课，学习者能做什么，一句话。' },
      spine: {
        type: 'string',
        description: '全课反复用到的一行主线：从第一个概念到最后一个，按因果用箭头连起概念名。',
      },
      example: {
        type: 'string',
        description: '全课反复用的一个例子：对象的名称、已知的数字和要用到的中间结果都定下来。',
      },
      diagram: {
        type: 'string',
        description: `主线的骨架图，标记是 mermaid 或 ascii 的围栏代码块。${limits.DIAGRAM_MIN_STEPS} 步以上必填，放在第一张卡上。`,
      },
      steps: {
        type: 'array',
        description: '讲解的步骤。先后由系统从 builds_on 算出，你只要把依赖写对。',
        items: {
          type: 'object',
          properties: {
            n: { type: 'number', description: '步骤编号：从 1 开始的连续整数，不重复。' },
            name: { type: 'string', description: '这一步讲什么，几个字。' },
            question: { type: 'string', description: '这一步回答的问题。' },
            builds_on: {
              type: 'array',
              description: '它依赖的步骤的 n。最先讲的一步是空数组；漏写依赖，先后就错。',
              items: { type: 'number' },
            },
            new_terms: {
              type: 'array',
              description: `这一步第一次出现的术语，最多 ${limits.MAX_NEW_TERMS_PER_STEP} 个。这一步的文字只能用先前定义过的术语和这几个。`,
              items: { type: 'string' },
            },
            formulas: {
              type: 'array',
              description: '规范式（公式、伪代码、协议常数），上课时一字不差地给出。',
              items: { type: 'string' },
            },
            pitfall: {
              type: 'string',
              description:
                '最容易混淆的一处：哪些概念会被当成一回事，各是什么意思，界线在哪里。原文有错，也写在这里。',
            },
            check: { type: 'string', description: '讲完这一步后问的一句话，确认他跟上了。' },
          },
          required: ['n', 'name', 'question', 'builds_on', 'new_terms'],
        },
      },
      exit_question: { type: 'string', description: '这一课的落点：答得出这个问题，就说明这一课学会了。' },
      reordered_from_source: {
        type: 'array',
        description: '步骤的先后与原文段落不同的地方，每条写明移动了什么、为什么。',
        items: { type: 'string' },
      },
    },
    required: ['goal', 'spine', 'steps', 'exit_question'],
  },
});
