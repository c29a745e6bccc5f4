import { expect, test } from 'vitest';
import type { LocalData } from '../../document/local-data';
import { maximumNotice } from '../../records/known-charge';
import type { LoadProfile } from '../../records/record-types';
import { memoryDocuments } from '../../records/testing/memory-documents';
import { knownForBatch } from '../editor/value-doubts';
import { createReloadRecordBatch } from './create-batch';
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
  for (const powder of ['N 135', 'N 140']) expect(told({ powder })).toContain('maximum of 42 gr');
});
