/*
 * Runs the chat against a test map and a fake model provider, without the panel. Each test gets a
 * new model, map and chat in the shared variables, and the chat lives in a Solid root that is
 * disposed of afterwards. The tests steer timing by holding back host channels or model answers,
 * and so check what happens when the reader moves on, gives up, loads the page again or undoes a
 * filing before or after an answer arrives.
 */
import { createRoot } from 'solid-js';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { type FakeModelProvider, fakeProvider, startModelProvider } from '../../../../fakes/modelProvider.ts';
import { eventually } from '../../../shared/eventually.fixture.ts';
import { draftOf } from '../../ui/draft.ts';
import { openTestMap, type TestMap } from '../../workspace/scope.fixture.ts';
import { type CasualChat, createCasualChat } from './casualChat.ts';

let model: FakeModelProvider;
let map: TestMap;
let chat: CasualChat;
let dispose: () => void;
beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  model = await startModelProvider();
  map = await openTestMap();
  await desktopAPI.settings.saveProvider(fakeProvider(model));
  dispose = createRoot((end) => {
    chat = createCasualChat(map.mindmap.id, map.scope);
    return end;
  });
  // Makes each answer tell which question it belongs to: the prompt '[用户]\n一' is answered with
  // '答一'.
  model.answer = (prompt) => ({ reply: `答${prompt.replace('[用户]\n', '')}` });
});
afterEach(() => {
  dispose();
  return model.close();
});

const said = () => chat.messages().map(({ content }) => content);

/** Holds a channel's next answers back until they are let go. */
function hold(channel: string): () => void {
  // The promise runs its callback at once, so the function returned below is already the real one.
  let letGo = () => {};
  const gate = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  // Other channels get undefined and pass. Once the gate is open it stays open, so later calls on
  // the same channel are not held either.
  map.host.intercept((called) => (called === channel ? gate : undefined));
  return letGo;
}

it('makes one chat of a double click', async () => {
  await Promise.all([chat.startNew(), chat.startNew()]);
  expect(await desktopAPI.casual.list(map.mindmap.id)).toHaveLength(1);
});

it('begins a chat with the first words, and gives words back that did not arrive', async () => {
  map.host.fail('casual:create');
  expect(await chat.send('一')).toBe('failed');
  expect([chat.error(), chat.session()]).toEqual(['没连上', null]);
  // Replaces the failing channel, so the second try can get through.
  map.host.intercept(() => undefined);
  expect(await chat.send(' 一 ')).toBe('sent');
  expect([said(), chat.error()]).toEqual([['一', '答一'], '']);
  map.host.fail('casual:send');
  expect(await chat.send('二')).toBe('failed');
  // The words that failed to go out must not remain among the messages.
  expect(said()).toEqual(['一', '答一']);
});

it('leaves the reader in the chat that was opened while another one waits for its answer', async () => {
  await chat.send('一');
  const first = chat.session()!.id;
  await chat.startNew();
  const second = chat.session()!.id;
  await chat.pick(first);
  const letGo = hold('casual:send');
  const sent = chat.send('二');
  expect(chat.asked()).toBe('二');
  await chat.pick(second);
  // Being busy belongs to the chat on view, so the waiting question in the first one does not
  // block the second.
  expect([chat.busy(), chat.session()!.id]).toEqual([false, second]);
  letGo();
  expect([await sent, chat.session()!.id]).toEqual(['overtaken', second]);
  await chat.pick(first);
  // 'overtaken' means only that the reader had left: the exchange was still stored where it was
  // asked.
  expect(said()).toEqual(['一', '答一', '二', '答二']);
});

it('keeps both exchanges when the first one was not waited for', async () => {
  await chat.startNew();
  const letGo = hold('casual:send');
  const first = chat.send('一');
  // Giving up returns the words but does not stop the request, which is still held at the gate.
  expect(chat.abandon()).toBe('一');
  const second = chat.send('二');
  letGo();
  expect(await Promise.all([first, second])).toEqual(['overtaken', 'sent']);
  await chat.pick(chat.session()!.id);
  // Sorted, because the test does not settle which exchange is stored first.
  expect(said().toSorted()).toEqual(['一', '二', '答一', '答二']);
});

it('files a talk into the map in one step; taking it back gives the words back, too', async () => {
  const { A, B } = map.keys;
  const { scope } = map;
  // Carries the host's changes to the page's map and its list of model steps. Neither is waited
  // for here, hence the settle and eventually calls further down.
  desktopAPI.onMindmapNodesChanged(({ change }) => {
    void scope.follow(change!);
    void scope.modelSteps.catchUp();
  });
  const before = map.hostMap();
  await chat.send('一');
  const proposals = {
    node_proposals: [
      { type: 'create', title: '甲', parent_id: Number(A) },
      { type: 'update', node_id: Number(B), title: '乙' },
    ],
  };
  // The first answer only asks to see card B; the proposals follow in the second round, and any
  // later request gets them again.
  const answers: object[] = [{ load_nodes: [Number(B)], node_proposals: [] }, proposals];
  model.answer = () => answers.shift() ?? proposals;
  await chat.finish();
  await map.settle();
  expect(chat.filed()!.changes.map(({ title }) => title)).toEqual(['甲', '乙']);
  expect(scope.cv.canvasState.highlightedNodeIds.has(B)).toBe(true);
  expect(map.node(B)!.title).toBe('乙');
  await chat.undoFiling();
  expect(map.hostMap().nodes).toEqual(before.nodes);
  expect(map.pageMap()).toEqual(map.hostMap());
  // The undo has to reach the session too: with the filing gone, its words count as unfiled again.
  await eventually(() => expect(chat.session()).toMatchObject({ filed: null, wrapup_count: 0 }));

  await scope.undo.redo();
  await eventually(() => expect(chat.session()).toMatchObject({ status: 'closed', wrapup_count: 2 }));
  // The model would still propose changes, but every word is filed already, so the outcome is
  // empty.
  await chat.finish();
  expect(chat.filed()).toMatchObject({ changes: [], pending: 0 });
  model.answer = () => '我看过了，没有要记的。';
  // Goes straight to the host to add unfiled words; the model's plain sentence then has no
  // structure that a filing could use.
  await desktopAPI.casual.send(chat.session()!.id, '二');
  await chat.finish();
  expect([chat.filed(), chat.error()]).toEqual([null, '整理交回的结构没修好，这段内容没能记到图上']);
});

describe('a page that is loaded again', () => {
  /** The other page is not there any more. */
  function openAgain(): void {
    // Ends the old chat's root first, so that only the new one reacts, while the host goes on with
    // the old request.
    dispose();
    dispose = createRoot((end) => {
      chat = createCasualChat(map.mindmap.id, map.scope);
      return end;
    });
  }

  /** The model thinks until it is told what to say. */
  function think(): (reply: object) => void {
    // The model returns one promise for whatever it is asked, and say resolves it.
    let say!: (reply: object) => void;
    const reply = new Promise((resolve) => {
      say = resolve;
    });
    model.answer = () => reply;
    return say;
  }

  it('shows a question that waits for its answer, and gives it back when none comes', async () => {
    // The first round ends with an answer, the second with an empty one. Only the first exchange
    // may stay among the messages; the second question goes back to the draft, along with an
    // error.
    for (const reply of [{ reply: '答一' }, { reply: '' }]) {
      const say = think();
      void chat.send('一');
      // The question must be recorded before the page is replaced, or the new chat would have
      // nothing to find.
      await eventually(() => expect(chat.session()?.unanswered).toBeTruthy());
      openAgain();
      await chat.open();
      expect([chat.asked(), chat.busy()]).toEqual(['一', true]);
      say(reply);
      await eventually(() => expect(chat.busy()).toBe(false));
    }
    expect(said()).toEqual(['一', '答一']);
    await eventually(() => expect(chat.error()).toBe('随聊这一回合模型交回来的是空结果'));
    expect(draftOf(`casual/${map.mindmap.id}`).text()).toBe('一');
  });

  it('tells what was filed meanwhile, and takes it back', async () => {
    await chat.send('一');
    const say = think();
    void chat.finish();
    openAgain();
    await chat.open();
    expect(chat.filing()).toBe(true);
    say({ node_proposals: [{ type: 'create', title: '甲', parent_id: Number(map.keys.A) }] });
    await eventually(() => expect(chat.filed()?.changes).toMatchObject([{ title: '甲' }]));
    // Opened once more after the filing, so what was filed has to come from the stored session and
    // not from this page's memory.
    openAgain();
    await chat.open();
    // Nothing here follows the host's changes, so the map is loaded afresh before the undo is
    // tried.
    await map.scope.load();
    await map.settle();
    expect(map.scope.modelSteps.canTakeBack(chat.filed()!.version)).toBe(true);
    await chat.undoFiling();
    expect(map.hostMap().nodes.map(({ title }) => title)).not.toContain('甲');
    await eventually(() => expect(chat.filed()).toBeNull());
  });
});

it('lets a lesson go along with every chat that begins later, until it is taken away', async () => {
  await chat.attachLesson(7);
  await chat.startNew();
  expect(chat.session()!.lesson_id).toBe(7);
  await chat.attachLesson(null);
  await chat.startNew();
  expect(chat.session()!.lesson_id).toBeNull();
  // The choice is kept as a setting of the map, where 0 stands for no lesson.
  expect(await desktopAPI.settings.getSetting(`casual_lesson_${map.mindmap.id}`)).toBe(0);
});
