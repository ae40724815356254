/** A question about a passage of a card becomes a child of its own, which the AI then answers. */
import { clipOneLine } from '../ui/text.ts';
import type { WorkspaceScope } from '../workspace/scope.ts';
import { startAiTask } from './aiTasks.ts';
import { readMapSource } from './mapSource.ts';
import type { OpenPromptDialog } from './PromptDialog.tsx';

const EXPLAIN_TITLE_MAX_CHARS = 40;

export async function askAboutSelection(
  { mm, edits }: WorkspaceScope,
  openPromptDialog: OpenPromptDialog,
  nodeId: string,
  selectedText: string,
): Promise<void> {
  edits.unfold(nodeId);
  const passage = selectedText.trim();
  const node = mm.mindmapState.nodes.get(nodeId);
  if (!passage || !node) return;
  const question = explainQuestionText(passage);
  const answer = await openPromptDialog({
    title: `针对选中内容提问：${clipOneLine(passage, 24)}`,
    placeholder: '想问什么就改这句，原样提交也可以',
    text: question,
    allowEmpty: true,
    source: await readMapSource(node.mindmap_id),
  });
  if (answer === null) return;
  const child = await edits.addChild(nodeId, {
    title: answer || question,
    content: passage,
    from_question: true,
  });
  if (child !== null) await startAiTask(openPromptDialog, 'enrich', mm.mindmapState.nodes.get(child), true);
}

function explainQuestionText(passage: string): string {
  return `解释「${clipOneLine(passage, EXPLAIN_TITLE_MAX_CHARS)}」`;
}
