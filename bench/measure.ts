import { readFileSync } from 'node:fs';

/** Runs one path and prints how long it took, and whether that is longer than people should wait. */
export function measure(name: string, run: () => unknown, limit?: number): void {
  const start = performance.now();
  run();
  printTime(name, performance.now() - start, limit);
}

export function printTime(name: string, time: number, limit = Number.POSITIVE_INFINITY): void {
  const verdict = time > limit ? `  over the limit of ${limit} ms` : '';
  console.log(`  ${name.padEnd(44)}${time.toFixed(1).padStart(8)} ms${verdict}`);
}

const ROUNDS = 9;

/** Compares a path with the least that it can cost, both in turns: their ratio is the same on a busy machine. */
export function measureRatio(name: string, run: () => unknown, bare: () => unknown, limit: number): void {
  const fastest = [run, bare].map(() => Number.POSITIVE_INFINITY);
  for (let round = 0; round < ROUNDS; round++) {
    for (const [index, work] of [run, bare].entries()) {
      const start = performance.now();
      work();
      fastest[index] = Math.min(fastest[index]!, performance.now() - start);
    }
  }
  const ratio = fastest[0]! / fastest[1]!;
  const verdict = ratio > limit ? `  over the limit of ${limit} ×` : '';
  console.log(`  ${name.padEnd(44)}${ratio.toFixed(1).padStart(8)} ×${verdict}`);
}

/** In MB; 0 where the system doesn't tell. */
export function residentMemory(pid: number): number {
  if (process.platform !== 'linux') return 0;
  const [, kilobytes] = /VmRSS:\s*(\d+)/.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))!;
  return Number(kilobytes) / 1024;
}
