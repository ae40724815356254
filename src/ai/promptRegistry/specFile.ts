/**
 * Reads a prompt file: its Markdown text, as it is sent, with a comment line before each block.
 *
 *   <!-- scope | task-rules | 一、任务与内容范围 | why the block is there -->
 *   <!-- turn.quote | protocol | 他指着的那一句原文 | why | when: quote -->
 *   <!-- user -->
 *
 * Fields after the fourth are laid over the block, a bare name as a set flag. The blocks below `user` make the user
 * message. Blocks that an empty line parts in the file are parted by one in the message.
 */
import type { PromptBlock, PromptKind, PromptSpec } from '../../shared/records/prompt.ts';
import { promptBlock, turnPromptBlock } from './blocks.ts';

const COMMENT_LINE = /^<!-- (.+) -->\r?\n/gm;
const USER_PART = 'user';

export function readPromptSpec(id: string, title: string, callSites: string[], file: string): PromptSpec {
  const blocks: PromptBlock[] = [];
  const turn: PromptBlock[] = [];
  let part = blocks;
  let glue = '';
  // Splitting by a pattern with a group gives: the text before, then the comment and the text of each block.
  const pieces = file.split(COMMENT_LINE);
  for (let index = 1; index < pieces.length; index += 2) {
    const head = pieces[index]!;
    if (head === USER_PART) {
      part = turn;
      glue = '';
      continue;
    }
    const [name, kind, label, why, ...extras] = head.split(/ *\| */) as [
      string,
      PromptKind,
      string,
      ...string[],
    ];
    const body = pieces[index + 1]!.replaceAll('\r\n', '\n');
    const make = part === turn ? turnPromptBlock : promptBlock;
    const locked = kind === 'protocol' || kind === 'output-contract';
    part.push(
      make(id, name, label, kind, locked, glue, body.trimEnd(), {
        ...(why && { why }),
        ...Object.fromEntries(extras.map(readExtra)),
      }),
    );
    glue = body.endsWith('\n\n') ? '\n\n' : '\n';
  }
  return { id, module: id.split('.')[0]!, title, callSites, blocks, ...(turn.length > 0 && { turn }) };
}

function readExtra(field: string): [string, string | boolean] {
  const colon = field.indexOf(': ');
  return colon < 0 ? [field, true] : [field.slice(0, colon), field.slice(colon + 2)];
}
