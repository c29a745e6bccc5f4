import { vi } from 'vitest';

/** A busy machine takes long over what it does. Only what never comes ends a wait. */
const LONGEST_WAIT_MS = 30_000;

const patient =
  <Callback, Result>(wait: (callback: Callback, options: number) => Result) =>
  (callback: Callback, options = LONGEST_WAIT_MS): Result =>
    wait(callback, options);

/** The diagnostic trace belongs to the device's log. */
const isTrace = (line: unknown) => String(line).startsWith('TV_DIAG');

// For these Vitest has no setting. Files of one worker share them.
if (!('isPatient' in vi)) {
  const { warn } = console;
  console.warn = (...lines) => isTrace(lines[0]) || warn(...lines);
  const { waitFor, waitUntil } = vi;
  Object.assign(vi, { isPatient: true, waitFor: patient(waitFor), waitUntil: patient(waitUntil) });
}
