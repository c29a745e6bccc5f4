import type { Timers } from '../../shared/timers';

const SLICE_MS = 12;

export interface SlicePorts {
  monotonicMs(): number;
  timers: Timers;
}

/** Lets the screen answer what was pressed in the meantime. */
export const pause = ({ timers }: SlicePorts): Promise<void> =>
  new Promise((resolve) => {
    timers.after(0, resolve);
  });

/** Does long work a little at a time. */
export async function inSlices<Result>(work: Generator<void, Result>, ports: SlicePorts): Promise<Result> {
  for (;;) {
    await pause(ports);
    const endMs = ports.monotonicMs() + SLICE_MS;
    do {
      const step = work.next();
      if (step.done) return step.value;
    } while (ports.monotonicMs() < endMs);
  }
}
