import { beforeEach, describe, expect, it } from 'vitest';
import { reopenDatabase, useTemporaryDatabase } from '../../../db/temporaryDatabase.fixture.ts';
import {
  CHART_LABEL_MAX_CHARS,
  CHART_MAX_LABELS,
  CHART_MAX_SERIES,
  CHART_TYPES,
} from '../../../shared/deckChart.ts';
import type { ChatMessage } from '../../../shared/records/prompt.ts';
import { allPromptBlocks, placeholderNames } from '../../promptRegistry/blocks.ts';
import { getPromptBlueprint, groupPromptSpecsByModule } from '../../promptRegistry/blueprint.ts';
import { attachPromptOverrideStore } from '../../promptRegistry/overrideStore.ts';
import { revertPromptSpec, setPromptBlockOverride } from '../../promptRegistry/overrides.ts';
import { validateAnimationResult } from '../../slideAnimations.ts';
import { schemaText } from '../../structuredReply.ts';
import {
  buildAskPrompt,
  buildCorrectPrompt,
  buildDeckFromArticlePrompt,
  buildEnrichPrompt,
  buildExpandPrompt,
  buildGeneratePrompt,
  buildMermaidRepairPrompt,
  buildSlideAnimationPrompt,
  buildSourceMapPrompt,
} from './messages.ts';
import { CORRECT_DECK_SCHEMA } from './schemas.ts';
import { EDITOR_SPECS, SYSTEM_PROMPTS } from './specs.ts';

useTemporaryDatabase();
beforeEach(attachPromptOverrideStore);

const animation = {
  pathTitles: ['计算机网络', '滑动窗口'],
  nodeTitle: '滑动窗口',
  nodeSummary: '',
  nodeDeck: '全部讲稿',
  slideIndex: 1,
  slideCount: 3,
  slideTitle: '窗口右移',
  slideBody: '- 确认到达',
  steps: [
    { say: '窗口有四格。', lights: [], seconds: 3, hasChart: false, hasSimulation: false },
    {
      say: '确认到达，窗口右移。',
      lights: ['确认到达', '右移'],
      seconds: 5,
      hasChart: true,
      hasSimulation: true,
    },
  ],
};

const [system, user] = [0, 1].map((index) => (messages: ChatMessage[]) => messages[index]!.content) as [
  (messages: ChatMessage[]) => string,
  (messages: ChatMessage[]) => string,
];

it('has every prompt with all its blocks, none of them empty', () => {
  const counts = groupPromptSpecsByModule()[0]!.specs.map(({ id, blockCount }) => [id, blockCount]);
  expect(Object.fromEntries(counts)).toEqual({
    'ai.ask': 16,
    'ai.correct': 19,
    'ai.deck_from_article': 11,
    'ai.enrich': 16,
    'ai.expand': 17,
    'ai.generate': 15,
    'ai.mermaid_repair': 6,
    'ai.rag_ask': 17,
    'ai.rag_correct': 20,
    'ai.rag_enrich': 17,
    'ai.rag_expand': 18,
    'ai.rag_generate': 16,
    'ai.slide_animation': 20,
    'ai.source_map': 13,
  });
  const blocks = EDITOR_SPECS.flatMap(allPromptBlocks);
  expect(blocks.filter(({ label, text }) => !label || !text)).toEqual([]);
  expect(Object.values(SYSTEM_PROMPTS).flatMap(placeholderNames)).toEqual([]);
});

it('lets the user edit rules, never the layout of messages or the output contract', () => {
  const editable = (id: string) =>
    getPromptBlueprint(id)
      .blocks.filter(({ globallyEditable }) => globallyEditable)
      .map((block) => block.id.slice(id.length + 1));
  expect(editable('ai.mermaid_repair')).toEqual([]);
  expect(editable('ai.slide_animation')).toEqual([
    'role',
    'input_scope',
    'qualification',
    'timeline',
    'facts',
    'self_check',
    'turn.task',
  ]);
  expect(editable('ai.ask')).not.toContain('output_contract');
  expect(editable('ai.correct').slice(-2)).toEqual(['output_constraints', 'turn.checklist']);
});

describe('messages', () => {
  it.each<[string, ChatMessage[], string]>([
    ['generate', buildGeneratePrompt('光合作用'), '# 输入\n\n主题：光合作用\n\nJSON Schema：{'],
    [
      'rag_generate',
      buildGeneratePrompt('光合作用', '片段'),
      '# 输入\n\n主题：光合作用\n\n参考文档：\n片段\n\n参考文档结束。\n\nJSON Schema：{',
    ],
    [
      'expand',
      buildExpandPrompt('甲', '', '上文', null, '  只要两个  '),
      '## 十、输入信息\n\n节点标题：甲\n\n节点内容：\n\n学习者的补充要求：只要两个\n\n上下文信息：\n上文\n\n输出 Schema：\n{',
    ],
    [
      'rag_expand',
      buildExpandPrompt('甲', '乙', '', ' '),
      '## 十、输入信息\n\n节点标题：甲\n\n节点内容：乙\n\n输出 Schema：\n{',
    ],
    [
      'enrich',
      buildEnrichPrompt('甲', '乙', null, '', ' '),
      '## 输入信息\n\n节点标题：\n甲\n\n当前内容：\n乙\n\n返回结构必须符合以下 JSON Schema：\n{',
    ],
    [
      'rag_enrich',
      buildEnrichPrompt('甲', '乙', '上文', '片段'),
      '## 输入信息\n\n节点标题：\n甲\n\n当前内容：\n乙\n\n参考文档：\n片段\n\n上下文信息：\n上文\n\n返回结构必须符合',
    ],
    [
      'ask',
      buildAskPrompt('为什么？', ' 那一句 ', '上文'),
      '# 本次答疑的输入\n\n学习者在播放上一张卡片时提出的问题：\n\n为什么？\n\n学习者指向的原文：\n\n「那一句」\n\n上下文信息：\n\n上文\n\n最终输出必须符合以下 JSON Schema：\n\n{',
    ],
    [
      'rag_ask',
      buildAskPrompt('为什么？', ' ', null, '片段', '举例'),
      '# 本次答疑的输入\n\n学习者在播放上一张卡片时提出的问题：\n\n为什么？\n\n学习者的补充要求：\n\n举例\n\n参考文档：\n\n片段\n\n最终输出',
    ],
    [
      'correct',
      buildCorrectPrompt('甲', '乙', '上文', null, '年份错了'),
      '# 输入材料\n\n节点标题：\n甲\n\n当前节点摘要：\n乙\n\n学习者的纠错说明：\n年份错了\n\n上下文信息（包括本节点完整的分页讲稿，以及父节点和兄弟节点的既定内容）：\n上文\n\n输出 JSON Schema：\n{',
    ],
    [
      'rag_correct',
      buildCorrectPrompt('甲', '乙', null, '片段'),
      '# 输入材料\n\n节点标题：\n甲\n\n当前节点摘要：\n乙\n\n参考文档：\n片段\n\n输出',
    ],
    [
      'source_map',
      buildSourceMapPrompt('第一章'),
      '# 输入\n\n原文标题：\n第一章\n\n原文内容：\n\n\n# 输出结构\n\n严格遵循以下 JSON Schema：\n{',
    ],
    [
      'deck_from_article',
      buildDeckFromArticlePrompt('', '正文'),
      '## 输入\n\n本节主题：\n\n文章：\n正文\n\n## 输出格式\n\n{',
    ],
    ['mermaid_repair', buildMermaidRepairPrompt('graph', ''), '解析器报错：\n\n\nmermaid 源码：\ngraph'],
    [
      'slide_animation',
      buildSlideAnimationPrompt(animation),
      '# 当前任务\n\n请根据下面的输入为当前页制作动画',
    ],
  ])('of %s carry its rules and its material', (name, messages, opening) => {
    expect(messages.map(({ role }) => role)).toEqual(['system', 'user']);
    expect(user(messages).slice(0, opening.length)).toBe(opening);
    expect(user(messages)).not.toMatch(/\{\{|undefined/);
    const alias = `${name.toUpperCase()}_SYSTEM_PROMPT`;
    expect(system(messages)).toBe(SYSTEM_PROMPTS[name] ?? SYSTEM_PROMPTS[alias]);
  });

  it('with retrieved documents end their rules with those on the documents', () => {
    const plain = system(buildAskPrompt('为什么？'));
    const rules = system(buildAskPrompt('为什么？', null, null, '片段'));
    expect(rules.startsWith(`${plain}\n\n# 八、参考文档的取舍\n\n`)).toBe(true);
  });

  it('of a correction end with the schema and, after it, the checks', () => {
    expect(user(buildCorrectPrompt('甲', '乙'))).toContain(
      `\n\n输出 JSON Schema：\n${schemaText(CORRECT_DECK_SCHEMA)}\n\n# 输出前检查\n\n`,
    );
  });

  it('cut a long source text', () => {
    const text = `${'长'.repeat(50_000)}尾`;
    for (const messages of [buildSourceMapPrompt('题', text), buildDeckFromArticlePrompt('题', text)]) {
      expect(user(messages)).toContain('长'.repeat(50_000));
      expect(user(messages)).not.toContain('长尾');
    }
  });

  it('of an animation give each step its place in time', () => {
    expect(user(buildSlideAnimationPrompt(animation))).toContain(
      [
        '【导图路径】\n计算机网络 > 滑动窗口',
        '【本节点标题】\n滑动窗口',
        '【本节点一句话摘要】\n（无）',
        '【本节点全部内容】\n全部讲稿',
        '【当前页】\n第 2 页 / 共 3 页',
        '页标题：\n窗口右移',
        '页正文：\n- 确认到达',
        '逐步讲稿与时间轴：\n各步边界：3、8 秒\n总时长：8 秒',
        '第 1 步（朗读 3 秒）：窗口有四格。',
        '第 2 步（朗读 5 秒）：确认到达，窗口右移。\n  点亮词：确认到达、右移\n  这一步已有数据图表\n  这一步已有交互模拟',
        '输出必须符合以下 JSON Schema：\n{',
      ].join('\n\n'),
    );
  });
});

describe('what the prompts promise and the code checks', () => {
  const chartRules = new Map(
    EDITOR_SPECS.flatMap(({ blocks }) => blocks)
      .filter(({ id }) => id.endsWith('.chart_rules'))
      .map(({ id, text }) => [id, text]),
  );

  it.each([...chartRules])('%s states the bounds of a chart', (_, text) => {
    for (const type of CHART_TYPES) expect(text).toContain(`\`${type}\``);
    expect(text).toContain(`1 到 ${CHART_MAX_LABELS} `);
    expect(text).toContain(`1 到 ${CHART_MAX_SERIES} 组`);
    expect(text).toContain(`${CHART_LABEL_MAX_CHARS} 个字符`);
  });

  it('an animation page with the names that the prompt demands is accepted', () => {
    const names = new Set(SYSTEM_PROMPTS.SLIDE_ANIMATION_SYSTEM_PROMPT!.match(/__\w+/g));
    const html = `<script>${[...names].map((name) => `window.${name} = 1`).join(';')}</script>`;
    expect(validateAnimationResult({ ready: true, html })).toEqual({ ready: true, html });
  });
});

it('an edit made through the retrieval variant holds in both, and after a restart', () => {
  const expandRules = () => system(buildExpandPrompt('甲', '乙'));
  const shipped = expandRules();
  expect(setPromptBlockOverride('ai.rag_expand', 'ai.expand.scope', '只写一个子节点。')).toEqual({
    ok: true,
  });
  reopenDatabase();
  attachPromptOverrideStore();
  expect(expandRules()).toContain('\n\n只写一个子节点。\n\n');
  expect(system(buildExpandPrompt('甲', '乙', null, '片段'))).toContain('\n\n只写一个子节点。\n\n');
  expect(revertPromptSpec('ai.expand')).toBe(1);
  expect(expandRules()).toBe(shipped);
});
