import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { serializeDeck } from '../../../shared/deck.ts';
import type { PlaybackRequest } from '../../../shared/playback/script.ts';
import { testNode } from '../../canvas/node.fixture.ts';
import { createCanvasViewStore, createMindmapStore, keyed } from '../../canvas/stores.ts';
import type { AudioPlayer, PlayOutcome } from '../../voice/audioPlayer.ts';
import { beginDictation } from '../../voice/dictating.ts';
import { createPlaybackController, type PlaybackController } from './controller.ts';
import { createLectureCanvas } from './lectureCanvas.fixture.ts';
import { lectureSpeech } from './lectureSpeech.ts';

/** Until the first sentence of a lecture: the whole map, then the card. */
const OPENING_MS = 1100 + 900;
const GAP_MS = 320;

const slide = (...lines: string[]) => ({ steps: lines.map((say) => ({ say, light: say })) });
const description = serializeDeck([slide('一。', '二。'), slide('三。')]);
const NODES = [
  testNode({ id: 1, title: '根', description }),
  testNode({ id: 2, parent_id: 1, title: '叶', description: serializeDeck([slide('四。')]) }),
];
const turn: PlaybackRequest = { text: '', changes: [{ nodeId: 1 }], source: 'slides', script: null };

const settings = new Map<string, unknown>();
let speech: {
  ready: boolean;
  provider: string;
  voice: string;
  config: () => Promise<unknown>;
  audioSrc: (text: string) => Promise<unknown>;
};
let heard: string[];
/** Made ahead. */
let warmed: string[];
let sound: ((outcome: PlayOutcome) => void) | null;
let pauseFromOutside: (paused: boolean) => void;
let mm: ReturnType<typeof createMindmapStore>;
let canvas: ReturnType<typeof createLectureCanvas>;
let playback: PlaybackController;

beforeEach(() => {
  vi.useFakeTimers();
  settings.clear();
  heard = [];
  warmed = [];
  sound = null;
  speech = {
    ready: true,
    provider: 'volcano',
    voice: 'BV001_streaming',
    config: async () => {
      const { ready, provider, voice } = speech;
      return { ready, provider, providers: { [provider]: { voice }, volcano: { voice, custom_voices: [] } } };
    },
    audioSrc: async (text) => ({ src: `/tts/${text}` }),
  };
  vi.stubGlobal('desktopAPI', {
    settings: {
      getSetting: async (key: string) => settings.get(key) ?? null,
      setSetting: async (key: string, value: unknown) => void settings.set(key, value),
    },
    tts: {
      getConfig: () => speech.config(),
      async setConfig({ enabled }: { enabled: boolean }) {
        speech.ready = enabled;
      },
      audioSrc: (text: string) => speech.audioSrc(text),
      warm: async (text: string) => {
        warmed.push(text);
        return true;
      },
    },
    agents: { list: async () => [{ id: 3, voice: 'Cherry' }] },
    web: { getAccessInfo: async () => ({ port: 1 }) },
  });
  vi.stubGlobal('fetch', async (url: string) => ({ ok: true, blob: async () => url }));
  vi.spyOn(URL, 'createObjectURL').mockImplementation((blob) => blob as unknown as string);
  vi.spyOn(URL, 'revokeObjectURL').mockImplementation(() => {});
  mm = createMindmapStore();
  mm.setMindmap({ id: 7 } as never);
  mm.setNodes(keyed(NODES));
  canvas = createLectureCanvas();
  const decks = { need: async () => true };
  playback = createPlaybackController({ mm, cv: createCanvasViewStore(), decks, audio: createFakePlayer() });
  playback.configure(canvas.canvas);
});
afterEach(() => {
  playback.detach();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function createFakePlayer(): AudioPlayer {
  return {
    unlock: async () => true,
    play(url, options) {
      heard.push(url.split('/').at(-1)!);
      options?.onStart?.();
      return new Promise((resolve) => {
        sound = (outcome) => {
          sound = null;
          resolve(outcome);
        };
      });
    },
    pause() {},
    watchOthers(tell) {
      pauseFromOutside = tell;
    },
    resume: async () => heard.push('…') > 0,
    stop: () => sound?.('blocked'),
    setRate() {},
    getRate: () => 1,
    hasCurrent: () => sound !== null,
    dispose() {},
  };
}

const playAll = () =>
  playback.replay(
    [...mm.mindmapState.nodes.values()].map(({ id }) => ({ nodeId: id })),
    '',
  );
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const endSound = async (outcome: PlayOutcome = 'played') => {
  sound!(outcome);
  await pass(0);
};

describe('a lecture', () => {
  it('has its sound made ahead no further than somebody may listen', async () => {
    const long = Array.from({ length: 100 }, (_, i) => `第${i}句。`);
    mm.setNodes(keyed([testNode({ id: 1, title: '根', description: serializeDeck([slide(...long)]) })]));
    await playAll();
    await pass(OPENING_MS);
    const before = warmed.length;
    expect(before).toBeLessThan(50);
    await endSound();
    await pass(GAP_MS);
    expect(warmed.slice(before)).toEqual([long[before]]);
  });

  it('shows the map, goes to each card, and lights what it says', async () => {
    expect(await playAll()).toBe(true);
    expect(canvas.calls).toEqual([['playbackOverview']]);
    await pass(1100);
    expect(canvas.calls.slice(1)).toEqual([
      ['focusNode', '1'],
      ['setFitNode', '1'],
    ]);
    expect(playback.subtitle()).toBe('');
    await pass(900);
    expect([playback.subtitle(), heard]).toEqual(['一。', ['一。']]);

    await endSound();
    await pass(GAP_MS - 1);
    expect(playback.subtitle()).toBe('一。');
    await pass(1);
    expect([playback.subtitle(), playback.revealStep()]).toEqual(['二。', 1]);
    expect(canvas.calls).toContainEqual(['setDiagramReveal', '1', 1]);

    await endSound();
    await pass(GAP_MS);
    expect(canvas.calls).toContainEqual(['setExpandedNodePage', '1', 1]);
    await endSound();
    await pass(GAP_MS + 700 + 900);
    expect([playback.stepIndex(), playback.subtitle()]).toEqual([1, '四。']);
    await endSound();
    await pass(GAP_MS);
    expect(playback.active()).toBe(false);
    expect(canvas.calls).toContainEqual(['setFitNode', null]);
  });

  it('waits for the user at every sentence while speech is off, and ends past the last one', async () => {
    speech.ready = false;
    await playback.playNode('1', 0);
    await pass(OPENING_MS + 600_000);
    expect([playback.subtitle(), playback.autoPlay(), heard]).toEqual(['一。', true, []]);
    playback.stepSentence(1);
    await pass(600_000);
    expect(playback.subtitle()).toBe('二。');
    playback.stepSentence(1);
    expect(playback.active()).toBe(false);
  });

  it('counts no pause, and goes on with what was left', async () => {
    await playback.playNode('1', null);
    await pass(OPENING_MS);
    await endSound();
    await pass(GAP_MS - 20);
    playback.toggle();
    await pass(60_000);
    expect(playback.subtitle()).toBe('一。');
    playback.toggle();
    await pass(20);
    expect(playback.subtitle()).toBe('二。');
  });

  it('goes on in silence when a sentence has no sound', async () => {
    speech.audioSrc = () => Promise.reject(new Error('欠费'));
    await playback.playNode('1', null);
    await pass(OPENING_MS);
    expect(playback.notice()).toBe('语音合成失败，已改为静默翻页：欠费');
    speech.audioSrc = async (text) => ({ src: `/tts/${text}` });
    await pass(600 + 240 * '一。'.length + GAP_MS);
    expect([playback.subtitle(), playback.notice(), heard]).toEqual(['二。', '', ['二。']]);
    await endSound('failed');
    expect(playback.notice()).toBe('这一句没有声音');
  });

  it('goes on at the pace of reading while a service that is down is asked in vain', async () => {
    speech.audioSrc = async () => {
      await new Promise((resolve) => setTimeout(resolve, 12_000));
      throw new Error('连不上');
    };
    await playback.playNode('1', null);
    await pass(OPENING_MS + 12_000 + GAP_MS);
    expect(playback.subtitle()).toBe('二。');
    await pass(600 + 240 * '二。'.length + GAP_MS);
    expect(playback.subtitle()).toBe('三。');
  });

  it('goes on without a service that never answers', async () => {
    speech.audioSrc = () => new Promise(() => {});
    await playback.playNode('1', null);
    await pass(OPENING_MS + 15_000 + GAP_MS);
    expect([playback.subtitle(), playback.notice()]).toEqual(['二。', '语音服务没有回应，先静默翻页']);
  });

  it('keeps speaking in a tunnel what it has fetched before', async () => {
    await playback.playNode('1', null);
    await pass(OPENING_MS);
    vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')));
    speech.audioSrc = () => new Promise(() => {});
    for (const sentence of ['二。', '三。']) {
      await endSound();
      await pass(GAP_MS);
      expect(heard.at(-1)).toBe(sentence);
    }
  });

  it('says so when the agent has a voice of another provider', async () => {
    speech.audioSrc = () => Promise.reject(new Error('TTS 400 3050: voice_type not found'));
    playback.setSpeakingAgent(3);
    await playback.playNode('1', null);
    await pass(OPENING_MS);
    const reason = '「豆包语音」没有这位老师的音色，到「设置 → Agent 管理」换一枚';
    expect(playback.notice()).toBe(`语音合成失败，已改为静默翻页：${reason}`);
  });

  it('passes over cards that are deleted meanwhile, in both directions', async () => {
    const leaf = testNode({ id: 3, parent_id: 1, title: '叶', description: serializeDeck([slide('五。')]) });
    mm.setNodes(keyed([...NODES, leaf]));
    await playAll();
    await pass(OPENING_MS);
    mm.setNodes(keyed([NODES[0]!, leaf]));
    playback.seekTo(2);
    await pass(0);
    await endSound();
    await pass(GAP_MS + 700 + 900);
    expect(playback.subtitle()).toBe('五。');
    playback.stepSentence(-1);
    await pass(900);
    expect(playback.subtitle()).toBe('三。');
    playback.next();
    await pass(900);
    expect(playback.subtitle()).toBe('五。');
    playback.prev();
    await pass(900);
    expect(playback.subtitle()).toBe('一。');
    mm.addNode(NODES[1]!);
    mm.removeNode('1');
    // On the way to the next card, that one goes too.
    mm.removeNode('2');
    await pass(700 + 700 + 900);
    expect(playback.subtitle()).toBe('五。');
  });

  it('played by hand, waits after each sentence for the same button', async () => {
    playback.toggleAutoPlay();
    await playback.playNode('1', 0);
    await pass(OPENING_MS);
    expect(playback.isPlaying()).toBe(true);
    await endSound();
    await pass(60_000);
    expect([playback.isPlaying(), playback.subtitle()]).toEqual([false, '一。']);
    playback.toggle();
    await pass(0);
    expect([playback.isPlaying(), heard]).toEqual([true, ['一。', '二。']]);
    playback.toggleAutoPlay();
  });

  it('says nothing while somebody dictates', async () => {
    await playback.playNode('1', null);
    await pass(OPENING_MS);
    await endSound();
    const endDictation = beginDictation();
    await pass(60_000);
    expect([playback.subtitle(), playback.paused()]).toEqual(['一。', false]);
    endDictation();
    await pass(GAP_MS);
    expect(heard).toEqual(['一。', '二。']);
  });

  it('tells that a sound is long in coming', async () => {
    let answer = (_: unknown) => {};
    speech.audioSrc = () => new Promise((resolve) => (answer = resolve));
    await playback.playNode('1', 1);
    await pass(OPENING_MS);
    expect([playback.subtitle(), playback.loading()]).toEqual(['三。', false]);
    await pass(1000);
    expect(playback.loading()).toBe(true);
    answer({ src: '/tts/三。' });
    await pass(0);
    expect([playback.loading(), heard]).toEqual([false, ['三。']]);
  });

  it('pauses when the browser wants a click, and says the sentence after it', async () => {
    await playback.playNode('1', null);
    await pass(OPENING_MS);
    await endSound('blocked');
    expect(playback.paused()).toBe(true);
    playback.toggle();
    await pass(0);
    expect(heard).toEqual(['一。', '一。']);
  });

  it('pauses when a phone call takes the sound, and goes on with one press', async () => {
    await playback.playNode('1', null);
    await pass(OPENING_MS);
    pauseFromOutside(true);
    expect(playback.isPlaying()).toBe(false);
    playback.toggle();
    expect([playback.isPlaying(), heard]).toEqual([true, ['一。', '…']]);
  });

  it('is switched to silence and back at the same sentence, for the whole program', async () => {
    await playback.playNode('1', null);
    await pass(OPENING_MS);
    void playback.toggleVoice();
    await pass(600_000);
    expect([speech.ready, playback.voice(), playback.subtitle(), sound]).toEqual([
      false,
      false,
      '一。',
      null,
    ]);
    void playback.toggleVoice();
    await pass(0);
    expect([speech.ready, heard]).toEqual([true, ['一。', '一。']]);
  });
});

it('is the answer in a call, which can be broken into', async () => {
  const onEnd = vi.fn();
  await playback.playNode('1', 1);
  const speech = lectureSpeech(playback);
  void speech.play().then(onEnd);
  await pass(OPENING_MS);
  expect([playback.subtitle(), onEnd.mock.calls.length]).toEqual(['三。', 0]);
  speech.stop();
  await pass(60_000);
  expect([playback.paused(), onEnd.mock.calls.length]).toEqual([true, 1]);
  void speech.play().then(onEnd);
  await endSound();
  expect([playback.paused(), onEnd.mock.calls.length]).toEqual([false, 1]);
  await pass(GAP_MS);
  expect([playback.active(), onEnd.mock.calls.length]).toEqual([false, 2]);
});

describe('behind another map', () => {
  it('a playing lecture waits, one that the user has paused stays paused', async () => {
    await playback.playNode('1', null);
    await pass(OPENING_MS);
    playback.parkForBackground();
    expect(playback.paused()).toBe(true);
    await playback.resumeFromBackground();
    expect(playback.paused()).toBe(false);
    playback.toggle();
    playback.parkForBackground();
    await playback.resumeFromBackground();
    expect(playback.paused()).toBe(true);
    // On the headphones he can pause it also while another map is in front.
    playback.toggle();
    playback.parkForBackground();
    pauseFromOutside(true);
    await playback.resumeFromBackground();
    expect(playback.paused()).toBe(true);
  });

  it('a lecture that starts makes no sound until its map is back', async () => {
    playback.parkForBackground();
    playback.request([{ nodeId: 1 }], '');
    await pass(60_000);
    expect([playback.active(), playback.paused(), heard, canvas.calls]).toEqual([true, true, [], []]);
    playback.resumeFromBackground();
    await pass(OPENING_MS);
    expect(heard).toEqual(['一。']);
  });
});

it('speaks as the settings say when the user comes back from them', async () => {
  speech.ready = false;
  await playback.playNode('1', null);
  await pass(OPENING_MS);
  const visitSettings = async (change: Partial<typeof speech>) => {
    playback.parkForBackground();
    Object.assign(speech, change);
    await playback.resumeFromBackground();
    await pass(0);
  };
  await visitSettings({ ready: true });
  expect(heard).toEqual(['一。']);
  await visitSettings({});
  expect(heard).toEqual(['一。', '…']);
  await visitSettings({ voice: 'BV002_streaming', audioSrc: async (text) => ({ src: `/tts/男声${text}` }) });
  expect(heard).toEqual(['一。', '…', '男声一。']);
});

describe('a start that waits for the host', () => {
  let answer: () => void;
  beforeEach(() => {
    speech.config = () => new Promise((resolve) => (answer = () => resolve({ ready: true })));
  });

  it.each([
    ['stop', () => playback.stop()],
    ['detach', () => playback.detach()],
  ])('gives up after %s', async (_, end) => {
    const started = playback.playNode('1', null);
    end();
    answer();
    expect(await started).toBe(false);
    expect(playback.active()).toBe(false);
  });

  it('gives way to a newer one, whichever answer comes first', async () => {
    const older = playback.playNode('1', null);
    const answerOlder = answer;
    const newer = playback.playNode('2', null);
    answerOlder();
    expect(await older).toBe(false);
    answer();
    expect(await newer).toBe(true);
    expect(playback.current()!.nodeId).toBe(2);
  });

  it('is not replaced by an old lecture that is found again', async () => {
    settings.set('playback_scene_7', { signature: '1:0,1:3', step: 0, page: 1, segment: 0 });
    const restored = playback.restoreScene([turn]);
    const answerRestored = answer;
    const started = playback.playNode('2', null);
    answerRestored();
    answer();
    expect(await Promise.all([restored, started])).toEqual([false, true]);
    expect(playback.current()!.nodeId).toBe(2);
  });
});

describe('the saved position', () => {
  it('is written as each sentence begins, and brings the lecture back paused', async () => {
    await playback.replay([{ nodeId: 1 }], '');
    await pass(OPENING_MS);
    playback.seekTo(2);
    await pass(0);
    playback.stop();
    await playback.playNode('2', null);
    await pass(OPENING_MS);
    playback.stepSentence(1);
    const place = { signature: '1:0,1:3', step: 0, page: 1, segment: 0 };
    expect(settings.get('playback_scene_7')).toEqual(place);

    heard = [];
    const otherTurn: PlaybackRequest = { ...turn, changes: [{ nodeId: 2 }] };
    expect(await playback.restoreScene([turn, otherTurn], [turn, otherTurn])).toBe(true);
    await pass(60_000);
    expect([playback.subtitle(), playback.paused(), heard]).toEqual(['三。', true, []]);
    expect(canvas.calls.at(-1)![0]).not.toBe('playbackOverview');

    playback.toggle();
    await pass(0);
    expect(heard).toEqual(['三。']);
    playback.stepSentence(1);
    await pass(0);
    expect(settings.get('playback_scene_7')).toBeNull();
    expect(await playback.restoreScene([turn])).toBe(false);
  });
});

it('plays the last of several turns, as soon as its nodes are there', async () => {
  playback.request([], '好的。');
  await pass(60_000);
  expect(playback.active()).toBe(false);

  playback.request([{ nodeId: 1 }], '');
  await pass(500);
  playback.request([{ nodeId: 3 }], '');
  await pass(500);
  expect(playback.active()).toBe(false);
  mm.addNode(testNode({ id: 3, title: '新' }));
  playback.onNodesReloaded();
  await pass(0);
  expect(playback.current()!.nodeId).toBe(3);
});

it.each([
  [true, [], true],
  [false, [], false],
  [false, [{ nodeId: 1 }], true],
])('with speech %s, an answer that changes %j is a lecture: %s', async (ready, changes, isLecture) => {
  speech.ready = ready;
  playback.request(changes, '这句话说得够长，'.repeat(8), 'reply_then_slides');
  await pass(1000);
  expect(playback.active()).toBe(isLecture);
});
