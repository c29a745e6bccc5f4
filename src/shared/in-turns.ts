import { nextTurn, type Timers } from './timers';

/** Long work that stops between its steps. Whoever has it done decides whether the screen moves meanwhile. */
export type Steps<Result> = Generator<void, Result>;

/** Short enough that a press is answered at once. */
const TURN_MS = 50;

/** One step after another, and the screen moves in between. */
export async function inTurns<Result>(
  steps: Generator<unknown, Result>,
  timers: Timers,
  turnMs = TURN_MS,
): Promise<Result> {
  let began = performance.now();
  for (;;) {
    const step = steps.next();
    if (step.done) return step.value;
    if (performance.now() - began < turnMs) continue;
    await nextTurn(timers);
    began = performance.now();
  }
}

export function atOnce<Result>(steps: Generator<unknown, Result>): Result {
  for (;;) {
    const step = steps.next();
    if (step.done) return step.value;
  }
}
