import { nextTurn, type Timers } from './timers';

/** Long enough to get on, short enough that nobody notices. */
const SLICE_MS = 12;

/** Long work that says after each step how far it is, from 0 to 1. */
export type ShownSteps<Result> = Generator<number, Result, void>;

/** Work that is a part of longer work: from one share of it to another. */
export function* asPart<Result>(steps: ShownSteps<Result>, from: number, to: number): ShownSteps<Result> {
  for (;;) {
    const step = steps.next();
    if (step.done) return step.value;
    yield from + Math.min(1, step.value) * (to - from);
  }
}

export interface SlicePorts {
  monotonicMs(): number;
  timers: Timers;
}

/**
 * Does long work a little at a time, so that the screen can answer in between. `goesOn` hears after each slice how far
 * the work is, and ends it by saying no: then there is no result.
 */
export async function inSlices<Progress, Result>(
  work: Generator<Progress, Result, void>,
  ports: SlicePorts,
  goesOn: (progress: Progress) => boolean,
): Promise<Result | null> {
  for (;;) {
    const endMs = ports.monotonicMs() + SLICE_MS;
    let step = work.next();
    while (!step.done && ports.monotonicMs() < endMs) step = work.next();
    if (step.done) return step.value;
    if (!goesOn(step.value)) return null;
    await nextTurn(ports.timers);
  }
}
