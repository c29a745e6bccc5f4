import { expect, test } from 'vitest';
import type { LoadProfile } from '../../records/record-types';
import { storedBatchFromRecord } from '../batch/batch-row';
import { newBatch } from '../testing/batches';
import { reloadersDocuments } from '../testing/documents';
import { settleMove } from './move-to-load';

const LOTS = {
  bullet: 'Tarn 140 lot T-1',
  bulletWeightGrains: 140,
  primer: 'Corin BR2 lot B2-77',
  brass: 'Halden lot HL-3, 2x fired',
};

test.each([
  ['the same parts without their lots', { bullet: 'Tarn 140', primer: 'Corin BR2', brass: 'Halden' }, LOTS],
  ['other parts', { bullet: 'Magpie 140', primer: 'Corin LR', brass: 'Norvik' }, {}],
  ['other lots', { bullet: 'Tarn 140 lot T-2', primer: 'Corin BR2 lot B2-78', brass: 'Halden lot HL-4' }, {}],
])('rounds that are given to a load with %s keep what is surely still in them', (_, parts, kept) => {
  const document = reloadersDocuments().documents.latest();
  const [load] = document.loads;
  const before = { ...load!, ...LOTS };
  const after: LoadProfile = { ...before, id: 'load-2', name: 'House load', ...parts };
  const row = { ...storedBatchFromRecord(newBatch()), loadId: before.id, ...LOTS };
  const dialogs = { show: () => expect.unreachable() };
  let moved: object | undefined;
  settleMove(
    after,
    { row, typed: undefined, begunWith: undefined },
    { document: { ...document, loads: [before, after] }, dialogs },
    (rounds) => {
      moved = rounds;
    },
  );
  expect(moved).toEqual(kept);
});
