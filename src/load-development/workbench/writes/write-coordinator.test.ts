/*
 * Checks under fake timers that one write runs at a time, and that a time limit reports an
 * operation without cancelling it. The trace is replaced by a spy, whose recorded phases show in
 * which order the coordinator started, refused, finished or failed a write. Time passes only where
 * a test advances the clock.
 */
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';
import * as trace from '../../../shared/trace';
import { withLoadDevelopmentTimeout } from './time-limit';
import { createLoadDevelopmentWriteCoordinator } from './write-coordinator';

// Not the log: it ends after so many lines, which other test files write, too.
const traced = vi.spyOn(trace, 'storageTrace').mockImplementation(() => {});
const phases = () => traced.mock.calls.map(([phase]) => phase);

afterAll(() => traced.mockRestore());
beforeEach(() => {
  traced.mockClear();
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

function start<Result>(
  writes: ReturnType<typeof createLoadDevelopmentWriteCoordinator>,
  work: () => Result | Promise<Result>,
  onSlow = () => {},
) {
  const begun = writes.start(work, onSlow);
  if (!begun.started) throw begun.error;
  return begun;
}

test('the next write waits until the last one has been read back', async () => {
  const writes = createLoadDevelopmentWriteCoordinator(1000);
  const work = vi.fn(() => 'saved');
  const first = start(writes, work);
  // The work is put behind a resolved promise, so none of it has run when start returns. The place
  // is taken at once all the same, and the second start is refused.
  expect(work).not.toHaveBeenCalled();
  expect(() => start(writes, work)).toThrow(/^Another Load Development action is still saving/);
  expect(await first.completion).toBe('saved');
  expect(writes.inFlight).toBe(true);
  first.release();
  expect(writes.inFlight).toBe(false);
  expect(phases()).toEqual(['write.start', 'write.rejected', 'write.complete']);
});

test('a failed write makes room at once, and its release frees no later one', async () => {
  const writes = createLoadDevelopmentWriteCoordinator(1000);
  const failing = start(writes, () => {
    throw new Error('Disk full');
  });
  await expect(failing.completion).rejects.toThrow('Disk full');
  start(writes, () => 'saved');
  failing.release();
  // The failure has already released the first write. Its second release finds another promise
  // running and leaves that alone.
  expect(writes.inFlight).toBe(true);
  expect(phases()).toEqual(['write.start', 'write.fail', 'write.start']);
});

test('a slow write is reported once and goes on', async () => {
  const writes = createLoadDevelopmentWriteCoordinator(1000);
  const onSlow = vi.fn();
  const slow = start(writes, () => new Promise((done) => setTimeout(() => done('late'), 5000)), onSlow);
  await vi.advanceTimersByTimeAsync(4000);
  expect(onSlow).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(1000);
  expect(await slow.completion).toBe('late');
});

test('an operation has its time, and its own result within it', async () => {
  const operation = (ms: number) => new Promise((_, fail) => setTimeout(() => fail(new Error('Locked')), ms));
  const opening = { operationName: 'Opening the workbench' };
  // Both expectations are attached before the clock moves, so that no rejection goes unhandled.
  // The first operation fails by itself at 10 ms; the second meets the default limit at 20,000 ms,
  // before its own failure at 30,000.
  const quick = expect(withLoadDevelopmentTimeout(operation(10), opening)).rejects.toThrow('Locked');
  const slow = expect(withLoadDevelopmentTimeout(operation(30_000), opening)).rejects.toThrow(
    'Opening the workbench took too long. Your local data remains safe. Retry the operation.',
  );
  await vi.advanceTimersByTimeAsync(30_000);
  await Promise.all([quick, slow]);
  expect(vi.getTimerCount()).toBe(0);
});

test.each([0, -1, Number.NaN])('%s milliseconds are no limit', async (ms) => {
  const limit = { operationName: 'Opening', timeoutMs: ms };
  await expect(withLoadDevelopmentTimeout(Promise.resolve(), limit)).rejects.toThrow(
    'Load Development timeout must be a positive finite number.',
  );
  // This one throws at once, while the async function above rejects its promise.
  expect(() => createLoadDevelopmentWriteCoordinator(ms)).toThrow(
    'Load Development write timeout must be a positive finite number.',
  );
});
