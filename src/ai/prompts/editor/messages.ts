/** Builds the two messages of every editor call: the rules as system message, the material as user message. */
import type { ChatMessage } from '../../../shared/records/prompt.ts';
import type { PromptValues } from '../../promptRegistry/blocks.ts';
import { buildSystemPrompt, renderUserTurn } from '../../promptRegistry/render.ts';
import { schemaText } from '../../structuredReply.ts';
import './specs.ts';
import { sentSource } from '../sentSource.ts';
import {
  ASK_DECK_SCHEMA,
  CORRECT_DECK_SCHEMA,
  DECK_FROM_ARTICLE_SCHEMA,
  ENRICH_DECK_SCHEMA,
  MINDMAP_JSON_SCHEMA,
  SLIDE_ANIMATION_SCHEMA,
} from './schemas.ts';

const MINDMAP_JSON_SCHEMA_TEXT = schemaText(MINDMAP_JSON_SCHEMA);
const ENRICH_DECK_SCHEMA_TEXT = schemaText(ENRICH_DECK_SCHEMA);
const ASK_DECK_SCHEMA_TEXT = schemaText(ASK_DECK_SCHEMA);
const CORRECT_DECK_SCHEMA_TEXT = schemaText(CORRECT_DECK_SCHEMA);
const DECK_FROM_ARTICLE_SCHEMA_TEXT = schemaText(DECK_FROM_ARTICLE_SCHEMA);
const SLIDE_ANIMATION_SCHEMA_TEXT = schemaText(SLIDE_ANIMATION_SCHEMA);

type OptionalText = string | null | undefined;

export function buildGeneratePrompt(topic: string, ragContext?: OptionalText): ChatMessage[] {
  if (ragContext) return buildRAGGeneratePrompt(topic, ragContext);
  return messages('ai.generate', { topic, result_schema: MINDMAP_JSON_SCHEMA_TEXT });
}

function buildRAGGeneratePrompt(topic: string, ragContext: string): ChatMessage[] {
  return messages('ai.rag_generate', { topic, ragContext, result_schema: MINDMAP_JSON_SCHEMA_TEXT });
}

/** Writes child nodes under a node. */
export const buildExpandPrompt = nodePrompt('expand', MINDMAP_JSON_SCHEMA_TEXT);

/** Rewrites the deck of a node. */
export const buildEnrichPrompt = nodePrompt('enrich', ENRICH_DECK_SCHEMA_TEXT);

/** Puts one error of a card right; `instruction` says which. */
export const buildCorrectPrompt = nodePrompt('correct', CORRECT_DECK_SCHEMA_TEXT);

/** Answers a question that the learner asked about a card; `quote` is the passage that he pointed at. */
export function buildAskPrompt(
  question: string,
  quote?: OptionalText,
  context?: OptionalText,
  ragContext?: OptionalText,
  instruction?: OptionalText,
): ChatMessage[] {
  return messages(ragContext ? 'ai.rag_ask' : 'ai.ask', {
    question,
    quote: quote?.trim() ?? null,
    ...optionalValues(context, ragContext, instruction),
    result_schema: ASK_DECK_SCHEMA_TEXT,
  });
}

export function buildSourceMapPrompt(title: string, sourceText?: OptionalText): ChatMessage[] {
  return messages('ai.source_map', {
    title,
    sourceText: sentSource(sourceText ?? ''),
    result_schema: MINDMAP_JSON_SCHEMA_TEXT,
  });
}

export function buildDeckFromArticlePrompt(nodeTitle: string, article?: OptionalText): ChatMessage[] {
  return messages('ai.deck_from_article', {
    nodeTitle,
    article: sentSource(article ?? ''),
    result_schema: DECK_FROM_ARTICLE_SCHEMA_TEXT,
  });
}

export function buildMermaidRepairPrompt(brokenCode: string, parseError: string): ChatMessage[] {
  return messages('ai.mermaid_repair', { brokenCode, parseError });
}

interface AnimationStepInput {
  say: string;
  lights: string[];
  seconds: number;
  hasChart: boolean;
  hasSimulation: boolean;
}

interface SlideAnimationPromptInput {
  /** From the root down to the node itself. */
  pathTitles: string[];
  nodeTitle: string;
  nodeSummary: string;
  nodeDeck: string;
  /** Counted from 0. */
  slideIndex: number;
  slideCount: number;
  slideTitle: string;
  slideBody: string;
  steps: AnimationStepInput[];
}

export function buildSlideAnimationPrompt(input: SlideAnimationPromptInput): ChatMessage[] {
  let elapsed = 0;
  const boundaries = input.steps.map(({ seconds }) => (elapsed += seconds));
  return messages('ai.slide_animation', {
    pathLine: input.pathTitles.join(' > '),
    nodeTitle: input.nodeTitle,
    nodeSummary: input.nodeSummary || '（无）',
    nodeDeck: input.nodeDeck,
    slideNumber: input.slideIndex + 1,
    slideCount: input.slideCount,
    slideTitle: input.slideTitle,
    slideBody: input.slideBody,
    boundaries: boundaries.join('、'),
    totalSeconds: elapsed,
    stepLines: input.steps.map(stepLines).join('\n\n'),
    result_schema: SLIDE_ANIMATION_SCHEMA_TEXT,
  });
}

function stepLines(step: AnimationStepInput, index: number): string {
  const lines = [`第 ${index + 1} 步（朗读 ${step.seconds} 秒）：${step.say}`];
  if (step.lights.length > 0) lines.push(`  点亮词：${step.lights.join('、')}`);
  if (step.hasChart) lines.push('  这一步已有数据图表');
  if (step.hasSimulation) lines.push('  这一步已有交互模拟');
  return lines.join('\n');
}

function nodePrompt(name: string, resultSchema: string) {
  return (
    nodeTitle: string,
    nodeContent: string,
    context?: OptionalText,
    ragContext?: OptionalText,
    instruction?: OptionalText,
  ): ChatMessage[] =>
    messages(ragContext ? `ai.rag_${name}` : `ai.${name}`, {
      nodeTitle,
      nodeContent,
      ...optionalValues(context, ragContext, instruction),
      result_schema: resultSchema,
    });
}

/** An absent value is passed as null: a name that is missing altogether would stop the rendering. */
function optionalValues(context: OptionalText, ragContext: OptionalText, instruction: OptionalText) {
  return {
    context: context ?? null,
    ragContext: ragContext ?? null,
    instruction: instruction?.trim() ?? null,
  };
}

function messages(specId: string, values: PromptValues): ChatMessage[] {
  return [
    { role: 'system', content: buildSystemPrompt(specId) },
    { role: 'user', content: renderUserTurn(specId, values) },
  ];
}
