/*
 * Names one session's load out of two that share a name, and varies only the charge that the
 * session's file tells.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../../document/defaults';
import type { LoadProfile } from '../record-types';
import { normalizeLoads } from '../repair/load';
import type { ChronographSession } from '../velocity/chronograph-session';
import { loadOfSession } from './load-then';

test.each([
  [[], true],
  [[43.2], false],
])('a session whose file tells %j gr is told by the charge of its load: %s', (writtenGrains, isTold) => {
  // Both are called Match because a charge is put behind a name only where a related load shares
  // it: a single Match would show no 40 in either row.
  const loads = normalizeLoads(
    [40, 41].map((powderChargeGrains) => ({
      id: `l${powderChargeGrains}`,
      name: 'Match',
      powder: 'Harrier',
      powderChargeGrains,
      createdAt: '2026-05-01T12:00:00.000Z',
    })),
    [],
  ) as LoadProfile[];
  const session = { loadId: 'l40', facts: { writtenGrains }, createdAt: '2026-05-02T12:00:00.000Z' };
  const told = loadOfSession({ ...createDefaultData(), loads }, session as unknown as ChronographSession);
  expect(told).toMatch(/^Match/);
  expect(told.includes('40')).toBe(isTold);
});
