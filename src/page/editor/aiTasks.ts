/** Starts the AI tasks of a map. Their results come with the host's events. */
import type { LightNode } from '../../shared/records/mindmap.ts';
import type { AiProvider } from '../../shared/records/provider.ts';
import { cleanChannelError } from '../ui/text.ts';
import { startOwnTask } from '../workspace/ownTasks.ts';
import type { Workspace } from '../workspace/workspace.ts';
import { findPassages, type MapSource, readMapSource } from './mapSource.ts';
import type { OpenPromptDialog } from './PromptDialog.tsx';

export type NodeTaskType = 'expand' | 'enrich' | 'correct';

/** The node is absent when no map is open. */
export async function startAiTask(
  openPromptDialog: OpenPromptDialog,
  taskType: NodeTaskType,
  node: LightNode | undefined,
  skipPrompt = false,
): Promise<void> {
  if (!node) return alert('请先创建或打开一个思维导图');
  try {
    const provider = await defaultProvider();
    if (!provider) return alert('未配置 AI 提供商，请先在设置中添加');
    const source = await readMapSource(node.mindmap_id);
    const prompt = skipPrompt ? '' : await askForPrompt(openPromptDialog, taskType, source);
    if (prompt === null) return;
    const ragContext = await findPassages(source, taskType === 'correct' ? prompt : node.title || prompt);
    await startOwnTask({
      task_type: taskType,
      mindmap_id: node.mindmap_id,
      node_id: node.id,
      prompt,
      provider_id: provider.id,
      ragContext,
    });
  } catch (error) {
    console.error('Failed to start AI task:', error);
    alert(`启动 AI 任务失败: ${cleanChannelError(error)}`);
  }
}

/** Restores a text as a branch of the map; one at a time. */
export async function startSourceMapTask(ws: Workspace, sourceText: string, title: string): Promise<void> {
  if (!ws.scope.mm.mindmapState.mindmap) return alert('请先创建或打开一个思维导图');
  if (ws.sourceMapGenerating()) return;
  try {
    const provider = await defaultProvider();
    if (!provider) return alert('未配置 AI 提供商，请先在设置中添加');
    await startOwnTask({
      task_type: 'source_map',
      mindmap_id: ws.mindmapId,
      prompt: title,
      provider_id: provider.id,
      source_text: sourceText,
    });
  } catch (error) {
    console.error('Failed to start source_map task:', error);
    alert(`生成思维导图失败: ${cleanChannelError(error)}`);
  }
}

async function defaultProvider(): Promise<AiProvider | undefined> {
  const providers = await desktopAPI.settings.getProviders();
  return providers.find((provider) => provider.is_default === 1) ?? providers[0];
}

/** Null when the user cancels. A correction needs to know what is wrong, the other tasks need no word. */
function askForPrompt(
  openPromptDialog: OpenPromptDialog,
  taskType: NodeTaskType,
  source: MapSource,
): Promise<string | null> {
  return taskType === 'correct'
    ? openPromptDialog({ title: '这张卡哪里错了、应该怎么改？', source })
    : openPromptDialog({ title: '可选：输入补充提示（直接留空使用默认）', allowEmpty: true, source });
}
