/** The tree of a recap as the model reads it. */
import { MARKERS } from '../../ai/prompts/learning/markers.ts';
import { walkUp } from '../../shared/tree.ts';
import { type RecapEntry, type RecapTree, recapPlaces } from './tree.ts';

const PATH_TITLES = 8;

export function renderRecapOverview(tree: RecapTree): string {
  const lines = recapPlaces(tree).map(({ entry, level }) => `${'  '.repeat(level)}- ${entryLine(entry)}`);
  const note =
    '这张图此刻的全部节点，缩进即父子归属；# 后是节点 id，带冒号的编号是前面几轮新建的分组｜后是这一条讲了什么；同一个父节点底下的行，先后就是这一层的次序：';
  return [`${MARKERS.mapOverview}${note}`, ...lines].join('\n');
}

function entryLine({ id, key, title, blurb }: RecapEntry): string {
  const name = key ? `${key}「${onOneLine(title)}」` : `#${id} ${onOneLine(title)}`;
  return blurb ? `${name}｜${blurb}` : name;
}

/** Empty without a group. */
export function renderRecapGroupList(tree: RecapTree): string {
  const { entries } = tree;
  const groups = [...entries.values()].filter(({ key }) => key);
  if (groups.length === 0) return '';
  const lines = groups.map(({ id, key, title, parent_id }) => {
    const path = walkUp(parent_id, (each) => entries.get(each), PATH_TITLES)
      .map((entry) => onOneLine(entry.title))
      .filter(Boolean)
      .toReversed();
    const children = [...entries.values()].filter((entry) => entry.parent_id === id);
    const place = path.join(' › ') || '顶层';
    return `- ${key}「${onOneLine(title)}」挂在 ${place} 下，现有 ${children.length} 个子项`;
  });
  const note = '这些主题前面几轮已经立好，同方面的知识直接挂进去，编号照抄：';
  return [`${MARKERS.recapGroups}${note}`, ...lines].join('\n');
}

const onOneLine = (title: string) => title.replace(/\s+/g, ' ').trim();
