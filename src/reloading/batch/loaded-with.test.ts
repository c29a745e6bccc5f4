/*
 * Checks that a saved batch is still judged by the parts it was loaded with after its load has
 * been edited. Both tests store the batch with withRecordBatch while the load has its first parts,
 * then put a changed load into the resulting document and ask again. That order matters: the batch
 * itself is created with no more than the load's id, so its parts have to come from the load as it
 * stood at that saving.
 */
import { expect, test } from 'vitest';
import type { LocalData } from '../../document/local-data';
import { maximumNotice } from '../../records/charges/charge-doubts';
import type { LoadProfile } from '../../records/record-types';
import { memoryDocuments } from '../../records/testing/memory-documents';
import { otherBulletDoubt } from '../editor/charge-of-rounds';
import { createReloadRecordBatch } from './create-batch';
import { knownForBatch } from './known-rounds';
import { withRecordBatch } from './stored-batches';

test('a batch is held to the maximum of the powder that it was loaded with, whatever its load says by now', () => {
  const load = {
    id: 'load-1',
    rifleId: 'rifle-1',
    cartridge: '.308 Win',
    bullet: 'Match 168',
    powder: 'N 135',
  };
  const batch = createReloadRecordBatch({
    id: 'batch-1',
    loadId: load.id,
    loadedAt: '2026-01-10',
    lot: 'A',
    intendedRoundCount: 100,
    powderChargeGrains: 43.5,
    notes: '',
  });
  const plan = {
    planId: 'p1',
    plan: 'Ladder',
    rifleId: 'rifle-1',
    cartridge: '.308 Win',
    bullet: 'Match 168',
  };
  // The batch's 43.5 gr lies above the 42 of N 135 and below the 44.1 of N 140, so going by the
  // load's present powder would find nothing exceeded after the change to N 140.
  const publishedCharges = [
    { ...plan, bulletWeightGrains: 168, powder: 'N 135', mostGrains: 42 },
    { ...plan, bulletWeightGrains: 168, powder: 'N 140', mostGrains: 44.1 },
  ];
  const loads = [load] as unknown as LoadProfile[];
  const document = withRecordBatch(memoryDocuments({ loads }).latest(), batch);
  const told = (changes: Partial<LoadProfile>) => {
    const changed = { ...document, publishedCharges, loads: [{ ...loads[0]!, ...changes }] };
    return maximumNotice(43.5, knownForBatch(batch, changed as LocalData));
  };
  // The first pass leaves the load as it was; the second is the edit that must make no difference.
  for (const powder of ['N 135', 'N 140']) expect(told({ powder })).toContain('maximum of 42 gr');
});

test('whoever gives an old batch a new charge is told that its load has another bullet by now', () => {
  const load = { id: 'l1', rifleId: 'r1', cartridge: '6.5 CM', powder: 'N 150' } as LoadProfile;
  const light = { ...load, bullet: 'Match 120', bulletWeightGrains: 120 };
  const heavy = { ...load, bullet: 'Match 140', bulletWeightGrains: 140 };
  const batch = createReloadRecordBatch({
    id: 'batch-1',
    loadId: load.id,
    loadedAt: '2026-01-10',
    lot: 'A',
    intendedRoundCount: 50,
    powderChargeGrains: 43.5,
    notes: '',
  });
  const plan = { planId: 'p1', plan: 'Ladder', rifleId: 'r1', cartridge: '6.5 CM', powder: 'N 150' };
  // Published for the heavy bullet alone, so a doubt needs both the changed load and a charge
  // above 42 gr.
  const publishedCharges = [{ ...plan, bullet: 'Match 140', bulletWeightGrains: 140, mostGrains: 42 }];
  const loadedLight = withRecordBatch(memoryDocuments({ loads: [light] }).latest(), batch);
  const asked = (now: LoadProfile, grains: number) =>
    otherBulletDoubt(grains, batch, { ...loadedLight, loads: [now], publishedCharges })?.message;
  expect(asked(heavy, 44)).toMatch(/^These rounds were loaded with 120 gr Match 120, .* 44 gr exceeds/);
  // Another bullet alone raises no doubt: 41 gr stays within the 42 of the load's present bullet.
  expect(asked(heavy, 41)).toBeUndefined();
  expect(asked(light, 44)).toBeUndefined();
});
