import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { eventually } from '../../shared/eventually.fixture.ts';
import { parseWav } from '../../shared/wav.ts';
import { type AudioPlayer, buildSilentWav, createAudioPlayer } from './audioPlayer.ts';

/** What the browser answers to the next plays; it starts them all unless told otherwise. */
let refusals: string[];
let player: AudioPlayer;

beforeEach(() => {
  refusals = [];
  vi.stubGlobal('MediaError', { MEDIA_ERR_ABORTED: 1 });
  URL.createObjectURL = () => 'blob:silence';
  vi.spyOn(HTMLMediaElement.prototype, 'pause').mockImplementation(() => {});
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(async () => {
    const name = refusals.shift();
    if (name) throw Object.assign(new Error(), { name });
  });
  player = createAudioPlayer();
});
afterEach(() => {
  player.dispose();
  expect(document.querySelector('audio')).toBeNull();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const sound = () => document.querySelector('audio')!;
const tell = (event: string) => sound().dispatchEvent(new Event(event));

it('tells a sound that ended from one that was replaced, stopped or broke off', async () => {
  const replaced = player.play('/a');
  const whole = player.play('/b');
  expect(await replaced).toBe('blocked');
  tell('ended');
  expect(await whole).toBe('played');
  expect(player.hasCurrent()).toBe(false);

  const stopped = player.play('/c');
  player.stop();
  expect(await stopped).toBe('blocked');

  const broken = player.play('/d');
  await Promise.resolve();
  tell('error');
  expect(await broken).toBe('failed');
});

it.each([
  ['a fresh address', async () => '/fresh', 'played'],
  ['the same address', async () => '/a', 'failed'],
  ['none', () => Promise.reject(new Error()), 'failed'],
])('tries a failed sound once more with %s', async (_, recover, outcome) => {
  const played = player.play('/a', { recover });
  tell('error');
  await eventually(() => expect(player.hasCurrent()).toBe(outcome === 'played'));
  tell('ended');
  expect(await played).toBe(outcome);
});

it('asks for a gesture, not for another address, when the browser refuses to start', async () => {
  const recover = vi.fn();
  refusals = ['NotAllowedError', 'NotSupportedError'];
  expect(await player.play('/a', { recover })).toBe('blocked');
  expect(recover).not.toHaveBeenCalled();
  expect(await player.play('/a')).toBe('failed');
  expect(await player.resume()).toBe(false);
});

it('keeps its rate, and unlocking leaves a sound alone', async () => {
  void player.play('/a', { rate: 1.5 });
  expect(await player.unlock()).toBe(true);
  expect(sound().src).toMatch('/a');
  player.setRate(2);
  expect(sound().playbackRate).toBe(2);
  player.stop();
  expect(await player.unlock()).toBe(true);
  expect(sound().src).toBe('blob:silence');
  void player.play('/b');
  expect(sound().playbackRate).toBe(2);
});

it('tells when something else pauses a sound, and lets it go on', () => {
  const told: boolean[] = [];
  player.watchOthers((paused) => told.push(paused));
  const is = (state: { paused: boolean; ended?: boolean }) => {
    Object.defineProperties(sound(), {
      paused: { value: state.paused, configurable: true },
      ended: { value: state.ended ?? false, configurable: true },
    });
    tell(state.paused ? 'pause' : 'play');
  };
  void player.play('/a');
  is({ paused: false });
  player.pause();
  is({ paused: true });
  void player.resume();
  is({ paused: false });
  expect(told).toEqual([]);
  is({ paused: true });
  is({ paused: false });
  is({ paused: true, ended: true });
  expect(told).toEqual([true, false]);
});

it('makes its silence itself', () => {
  expect(buildSilentWav()).toHaveLength(844);
  expect(parseWav(buildSilentWav())!.pcm).toEqual(new Uint8Array(800));
});
