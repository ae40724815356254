/*
 * Holds the learning prompts' texts against the schemas and constants they must agree with, since
 * a Markdown file and a TypeScript object can drift apart without a compile error. `specs` joins
 * the registered blocks of a prompt with its reply schema, and the parameterised cases run once
 * per spec. They filter for offenders and compare with an empty list, so a failure prints the
 * names at fault.
 */
import { expect, it } from 'vitest';
import { QUESTION_TYPES } from '../../../shared/questionTypes.ts';
import { allPromptBlocks, placeholderNames } from '../../promptRegistry/blocks.ts';
import { requirePromptSpec } from '../../promptRegistry/specs.ts';
import { LEARNING_SPECS } from './allSpecs.ts';
import { MARKERS } from './markers.ts';
import { teachingTurn } from './teachingTurn.ts';

const specs = LEARNING_SPECS.map(({ id, schema }) => ({ ...requirePromptSpec(id), schema }));

it.each(specs)('$id names every required field of its reply in its output contract', (spec) => {
  const contract = spec.blocks.findLast(({ kind }) => kind === 'output-contract')!;
  const required = (spec.schema.required ?? []) as string[];
  // Only the top level's required fields are looked up, and each must stand in backticks: a bare
  // mention of a name does not count.
  expect(required.filter((name) => !contract.text.includes(`\`${name}\``))).toEqual([]);
});

it.each(specs)('$id points only to labels that the messages carry', (spec) => {
  const texts = [...allPromptBlocks(spec).map(({ text }) => text), JSON.stringify(spec.schema)].join('\n');
  // Full-width brackets may hold anything, square ones only Chinese characters, so `[用户]` is
  // checked as a label while `[quiz]` or `[0]` is passed over.
  const labels = texts.match(/【[^】]*】|\[\p{Script=Han}+\]/gu) ?? [];
  const known = new Set<string>(Object.values(MARKERS));
  expect([...new Set(labels)].filter((label) => !known.has(label))).toEqual([]);
});

it.each(specs)('$id asks in its rules for no value that only the user message gets', (spec) => {
  // Blocks with a `when` are left out here, so those may ask for values.
  const asked = spec.blocks.filter(({ when }) => !when).flatMap(({ text }) => placeholderNames(text));
  expect(asked).toEqual([]);
  expect(allPromptBlocks(spec).filter(({ label, text }) => !label || !text)).toEqual([]);
});

it.each(specs.filter(({ schema }) => JSON.stringify(schema).includes('"question_type"')))(
  '$id describes every kind of question that a card can ask',
  (spec) => {
    const rules = spec.blocks.map(({ text }) => text).join('\n');
    const kinds = Object.entries(QUESTION_TYPES).map(([id, { name }]) => `**${name}**（\`${id}\`）：`);
    expect(kinds.filter((kind) => !rules.includes(kind))).toEqual([]);
  },
);

it('lists the fields of a teaching turn in the order of its schema', () => {
  const contract = requirePromptSpec(teachingTurn.id).blocks.find(({ kind }) => kind === 'output-contract')!;
  // The lazy match ends at the first `。`, and the lookarounds drop the backticks. Comparing arrays
  // checks the order as well as the names.
  const listed = /字段依次是(.+?)。/.exec(contract.text)![1]!.match(/(?<=`)\w+(?=`)/g);
  expect(listed).toEqual(Object.keys(teachingTurn.schema.properties));
});
