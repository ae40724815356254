/** The open maps in the order in which they were opened, and which of them is in front. */
import { batch, createSignal } from 'solid-js';
import { createQueue } from '../../shared/queue.ts';
import type { Mindmap } from '../../shared/records/mindmap.ts';
import type { OpenMaps } from '../../shared/records/settings.ts';
import { readSetting, saveSetting } from '../ui/pageSettings.ts';
import { createWorkspace, type Workspace } from './workspace.ts';

const [workspaces, setWorkspaces] = createSignal<readonly Workspace[]>([]);
const [activeWorkspaceId, setActiveWorkspaceId] = createSignal<number | null>(null);

export { activeWorkspaceId, workspaces };

let editorPageShown = false;
let foreground: Workspace | undefined;
/** Two saves that overtake each other would bring back a closed map. */
const saveInTurn = createQueue();

export function findWorkspace(mindmapId: number | null): Workspace | undefined {
  return workspaces().find((workspace) => workspace.mindmapId === mindmapId);
}

export function activeWorkspace(): Workspace | undefined {
  return findWorkspace(activeWorkspaceId());
}

/** Opens a map, or goes to it when it is open already. */
export function openWorkspace(mindmap: Mindmap): Workspace {
  return batch(() => {
    const workspace = findWorkspace(mindmap.id) ?? addWorkspace(mindmap);
    activateWorkspace(mindmap.id);
    return workspace;
  });
}

export function activateWorkspace(mindmapId: number): void {
  const workspace = findWorkspace(mindmapId);
  if (!workspace) return;
  setActiveWorkspaceId(mindmapId);
  void workspace.loadNow();
  syncForeground();
  persistOpenWorkspaces();
}

export function closeWorkspace(mindmapId: number): void {
  const closed = findWorkspace(mindmapId);
  if (!closed) return;
  closed.dispose();
  batch(() => {
    setWorkspaces((open) => open.filter((workspace) => workspace !== closed));
    if (activeWorkspaceId() === mindmapId) setActiveWorkspaceId(workspaces().at(-1)?.mindmapId ?? null);
    syncForeground();
  });
  void activeWorkspace()?.loadNow();
  persistOpenWorkspaces();
}

/** Opens the maps of the last time again, without those that were deleted since. */
export async function restoreOpenWorkspaces(): Promise<void> {
  const saved = await readOpenWorkspaces();
  if (!saved?.ids?.length) return;
  const mindmaps = await Promise.all(saved.ids.map(readMindmap));
  batch(() => {
    for (const mindmap of mindmaps) if (mindmap && !findWorkspace(mindmap.id)) addWorkspace(mindmap);
    const active = findWorkspace(saved.activeId) ?? workspaces()[0];
    setActiveWorkspaceId(active?.mindmapId ?? null);
  });
  persistOpenWorkspaces();
}

/**
 * Other devices may have changed the open maps unheard, or deleted them: what is written on those would be lost. One with
 * an open dialog stays, for the texts in it.
 */
export async function catchUpOpenWorkspaces(): Promise<void> {
  await Promise.all(
    workspaces().map(async ({ mindmapId, scope, expire }) => {
      const shown = scope.version();
      const mindmap = await desktopAPI.db.getMindmap(mindmapId).catch(() => undefined);
      // Versions only grow, unless somebody has put an older copy of the data folder back.
      if (mindmap) expire(mindmap.version < shown ? undefined : mindmap.version);
      else if (mindmap === null && !isDialogOpenOn(mindmapId)) closeWorkspace(mindmapId);
    }),
  );
}

function isDialogOpenOn(mindmapId: number): boolean {
  return foreground?.mindmapId === mindmapId && document.querySelector('[aria-modal="true"]') !== null;
}

/** Only the active map of a shown editor page is in front. To be told before the page changes. */
export function setEditorPageShown(shown: boolean): void {
  editorPageShown = shown;
  syncForeground();
}

function addWorkspace(mindmap: Mindmap): Workspace {
  const workspace = createWorkspace(mindmap, activeWorkspaceId);
  setWorkspaces((open) => [...open, workspace]);
  return workspace;
}

function syncForeground(): void {
  const next = editorPageShown ? activeWorkspace() : undefined;
  if (next === foreground) return;
  foreground?.scope.setForeground(false);
  foreground = next;
  foreground?.scope.setForeground(true);
}

function persistOpenWorkspaces(): void {
  const state: OpenMaps = {
    ids: workspaces().map((workspace) => workspace.mindmapId),
    activeId: activeWorkspaceId(),
  };
  saveInTurn(() => saveSetting('open_workspaces', state)).catch((error) =>
    console.error('Failed to save open workspaces:', error),
  );
}

async function readOpenWorkspaces(): Promise<OpenMaps | null> {
  try {
    return await readSetting('open_workspaces');
  } catch (error) {
    console.error('Failed to read open workspaces:', error);
    return null;
  }
}

async function readMindmap(id: number): Promise<Mindmap | null> {
  try {
    return await desktopAPI.db.getMindmap(id);
  } catch (error) {
    console.error(`Failed to restore workspace ${id}:`, error);
    return null;
  }
}
