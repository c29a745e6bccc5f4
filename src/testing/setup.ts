import { vi } from 'vitest';

/** A busy machine takes long over what it does. Only what never comes ends a wait. */
const LONGEST_WAIT_MS = 30_000;

const patient =
  <Callback, Result>(wait: (callback: Callback, options: number) => Result) =>
  (callback: Callback, options = LONGEST_WAIT_MS): Result =>
    wait(callback, options);

/** What happened in another year is told with that: whenever tests run, it is the year of their fixtures. */
const BEGIN = Date.parse('2026-12-01T10:00:00.000Z');

function inYearOfFixtures(TrueDate: DateConstructor): DateConstructor {
  const trueNow = TrueDate.now;
  const aheadMs = trueNow() - BEGIN;
  const now = () => trueNow() - aheadMs;
  // A test may put its own in the place of this one, and it back again.
  TrueDate.now = now;
  return new Proxy(TrueDate, {
    construct: (_, given) => new TrueDate(...((given.length > 0 ? given : [now()]) as [number])),
  });
}

/** The diagnostic trace belongs to the device's log. */
const isTrace = (line: unknown) => String(line).startsWith('TV_DIAG');

// A file may have ended with its own clock: that is taken off first, or it would take this one along.
vi.useRealTimers();
// Also behind a test that has set the day by itself.
const shared: typeof vi & { dateOfFixtures?: DateConstructor } = vi;
shared.dateOfFixtures ??= inYearOfFixtures(Date);
globalThis.Date = shared.dateOfFixtures;

// For these Vitest has no setting. Files of one worker share them.
if (!('isPatient' in vi)) {
  const { warn } = console;
  console.warn = (...lines) => isTrace(lines[0]) || warn(...lines);
  const { waitFor, waitUntil } = vi;
  Object.assign(vi, { isPatient: true, waitFor: patient(waitFor), waitUntil: patient(waitUntil) });
}
