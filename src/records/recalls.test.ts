/*
 * Checks which wording counts as a recall, and at which loads it is shown until answered. The
 * first test puts each note on the load itself, with no other records; the second takes notes from
 * parts and batches, then confirms them.
 */
import { expect, test } from 'vitest';
import { answerTo } from './called-right';
import { recallsOf } from './recalls';
import type { ComponentRecord } from './record-types';

const load = { id: 'l', rifleId: 'r', powder: 'Harrier', notes: '' };
const part = (name: string, notes: string) =>
  ({
    id: name,
    categoryCode: 'powder',
    name,
    notes,
    values: [],
    archivedAt: null,
  }) as unknown as ComponentRecord;
const batch = (loadId: string, notes: string) => ({ id: 'b', loadId, lot: 'Box 7', notes }) as never;

test.each([
  ['Lot 12 RECALLED by the maker', true],
  ['Under recall!', true],
  ['Rückruf vom Hersteller', true],
  ['Deur die maker herroep', true],
  ['As I recall, it shot well', false],
  ['Clean and fast', false],
])('“%s” tells of a recall: %j', (notes, isTold) => {
  expect(recallsOf({ ...load, notes }, {}).length > 0).toBe(isTold);
});

test('a recall is told at the loads that it may concern, wherever it was noted, until their owner knows better', () => {
  const known = {
    components: [part('Harrier', 'Lot 12 recalled'), part('Kestrel', 'Recalled, too')],
    reloadBatches: [batch('l', 'Primers recalled'), batch('other', 'Recalled')],
  };
  const told = recallsOf(load, known);
  // Kestrel isn't in this load and the second batch belongs to another one, so neither is told.
  expect(told.map(({ message }) => message.split('. ')[0])).toEqual([
    '“Lot 12 recalled” is noted at Harrier',
    '“Primers recalled” is noted at its batch “Box 7”',
  ]);
  const confirmedChanges = told.map(({ message, words }) => answerTo(message, words));
  expect(recallsOf(load, { ...known, confirmedChanges })).toEqual([]);
  // An answer includes the load's id, so Harrier's note is told again at the next load; the batch
  // belongs to `l` alone, which leaves one.
  expect(recallsOf({ ...load, id: 'next' }, { ...known, confirmedChanges })).toHaveLength(1);
});
