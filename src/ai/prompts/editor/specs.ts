/** The fourteen prompts of the map editor. Their texts lie in the Markdown files beside this one. */
import type { PromptBlock, PromptSpec } from '../../../shared/records/prompt.ts';
import { joinPromptBlocks } from '../../promptRegistry/blocks.ts';
import { readPromptSpec } from '../../promptRegistry/specFile.ts';
import { registerPromptSpecs } from '../../promptRegistry/specs.ts';
import { promptText } from '../promptText.ts';
import ask from './ask.md?raw';
import correct from './correct.md?raw';
import deckFromArticle from './deck_from_article.md?raw';
import enrich from './enrich.md?raw';
import expand from './expand.md?raw';
import generate from './generate.md?raw';
import mermaidRepair from './mermaid_repair.md?raw';
import ragAsk from './rag_ask.md?raw';
import ragCorrect from './rag_correct.md?raw';
import ragEnrich from './rag_enrich.md?raw';
import ragExpand from './rag_expand.md?raw';
import ragGenerate from './rag_generate.md?raw';
import slideAnimation from './slide_animation.md?raw';
import sourceMap from './source_map.md?raw';

const DECK_WRITERS = ['generate', 'expand', 'enrich', 'source_map', 'deck_from_article', 'ask', 'correct'];

/** Blocks that hold the same kind of rule, each in its own words. */
const SAME_RULES = {
  script: [
    'ai.generate.script_rules',
    'ai.expand.script_rules',
    'ai.enrich.page_structure',
    'ai.source_map.slide_design',
    'ai.source_map.light_rules',
    'ai.deck_from_article.script_rules',
    'ai.ask.page_structure',
    'ai.correct.script_rules',
  ],
  body: [
    'ai.generate.body_rules',
    'ai.expand.title_body',
    'ai.enrich.page_structure',
    'ai.source_map.slide_design',
    'ai.deck_from_article.body_rules',
    'ai.ask.page_structure',
    'ai.correct.body_rules',
  ],
  diagram: DECK_WRITERS.map((name) => `ai.${name}.diagram_rules`),
  chart: DECK_WRITERS.map((name) => `ai.${name}.chart_rules`),
  simulation: DECK_WRITERS.map((name) => `ai.${name}.simulation_rules`),
};

/** These touch the rules of a family without being its place in their prompt. */
const ALSO_TOUCH: Record<string, string[][]> = {
  'ai.ask.content_principles': [SAME_RULES.script],
  'ai.correct.page_structure': [SAME_RULES.script, SAME_RULES.body],
};

export const EDITOR_SPECS: PromptSpec[] = [
  ...withRetrieval(
    editorSpec('generate', '生成导图', generate, 'ai/editorCall（任务「generate」）'),
    '检索辅助生成导图',
    ragGenerate,
  ),
  ...withRetrieval(
    editorSpec('expand', '扩展子节点', expand, 'ai/editorCall（任务「expand」）'),
    '检索辅助扩展',
    ragExpand,
  ),
  ...withRetrieval(
    editorSpec('enrich', '讲稿优化', enrich, 'ai/editorCall（任务「enrich」）'),
    '检索辅助讲稿优化',
    ragEnrich,
  ),
  ...withRetrieval(
    editorSpec('correct', '知识点纠错', correct, 'ai/editorCall（任务「correct」）'),
    '检索辅助纠错',
    ragCorrect,
  ),
  ...withRetrieval(
    editorSpec('ask', '追问回答', ask, 'ai/editorCall（任务「enrich」，节点是一个追问）'),
    '检索辅助追问',
    ragAsk,
  ),
  editorSpec('source_map', '教材结构化（1:1 还原）', sourceMap, 'ai/editorCall（任务「source_map」）'),
  {
    ...editorSpec('deck_from_article', '文章转演示文稿', deckFromArticle, 'ai/DeckComposer'),
    factoryAlias: 'DECK_FROM_ARTICLE_SYSTEM_PROMPT',
  },
  {
    ...editorSpec('mermaid_repair', 'Mermaid 窄修复', mermaidRepair, 'ai/deckMermaidGuard'),
    factoryAlias: 'MERMAID_REPAIR_SYSTEM_PROMPT',
  },
  {
    ...editorSpec(
      'slide_animation',
      '动画演示',
      slideAnimation,
      'ai/SlideAnimator（交回的 HTML 按「四、技术实现要求」的字面检查）',
    ),
    factoryAlias: 'SLIDE_ANIMATION_SYSTEM_PROMPT',
  },
];

registerPromptSpecs(EDITOR_SPECS);

/** The system texts as shipped, by the prompt's alias or short name. */
export const SYSTEM_PROMPTS: Record<string, string> = Object.fromEntries(
  EDITOR_SPECS.map((spec) => [spec.factoryAlias ?? spec.id.slice('ai.'.length), joinPromptBlocks(spec)]),
);

function editorSpec(name: string, title: string, file: string, callSite: string): PromptSpec {
  const spec = readPromptSpec(`ai.${name}`, title, [callSite], promptText(file));
  return { ...spec, blocks: spec.blocks.map(noteDuplicates) };
}

/**
 * The prompt, and its variant for calls that bring retrieved documents: the very same blocks, then rules on the
 * documents. So an edit of a shared block holds in both.
 */
function withRetrieval(base: PromptSpec, title: string, file: string): [PromptSpec, PromptSpec] {
  const id = base.id.replace('ai.', 'ai.rag_');
  const callSites = base.callSites.map((site) => `${site}，带检索到的参考文档`);
  const shared = (block: PromptBlock) => ({ ...block, sharedBy: [id] });
  const blocks = base.blocks.map(shared);
  const turn = base.turn?.map(shared);
  const documentRules = readPromptSpec(id, title, callSites, promptText(file)).blocks.map((block) => ({
    ...block,
    glue: '\n\n',
  }));
  return [
    { ...base, blocks, turn },
    { ...base, id, title, callSites, blocks: [...blocks, ...documentRules], turn },
  ];
}

function noteDuplicates(block: PromptBlock): PromptBlock {
  const families = [
    ...(ALSO_TOUCH[block.id] ?? []),
    ...Object.values(SAME_RULES).filter((family) => family.includes(block.id)),
  ];
  const others = new Set(families.flat());
  others.delete(block.id);
  if (others.size === 0) return block;
  return {
    ...block,
    duplicateOf: `同类规则在这些块里各有一份单独写的文字，改这里不会改动它们：${[...others].join('、')}`,
  };
}
