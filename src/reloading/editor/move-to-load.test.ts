/*
 * Calls settleMove directly with a document and dialogs made by hand, so nothing is stored. One
 * test looks at what reaches the move callback, the other at which questions are shown on the way
 * there.
 */
import { expect, test } from 'vitest';
import { asSamePowder } from '../../records/charges/names/powder-question';
import type { LoadProfile } from '../../records/record-types';
import { normalizeComponents } from '../../records/repair/component';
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

// A lot is kept where the new load names the same part without one: "Corin BR2 lot B2-77" is
// "Corin BR2" once its lot is taken off. Otherwise nothing goes along, because the row merely
// repeats what the old load said.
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
  // Powder and cartridge are the same in both loads, so any question fails the test.
  const dialogs = { show: () => expect.unreachable() };
  // Stays undefined if move is never called, which differs from the empty object that two of the
  // cases expect.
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

test.each([
  ['N204', 'Norrvik Prime', []],
  ['Norrvik N204 lot 3', 'Norrvik Prime', ['Which powder is in these rounds?']],
  ['N140', 'Norrvik Prime', ['Which powder is in these rounds?']],
  ['Blue jar', 'N140', []],
])('rounds with %s go to a load with %s after these questions: %j', (powder, ofLoad, asked) => {
  const document = {
    ...reloadersDocuments().documents.latest(),
    components: normalizeComponents([
      { id: 'tin', categoryCode: 'powder', name: 'Norrvik Prime', names: ['Norrvik N204'] },
    ]),
    confirmedChanges: [asSamePowder('Blue jar', 'N140').keeps[0]!],
  };
  // The tested powder is set on the load and not on the row; settleMove finds that load by the
  // row's loadId, so it must be among the document's loads.
  const before = { ...document.loads[0]!, powder };
  const after = { ...before, id: 'load-2', powder: ofLoad };
  const row = { ...storedBatchFromRecord(newBatch()), loadId: before.id };
  // Questions are noted but never answered, so settleMove goes no further than the first one.
  const titles: string[] = [];
  settleMove(
    after,
    { row, typed: undefined, begunWith: undefined },
    {
      document: { ...document, loads: [before, after] },
      dialogs: { show: ({ title }) => void titles.push(title) },
    },
    () => {},
  );
  expect(titles).toEqual(asked);
});
