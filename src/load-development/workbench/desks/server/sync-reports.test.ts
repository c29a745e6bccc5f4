/*
 * Checks how passResult turns the counts of a pass into a text and into the answer whether phone
 * and server are in step.
 */
import { expect, test } from 'vitest';
import { passResult } from './sync-reports';

/**
 * The quiet case, with nothing owed; most rows below override the counts that matter to them.
 */
const moved = { uploaded: 1, downloaded: 0, missing: 0, tooLarge: 0, pending: 0, elsewhere: [], toCome: 0 };
const SUMMARY = '1 uploaded · 0 downloaded · 0 missing · 0 over 8 MiB';

// After the name come the queued commands, the files and whether something is kept back. Files
// over the limit are taken off the pending ones: 1 pending − 1 too large = 0 owed, which is in
// step, while 1 pending alone isn't.
test.each([
  ['all is there', 0, moved, false, true, SUMMARY],
  [
    'a file is larger than the server takes',
    0,
    { ...moved, tooLarge: 1, pending: 1 },
    false,
    true,
    '1 over 8',
  ],
  ['a file is owed', 0, { ...moved, pending: 1 }, false, false, '0 record commands and 1 attachment still'],
  [
    'the server has refused a file',
    0,
    { ...moved, pending: 1, problem: 'No room is left.' },
    false,
    false,
    'over 8 MiB. It tries again by itself. Last attempt: No room is left.',
  ],
  [
    'a photo hasn’t arrived',
    0,
    { ...moved, missing: 1, pending: 1, toCome: 1 },
    false,
    false,
    'still need attention. 1 attachment(s) are not yet available on this device. 1 up',
  ],
  [
    'files are on other phones',
    0,
    { ...moved, elsewhere: ['a', 'b', 'c', 'd'] },
    false,
    true,
    'Neither here nor on the server: a, b, c and 1 more. Only the phone where they were added can send them.',
  ],
  ['a change waits', 1, moved, false, false, '1 record command and 0 attachments still need attention. 1 up'],
  ['something can’t be read here', 0, moved, true, false, 'kept back, and why. 1 uploaded'],
])('%s', (_, commands, attachments, isKeptBack, isInStep, detail) => {
  expect(passResult(commands, attachments, isKeptBack)).toEqual({
    isInStep,
    detail: expect.stringContaining(detail),
  });
});
