/** The phone's engine here is older than the one on phones. */
Array.prototype.at ??= function at<Item>(this: Item[], index: number) {
  return this[index < 0 ? this.length + index : index];
};
globalThis.performance ??= { now: () => Date.now() } as Performance;

export interface BenchCase {
  name: string;
  run: () => unknown;
}

/** Runs a case until the median is steady enough: at least five times, or for three seconds. */
function medianMs(run: () => unknown): number {
  const times: number[] = [];
  const started = Date.now();
  run();
  const first = Date.now() - started;
  // The phone engine's clock counts whole milliseconds, so quick cases are timed in batches.
  const batch = first >= 20 ? 1 : Math.ceil(40 / Math.max(first, 0.25));
  while (times.length < 5 || (times.length < 15 && Date.now() - started < 3000)) {
    const start = Date.now();
    for (let i = 0; i < batch; i += 1) run();
    times.push((Date.now() - start) / batch);
    if (times.length >= 2 && Date.now() - started > 20_000) break;
  }
  times.sort((a, b) => a - b);
  return times[times.length >> 1] ?? Number.NaN;
}

const isWanted = (name: string, only: string) => name.toLowerCase().includes(only.toLowerCase());

/** One line a case: the median and the name, as `scripts/bench.mjs` reads them. */
export function timeCases(cases: BenchCase[], only: string, write: (line: string) => void): void {
  for (const { name, run } of cases) if (isWanted(name, only)) write(`${medianMs(run)}\t${name}`);
}

/** The same for what has to be waited for, as the database has: that only Node can time. */
export async function timeNodeCases(cases: BenchCase[], only: string): Promise<void> {
  for (const { name, run } of cases) {
    if (!isWanted(name, only)) continue;
    const times: number[] = [];
    for (let i = 0; i < 9; i += 1) {
      const start = performance.now();
      await run();
      times.push(performance.now() - start);
    }
    console.log(`${times.sort((a, b) => a - b)[4]}\t${name}`);
  }
}
