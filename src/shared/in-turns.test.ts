/*
 * Runs ten steps of 20 ms each on a faked clock and records how far the work was at each pause.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { inTurns, type Steps } from './in-turns';

test('long work lets the screen move between its steps, short work goes on', async () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  onTestFinished(() => void vi.useRealTimers());
  let done = 0;
  function* work(): Steps<string> {
    while (done < 10) {
      vi.advanceTimersByTime(20);
      done += 1;
      yield;
    }
    return 'made';
  }
  const moved: number[] = [];
  const after = (_: number, run: () => void) => {
    moved.push(done);
    run();
    return () => undefined;
  };
  expect(await inTurns(work(), { after })).toBe('made');
  // With the default 50 ms, a pause comes once three steps have taken 60 ms; the tenth step ends
  // the work before another is due.
  expect(moved).toEqual([3, 6, 9]);
});
