import { expect, test, vi } from 'vitest';
import { manualTimers } from '../testing/manual-timers';
import { createDefaultData } from './defaults';
import { createDocumentStore, type DocumentPorts } from './document-store';
import type { LocalData } from './local-data';

const blank: LocalData = { ...createDefaultData(), updatedAt: '' };

function openStore({ writeAhead, writeEarly }: Pick<DocumentPorts, 'writeAhead' | 'writeEarly'> = {}) {
  const clock = manualTimers();
  // Refuses a missing key, as the port demands of a real one.
  const write = vi.fn((_document: LocalData, key: string | null) => {
    if (key === null) throw new Error('No account is open.');
  });
  const alert = vi.fn();
  const saveFailed = vi.fn();
  const store = createDocumentStore({
    createDefault: () => blank,
    // The id `broken` stands for any change that the rules of the document turn down.
    normalize: (document) => {
      if (document.activeRifleId === 'broken') throw new Error('The ledger is broken.');
      return document;
    },
    write,
    writeAhead,
    writeEarly,
    nowMs: clock.nowMs,
    timers: clock.timers,
    alert,
    saveFailed,
  });
  // A copy, because the store tells by identity whether a document is the opened or the saved one.
  store.open({ document: { ...blank }, recordKey: 'first', accountId: 'a' });
  store.setReady();
  // `setReady` schedules a save of the opened document. It is let through and forgotten here, so
  // that tests count only their own writes; with a `writeAhead` that takes several turns it comes
  // later, and the test has to wait for it.
  clock.pass(1000);
  write.mockClear();
  const type = (text: string, markPending?: boolean) =>
    store.update((current) => ({ ...current, activeRifleId: text }), markPending);
  return { store, clock, write, alert, saveFailed, type };
}

test('a burst of changes gives one write, of the newest, 350 ms after the last', () => {
  const { clock, write, type } = openStore();
  for (const text of ['1', '12', '123']) {
    type(text);
    clock.pass(300);
  }
  // The last change came at 600 ms and the clock stands at 900, so the save is due at 950: each
  // change has cancelled the timer of the one before.
  expect(write).not.toHaveBeenCalled();
  clock.pass(50);
  expect(write).toHaveBeenCalledTimes(1);
  expect(write.mock.lastCall).toMatchObject([{ activeRifleId: '123' }, 'first']);
});

test('someone who never stops typing is saved every five seconds', () => {
  const { clock, write, type } = openStore();
  for (let i = 0; i < 50; i += 1) {
    type(String(i));
    clock.pass(200);
  }
  // The changes span 10,000 ms. At 4800 only 200 ms of the five seconds are left, less than the
  // usual 350, so the first write falls at 5000; the count then starts anew and the second falls
  // at 10,000.
  expect(write).toHaveBeenCalledTimes(2);
});

test('while writing takes long, the screen is left to its user five times as long', () => {
  const { clock, write, type } = openStore();
  // The clock moves on during the write, so the store measures 200 ms and rests for 5 × 200 = 1000
  // ms before the next one.
  write.mockImplementation(() => clock.pass(200));
  type('1');
  clock.pass(350);
  type('2');
  clock.pass(999);
  expect(write).toHaveBeenCalledTimes(1);
  clock.pass(1);
  expect(write).toHaveBeenCalledTimes(2);
});

test('what takes long is written ahead, and saved only while its account is open', async () => {
  let steps = 0;
  const { store, clock, write, type } = openStore({
    *writeAhead() {
      for (; steps < 3; steps += 1) yield;
    },
  });
  // This is the save of the opened document, which `openStore` could not wait for.
  await vi.waitFor(() => expect(write).toHaveBeenCalledTimes(1));
  steps = 0;
  type('1');
  clock.pass(350);
  expect(write).toHaveBeenCalledTimes(1);
  await vi.waitFor(() => expect(write).toHaveBeenCalledTimes(2));

  steps = 0;
  type('2');
  clock.pass(350);
  store.open({ document: { ...blank }, recordKey: 'second', accountId: 'b' });
  await vi.waitFor(() => expect(steps).toBe(3));
  // The third write comes from `open`, which saves `2` under the old key before it switches. The
  // preparation still runs to its end, but then finds another key open and writes nothing.
  expect(write.mock.calls.map(([, key]) => key)).toEqual(['first', 'first', 'first']);
});

test('who goes on typing while a save is being prepared doesn’t cut it short', async () => {
  const begun: string[] = [];
  let mayEnd = false;
  const { clock, write, type } = openStore({
    *writeAhead({ activeRifleId }) {
      begun.push(activeRifleId);
      while (!mayEnd) yield;
    },
  });
  clock.pass(350);
  type('1');
  clock.pass(10_000);
  type('2');
  clock.pass(10_000);
  // The saves that fall due meanwhile find their record already in preparation and leave it to
  // that one, which writes whatever is newest when it ends.
  expect(begun).toHaveLength(1);
  expect(write).not.toHaveBeenCalled();
  mayEnd = true;
  await vi.waitFor(() => expect(write).toHaveBeenCalledOnce());
  expect(write.mock.calls[0]![0].activeRifleId).toBe('2');
});

test('what was opened is written by itself once it is proven, and before only if somebody asks', () => {
  const { store, clock, write, type } = openStore();
  store.open({ document: { ...blank }, recordKey: 'second', accountId: 'b' });
  type('1');
  clock.pass(10_000);
  expect(write).not.toHaveBeenCalled();
  // `saveNow` doesn't ask whether the record is proven; only the saves by timer wait for that.
  expect(store.saveNow()).toBe(true);
  type('2');
  store.setReady();
  clock.pass(350);
  expect(write.mock.calls.map(([document]) => document.activeRifleId)).toEqual(['1', '2']);
});

test('a save before the record is proven counts, and is made again in its place afterwards', () => {
  const writeEarly = vi.fn();
  const { store, clock, write } = openStore({ writeEarly });
  store.open({ document: { ...blank }, recordKey: 'second', accountId: 'b' });
  expect(store.commit((current) => ({ ...current, activeRifleId: '1' }))).toBe(true);
  expect(writeEarly).toHaveBeenCalledWith(store.latest(), 'second');
  expect(write).not.toHaveBeenCalled();
  store.setReady();
  clock.pass(350);
  // `setReady` forgets what was saved, so the same document is written once more, this time into
  // the record itself.
  expect(write).toHaveBeenCalledExactlyOnceWith(store.latest(), 'second');
});

test('a preference keeps the queue as it was, a record change queues the document', () => {
  const { store, type } = openStore();
  type('unit', false);
  expect(store.latest().pendingSync).toBe(false);
  type('record');
  expect(store.latest().pendingSync).toBe(true);
  type('unit', false);
  // A preference never takes back the mark that an earlier change of the records has set.
  expect(store.latest().pendingSync).toBe(true);
});

test('changes in one millisecond carry different stamps', () => {
  const { store, type } = openStore();
  const stamps = ['1', '2', '3'].map((text) => {
    type(text);
    return store.latest().updatedAt;
  });
  // The clock stands still here, so each stamp has to be one millisecond past the last.
  expect(new Set(stamps).size).toBe(3);
});

test('a change that cannot be normalised leaves the document and says why', () => {
  const { store, alert, type } = openStore();
  const before = store.latest();
  type('broken');
  expect(store.latest()).toBe(before);
  expect(alert.mock.lastCall?.[1]).toContain('The ledger is broken.');
});

test('a confirmed save is written before it counts, once', () => {
  const { store, clock, write } = openStore();
  expect(store.commit((current) => ({ ...current, activeRifleId: 'r' }))).toBe(true);
  expect(write).toHaveBeenCalledTimes(1);
  clock.pass(10_000);
  // The committed document is already noted as saved when it is put in place, so no timer starts
  // for it.
  expect(write).toHaveBeenCalledTimes(1);
});

// The first case fails in the write, the second in `normalize`, before anything is written. Both
// have to end alike, since the document is put in place only after a successful write.
test.each([
  [
    'the storage refuses',
    (write: ReturnType<typeof openStore>['write']) =>
      write.mockImplementation(() => {
        throw new Error('Disk full.');
      }),
    'r',
    'Disk full.',
  ],
  ['the change fails', () => {}, 'broken', 'The ledger is broken.'],
])('a save that cannot be confirmed because %s keeps the document and the form', (_, prepare, id, reason) => {
  const { store, write, alert } = openStore();
  const before = store.latest();
  prepare(write);
  expect(store.commit((current) => ({ ...current, activeRifleId: id }))).toBe(false);
  expect(store.latest()).toBe(before);
  expect(alert).toHaveBeenCalledWith('Save not confirmed', expect.stringContaining(reason));
});

test('another account opened before the save is due gets nothing of it', () => {
  const { store, clock, write, type } = openStore();
  type('mine');
  store.open({ document: { ...blank, activeRifleId: 'theirs' }, recordKey: 'second', accountId: 'b' });
  store.setReady();
  clock.pass(1000);
  // `open` saves the old account's change under its own key before it takes the new one.
  expect(write.mock.calls.map(([document, key]) => [document.activeRifleId, key])).toEqual([
    ['mine', 'first'],
    ['theirs', 'second'],
  ]);
});

test('a failed save in the background is told until a later one succeeds', () => {
  const { store, clock, write, saveFailed, type } = openStore();
  write.mockImplementationOnce(() => {
    // This error has no `SQLITE_BUSY` code, whatever its text says, so nothing is tried again
    // until the next change.
    throw new Error('Busy.');
  });
  type('1');
  clock.pass(400);
  expect(saveFailed).toHaveBeenCalledTimes(1);
  expect(store.getState().saveProblem).toContain('Busy.');
  type('2');
  clock.pass(400);
  expect(write.mock.lastCall?.[0].activeRifleId).toBe('2');
  expect(store.getState().saveProblem).toBeNull();
});

test('a save that meets a busy storage counts, and is made again in its place a moment later', () => {
  const writeEarly = vi.fn();
  const { store, clock, write } = openStore({ writeEarly });
  write.mockImplementationOnce(() => {
    throw Object.assign(new Error('database is locked'), { code: 'SQLITE_BUSY' });
  });
  expect(store.commit((current) => ({ ...current, activeRifleId: '1' }))).toBe(true);
  expect(writeEarly).toHaveBeenCalledExactlyOnceWith(store.latest(), 'first');
  clock.pass(700);
  // Both calls count, the refused one and the one made 350 ms later. A copy that lies beside the
  // record doesn't pass for saved, so the save is scheduled again.
  expect(write.mock.calls.map(([document]) => document)).toEqual([store.latest(), store.latest()]);
});

test('a save that nobody waits for is made again when it meets a busy storage', () => {
  const { clock, write, type } = openStore();
  // Without a `writeEarly` there is nowhere else to write: the save at 350 ms fails, and `saveNow`
  // sets a timer for another at 700.
  write.mockImplementationOnce(() => {
    throw Object.assign(new Error('database is locked'), { code: 'SQLITE_BUSY' });
  });
  type('1');
  clock.pass(700);
  expect(write).toHaveBeenCalledTimes(2);
});
