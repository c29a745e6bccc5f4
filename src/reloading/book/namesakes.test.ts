/*
 * Checks when a box's name is doubted because another box bears it, and how boxes of one name are
 * told apart. Both parts build small documents from the same default box, changing only the fields
 * that matter to a case.
 */
import { expect, test } from 'vitest';
import { memoryDocuments } from '../../records/testing/memory-documents';
import type { ReloadBatchRow } from '../batch/batch-row';
import { batchName } from './card-texts';
import { takenLotDoubt } from './namesakes';

/**
 * The given fields are spread last, so they win over the defaults.
 */
const box = (id: string, says: Partial<ReloadBatchRow> = {}) =>
  ({
    ...{ id, loadId: 'load', lot: 'Box A2', loadedAt: '2026-12-03', rounds: 50 },
    ...{ powder: 'N555', powderChargeGrains: 41 },
    ...says,
  }) as ReloadBatchRow;

/**
 * Each load has a rifle of its own, so a box moved to the load “other” also changes rifle.
 */
const withBoxes = (...reloadBatches: ReloadBatchRow[]) =>
  memoryDocuments({
    loads: [
      { id: 'load', rifleId: 'rifle' },
      { id: 'other', rifleId: 'other' },
    ],
    reloadBatches,
  } as never).latest();

const RENAMED = box('d1', { lot: 'Box D1', loadedAt: '2027-01-01' });

// A stored box is compared with those of any day, a new one only with those of its own day.
// Whether it is new depends on its id: “d1” is in the document, “new” is not. Case in the name
// makes no difference.
test.each<[string, string, ReloadBatchRow, isAsked: boolean]>([
  ['one of another day', 'box a2', RENAMED, true],
  ['none', 'Box D2', RENAMED, false],
  ['a new one of another day', 'Box A2', box('new', { loadedAt: '2027-01-01' }), false],
  ['a new one of that day', 'Box A2', box('new'), true],
  ['another rifle’s', 'Box A2', { ...RENAMED, loadId: 'other' }, false],
  ['its own', 'Box A2', box('a2'), false],
])('whoever gives a box the name of another one is asked: %s', (_, lot, renamed, isAsked) => {
  const asked = takenLotDoubt(lot, renamed, withBoxes(box('a2'), RENAMED))?.message;
  expect(asked).toBe(
    isAsked
      ? '“Box A2” is the name of another box: 50 rounds of 41 gr N555, loaded 2026-12-03. Can you tell the two boxes apart?'
      : undefined,
  );
});

// The first box differs in both day and charge, yet only the day is told. What stands in brackets
// is the named box's own value.
test.each<[string, Partial<ReloadBatchRow>, string]>([
  ['their day', { loadedAt: '2027-01-01', powderChargeGrains: 42.4 }, '2026-12-03'],
  ['their charge', { powderChargeGrains: 42.4 }, '41\u00a0gr'],
  ['their powder', { powder: 'N540' }, 'N555'],
])('boxes of one name are told apart by %s', (_, says, told) => {
  const one = box('a2');
  expect(batchName(one, withBoxes(one, box('other', says)))).toBe(`Box A2 (${told})`);
});
