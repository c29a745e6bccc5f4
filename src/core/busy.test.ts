/*
 * Checks that a busy place refuses a second piece of work, that places sharing one store each add
 * and remove only their own words, and that dropped work ends without effect. Errands stay pending
 * until the test settles them, so the states in between can be looked at.
 */
import { expect, test } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { createBusy } from './busy';

/** Work that ends when the test says so. */
function errand() {
  // Placeholders until the promise's executor, which runs at once, puts the real functions in.
  let end = (_result: string) => {};
  let fail = (_error: Error) => {};
  const done = new Promise<string>((resolve, reject) => {
    end = resolve;
    fail = reject;
  });
  return { work: () => done, end: (result: string) => end(result), fail: (error: Error) => fail(error) };
}

test('one thing is done at a time, and the main screen says all that is being done', async () => {
  const working = createStore<readonly string[]>(() => []);
  const [paper, account] = [createBusy(working), createBusy(working)];
  const [report, sync] = [errand(), errand()];
  const reported = paper.run('Making the report…', report.work);
  const synced = account.run('Working...', sync.work);
  // Only the same place is blocked: this gives undefined without calling the work, while the
  // account's errand runs on.
  expect(await paper.run('Printing…', async () => 'a second one')).toBeUndefined();
  expect(working.getState()).toEqual(['Making the report…', 'Working...']);

  report.end('report');
  expect(await reported).toBe('report');
  expect(working.getState()).toEqual(['Working...']);
  // A failure reaches the caller, and the place is still cleared.
  sync.fail(new Error('No reception.'));
  await expect(synced).rejects.toThrow('No reception.');
  expect(working.getState()).toEqual([]);
});

test('what was dropped ends unseen and leaves the next one alone', async () => {
  const busy = createBusy();
  const [old, next] = [errand(), errand()];
  const dropped = busy.run('For Anna', old.work);
  // Dropping clears the state at once, so the next run is accepted although the old work is still
  // pending.
  busy.drop();
  const running = busy.run('For Ben', next.work);
  // The old errand fails while the next one runs: its error must not surface, nor its ending wipe
  // out "For Ben".
  old.fail(new Error('Too late.'));
  expect(await dropped).toBeUndefined();
  expect(busy.getState()).toBe('For Ben');
  next.end('done');
  expect(await running).toBe('done');
});
