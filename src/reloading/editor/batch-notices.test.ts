/*
 * Puts batches, a load and a published maximum into a document, then checks what the notices say
 * of the batch's rounds. Documents are replaced through update and not changed in place, so a test
 * reads the latest document, and the row in it, again before it asks for a notice. The charges lie
 * just above or just below the maximum, so one small step decides whether a warning must appear.
 * Much of the expected text is matched word for word or by pattern, so rewording a notice breaks
 * these tests.
 */
import { expect, test } from 'vitest';
import type { LocalData } from '../../document/local-data';
import { answerTo, withConfirmed } from '../../records/called-right';
import { loadNotice } from '../../records/charges/load-notices';
import { withMaximumOfBook } from '../../records/charges/published/entered-maximum';
import { allAbove, NO_ROUNDS, unwarnedBy } from '../../records/charges/warned-rounds';
import { storedBatchFromRecord } from '../batch/batch-row';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { UNDATED } from '../batch/create-batch';
import { setManualReloadRoundValue } from '../batch/manual-entry';
import { batchRows, findBatchRow, withNewRow, withRecordBatch } from '../batch/stored-batches';
import { BATCHES } from '../book/rounds-at-hand';
import { chargeRemarks } from '../documents/charge-remarks';
import { newBatch } from '../testing/batches';
import { reloadersDocuments } from '../testing/documents';
import { createReloadWorksheetTemplate } from '../worksheet/template';
import {
  askedAtBatch,
  chargeNotice,
  keptOfOtherPowder,
  lackAtBatch,
  notedAtBatch,
  tooMuchNotice,
} from './batch-notices';

test('whoever enters a maximum is warned of more, at the load and at its rounds', () => {
  const { documents } = reloadersDocuments([newBatch({ powderChargeGrains: 43.5 })]);
  const load = {
    ...documents.latest().loads[0]!,
    ...{ powder: 'Varget', bullet: 'ELD Match', powderChargeGrains: 43.5 },
  };
  // The maximum is entered for the very load that becomes the only one in the document. The
  // batch's 43.5 gr and the load's 43.5 gr are then both held to 41.5 gr.
  documents.update((document) => withMaximumOfBook(load, 41.5)({ ...document, loads: [load] }));
  const document = documents.latest();
  const entered = 'published maximum of 41.5 gr that your book gives';
  expect(loadNotice(load, document.publishedCharges)).toContain(entered);
  expect(chargeNotice(findBatchRow(document, 'reload-1')!, document)).toContain(entered);
});

test('the number that the app gives a batch tells nothing of its rounds', () => {
  // Each id ends in something that could pass for a note: 46 would be above the 44 gr entered
  // below, and 4350 is the number in the second powder's name. With an empty lot the row is named
  // after its id, so these endings do get into the row's words.
  const ids = ['f32c46', 'take46', 'aa4350', 'abc46g'];
  const { documents } = reloadersDocuments(
    ids.map((id) => newBatch({ id, lot: '', loadedAt: UNDATED, powderChargeGrains: 43 })),
  );
  const load = {
    ...documents.latest().loads[0]!,
    ...{ powder: 'N140', bullet: 'ELD Match', bulletWeightGrains: 140 },
  };
  documents.update((document) => withMaximumOfBook(load, 44)({ ...document, loads: [load] }));
  // This maximum lies below the 43 gr in the batches, so taking “aa4350” for the powder would
  // bring up a notice.
  documents.update(withMaximumOfBook({ ...load, powder: 'Accurate 4350' }, 41));
  const document = documents.latest();
  expect(batchRows(document).map((row) => [row.lot, notedAtBatch(document, row)])).toEqual(
    ids.map((id) => [expect.stringMatching(new RegExp(`-${id}$`, 'i')), []]),
  );
});

test('whether a new name means the powder of many boxes is asked once for all of them', () => {
  const { documents } = reloadersDocuments();
  const load = {
    ...documents.latest().loads[0]!,
    ...{ powder: 'Torrente 40', bullet: 'ELD Match', bulletWeightGrains: 140 },
  };
  // The reduce starts from the document that already has the maximum and adds one batch after the
  // other: A with 41 gr and B with 41.2 gr, both under 41.5 gr.
  documents.update((document) =>
    ['A', 'B'].reduce<LocalData>(
      (current, lot, i) =>
        withRecordBatch(current, newBatch({ id: lot, lot, powderChargeGrains: 41 + i * 0.2 })),
      withMaximumOfBook(load, 41.5)({ ...document, loads: [load] }),
    ),
  );
  // Both batches are above 39.5 gr, so it matters whether the new name means their powder.
  documents.update(withMaximumOfBook({ ...load, powder: 'Zadorra' }, 39.5));
  // Gives a list only if every row has exactly one open question and that can be answered with
  // another powder. Equal answers are merged, so one confirmation settles both boxes.
  const kept = () => keptOfOtherPowder(batchRows(documents.latest()), documents.latest());
  documents.update(withConfirmed(kept()!));
  // Undefined could also mean that a row has more than one question, so the empty notices are
  // checked as well.
  expect(kept()).toBeUndefined();
  expect(batchRows(documents.latest()).map((row) => tooMuchNotice(row, documents.latest()))).toEqual([
    '',
    '',
  ]);
});

test('a box that was filled out of another one is told of once that holds too much, and until it doesn’t any more', () => {
  const mixed = newBatch({
    id: 'mixed',
    lot: 'Mixed',
    powderChargeGrains: 41,
    notes: 'half of them are from T442',
  });
  // The lot has to be the name that stands in the notes of the mixed batch, as nothing else links
  // the two.
  const other = newBatch({ id: 'other', lot: 'T442', powderChargeGrains: 42 });
  const { documents } = reloadersDocuments([mixed, other]);
  const load = { ...documents.latest().loads[0]!, powder: 'Varget', bullet: 'ELD Match' };
  // At first both are below the maximum, with 41 gr and 42 gr against 42.5 gr.
  documents.update((document) => withMaximumOfBook(load, 42.5)({ ...document, loads: [load] }));
  const told = () => {
    const document = documents.latest();
    return notedAtBatch(document, findBatchRow(document, 'mixed')!).map(({ held }) => held);
  };
  // Only the other batch is stored anew. The mixed row stays as it was, so its notice has to
  // follow a change in another row, even where results are remembered.
  const weigh = (powderChargeGrains: number) =>
    documents.update((document) => withRecordBatch(document, { ...other, powderChargeGrains }));
  expect(told()).toEqual([]);
  weigh(43);
  expect(told()).toEqual([{ heldGrains: 43 }]);
  weigh(42);
  expect(told()).toEqual([]);
  // Now the maximum moves and not the charge: 42 gr is above 41.5 gr, while the mixed batch's own
  // 41 gr is still below it.
  documents.update((document) => withMaximumOfBook(load, 41.5)(document));
  expect(told()).toEqual([{ heldGrains: 42 }]);
});

test.each(['SMK 140', 'Sierra MatchKing 140'])(
  'rounds with %s that may hold too much warn also once their load is changed, until their owner has compared them',
  (bullet) => {
    const { documents } = reloadersDocuments();
    const change = (members: object) =>
      documents.update((document) => ({
        ...document,
        loads: document.loads.map((load) => ({ ...load, ...members })),
      }));
    // The load gets its powder and bullet before the batch is recorded, so that the later change
    // of the load can't alter what the rounds were made with.
    change({ powder: 'Norma MRP', bullet, bulletWeightGrains: 140, powderChargeGrains: 45.5 });
    documents.update(({ loads, ...document }) =>
      withRecordBatch(
        {
          ...document,
          loads,
          publishedCharges: [
            {
              ...{ planId: 'plan', plan: 'Book', rifleId: loads[0]!.rifleId, cartridge: loads[0]!.cartridge },
              ...{ bullet: 'Sierra MatchKing 140', bulletWeightGrains: 140 },
              ...{ powder: 'Norma MRP', mostGrains: 44 },
            },
          ],
        },
        newBatch({ powderChargeGrains: 45.5 }),
      ),
    );
    const row = () => findBatchRow(documents.latest(), 'reload-1')!;
    const told = () => [chargeNotice(row(), documents.latest()), tooMuchNotice(row(), documents.latest())];
    // The pattern takes any white space between number and unit, a no-break space too.
    const warnings = [expect.stringMatching(/44\sgr/), expect.stringMatching(/44\sgr/)];
    expect(told()).toEqual(warnings);
    change({ powder: 'Varget', powderChargeGrains: 34 });
    expect(told()).toEqual(warnings);
    // The short name leaves open whether the maximum is for this bullet, so there is one question
    // with two answers. The full name equals the published one, and nothing is asked.
    const asked = askedAtBatch(row(), documents.latest());
    expect(asked.map(({ answers }) => answers?.map(({ label }) => label))).toEqual(
      bullet === 'SMK 140' ? [['IT IS THE SAME BULLET', 'ANOTHER ONE, AND NOT TOO MUCH']] : [],
    );
    documents.update(withConfirmed(asked.map(({ message, words }) => answerTo(message, words))));
    // An answer silences the notice only where there was a doubt. With the full name the list of
    // answers is empty, and 45.5 gr stays above 44 gr.
    expect(told()[1]).toEqual(bullet === 'SMK 140' ? '' : warnings[1]);
  },
);

// 2.95 g is 45.53 gr, and 4.53 with its point one place further right is 45.3, both above 44 gr.
// 2.8 g is only 43.2 gr and 28 is far below, so the last case expects silence.
test.each([
  ['2.95', 'In grams, it would be 45.53 gr, above the published maximum of 44 gr.'],
  ['4.53', 'it would be 45.3 gr, above the published maximum of 44 gr.'],
  ['2.8', ''],
])('rounds that were recorded with %s gr are marked where that was meant as too much', (grains, told) => {
  const { documents } = reloadersDocuments([newBatch({ powderChargeGrains: Number(grains) })]);
  const parts = { powder: 'Varget', bullet: 'ELD Match', bulletWeightGrains: 140, muzzleVelocityFps: 2600 };
  const load = { ...documents.latest().loads[0]!, ...parts };
  documents.update((document) => withMaximumOfBook(load, 44)({ ...document, loads: [load] }));
  const document = documents.latest();
  const row = findBatchRow(document, 'reload-1')!;
  for (const notice of [tooMuchNotice, chargeNotice]) {
    // An empty text stays an empty text here and must match exactly; any other needs only to be
    // contained in the notice.
    expect(notice(row, document)).toEqual(told && expect.stringContaining(told));
  }
});

test('a round that holds too much by its weight stays marked, whatever charge was written down', () => {
  const template = createReloadWorksheetTemplate({
    layout: 'individual_rounds',
    builtInFieldKeys: ['case_weight', 'finished_round_weight'],
  });
  // Rows count from 0, so row 1 is the “round 2” of the notices.
  const weigh = (batch: ReloadRecordBatch, rowIndex: number, fieldKey: string, grains: string) =>
    setManualReloadRoundValue(batch, { pageIndex: 1, rowIndex, fieldKey }, grains);
  const cased = [0, 1].reduce(
    (batch, rowIndex) => weigh(batch, rowIndex, 'case_weight', '166'),
    newBatch({ template, powderChargeGrains: 40.5 }),
  );
  // Without case and bullet, 350 − 166 − 140 leaves 44 gr for powder and all else in the round. At
  // 356.1 gr it is 50.1 gr, of which the notice counts some 45 gr as powder.
  const sound = weigh(cased, 0, 'finished_round_weight', '350');
  const { documents } = reloadersDocuments();
  const parts = { powder: 'Varget', bullet: 'ELD Match', bulletWeightGrains: 140 };
  const load = { ...documents.latest().loads[0]!, ...parts };
  documents.update((document) => withMaximumOfBook(load, 41)({ ...document, loads: [load] }));
  // Stores the batch first, then gathers what four places say of it. The last two add lines only
  // where something is too much, so a sound batch leaves just two empty texts.
  const told = (batch: ReloadRecordBatch) => {
    documents.update((document) => withRecordBatch(document, batch));
    const document = documents.latest();
    const row = findBatchRow(document, 'reload-1')!;
    return [
      ...[tooMuchNotice, chargeNotice].map((notice) => notice(row, document)),
      ...allAbove(BATCHES, document).map(({ line }) => line),
      ...chargeRemarks(batch, { publishedMaxGrains: 41, bulletWeightGrains: 140 }),
    ];
  };
  expect(told(sound)).toEqual(['', '']);
  const notice = expect.stringMatching(
    /^By its weight, with 140 gr ELD Match, round 2 holds some 45 gr of powder\. 45 gr exceeds .* of 41 gr/,
  );
  expect(told(weigh(sound, 1, 'finished_round_weight', '356.1'))).toEqual([
    notice,
    notice,
    'The batch “Lot 1”: 45 gr by the weight of round 2',
    'ABOVE THE PUBLISHED 41 gr BY THE WEIGHT OF ROUND 2',
  ]);
});

// The rows differ in how the batch's powder relates to the load's Varget: the same, renamed,
// perhaps another, and surely another. In the last one the batch has no date, and nothing is said.
test.each([
  [{}, /^No charge was recorded, and their load had 43 gr\. 43 gr exceeds .* of 41 gr/],
  [
    { powder: 'Harrier', partNames: [['Varget', 'Harrier']] },
    /^No charge was recorded, and their load had 43 gr\./,
  ],
  [{ powder: 'Varget Magnum' }, /^No charge was recorded, .* 43 gr\. .* Is “Varget Magnum” another powder/],
  [{ powder: 'N 150' }, /^Nobody knows what is in these rounds/],
  [{ loadedAt: UNDATED }, /^$/],
])('a batch without a charge is held to its load’s of then, if it has that powder: %j', (change, told) => {
  const { documents } = reloadersDocuments();
  const parts = { powder: 'Varget', bullet: 'ELD Match', bulletWeightGrains: 140, powderChargeGrains: 43 };
  const load = { ...documents.latest().loads[0]!, ...parts };
  documents.update((document) => withMaximumOfBook(load, 41)({ ...document, loads: [load] }));
  documents.update((document) => withNewRow(document, storedBatchFromRecord(newBatch())));
  // 40 gr is below the maximum of 41 gr, so a notice that speaks of 43 gr can only have it from
  // the time when the batch was stored.
  const lowered = { ...load, powderChargeGrains: 40 };
  documents.update((document) => ({
    ...document,
    loads: [lowered],
    reloadBatches: document.reloadBatches.map((row) => ({ ...row, ...change })),
  }));
  const document = documents.latest();
  expect(tooMuchNotice(findBatchRow(document, 'reload-1')!, document)).toMatch(told);
});

test('whoever deletes or raises a maximum hears of each batch that it warned of', () => {
  const { documents } = reloadersDocuments([newBatch({ lot: 'N1', powderChargeGrains: 45.5 })]);
  const parts = { powder: 'Varget', bullet: 'ELD Match', bulletWeightGrains: 140 };
  const load = { ...documents.latest().loads[0]!, ...parts };
  documents.update((document) => withMaximumOfBook(load, 44)({ ...document, loads: [load] }));
  // The change is handed over and not stored, so each call compares against the same document. A
  // maximum of 0 stands for deleting it.
  const told = (rounds: typeof load, mostGrains = 0) =>
    unwarnedBy(withMaximumOfBook(rounds, mostGrains), documents.latest(), {
      batches: BATCHES,
      runs: NO_ROUNDS,
    });
  expect(told(load)).toEqual(['The batch “N1”: 45.5 gr']);
  expect(told(load, 46)).toEqual(told(load));
  // 45.5 gr is still above 45 gr, so the warning remains and nobody has to hear of it; at 46 gr it
  // would be gone.
  expect(told(load, 45)).toEqual([]);
  expect(told({ ...load, powder: 'N 150' })).toEqual([]);
});

test('rounds of whose powder no maximum is known say so, until they are above one', () => {
  const { documents } = reloadersDocuments([newBatch({ powderChargeGrains: 43.5 })]);
  const load = {
    ...documents.latest().loads[0]!,
    ...{ powder: 'Smyril 8', bullet: 'ELD Match', powderChargeGrains: 43.5 },
  };
  documents.update((document) => ({ ...document, loads: [load] }));
  const told = () => lackAtBatch(findBatchRow(documents.latest(), 'reload-1')!, documents.latest());
  // As long as the document has no maximum at all, the lack of one isn't mentioned.
  expect(told()).toBe('');
  documents.update(withMaximumOfBook({ ...load, powder: 'Isfugl 2' }, 44));
  // Its load may have another powder, and takes the maximum of that alone.
  expect(told()).toBe(
    'No published maximum is known for Smyril 8 here. Look it up, and enter it in this batch.',
  );
  // 43.5 gr is now above a maximum of its own powder. The batch has a warning, and that takes the
  // place of the remark.
  documents.update(withMaximumOfBook(load, 43));
  expect(told()).toBe('');
});
