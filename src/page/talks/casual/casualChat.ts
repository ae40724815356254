/** Free talk about an open map: which chat is open, what is on its way, and what was filed last. Lives as long as the map. */

import { batch, createSignal } from 'solid-js';
import { isNumber } from '../../../shared/looseValues.ts';
import type { CasualSession } from '../../../shared/records/casual.ts';
import type { NodeChange } from '../../../shared/records/learning.ts';
import { preferredAgentId } from '../../panel/agents.ts';
import { recordAiTurn } from '../../panel/aiChanges.ts';
import { createHostData } from '../../ui/hostData.ts';
import { persisted } from '../../ui/pageSettings.ts';
import { cleanChannelError } from '../../ui/text.ts';
import type { WorkspaceScope } from '../../workspace/scope.ts';

/** What has come of the last filing. */
interface Filed {
  changes: readonly NodeChange[];
  /** How many messages were looked at. */
  pending: number;
  /** Its number in the undo history; 0 when nothing was changed. */
  turn: number;
}

type Sent = 'sent' | 'failed' | 'overtaken';

export function createCasualChat(mindmapId: number, scope: WorkspaceScope) {
  const { cv, undo } = scope;
  const [session, setSession] = createSignal<CasualSession | null>(null);
  /** The learner's words that wait for an answer. */
  const [asked, setAsked] = createSignal('');
  const [filing, setFiling] = createSignal(false);
  const [filed, setFiled] = createSignal<Filed | null>(null);
  const [error, setError] = createSignal('');
  const sessions = createHostData('casual chats', () => desktopAPI.casual.list(mindmapId));
  /** Goes along with every new chat of the map; 0 for none. */
  const lesson = persisted(`casual_lesson_${mindmapId}`, 0, isNumber);
  const busy = () => asked() !== '' || filing();
  let request = 0;

  /** Whatever was asked for before changes nothing any more. */
  function begin(): () => boolean {
    const own = ++request;
    batch(() => {
      setAsked('');
      setFiling(false);
      setFiled(null);
      setError('');
    });
    return () => own === request;
  }

  /** Runs a step that nothing has overtaken yet; false when it has failed. */
  async function attempt(
    isCurrent: () => boolean,
    failure: string,
    work: () => Promise<void>,
  ): Promise<boolean> {
    try {
      await work();
      return true;
    } catch (cause) {
      console.error('Casual chat:', cause);
      if (isCurrent()) setError(cleanChannelError(cause, failure));
      return false;
    }
  }

  async function create(lessonId?: number): Promise<CasualSession> {
    await lesson.load();
    const attached = (lessonId ?? lesson.value()) || null;
    const created = await desktopAPI.casual.create(mindmapId, preferredAgentId('casual'), attached);
    void sessions.reload();
    return created;
  }

  async function pick(id: number): Promise<void> {
    const isCurrent = begin();
    cv.clearHighlightedNodes();
    await attempt(isCurrent, '这段会话没能打开', async () => {
      const found = await desktopAPI.casual.get(id);
      if (found && isCurrent()) setSession(found);
    });
  }

  async function send(text: string): Promise<Sent> {
    const said = text.trim();
    if (!said || busy()) return 'failed';
    const isCurrent = begin();
    setAsked(said);
    const isSent = await attempt(isCurrent, session() ? '这一句没能发出去' : '随聊没能开起来', async () => {
      const open = session() ?? (await create());
      setSession((shown) => shown ?? open);
      if (!isCurrent()) return;
      const answer = await desktopAPI.casual.send(open.id, said);
      if (isCurrent()) setSession(answer.session);
      void sessions.reload();
    });
    if (!isCurrent()) return 'overtaken';
    setAsked('');
    return isSent ? 'sent' : 'failed';
  }

  async function finish(): Promise<void> {
    const open = session();
    if (!open?.messages.length || busy()) return;
    const isCurrent = begin();
    setFiling(true);
    cv.clearHighlightedNodes();
    await attempt(isCurrent, '这一段没能整理到图上', async () => {
      const {
        session: stored,
        appliedNodeChanges,
        pendingMessages,
      } = await desktopAPI.casual.finish(open.id);
      // It can be undone from the map, too, when another chat is open by now.
      const turn = recordAiTurn(scope, appliedNodeChanges);
      if (!isCurrent()) return;
      batch(() => {
        setSession(stored);
        setFiled({ changes: appliedNodeChanges, pending: pendingMessages, turn });
      });
      void sessions.reload();
    });
    if (isCurrent()) setFiling(false);
  }

  return {
    session,
    messages: () => session()?.messages ?? [],
    sessions,
    asked,
    filing,
    busy,
    filed,
    error,

    /** Brings the list up to date; without an open chat the latest one opens. */
    async open(): Promise<void> {
      await sessions.reload();
      const [latest] = sessions() ?? [];
      if (latest && !session() && !busy()) await pick(latest.id);
    },
    pick,
    async startNew(): Promise<void> {
      const isCurrent = begin();
      await attempt(isCurrent, '新的会话没能建起来', async () => {
        const created = await create();
        if (isCurrent()) setSession(created);
      });
    },
    async rename(id: number, name: string): Promise<void> {
      const title = name.trim();
      if (!title) return;
      await attempt(
        () => true,
        '这个名字没能改掉',
        async () => {
          const renamed = await desktopAPI.casual.rename(id, title);
          if (renamed && session()?.id === id)
            setSession((open) => open && { ...open, title: renamed.title });
          await sessions.reload();
        },
      );
    },
    async remove(id: number): Promise<void> {
      if (session()?.id === id) begin();
      await attempt(
        () => true,
        '这段会话没能删掉',
        async () => {
          await desktopAPI.casual.remove(id);
          if (session()?.id === id) setSession(null);
          await sessions.reload();
        },
      );
    },

    /** Null for none. The lesson stays with the chats that begin later. */
    async attachLesson(lessonId: number | null): Promise<void> {
      await attempt(
        () => true,
        '这节课没能挂上',
        async () => {
          const open = session();
          const changed = open
            ? await desktopAPI.casual.setLesson(open.id, lessonId)
            : await create(lessonId ?? 0);
          if (session()?.id === open?.id) setSession(changed);
          lesson.save(lessonId ?? 0);
        },
      );
    },

    send,
    /** Gives the words back that were waiting. The host answers them all the same: they are there when the chat is opened. */
    abandon(): string {
      const text = asked();
      begin();
      return text;
    },

    finish,
    async undoFiling(): Promise<void> {
      const { turn } = filed()!;
      setFiled(null);
      await undo.undoAiTurn(turn);
      cv.clearHighlightedNodes();
    },
    closeFiled(): void {
      setFiled(null);
      cv.clearHighlightedNodes();
    },
  };
}

export type CasualChat = ReturnType<typeof createCasualChat>;
