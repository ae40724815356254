/** What the learner asks about the card or the node in front of him, and the filing of all answers into the maps. */
import { createEffect, createMemo, createSignal, on } from 'solid-js';
import { dayStart } from '../../shared/days.ts';
import { typedText } from '../../shared/looseValues.ts';
import type { ReviewMaterial } from '../../shared/records/reviewQuestion.ts';
import { preferredAgentId } from '../panel/agents.ts';
import { createActions } from '../ui/actions.ts';
import { draftOf } from '../ui/draft.ts';
import { createHostData } from '../ui/hostData.ts';
import type { MindmapSynced } from './syncedChanges.ts';
import { syncReport } from './syncReport.ts';

export interface ReviewSubject {
  kind: 'card' | 'node';
  id: number;
  title: string;
  /** What the learner has answered to the card. */
  chosen?: string;
  mindmapId: number | null;
}

const NOTHING_ASKED = '这一轮还没问过问题：先在下方提问，再回来整理导图。';
const NO_REPORT = { note: '', reply: '' };

/** The host's reason goes along: without a model no second try helps. */
const because = (what: string) => (reason: string) => (reason ? `${what}：${reason}` : what);

/** One a day, on all devices. What is still unfiled at midnight goes into the next. */
const roundOfToday = () => ({ round_id: dayStart(new Date()).getTime() });

export function createQuestions(subject: () => ReviewSubject | null) {
  const ids = createMemo(
    () => {
      const { kind, id } = subject() ?? {};
      return id === undefined
        ? null
        : { card_id: kind === 'card' ? id : null, node_id: kind === 'node' ? id : null };
    },
    null,
    { equals: (a, b) => a?.card_id === b?.card_id && a?.node_id === b?.node_id },
  );
  const thread = createHostData('review messages', (of) => desktopAPI.review.messages(of), { of: ids });
  const round = createHostData(
    'questions of the round',
    (of) => desktopAPI.review.messages({ ...of, ...roundOfToday() }),
    { of: ids },
  );
  const materials = createHostData(
    'review materials',
    (of) => desktopAPI.review.listMaterials({ ...of, ...roundOfToday() }),
    { of: ids },
  );
  const draft = createMemo(() => draftOf(`review/${JSON.stringify(ids())}`));
  /** To go with the next question. */
  const [pending, setPending] = createSignal<readonly ReviewMaterial[]>([]);
  const [report, setReport] = createSignal(NO_REPORT);
  /** Waits for its answer. */
  const [asked, setAsked] = createSignal({ of: ids(), question: '' });
  const asking = createActions();
  const syncing = createActions();

  createEffect(
    on(ids, () => {
      setPending([]);
      asking.clearError();
    }),
  );
  const ask = () =>
    asking.run(
      'ask in review',
      async () => {
        const of = ids();
        const { text, write } = draft();
        const question = typedText(text());
        if (!of || !question) return;
        const sent = pending();
        const agent_id = preferredAgentId('review');
        const { chosen } = subject()!;
        setAsked({ of, question });
        write('');
        // It tells of the questions before this one.
        setReport(NO_REPORT);
        try {
          await desktopAPI.review.ask({
            ...of,
            ...roundOfToday(),
            question,
            chosen,
            agent_id,
            materials: [...sent],
          });
          await thread.reload();
        } catch (cause) {
          write(text() || question);
          throw cause;
        } finally {
          setAsked({ of, question: '' });
        }
        setPending(pending().filter((material) => !sent.includes(material)));
        await Promise.all([round.reload(), materials.reload()]);
      },
      because('提问失败，请重试'),
    );

  async function sync(): Promise<void> {
    if (syncing.busy) return;
    setReport(NO_REPORT);
    await syncing.run(
      'file the answers into the maps',
      async () => {
        // The questions may come from another device.
        const asked = await desktopAPI.review.messages(roundOfToday());
        if (asked.length === 0) return setReport({ note: NOTHING_ASKED, reply: '' });
        const result = await desktopAPI.review.sync(roundOfToday());
        setReport(syncReport(result, subject()?.mindmapId ?? null));
        for (const { mindmap_id, mindmap_title, changes } of result.results) {
          const detail: MindmapSynced = { mindmap_id, mindmap_title, changes };
          if (changes.length > 0) window.dispatchEvent(new CustomEvent('mindmap-synced', { detail }));
        }
        await materials.reload();
      },
      because('思维导图整理失败，请重试'),
    );
  }

  return {
    /** The same for as long as the subject is. */
    ids,
    thread,
    /** Who answers in the talk that is under way. */
    agentId: () => round()?.at(-1)?.agent_id,
    draft: () => draft().text(),
    setDraft: (text: string) => draft().write(text),
    pending,
    setPending,
    /** They go along until their answers are filed. */
    attached: () => materials()?.filter(({ filed }) => !filed) ?? [],
    reloadMaterials: materials.reload,
    ask,
    asking,
    /** The question whose answer is on its way, if it belongs here. */
    asked: () => (asked().of === ids() ? asked().question : ''),
    sync,
    syncing,
    report,
  };
}

export type Questions = ReturnType<typeof createQuestions>;
