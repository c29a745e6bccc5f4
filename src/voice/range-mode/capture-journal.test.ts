import { afterEach, expect, test, vi } from 'vitest';
import { createCaptureJournal } from './capture-journal';

afterEach(() => vi.useRealTimers());

const PAIR = { activeRifleId: 'r', activeLoadId: 'l' };
const HOUR_MS = 3_600_000;

test('a finished recording whose file is still there at the next start stays finished', () => {
  const kept = new Map<string, string>();
  const notes = {
    read: (key: string) => kept.get(key) ?? null,
    write: (key: string, text: string) => void kept.set(key, text),
  };
  const journal = createCaptureJournal(notes);
  journal.follow(['first'], PAIR);
  journal.done('first');
  journal.follow(['second'], PAIR);
  const afterStart = createCaptureJournal(notes);
  afterStart.follow(['first', 'second'], PAIR);
  expect([afterStart.isDone('first'), afterStart.isDone('second')]).toEqual([true, false]);
});

test.each([
  ['is older than the solution on the screen', 0, true],
  ['came after the clock was set back an hour', -HOUR_MS, false],
])('a recording that %s', (_, setBackMs, isOutdated) => {
  const startMs = Date.parse('2026-05-01T08:00:00.000Z');
  vi.useFakeTimers({ toFake: ['Date'], now: startMs });
  const journal = createCaptureJournal({ read: () => null, write() {} });
  const solution = { calculatedAt: new Date(startMs + 60_000).toISOString() };
  vi.setSystemTime(startMs + setBackMs);
  journal.follow(['job'], PAIR);
  vi.setSystemTime(startMs + setBackMs + 120_000);
  expect(journal.isOutdated('job', solution)).toBe(isOutdated);
});
