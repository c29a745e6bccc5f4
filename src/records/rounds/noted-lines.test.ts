/*
 * Runs a load with one note through a series of edits and checks how toldNotes tells that note
 * afterwards. The edits go through the edited hook of the loads, so the noted lines come from
 * there and not from the test. A line gets the "At 43 gr" heading once the load has other rounds
 * than those it was written of.
 */
import { expect, test } from 'vitest';
import { loads } from '../document-parts';
import type { LoadProfile } from '../record-types';
import { normalizeLoads } from '../repair/load';
import { toldNotes } from './noted-lines';

const [first] = normalizeLoads(
  [
    {
      ...{ id: 'l', rifleId: 'r', bullet: 'Fielding 150', bulletWeightGrains: 150, powder: 'Rotpulver 3' },
      ...{ powderChargeGrains: 43, notes: 'stiff bolt', createdAt: '2026-05-01T00:00:00.000Z' },
    },
  ],
  [],
) as [LoadProfile];

/**
 * Applies the changes in turn, each on the result of the one before, so a later row entry sees the
 * noted lines that an earlier one left.
 */
function edited(changes: readonly Partial<LoadProfile>[]): LoadProfile {
  let load = first;
  for (const [i, change] of changes.entries()) {
    // The load was created on day 01, so the first change falls on day 02. The single digit after
    // the zero has room for eight changes.
    const updatedAt = `2026-05-0${i + 2}T00:00:00.000Z`;
    [load] = loads.edited!([load], [{ ...load, ...change, updatedAt }]) as [LoadProfile];
  }
  return load;
}

/**
 * One charge on either side of 43 gr, since added words move a line to the new rounds only where
 * the charge went down: "still so" at 42 gr loses the heading, while a bare "!" holds no letter or
 * digit and stays with 43 gr.
 */
const MORE = { powderChargeGrains: 45 };
const LESS = { powderChargeGrains: 42 };
const OF_43 = 'At 43 gr Rotpulver 3 you wrote: “stiff bolt”';

test.each<[what: string, changes: Partial<LoadProfile>[], told: string]>([
  ['a charge was changed', [MORE], OF_43],
  // Keyboards put a space behind each word.
  ['a charge was changed, and a space stands behind the note', [{ notes: 'stiff bolt ' }, MORE], OF_43],
  ['something else was noted since', [MORE, { notes: 'stiff bolt\nfine' }], `${OF_43}\nfine`],
  ['a line was added to', [MORE, { notes: 'stiff bolt!' }], OF_43.replace('bolt', 'bolt!')],
  ['less powder did so, too', [LESS, { notes: 'stiff bolt, still so' }], 'stiff bolt, still so'],
  ['less powder did just the same', [LESS, { notes: 'stiff bolt\nstiff bolt' }], 'stiff bolt\nstiff bolt'],
  ['a line was only spelt otherwise', [LESS, { notes: 'stiff bolt!' }], OF_43.replace('bolt', 'bolt!')],
  ['the powder was changed', [{ powder: 'Veld 5' }], OF_43],
  ['the load has the same again', [MORE, { powderChargeGrains: 43 }], 'stiff bolt'],
  ['only the record was wrong', [{ ...MORE, recipeCorrectedAt: '2026-05-02T00:00:00.000Z' }], 'stiff bolt'],
  ['the powder was only filled in', [{ powder: '' }, { notes: 'fine' }, { powder: 'Veld 5' }], 'fine'],
])('a note stays with the rounds that it was written of: %s', (_, changes, told) => {
  expect(toldNotes(edited(changes))).toBe(told);
});

test('of notes from before that was kept, their last edit tells', () => {
  // Without notedLines, the rounds are looked up by the time at which the notes were last edited.
  // That was before the change to 45 gr, hence 43 gr.
  const { notedLines: _, ...older } = edited([MORE]);
  expect(toldNotes(older)).toBe(OF_43);
});
