/**
 * What a narrated lecture speaks, sentence by sentence. The host prepares the audio of a turn before the page asks for
 * it, so both must build the same sentences from the same turn.
 */
import { type Slide, slidesOf } from '../deck.ts';
import { findFirstChart } from '../deckText.ts';
import type { LightNode } from '../records/mindmap.ts';
import { splitSubtitles } from '../sentences.ts';
import { markdownToSpeechText } from '../speechText.ts';
import { type NodeMap, orderByTreeOrder } from '../tree.ts';

export interface PlaybackScript {
  /** Empty when there is nothing to play. */
  readonly steps: readonly PlaybackStep[];
}

export interface PlaybackStep {
  /** The node whose card is on screen, or null while a turn's reply is spoken. */
  readonly nodeId: number | null;
  readonly title: string;
  readonly pages: readonly PlaybackPage[];
  /** Which teaching turn the step comes from, counted from 1, in a script that joins several. */
  readonly turn?: number;
}

export interface PlaybackPage {
  readonly slideIndex: number;
  readonly title: string;
  /** Subtitle sentences in speaking order. */
  readonly segments: readonly string[];
  /** On pages made from slides. */
  readonly cues?: readonly PlaybackCue[];
}

/** Where a step of the slide begins; it lasts until the next cue. */
interface PlaybackCue {
  /** Index of its first sentence in the page's `segments`. */
  readonly from: number;
  readonly light: readonly string[];
  /** On the first step with a chart: how many labels the chart has. */
  readonly chart?: { readonly total: number };
  readonly simulation?: true;
}

export type PlaybackSource = 'reply_then_slides' | 'slides_then_reply' | 'slides' | 'reply';

/** A node of the play list that a teaching turn chose; an entry of kind "say" names none. */
export interface PlaybillEntry {
  readonly nodeRef: number | string;
  readonly kind?: string;
}

/** What of a turn's node change decides whether and when the node is played. */
export interface PlayedChange {
  readonly nodeId: number;
  readonly type?: string;
  readonly teachOrder?: number | null;
}

/** What a teaching turn asks to play. */
export interface PlaybackRequest {
  readonly text: string;
  readonly changes: readonly PlayedChange[];
  readonly source: PlaybackSource;
  readonly script: readonly PlaybillEntry[] | null;
}

/** The keys of all nodes whose slides a turn may play. */
export function playedNodes({ changes, script }: PlaybackRequest): string[] {
  return [...changes.map((change) => change.nodeId), ...(script ?? []).map((entry) => entry.nodeRef)].map(
    String,
  );
}

const REPLY_TITLE = '本回合讲解';

export function turnPlaybackScript(request: PlaybackRequest, nodes: NodeMap): PlaybackScript {
  const { text, changes, source, script } = request;
  const hasList = script !== null && script.length > 0;
  const cards = () => (hasList ? playbillPlaybackScript(script, nodes) : buildPlaybackSteps(changes, nodes));
  if (source === 'reply_then_slides') return joined(replyPlaybackScript(text), cards());
  if (hasList) return cards();
  if (source === 'slides_then_reply') return joined(cards(), replyPlaybackScript(text));
  return source === 'slides' && changes.length > 0 ? cards() : replyPlaybackScript(text);
}

/** Several turns as one lecture, each node at its first appearance only. */
export function sessionPlaybackScript(requests: readonly PlaybackRequest[], nodes: NodeMap): PlaybackScript {
  const taken = new Set<number>();
  const steps: PlaybackStep[] = [];
  requests.forEach((request, index) => {
    for (const step of turnPlaybackScript(request, nodes).steps) {
      if (step.nodeId !== null && taken.has(step.nodeId)) continue;
      if (step.nodeId !== null) taken.add(step.nodeId);
      steps.push({ ...step, turn: index + 1 });
    }
  });
  return { steps };
}

/** A single card, or one slide of it. */
export function nodePlaybackScript(node: LightNode, slideIndex: number | null): PlaybackScript {
  const step = nodeStep(node);
  const pages = step?.pages.filter((page) => slideIndex === null || page.slideIndex === slideIndex) ?? [];
  return { steps: step && pages.length > 0 ? [{ ...step, pages }] : [] };
}

/**
 * What a turn has to say: the cards that it has made, or else those that it has written on, old pages and all. A card that
 * was only moved says nothing new.
 */
export function taughtChanges<Change extends PlayedChange>(changes: readonly Change[]): Change[] {
  const written = changes.filter(({ type }) => type !== 'move');
  const made = written.filter(({ type }) => type !== 'update');
  return made.length > 0 ? made : written;
}

/** The changed nodes, each once: as the turn applied them when it gave an order, else as the map reads. */
export function buildPlaybackSteps(changes: readonly PlayedChange[], nodes: NodeMap): PlaybackScript {
  const firstChanges = new Map<number, PlayedChange>();
  for (const change of taughtChanges(changes)) {
    if (!firstChanges.has(change.nodeId)) firstChanges.set(change.nodeId, change);
  }
  const ids = [...firstChanges.keys()];
  const hasOrder = [...firstChanges.values()].some((change) => typeof change.teachOrder === 'number');
  return nodeSteps(hasOrder ? ids : orderByTreeOrder(nodes, ids), nodes);
}

function playbillPlaybackScript(entries: readonly PlaybillEntry[], nodes: NodeMap): PlaybackScript {
  return nodeSteps(
    entries.filter((entry) => entry.kind !== 'say').map((entry) => entry.nodeRef),
    nodes,
  );
}

const joined = (first: PlaybackScript, second: PlaybackScript): PlaybackScript => ({
  steps: [...first.steps, ...second.steps],
});

function replyPlaybackScript(text: string): PlaybackScript {
  const segments = splitSubtitles(markdownToSpeechText(text));
  if (segments.length === 0) return { steps: [] };
  const pages = [{ slideIndex: 0, title: REPLY_TITLE, segments }];
  return { steps: [{ nodeId: null, title: REPLY_TITLE, pages }] };
}

/** Nodes that are gone, or have nothing to say, are passed over. */
function nodeSteps(ids: readonly (number | string)[], nodes: NodeMap): PlaybackScript {
  const steps = ids.map((id) => {
    const node = nodes.get(String(id));
    return node ? nodeStep(node) : null;
  });
  return { steps: steps.filter((step) => step !== null) };
}

function nodeStep(node: LightNode): PlaybackStep | null {
  const pages = buildNodePages(node);
  return pages.length > 0 ? { nodeId: node.id, title: nodeTitle(node), pages } : null;
}

/** The slides that have something to say, else the summary or the title as a single page. */
export function buildNodePages(node: LightNode): PlaybackPage[] {
  const title = nodeTitle(node);
  const pages = slidesOf(node)
    .map((slide, slideIndex) => ({ slideIndex, title: slide.title || title, ...slideLines(slide) }))
    .filter((page) => page.segments.length > 0);
  if (pages.length > 0) return pages;

  const segments = splitSubtitles(node.content || title);
  return segments.length > 0 ? [{ slideIndex: 0, title, segments }] : [];
}

function slideLines(slide: Slide): { segments: string[]; cues: PlaybackCue[] } {
  const chart = findFirstChart(slide);
  const segments: string[] = [];
  const cues: PlaybackCue[] = [];
  slide.steps.forEach((step, index) => {
    const lines = splitSubtitles(step.say);
    if (lines.length === 0) return;
    cues.push({
      from: segments.length,
      light: step.light,
      ...(chart?.step === index && { chart: { total: chart.chart.labels.length } }),
      ...(step.simulation && { simulation: true }),
    });
    segments.push(...lines);
  });
  return { segments, cues };
}

function nodeTitle(node: LightNode): string {
  return node.title || `节点 ${node.id}`;
}
