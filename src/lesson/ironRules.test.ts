import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { requirePromptSpec } from '../ai/promptRegistry/specs.ts';
import { teachingTurn } from '../ai/prompts/learning/teachingTurn.ts';

/** What those mean who cite a rule by its number. */
const CITED: Record<string, string> = {
  1: '讲解是常规，提问是例外。',
  5: '引导。',
  6: '分情况应对。',
  11: '讲评随堂测验。',
  13: '一个回合只做这一回合的事，做完就停。',
};

const source = join(import.meta.dirname, '..');
const texts = readdirSync(source, { recursive: true, encoding: 'utf8' })
  .filter((name) => /\.(?:md|ts)$/.test(name) && !name.endsWith('.test.ts'))
  .map((name) => readFileSync(join(source, name), 'utf8'));

test('the iron rules of a lesson keep the numbers by which they are cited', () => {
  const rules = requirePromptSpec(teachingTurn.id).blocks.find(({ id }) => id.endsWith('.iron_rules'))!.text;
  const named = rules.matchAll(/(?<!节)第 (\d+) 条/g);
  const cited = [...named, ...texts.join('\n').matchAll(/铁律 (\d+)/g)].map(([, number]) => number!);
  expect([...new Set(cited)].sort()).toEqual(Object.keys(CITED).sort());

  const titles = new Map(
    Array.from(rules.matchAll(/^(\d+)\. \*\*(.+?)\*\*/gm), ([, number, title]) => [number, title]),
  );
  expect(Object.fromEntries(Object.keys(CITED).map((number) => [number, titles.get(number)]))).toEqual(CITED);
});
