import { readFileSync } from 'node:fs';
import { setImmediate as nextTurn } from 'node:timers/promises';

interface Judgement {
  /** The least that it can cost, found in the same run: the ratio to it holds on every machine, also on a busy one. */
  bare?: number;
  /** The highest ratio that is fine; without `bare`, so many milliseconds. */
  limit?: number;
}

/** Prints a time, in milliseconds, and what is to be said of it. */
export function show(name: string, time: number, { bare, limit = Infinity }: Judgement = {}): void {
  const [amount, unit] = bare === undefined ? [time, 'ms'] : [time / bare, '×'];
  const ratio = bare === undefined ? '' : `${amount.toFixed(1)} ×`;
  const verdict = amount > limit ? `  over ${limit} ${unit}` : '';
  showOther(name, `${time.toFixed(time < 10 ? 1 : 0)} ms`, ratio.padStart(9) + verdict);
}

/** For what is no time. */
export function showOther(name: string, value: string, more = ''): void {
  console.log(`  ${name.padEnd(46)}${value.padStart(9)}${more}`.trimEnd());
}

function timeOf(run: () => unknown): number {
  const start = performance.now();
  run();
  return performance.now() - start;
}

export function measure(name: string, run: () => unknown, limit?: number): void {
  show(name, timeOf(run), { limit });
}

const ROUNDS = 9;

/** Runs a path and the least that it can cost in turns, so that other work disturbs both alike. */
export function measureBeside(name: string, run: () => unknown, bare: () => unknown, limit: number): void {
  const rounds = Array.from({ length: ROUNDS }, () => [timeOf(run), timeOf(bare)] as const);
  const [time, least] = [0, 1].map((which) => Math.min(...rounds.map((times) => times[which]!)));
  show(name, time!, { bare: least, limit });
}

/** How long work takes that lets others in, and how long they wait meanwhile. */
export async function measureWait(work: () => Promise<unknown>): Promise<{ time: number; wait: number }> {
  let isDone = false;
  let wait = 0;
  const start = performance.now();
  const end = work().finally(() => {
    isDone = true;
  });
  while (!isDone) {
    const asked = performance.now();
    await nextTurn();
    wait = Math.max(wait, performance.now() - asked);
  }
  await end;
  return { time: performance.now() - start, wait };
}

/** In MB; 0 where the system doesn't tell. */
export function residentMemory(pid: number): number {
  if (process.platform !== 'linux') return 0;
  const [, kilobytes] = /VmRSS:\s*(\d+)/.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))!;
  return Number(kilobytes) / 1024;
}
