/**
 * Free talk about an open map. The host keeps each chat with all that is on its way in it: the page shows what it reads
 * there, so that another device, or a page that is loaded again, sees the same.
 */
import { createSignal, onCleanup } from 'solid-js';
import { onEventsResumed } from '../../../bridge/webBridge.ts';
import { isNumber, typedText } from '../../../shared/looseValues.ts';
import type { CasualFiled, OpenCasualSession } from '../../../shared/records/casual.ts';
import { preferredAgentId } from '../../panel/agents.ts';
import { draftOf } from '../../ui/draft.ts';
import { createHostData } from '../../ui/hostData.ts';
import { latest } from '../../ui/latest.ts';
import { persisted } from '../../ui/pageSettings.ts';
import { cleanChannelError } from '../../ui/text.ts';
import type { WorkspaceScope } from '../../workspace/scope.ts';

const NOT_OPENED = '这段会话没能打开';
const NOT_SENT = '这一句没能发出去';

type Sent = 'sent' | 'failed' | 'overtaken';

export function createCasualChat(mindmapId: number, { cv, modelSteps }: WorkspaceScope) {
  const draft = draftOf(`casual/${mindmapId}`);
  const [session, setSession] = createSignal<OpenCasualSession | null>(null);
  /** The learner's words, until the host has them. */
  const [sending, setSending] = createSignal('');
  const [failure, setFailure] = createSignal('');
  /** A filing that has ended while the page looked on. */
  const [landed, setLanded] = createSignal<CasualFiled | null>(null);
  const sessions = createHostData('casual chats', () => desktopAPI.casual.list(mindmapId), {
    on: [(reload) => desktopAPI.onCasualChanged((chat) => chat.mindmap_id === mindmapId && reload())],
  });
  /** Goes along with every new chat of the map; 0 for none. */
  const lesson = persisted(`casual_lesson_${mindmapId}`, 0, isNumber);
  const waiting = () => {
    const { text = '', failure = '' } = session()?.unanswered ?? {};
    return failure === null ? text : '';
  };
  const asked = () => sending() || waiting();
  const filing = () => session()?.isFiling ?? false;
  const busy = () => asked() !== '' || filing();
  /** Whoever turns to something else waits for the last answer no more. */
  const visit = latest();
  const reading = latest();

  /** Shows the chat as the host has it now; the newest reading wins. */
  async function read(id: number): Promise<void> {
    const isNewest = reading.begin();
    const held = await desktopAPI.casual.get(id);
    if (!isNewest()) return;
    const before = session()?.id === id ? session() : null;
    setSession(held);
    if (!held) return;
    // What lies in the box here may have been said on another device, or nobody has waited for its answer.
    const heard = held.messages.slice(before?.messages.length ?? held.messages.length);
    if ([waiting(), ...heard.map(({ content }) => content)].includes(typedText(draft.text())))
      draft.write('');
    // The talk has gone on: what was wrong is past.
    if (heard.length > 0 || (held.isFiling && !before?.isFiling)) setFailure('');
    if (before?.isFiling && !held.isFiling && held.filed) land(held.filed);
    await takeBackUnanswered(held);
  }

  function land(filed: CasualFiled): void {
    cv.setHighlightedNodes(new Set(filed.changes.map(({ nodeId }) => String(nodeId))));
    setLanded(filed);
  }

  /** Words that will have no answer return to the box. For those that are being sent from here, `send` answers itself. */
  async function takeBackUnanswered({ unanswered }: OpenCasualSession): Promise<void> {
    if (unanswered?.failure == null || unanswered.text === sending()) return;
    draft.write([unanswered.text, draft.text()].filter(Boolean).join('\n'));
    setFailure(unanswered.failure || NOT_SENT);
    await forgetWords(unanswered.text);
  }

  async function reread(): Promise<void> {
    const { id } = session() ?? {};
    if (id === undefined) return;
    await read(id).catch((error) => console.error('Failed to read a casual chat:', error));
  }
  onCleanup(desktopAPI.onCasualChanged(({ session_id }) => session_id === session()?.id && reread()));
  onCleanup(onEventsResumed(reread));

  /** Shows at once what the host is about to tell. */
  function anticipate(change: Partial<OpenCasualSession>): void {
    reading.end();
    setSession((shown) => shown && { ...shown, ...change });
  }

  /** Runs what the learner has asked for; false when it has failed. */
  async function attempt(what: string, work: () => Promise<unknown>): Promise<boolean> {
    setFailure('');
    try {
      await work();
      return true;
    } catch (cause) {
      console.error('Casual chat:', cause);
      setFailure(cleanChannelError(cause, what));
      return false;
    }
  }

  async function create(lessonId?: number): Promise<number> {
    await lesson.load();
    const attached = (lessonId ?? lesson.value()) || null;
    const { id } = await desktopAPI.casual.create(mindmapId, preferredAgentId('casual'), attached);
    return id;
  }

  /** Turns to a chat, and waits no more for what was asked in another one. */
  function turnTo(what: string, find: () => Promise<number>): Promise<boolean> {
    visit.end();
    setSending('');
    cv.clearHighlightedNodes();
    return attempt(what, async () => read(await find()));
  }

  async function send(text: string): Promise<Sent> {
    const said = typedText(text);
    if (!said || busy()) return 'failed';
    const isWanted = visit.begin();
    const known = session()?.messages.length ?? 0;
    setSending(said);
    const isSent = await attempt(session() ? NOT_SENT : '随聊没能开起来', async () => {
      if (!session()) await read(await create());
      if (isWanted()) await desktopAPI.casual.send(session()!.id, said);
    });
    if (isWanted()) await reread();
    if (!isWanted()) return 'overtaken';

    // Where only the line was broken, the host has the words and goes on.
    const isThoughtAbout = waiting() === said;
    const isAnswered =
      isSent ||
      session()
        ?.messages.slice(known)
        .some(({ content }) => content === said);
    if (isThoughtAbout || isAnswered) setFailure('');
    else await forgetWords(said);
    setSending('');
    return isThoughtAbout ? 'overtaken' : isAnswered ? 'sent' : 'failed';
  }

  /** They are back in a text box. */
  async function forgetWords(text: string): Promise<void> {
    const { id } = session() ?? {};
    if (id === undefined) return;
    await desktopAPI.casual
      .takeBackWords(id, text)
      .catch((error) => console.error('Failed to take words back:', error));
  }

  let isStarting = false;

  return {
    session,
    draft,
    messages: () => session()?.messages ?? [],
    sessions,
    asked,
    filing,
    busy,
    /** What has come of the last filing, until the talk goes on. */
    filed: () => (asked() || session()?.filed?.failure ? null : (session()?.filed ?? null)),
    landed,
    error: () => failure() || session()?.filed?.failure || '',

    /** Goes on with the latest chat when none is open. */
    async open(): Promise<void> {
      if (session()) return;
      const [newest] = await desktopAPI.casual.list(mindmapId).catch(() => []);
      if (newest && !session() && !busy()) await turnTo(NOT_OPENED, async () => newest.id);
    },
    pick: (id: number) => turnTo(NOT_OPENED, async () => id),
    async startNew(): Promise<void> {
      if (isStarting) return;
      isStarting = true;
      await turnTo('新的会话没能建起来', create);
      isStarting = false;
    },
    async rename(id: number, name: string): Promise<void> {
      const title = name.trim();
      if (title) await attempt('这个名字没能改掉', () => desktopAPI.casual.rename(id, title));
    },
    remove: (id: number) => attempt('这段会话没能删掉', () => desktopAPI.casual.remove(id)),

    /** Null for none. The lesson stays with the chats that begin later. */
    attachLesson: (lessonId: number | null) =>
      attempt('这节课没能挂上', async () => {
        const open = session();
        if (open) await desktopAPI.casual.setLesson(open.id, lessonId);
        await read(open?.id ?? (await create(lessonId ?? 0)));
        lesson.save(lessonId ?? 0);
      }),

    send,
    /** Gives the words back that were waiting. The host answers them all the same: their answer comes into the chat. */
    abandon(): string {
      const text = asked();
      visit.end();
      setSending('');
      anticipate({ unanswered: null });
      void forgetWords(text);
      return text;
    },

    async finish(): Promise<void> {
      const open = session();
      if (!open?.messages.length || busy()) return;
      anticipate({ isFiling: true, filed: null });
      cv.clearHighlightedNodes();
      await attempt('这一段没能整理到图上', () => desktopAPI.casual.finish(open.id));
      if (session()?.id === open.id) await reread();
    },
    /** The words that were filed are open again then. */
    async undoFiling(): Promise<void> {
      await modelSteps.takeBack(session()!.filed!.version);
      cv.clearHighlightedNodes();
    },
    closeFiled(): void {
      const { id } = session()!;
      anticipate({ filed: null });
      cv.clearHighlightedNodes();
      void desktopAPI.casual.closeFiled(id);
    },
  };
}

export type CasualChat = ReturnType<typeof createCasualChat>;
