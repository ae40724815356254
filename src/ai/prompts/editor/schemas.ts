/**
 * The structures that the editor's calls must answer with. Each travels twice: with the request, and as text inside the
 * user message. Bounds stand in the descriptions, since a service may refuse or ignore the keywords for them.
 */
import {
  CHART_LABEL_MAX_CHARS,
  CHART_MAX_LABELS,
  CHART_MAX_SERIES,
  CHART_TYPES,
} from '../../../shared/deckChart.ts';

const SLIDE_STEPS_SCHEMA = {
  type: 'array',
  description:
    '这一页的分步讲稿，每一项是一步：say 是这一步念出来的话，light 是念到这里时屏幕上要点亮的正文原文（一段话、一个列表项、表格的一行、示意图里的一个方框都这样指认）。各步的 say 依次接起来就是这一页的全部讲稿，放映时照它朗读，讲到哪里就点亮哪里。',
  items: {
    type: 'object',
    properties: {
      say: { type: 'string', description: '这一步念出来的话。' },
      light: {
        type: 'array',
        description:
          '念这一步时点亮的词句，逐字摘自本页 body，不带 Markdown 标记；这一步没有指着任何内容时给空数组。',
        items: { type: 'string' },
      },
      chart: {
        type: 'object',
        description:
          '可选的数据图表，放进这一页的图表区。这里只声明数据，由系统绘制：念这一步的字幕时，各项按 labels 的顺序逐个出现，念完后整张图留在页上。数值必须真实，取自本页 body 或它依据的材料；拿不到真实数值就不给 chart，缺一个数整张图作废。',
        properties: {
          type: {
            type: 'string',
            enum: CHART_TYPES,
            description: '图表类型：bar 柱状图，line 折线图，pie 饼图，scatter 散点图。其他类型整张丢弃。',
          },
          title: { type: 'string', description: '图表的短标题，可以为空。' },
          labels: {
            type: 'array',
            description: `横轴的类目，1 到 ${CHART_MAX_LABELS} 项，按讲解的先后排列；每项是显示在屏幕上的一个短词，不超过 ${CHART_LABEL_MAX_CHARS} 个字符。`,
            items: { type: 'string' },
          },
          series: {
            type: 'array',
            description: `数值系列，1 到 ${CHART_MAX_SERIES} 组，饼图只能有一组。每组的数值与 labels 一样多、顺序一致，全部是有限的数。`,
            items: {
              type: 'object',
              properties: {
                name: { type: 'string', description: '图例里显示的系列名，只有一组时可以为空。' },
                values: { type: 'array', items: { type: 'number' } },
              },
              required: ['values'],
            },
          },
          xTitle: { type: 'string', description: '横轴的名称，可以为空。' },
          yTitle: { type: 'string', description: '纵轴的名称，可以为空。' },
        },
        required: ['type', 'labels', 'series'],
      },
      simulation: {
        type: 'string',
        description:
          '可选的交互模拟，一份自包含的 HTML 文档。讲到这一步时，画布上升起一块约 400×320 像素的面板装着它，学习者可以动手操作，这一步讲完面板就收走。样式和脚本全部内联，不联网，数据写死在脚本里；标题和操作说明由文档自己画出，能反复操作。',
      },
    },
    required: ['say'],
  },
};

/** One page of a deck; the two texts tell what its title and its body hold. */
export function slideSchema(title: string, body: string) {
  return {
    type: 'object',
    description: '一页幻灯片。',
    properties: {
      title: { type: 'string', description: title },
      body: { type: 'string', description: body },
      steps: SLIDE_STEPS_SCHEMA,
    },
    required: ['title', 'body', 'steps'],
  };
}

const SLIDE_TITLE = '页标题，用简短的一句话说明这一页讲什么。';

const DECK_SLIDES_SCHEMA = {
  type: 'array',
  description: '演示文稿的各页，按讲解的逻辑顺序排列。',
  items: slideSchema(
    SLIDE_TITLE,
    '幻灯片正文，Markdown，按要点组织的视觉内容；示意图放进围栏代码块，语言标记写 mermaid 或 ascii。',
  ),
};

const SUMMARY = {
  type: 'string',
  description: '节点收起时画布上显示的一句话摘要；详细内容放进 slides。',
};

export const MINDMAP_JSON_SCHEMA = {
  type: 'object',
  description: '思维导图的节点结构。',
  properties: {
    nodes: { type: 'array', description: '思维导图的节点列表。', items: { $ref: '#/$defs/node' } },
  },
  required: ['nodes'],
  $defs: {
    node: {
      type: 'object',
      description: '一个思维导图节点。',
      properties: {
        title: { type: 'string', description: '节点标题，简短明确。' },
        content: SUMMARY,
        slides: {
          type: 'array',
          description:
            '这个节点的演示文稿。每一页是一个不可再拆的知识单元，页数由节点需要讲全的内容决定。系统逐页放映，依次朗读每一步的 say，并随讲稿逐处点亮 light 指认的正文。',
          items: { $ref: '#/$defs/slide' },
        },
        children: { type: 'array', description: '子节点，没有时省略。', items: { $ref: '#/$defs/node' } },
      },
      required: ['title'],
    },
    slide: slideSchema(
      '页标题，简短，显示在幻灯片顶部。',
      '幻灯片正文，Markdown：要点、定义、公式、代码块、表格；示意图放进围栏代码块，语言标记写 mermaid 或 ascii。',
    ),
  },
};

export const ENRICH_DECK_SCHEMA = {
  type: 'object',
  description: '一个节点的演示文稿。',
  properties: { slides: DECK_SLIDES_SCHEMA },
  required: ['slides'],
};

export const ASK_DECK_SCHEMA = {
  type: 'object',
  description: '对这个问题的回答：节点的标题和演示文稿。',
  properties: {
    title: {
      type: 'string',
      description: '节点在画布上的标题：这份回答讲清的那项知识，写成简短的名词短语，不照抄学习者的问句。',
    },
    slides: DECK_SLIDES_SCHEMA,
  },
  required: ['title', 'slides'],
};

export const CORRECT_DECK_SCHEMA = {
  type: 'object',
  description: '改正后的一个节点：标题、画布上的一句话摘要和演示文稿。',
  properties: {
    title: {
      type: 'string',
      description: '节点在画布上的标题。只有学习者指出的错误涉及标题时才改，否则照抄原标题。',
    },
    content: SUMMARY,
    slides: DECK_SLIDES_SCHEMA,
  },
  required: ['title', 'content', 'slides'],
};

export const DECK_FROM_ARTICLE_SCHEMA = {
  type: 'object',
  description: '一份分页的演示文稿。',
  properties: {
    slides: {
      type: 'array',
      description: '演示文稿的各页，按文章的叙述顺序排列。',
      items: slideSchema(
        SLIDE_TITLE,
        '幻灯片正文，Markdown，文字只能来自文章；示意图放进围栏代码块，语言标记写 mermaid 或 ascii。',
      ),
    },
  },
  required: ['slides'],
};

export const SLIDE_ANIMATION_SCHEMA = {
  type: 'object',
  properties: {
    ready: { type: 'boolean', description: '这一页是否做出了合格的动画。' },
    html: { type: 'string', description: 'ready 为 true 时给出：动画的完整 HTML 源码。' },
    reason: { type: 'string', description: 'ready 为 false 时给出：这一页为什么做不成动画，写给用户看。' },
  },
  required: ['ready'],
};
