/** Answers that the fake model makes from the user's own text, so that a demonstration shows what was put in. */
import type { SampleNode, SampleSlide } from './photosynthesis.ts';

const HEADING = /^(#{1,6})\s+(.+)$|^(第[一二三四五六七八九十\d]+[章节讲].*|[一二三四五六七八九十]+、.+)$/;

/** One slide for each paragraph, its sentences as points that light up one after the other. */
export function slidesFromText(text: string): SampleSlide[] {
  return text
    .split(/\n\s*\n|\n(?=#)/)
    .map((paragraph) => paragraph.trim())
    .filter((paragraph) => paragraph !== '' && !HEADING.test(paragraph))
    .map((paragraph) => {
      const sentences = paragraph.replace(/\s+/g, ' ').match(/[^。！？!?]+[。！？!?]*/g) ?? [paragraph];
      return {
        title: shortTitle(sentences[0]!),
        body: sentences.map((sentence) => `- ${sentence.trim()}`).join('\n'),
        steps: sentences.map((sentence) => ({ say: sentence.trim(), light: [shortTitle(sentence)] })),
      };
    });
}

/** The headings of the text as a tree, each with the text that follows it. */
export function mapFromText(text: string): SampleNode[] {
  const roots: SampleNode[] = [];
  const open: { depth: number; node: SampleNode; lines: string[] }[] = [];
  const close = (depth: number) => {
    while (open.length > 0 && open.at(-1)!.depth >= depth) {
      const { node, lines } = open.pop()!;
      node.slides = slidesFromText(lines.join('\n'));
      node.content = node.slides[0]?.title ?? '';
    }
  };
  for (const line of text.split('\n')) {
    const heading = HEADING.exec(line.trim());
    if (heading) {
      const depth = heading[1]?.length ?? 1;
      close(depth);
      const node: SampleNode = { title: heading[2] ?? heading[3]!, content: '', slides: [], children: [] };
      (open.at(-1)?.node.children ?? roots).push(node);
      open.push({ depth, node, lines: [] });
    } else open.at(-1)?.lines.push(line);
  }
  close(0);
  if (roots.length > 0) return roots;
  return slidesFromText(text).map((slide) => ({ title: slide.title, content: '', slides: [slide] }));
}

/** Reads the lecture that a prompt quotes back into slides; simulations are not quoted, so they are missing. */
export function slidesFromPrompt(deck: string): SampleSlide[] {
  const pages = deck.split(/^第 \d+ 页(?:：(.*))?$/m);
  const slides: SampleSlide[] = [];
  for (let index = 1; index < pages.length; index += 2) {
    const [body = '', script = ''] = pages[index + 1]!.split(/^这一页分 \d+ 步讲.*$/m);
    const steps: SampleSlide['steps'] = [];
    for (const line of script.trim().split('\n')) {
      const said = /^\d+\. (.*?)(?: \{(.*)\})?$/.exec(line);
      if (said) steps.push({ say: said[1]!, light: said[2]?.split(', ') ?? [] });
      const chart = /^这一步在图表区摆一张(\w+)图(?:「(.*?)」)?：类目 (.*?)；(.*)$/.exec(line);
      if (chart) steps.at(-1)!.chart = chartFromPrompt(chart);
    }
    slides.push({ title: pages[index] ?? '', body: body.trim(), steps });
  }
  return slides;
}

function chartFromPrompt([, type, title, labels, series]: RegExpExecArray): object {
  const rows = series!.split('；').map((row) => /^系列(?:「(.*?)」)? (.*)$/.exec(row)!);
  return {
    type,
    title,
    labels: labels!.split('、'),
    series: rows.map(([, name, values]) => ({ name, values: values!.split('、').map(Number) })),
  };
}

/** The steps of the slide as stations that a light travels through, in time with the narration. */
export function animationPage(title: string, steps: string[], boundaries: number[]): string {
  return `<!doctype html>
<html lang="zh"><head><meta charset="utf-8"><style>
  body { margin: 0; height: 100vh; display: flex; flex-direction: column; justify-content: center; gap: 5vh;
    font: 600 min(4vw, 20px)/1.4 system-ui, sans-serif; color: #0f172a; background: #f8fafc; text-align: center }
  svg { width: 100%; height: 60vh }
</style></head><body>
<div>${escapeHtml(title)}</div>
<svg viewBox="0 0 800 300" id="stage"></svg>
<script>
  const steps = ${JSON.stringify(steps).replaceAll('<', '\\u003c')};
  const ends = ${JSON.stringify(boundaries)};
  const x = (index) => 800 * (index + 0.5) / steps.length;
  window.__qo_duration = ends[ends.length - 1];
  window.__qo_setTime = (t) => {
    const now = Math.max(0, ends.findIndex((end) => t < end));
    const step = t >= window.__qo_duration ? steps.length - 1 : now;
    const begin = step === 0 ? 0 : ends[step - 1];
    const part = Math.min(1, (t - begin) / (ends[step] - begin));
    const light = step === 0 ? x(0) : x(step - 1) + (x(step) - x(step - 1)) * Math.min(1, part * 2);
    const stations = steps.map((text, index) =>
      '<circle cx="' + x(index) + '" cy="120" r="34" fill="' + (index <= step ? '#86efac' : '#e2e8f0') + '"/>' +
      '<text x="' + x(index) + '" y="128" text-anchor="middle" font-size="24">' + (index + 1) + '</text>' +
      '<text x="' + x(index) + '" y="190" text-anchor="middle" font-size="17" opacity="' +
      (index <= step ? 1 : 0.35) + '">' + text + '</text>').join('');
    document.getElementById('stage').innerHTML =
      '<path d="M' + x(0) + ' 120H' + x(steps.length - 1) + '" stroke="#94a3b8" stroke-width="4"/>' + stations +
      '<circle cx="' + light + '" cy="120" r="' + (9 + 3 * Math.sin(t * 4)) + '" fill="#f59e0b"/>';
  };
  window.__qo_setTime(0);
</script></body></html>`;
}

export function sentencesOf(text: string): string[] {
  return (text.match(/[^。！？\n]+[。！？]/g) ?? [text]).map((sentence) => sentence.trim());
}

export function shortTitle(sentence: string): string {
  return sentence
    .trim()
    .split(/[，。；：！？,;:!?]/)[0]!
    .slice(0, 24);
}

/** What has most in common with the question comes first. */
export function byLikeness<T>(
  question: string,
  items: readonly T[],
  textOf: (item: T) => string = String,
): T[] {
  const pairs = new Set(Array.from(question, (char, index) => char + (question[index + 1] ?? '')));
  const common = (item: T) => [...pairs].filter((pair) => textOf(item).includes(pair)).length;
  return items.toSorted((a, b) => common(b) - common(a));
}

function escapeHtml(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');
}
