/*
 * Checks when entries typed over a saved batch count as the next batch. With a new name one
 * further change is enough; under the same name it takes three, so length and charge fall short,
 * while date, count and charge suffice.
 */
import { expect, test } from 'vitest';
import { newBatch } from '../testing/batches';
import type { ReloadRecordBatch } from './batch-types';
import { setManualReloadBatchValue } from './manual-entry';
import { isNextBatch } from './next-batch';

const SAVED: ReloadRecordBatch = {
  ...newBatch(),
  ...{
    lot: 'Liga 1',
    loadedAt: '2026-05-01',
    intendedRoundCount: 50,
    powderChargeGrains: 42.5,
    notes: 'Deep',
  },
};
const [first] = SAVED.template.fields;
const measured = (value: string, batch = SAVED) => setManualReloadBatchValue(batch, first!.key, value);

test.each<[what: string, typed: ReloadRecordBatch, isNext: boolean]>([
  ['another name alone', { ...SAVED, lot: 'Liga 2' }, false],
  ['another name and note', { ...SAVED, lot: 'Liga 2', notes: 'Deeper' }, true],
  ['another name and length', { ...measured('71.3'), lot: 'Liga 2' }, true],
  ['another length and charge', { ...measured('71.3'), powderChargeGrains: 42.9 }, false],
  [
    'all but the name',
    { ...SAVED, loadedAt: '2026-05-08', intendedRoundCount: 30, powderChargeGrains: 42.9 },
    true,
  ],
])('%s over a saved batch: another batch %s', (_, typed, isNext) => {
  // The saved side holds 71 in its first field. Rows built on plain SAVED have no text there,
  // which counts as unchanged; only 71.3 is a new measurement.
  expect(isNextBatch(measured('71'), typed)).toBe(isNext);
});
