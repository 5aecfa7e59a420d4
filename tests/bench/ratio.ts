import { expect } from "vitest";

type Work = () => unknown | Promise<unknown>;

export async function timeOf(work: Work): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

export const medianOf = (times: readonly number[]): number =>
  times.toSorted((a, b) => a - b)[times.length >> 1] ?? Number.NaN;

/** Takes the lower quartile, since other programs only make work slower, often for seconds. */
export const undisturbed = (times: readonly number[]): number =>
  times.toSorted((a, b) => a - b)[times.length >> 2] ?? Number.NaN;

interface Comparison {
  name: string;
  baseline: Work;
  subject: Work;
  /** The highest allowed ratio of subject to baseline. */
  atMost: number;
  rounds?: number;
}

/** Measures both in turns, logs the ratio, and fails if it is over the limit. */
export async function compare({ name, baseline, subject, atMost, rounds = 5 }: Comparison) {
  await baseline();
  await subject();
  const base: number[] = [];
  const own: number[] = [];
  for (let round = 0; round < rounds; round += 1) {
    base.push(await timeOf(baseline));
    own.push(await timeOf(subject));
  }
  report(name, medianOf(own) / medianOf(base), atMost);
}

/** Logs a ratio, and fails if it is over the limit. */
export function report(name: string, ratio: number, atMost: number) {
  console.log(`${name}: ${ratio.toFixed(2)} (at most ${atMost})`);
  expect(ratio, name).toBeLessThanOrEqual(atMost);
}
