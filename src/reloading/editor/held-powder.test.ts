/*
 * Holds the different readers of a batch's charge to one answer. The working copy goes to
 * countedBeside, and the row stored from it goes to heldIn and asLoaded; if these disagreed, the
 * form would tell another charge than the one that the stored batch counts as. The later tests
 * cover rows that lack a charge of their own, or a sheet.
 */
import { expect, test } from 'vitest';
import type { HeldGrains } from '../../records/charges/held-rounds';
import { NOTHING_KNOWN } from '../../records/charges/known-charge';
import { type ReloadBatchRow, storedBatchFromRecord } from '../batch/batch-row';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { asLoaded } from '../batch/charge';
import { updateReloadRecordCell } from '../batch/update-cells';
import { newBatch } from '../testing/batches';
import { createReloadWorksheetTemplate } from '../worksheet/template';
import { notesInput } from './entry-form';
import { heldIn, unknownCharges } from './held-powder';
import { countedBeside } from './judge-inputs';

const fieldKey = 'powder_charge';
const template = createReloadWorksheetTemplate({ layout: 'individual_rounds', builtInFieldKeys: [fieldKey] });
/**
 * `ofRound` changes the charge cell of the first round only, so the second has no weighed charge
 * of its own.
 */
const batchOf = (
  powderChargeGrains: number,
  grainsOfSome: HeldGrains | null,
  ofRound?: Parameters<typeof updateReloadRecordCell>[2],
): ReloadRecordBatch => {
  const batch = { ...newBatch({ template, powderChargeGrains }), intendedRoundCount: 2, grainsOfSome };
  return ofRound ? updateReloadRecordCell(batch, { pageIndex: 1, rowIndex: 0, fieldKey }, ofRound) : batch;
};

// `counted` is the wording in the message, `most` the number behind it. An unreviewed 46 counts
// like a reviewed one, and 43.980364 has to come out as 43.98.
test.each<[what: string, batch: ReloadRecordBatch, counted: string, most: number]>([
  ['all hold the same', batchOf(45, null), '45 gr', 45],
  ['their load was weighed in grams', batchOf(43.980364, null), '43.98 gr', 43.98],
  ['some hold less', batchOf(45, 42), 'up to 45 gr', 45],
  ['some hold more', batchOf(42, 45), 'up to 45 gr', 45],
  [
    'one was weighed with more than some hold',
    batchOf(42, 44, { proposed: 46, review: 'manual' }),
    'up to 46 gr',
    46,
  ],
  [
    'one was read with more, and not reviewed',
    batchOf(42, 44, { proposed: 46, review: 'unreviewed' }),
    'up to 46 gr',
    46,
  ],
])('the greatest charge that is known of its rounds counts everywhere: %s', (_, batch, counted, most) => {
  const row = storedBatchFromRecord(batch);
  // `upToGrains` may be missing, and then the charge of all rounds is the greatest.
  const { upToGrains, powderChargeGrains } = asLoaded(row);
  expect(countedBeside(notesInput(''), batch, NOTHING_KNOWN)?.message).toContain(`count as ${counted}, `);
  expect([heldIn(row).grains, upToGrains ?? powderChargeGrains]).toEqual([most, most]);
});

// Without the 42 nothing is recorded for the others, so heldIn turns to the load's 45, which is
// more. Once the charge is said to be unknown, the load is not asked: 42 remains, and the charge
// of all is listed as unknown.
test.each([
  ['their load’s charge may be in the others', {}, 45, []],
  ['nobody knows the others', { isChargeUnknown: true as const }, 42, ['powderChargeGrains']],
])('what some rounds hold says nothing of those without a charge: %s', (_, said, most, unknown) => {
  const stored = storedBatchFromRecord({ ...batchOf(0, 42), powderChargeGrains: null });
  // The load's charge counts only if this `loadId` matches the row's, the row is dated, and its
  // powder may be the same: hence the date and the two equal names below.
  const loadSaid = { loadId: stored.loadId, powder: 'Harrier', powderChargeGrains: 45 };
  const row = { ...stored, loadedAt: '2026-05-01', powder: 'Harrier', loadSaid, ...said } as ReloadBatchRow;
  expect([heldIn(row).grains, unknownCharges(row)]).toEqual([most, unknown]);
});

test('so it does of a batch that was logged without a sheet', () => {
  // With no sheet to read, heldIn takes the greater of the row's two charges, here 45 over 42.
  const row = { id: 'old', loadId: 'load', powderChargeGrains: 42, grainsOfSome: 45 } as ReloadBatchRow;
  expect([heldIn(row).grains, asLoaded(row).upToGrains]).toEqual([45, 45]);
});
