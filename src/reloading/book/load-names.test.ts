/*
 * Checks how a batch is told from what its load says today. Rows and loads are cut down to the
 * fields that the functions read, then cast. One part varies what a box says against a load whose
 * charge was once recorded wrongly; the other compares the name for use beside the rounds with the
 * full one.
 */
import { expect, test } from 'vitest';
import { exampleLoad } from '../../ballistics/testing/firing-solution-examples';
import type { LocalData } from '../../document/local-data';
import type { ReloadBatchRow } from '../batch/batch-row';
import { bareLoadOfBatch, isLoadChanged, loadOfBatch } from './load-names';

// A lot on the box is stripped before comparing, because the load's own primer and powder name
// none: “BR2 lot 3” counts as “BR2”.
test.each([
  [{ primer: 'BR2 lot 3' }, false],
  [{ powder: 'Harrier lot 3' }, false],
  [{ primer: 'BR4' }, true],
  [{ powder: 'Harrier SC' }, true],
  // By mistake, its load once said that it had as much.
  [{ powderChargeGrains: 43 }, true],
  [{ powderChargeGrains: 41.5 }, false],
])('whoever wrote %j on a box has another load by now: %s', (says, isChanged) => {
  const rounds = { ...exampleLoad, powder: 'Harrier', primer: 'BR2', powderChargeGrains: 41.5 };
  const wrong = { ...rounds, powderChargeGrains: 43, until: '2026-05-01T10:00:00.000Z' };
  // roundsIn drops wrongRecipes from the load, so 43 on a box stands as its own charge and differs
  // from 41.5, although the load once said 43.
  const load = { ...rounds, wrongRecipes: [wrong] };
  const document = { loads: [load] } as unknown as LocalData;
  expect(isLoadChanged(document, { loadId: load.id, ...says } as ReloadBatchRow)).toBe(isChanged);
});

test('a box with a charge of its own names its load as that is called', () => {
  const load = { ...exampleLoad, name: '140 match', powderChargeGrains: 41.8 };
  const document = {
    loads: [load, { ...load, id: 'copy', name: '140 match (imported)' }],
    rifles: [],
    formerRecords: [],
  } as unknown as LocalData;
  const told = (powderChargeGrains: number) => {
    const row = { loadId: load.id, powderChargeGrains } as ReloadBatchRow;
    return [bareLoadOfBatch(document, row), loadOfBatch(document, row)];
  };
  const name = '140 match (41.8\u00a0gr)';
  expect(told(41.8)).toEqual([name, name]);
  // At 41.4 the rounds differ from the load's 41.8, so the bare name must leave out the charge,
  // while the full one tells today's with its prefix.
  expect(told(41.4)).toEqual(['140 match', `Load now: ${name}`]);
});
