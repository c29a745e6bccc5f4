/*
 * Feeds bare session objects to shotOn and sessionTime, to hold which source of a day wins and how
 * an ambiguous one is written.
 */
import { expect, test } from 'vitest';
import { localDateOnly } from '../../shared/times';
import { sessionTime, shotOn } from './session-words';

/**
 * Noon by the local clock, month 11 being December: the day is 2026-12-25 in whatever zone the
 * tests run.
 */
const IMPORTED = new Date(2026, 11, 25, 12);
const createdAt = IMPORTED.toISOString();
const OF_IMPORT = { createdAt, capturedAt: localDateOnly(IMPORTED) };
/**
 * An own capturedAt among the field times makes shotOn return the entered day before it looks at
 * the file.
 */
const ENTERED = { fieldTimes: { editedAt: createdAt, fields: { capturedAt: createdAt } } };

// “14-05-2026” can only be May, as no month is the 14th; “01-05-2026” stays as written.
test.each([
  ['what its file says', { ...OF_IMPORT, facts: { firedOn: 'May 01, 2026 10:12' } }, '2026-05-01 10:12'],
  ['its own words where they can mean two days', { facts: { firedOn: '01-05-2026' } }, '01-05-2026'],
  ['what its first round says', { labradarImport: { shots: [{ date: '14-05-2026' }] } }, '2026-05-14'],
  ['nothing of the day of the import', OF_IMPORT, ''],
  [
    'what its owner has entered',
    { ...OF_IMPORT, ...ENTERED, facts: { firedOn: 'May 01, 2026' } },
    '2026-12-25',
  ],
  ['what stood there before', { createdAt, capturedAt: '2026-11-02' }, '2026-11-02'],
])('a session was shot when it tells: %s', (_, session, day) => {
  expect(shotOn(session)).toBe(day);
});

test.each([
  ['May 01, 2026 10:12', 'fired 2026-05-01 10:12'],
  ['01-05-2026', 'fired 2026-01-05 or 2026-05-01'],
  ['in summer', 'fired in summer'],
])('a list of sessions writes every day alike: %s', (firedOn, told) => {
  expect(sessionTime({ createdAt, facts: { firedOn } })).toBe(told);
});
