/*
 * Checks the day that a flat record is sorted by: a season counts from its first day, unreadable
 * text falls back to createdAt.
 */
import { expect, test } from 'vitest';
import type { StoredRecord } from '../../../document/local-data';
import { timeOf } from './sent-shot';

test.each([
  ['2022-05-14', '2022-05-14'],
  ["spring '22", '2022-03-01'],
  ['before the move', '2026-05-01'],
])('somebody else’s hit of %j is of %s among those of its load', (observedAt, day) => {
  // Has no firedFor, since a usedAt in there would win over observedAt.
  const record = { id: 'dope', observedAt, createdAt: '2026-05-01T10:00:00.000Z' } as unknown as StoredRecord;
  expect(timeOf(record).slice(0, 10)).toBe(day);
});
