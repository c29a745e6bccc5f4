/*
 * Pins down which time wasOnlyLoad compares with the second load's creation: when the shot was
 * entered, not the day it was fired.
 */
import { expect, test } from 'vitest';
import type { LocalData } from '../../../document/local-data';
import { load, shot } from '../../testing/ledger-fixture';
import { wasOnlyLoad } from './first-load';

/**
 * Puts the entry time into the id, as milliseconds in base 36. Both rows share one usedAt, so only
 * this id can change the answer.
 */
const idOf = (madeAt: string) => `shot-${Date.parse(madeAt).toString(36)}-1`;

test.each([
  ['recorded before the second load was there', '2026-05-01T08:00:00.000Z', true],
  ['entered since, as one of an earlier day', '2026-05-03T08:00:00.000Z', false],
])('a shot that was %s, on %s, tells that its load was the only one: %s', (_, enteredAt, wasOnly) => {
  const second = { ...load, id: 'load-2', createdAt: '2026-05-02T08:00:00.000Z' };
  const fired = shot(idOf(enteredAt), 600, { usedAt: '2026-05-01T08:00:00.000Z' });
  const document = { loads: [load, second], calibration: { shotEvents: [fired] } } as unknown as LocalData;
  expect(wasOnlyLoad(document, { rifleId: load.rifleId, loadId: load.id })).toBe(wasOnly);
});
