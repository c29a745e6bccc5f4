/*
 * Checks which boxes of a load count as there on a given day, and which rounds they are taken to
 * hold. The cases put a few values over `exampleLoad` and mostly pass bare rows, cast to the
 * document's type, whose `loadId` has to match the load or the row isn't found. `boxesBy`,
 * `otherBoxesBy` and `boxQuestion` pick the boxes, and several cases compare their text, where a
 * charge wrongly borrowed from the load would show.
 */
import { expect, test } from 'vitest';
import { exampleLoad } from '../../ballistics/testing/firing-solution-examples';
import type { LocalData } from '../../document/local-data';
import { boxText } from '../../records/rounds/boxes';
import { formerRoundText } from '../../records/rounds/former-recipes';
import { storedBatchFromRecord } from '../batch/batch-row';
import { updateReloadRecordCell } from '../batch/update-cells';
import { newBatch } from '../testing/batches';
import { createReloadWorksheetTemplate } from '../worksheet/template';
import { boxesBy, boxQuestion, notThereText, otherBoxesBy } from './boxes';
import { loadedText } from './card-texts';

// An empty `why` stands for a box that was there, a text for the reason why it wasn't. `undefined`
// is a third case: a trashed row is dropped before days are compared, so no box is listed and no
// reason is told either.
test.each([
  ['loaded by that day', '2025-10-05', {}, ''],
  ['loaded later', '2025-09-01', {}, 'loaded later, on 2 September 2025'],
  ['loaded in that month', '2025-09-01', { loadedAt: 'Sept 2025' }, ''],
  ['loaded later', '2025-08-31', { loadedAt: 'Sept 2025' }, 'loaded later, by your words “Sept 2025”'],
  ['put away since', '2025-10-05', { archivedAt: '2025-11-01T10:00:00.000Z' }, ''],
  [
    'put away by then',
    '2025-12-05',
    { archivedAt: '2025-11-01T10:00:00.000Z' },
    'put away before, on 1 November 2025',
  ],
  ['in Trash', '2025-10-05', { trashedAt: '2025-11-01T10:00:00.000Z' }, undefined],
])('a box that was %s: rounds that were shot on %s', (_, on, lifecycle, why) => {
  // `lifecycle` is spread last so that a case can replace the day. “Sept 2025” counts from its
  // first day: there on 2025-09-01, but not on 2025-08-31.
  const box = { id: 'box', loadId: exampleLoad.id, loadedAt: '2025-09-02', lot: 'Autumn', ...lifecycle };
  const reloadBatches = [box] as unknown as LocalData['reloadBatches'];
  expect(boxesBy(exampleLoad, on, { reloadBatches })).toHaveLength(why === '' ? 1 : 0);
  expect(notThereText(exampleLoad, 'box', on, { reloadBatches })).toMatch(
    why ? `“Autumn” was ${why}:` : /^$/,
  );
});

// The rounds may be from any day of 2025, so the box needs only one day in common with that year:
// it was there from 2 April to 1 August. Comparing just the last day, 2025-12-31, would lose it,
// as it was put away by then.
test('rounds of a half-known day may be from a box that was filled and emptied within that time', () => {
  const lifecycle = { loadedAt: '2025-04-02', archivedAt: '2025-08-01T10:00:00.000Z' };
  const box = { id: 'box', loadId: exampleLoad.id, lot: 'Summer', powderChargeGrains: 39, ...lifecycle };
  const fired = {
    ...{ createdAt: '2026-05-01T10:00:00.000Z', capturedAt: '2025' },
    fieldTimes: { fields: { capturedAt: '2026-05-01T10:00:00.000Z' } },
  };
  const question = boxQuestion(exampleLoad, fired, { reloadBatches: [box] as never });
  expect(question?.boxes.map(({ name }) => name)).toEqual(['Summer']);
});

test.each([
  ['Osprey', {}, 'Osprey'],
  ['Osprey', { powderChargeGrains: 40 }, '40 gr Osprey'],
  ['Harrier', {}, '41.5 gr Harrier'],
  // Its part has another name by now, and the box had that one.
  ['the red can', {}, '41.5 gr Harrier'],
])('a box without a charge has none of another powder’s: %s %j', (powder, says, told) => {
  // The load had 41.5 gr when the box was filled and has 43 by now. That difference makes these
  // rounds other than the load's, without which `otherBoxesBy` would leave the Harrier boxes out.
  // The 41.5 may be borrowed only if the box's powder is the one in `loadSaid`, under its old or
  // new name.
  const loadSaid = { loadId: exampleLoad.id, powder: 'the red can', powderChargeGrains: 41.5 };
  const partNames = [['the red can', 'Harrier']];
  const load = { ...exampleLoad, powder: 'Harrier', powderChargeGrains: 43, partNames };
  const box = { id: 'box', loadId: load.id, loadedAt: '2026-02-14', lot: 'Box', powder, loadSaid, ...says };
  const reloadBatches = [box] as unknown as LocalData['reloadBatches'];
  const [other] = otherBoxesBy(load, '2026-05-01', { reloadBatches });
  expect(other && formerRoundText(other, load)).toBe(told);
});

test('a charge that nobody has written down is told alike in the book and wherever its box is chosen', () => {
  const load = { ...exampleLoad, powder: 'Harrier', powderChargeGrains: 37 };
  const { id: loadId, powder, powderChargeGrains } = load;
  // Gives both wordings of one row, the book's and the chooser's. The chooser puts the box's name
  // first, which is cut off to compare the rest.
  const told = (says: object) => {
    const row = { id: 'box', loadId, powder, loadedAt: '2026-02-14', lot: 'Box', ...says };
    const [box] = boxesBy(load, '2026-05-01', { reloadBatches: [row] as never });
    return [loadedText(row as never), boxText(box!, load).replace('Box: ', '')];
  };
  const asLoad = '37 gr Harrier (not recorded, as its load had)';
  expect(told({ loadSaid: { loadId, powder, powderChargeGrains } })).toEqual([asLoad, asLoad]);
  expect(told({ isChargeUnknown: true })).toEqual(['Harrier', 'Harrier']);
  // Nobody knows what the load had then.
  expect(told({})).toEqual(['Harrier', 'Harrier']);
});

test('a box whose sheet nobody has reviewed yet has none of its load’s charge', () => {
  const template = createReloadWorksheetTemplate({
    id: 'form',
    layout: 'individual_rounds',
    builtInFieldKeys: ['powder_charge'],
  });
  // 52 gr is far from the 41.5 on the sheet, so a charge taken from the load would be noticed.
  const load = { ...exampleLoad, powder: 'Harrier', powderChargeGrains: 52 };
  const place = { pageIndex: 1, rowIndex: 0, fieldKey: 'powder_charge' };
  const read = { raw: '41.5', proposed: 41.5, confidence: 0.9 };
  const batch = updateReloadRecordCell(newBatch({ loadId: load.id, template }), place, read);
  const reloadBatches = [storedBatchFromRecord(batch)] as unknown as LocalData['reloadBatches'];
  const [box] = otherBoxesBy(load, '2026-05-02', { reloadBatches });
  expect(box && formerRoundText(box, load)).toBe('41.5 gr Harrier');
});

// A longer name is another bullet even where it begins with the same words, but what follows a
// comma doesn't make it one.
test.each([
  ['Norrland Match II', true],
  ['Norrland Matchmaster', true],
  ['Norrland Match BT', true],
  ['Norrland Match, new box', false],
])('a box with “Norrland Match” has other rounds than a load that has “%s” by now: %s', (bullet, isOther) => {
  const load = { ...exampleLoad, bullet, powder: 'Harrier', powderChargeGrains: 41.5 };
  const box = { id: 'box', loadId: load.id, loadedAt: '2026-02-14', bullet: 'Norrland Match' };
  const reloadBatches = [box] as unknown as LocalData['reloadBatches'];
  expect(otherBoxesBy(load, '2026-05-01', { reloadBatches })).toHaveLength(isOther ? 1 : 0);
});
