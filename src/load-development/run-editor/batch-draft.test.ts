/*
 * Tests the draft that lies over saved batches while somebody types, as text for each batch and
 * field along with marks for what was touched. Saved values show through where nothing is marked,
 * and marked text stays until it is confirmed or its batch is gone. The gate against double
 * confirmation and the reading of a count are tested by themselves.
 */
import { expect, test } from 'vitest';
import {
  applyConfirmedBatchDraft,
  type BatchDraft,
  batchDraftHasPendingChanges,
  batchDraftOver,
  createBatchConfirmationGate,
  readRounds,
  syncBatchDraftFromProps,
  updateBatchDraftField,
} from './batch-draft';

const batch = { id: 'a', actualRoundsLoaded: 12, notes: 'Even' };
const batches = [batch];
const NOTHING = { counts: {}, notes: {}, lots: {} };
/**
 * Filled from the saved batch, with no mark set: the count reads '12' and the notes 'Even'.
 */
const opened = {
  controls: syncBatchDraftFromProps({ batches, controls: NOTHING, touched: {} }),
  touched: {},
};

/**
 * Each entry builds on the draft that the one before it left, as typing does.
 */
function typed(entries: [field: string, value: string][]) {
  let draft: BatchDraft = opened;
  for (const [field, value] of entries) draft = updateBatchDraftField({ ...draft, batch, field, value });
  return draft;
}

// A mark means that the text differs from what is saved. '012' is the same number as 12 but other
// text, so it waits for confirmation, while notes changed to 'Odd' and back to 'Even' lose their
// mark.
test.each<[entries: [string, string][], touched: object, isPending: boolean]>([
  [[['actualRoundsLoaded', '12']], {}, false],
  [[['actualRoundsLoaded', '012']], { a: { actualRoundsLoaded: true } }, true],
  [
    [
      ['actualRoundsLoaded', ''],
      ['notes', 'Odd'],
      ['notes', 'Even'],
    ],
    { a: { actualRoundsLoaded: true } },
    true,
  ],
])('%j leaves %j to confirm', (entries, touched, isPending) => {
  const draft = typed(entries);
  expect(draft.touched).toEqual(touched);
  expect(batchDraftHasPendingChanges({ batches, ...draft })).toBe(isPending);
});

test('a newly saved batch shows where nothing was typed; one that is gone is forgotten', () => {
  const draft = typed([['notes', 'Odd']]);
  const saved = [{ ...batch, actualRoundsLoaded: 10, notes: 'Other' }];
  expect(syncBatchDraftFromProps({ batches: saved, ...draft })).toEqual({
    counts: { a: '10' },
    notes: { a: 'Odd' },
    lots: { a: '' },
  });
  // The draft still has its mark for the notes, but without the batch it neither shows nor counts
  // as pending.
  expect(syncBatchDraftFromProps({ batches: [], ...draft })).toEqual(NOTHING);
  expect(batchDraftHasPendingChanges({ batches: [], ...draft })).toBe(false);
  // Confirming replaces even the typed 'Odd' with the saved 'Other' and removes the marks.
  const confirmed = applyConfirmedBatchDraft({ ...draft, confirmed: saved[0]! });
  expect(confirmed).toEqual({
    controls: { counts: { a: '10' }, notes: { a: 'Other' }, lots: { a: '' } },
    touched: {},
  });
});

test('a count that was confirmed stands against no later one of another phone', () => {
  const counted = (rounds: number) => [{ ...batch, actualRoundsLoaded: rounds }];
  const draft = typed([
    ['actualRoundsLoaded', '2'],
    ['notes', 'Odd'],
  ]);
  // The saved count is now the typed 2, so its mark goes and the 3 that comes later can show.
  // 'Odd' still differs from the saved 'Even' and stays.
  const confirmed = batchDraftOver(counted(2), draft);
  const later = batchDraftOver(counted(3), confirmed);
  expect([later.controls.counts, later.controls.notes]).toEqual([{ a: '3' }, { a: 'Odd' }]);
  expect(later.touched).toEqual({ a: { notes: true } });
  // One that nobody has confirmed does.
  expect(batchDraftOver(counted(3), draft).controls.counts).toEqual({ a: '2' });
});

// Batches don't block one another: 'a' may start while 'b' is under way, and only the second 'b'
// is refused until the first has finished.
test('one confirmation of a batch at a time', () => {
  const gate = createBatchConfirmationGate();
  expect([gate.tryStart('b'), gate.tryStart('a'), gate.tryStart('b')]).toEqual([true, true, false]);
  expect(gate.pending()).toEqual(['b', 'a']);
  gate.finish('b');
  expect(gate.tryStart('b')).toBe(true);
});

// A decimal comma is accepted as long as the number is whole. An empty text is null and not 0,
// since 0 is a valid count.
test.each([
  ['12,0', 12],
  ['0', 0],
  ['12,5', null],
  ['-1', null],
  ['', null],
])('%j rounds are %j', (text, rounds) => {
  expect(readRounds(text)).toBe(rounds);
});
