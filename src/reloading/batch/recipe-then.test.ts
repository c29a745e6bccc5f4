/*
 * Checks what is said of rounds from a day before their load was edited. A part or charge that was
 * replaced is told with its old and new value; one that was merely missing then is passed over by
 * recipeThen, but named when otherRecipeNotice is called directly.
 */
import { expect, test } from 'vitest';
import { loads } from '../../records/document-parts';
import type { LoadProfile } from '../../records/record-types';
import { normalizeLoads } from '../../records/repair/load';
import { recipeThen } from './recipe-then';
import { otherRecipeNotice, recipeOf } from './seen-recipe';

/**
 * What the load says in the end in each row; the row's own values override it only for the first
 * version.
 */
const MADE = { powder: 'Kestrel 40', powderChargeGrains: 43, bullet: 'Vela 150', bulletWeightGrains: 150 };

test.each<[what: string, first: Partial<LoadProfile>, asked: RegExp | undefined]>([
  ['another charge', { powderChargeGrains: 42 }, /had 42.gr Kestrel 40; by now it is 43.gr/],
  ['another powder', { powder: 'Osprey 60' }, /had 43.gr Osprey 60; by now it is 43.gr Kestrel 40/],
  // Then, nobody had entered it yet.
  ['no powder and charge', { powder: '', powderChargeGrains: 0 }, undefined],
  ['no charge', { powderChargeGrains: 0 }, undefined],
  ['no bullet', { bullet: '', bulletWeightGrains: 0 }, undefined],
  ['no primer', {}, undefined],
])('rounds from when the load had %s', (_, first, asked) => {
  const stored = { id: 'l', rifleId: 'r', ...MADE, ...first, createdAt: '2026-05-01T08:00:00.000Z' };
  const before = normalizeLoads([stored], []);
  const now = { ...before[0]!, ...MADE, primer: 'Vonk 2', updatedAt: '2026-05-03T08:00:00.000Z' };
  const [load] = loads.edited!(before, [now]);
  // 2 May lies between the load's creation on 1 May and its edit on 3 May, so the first recipe is
  // the one that held.
  const message = recipeThen(recipeOf(load!), load!, '2026-05-02')?.message;
  if (asked) expect(message).toMatch(asked);
  else expect(message).toBeUndefined();
});

test('a part that its load has only by now is called by what it is', () => {
  const before = recipeOf(MADE);
  const notice = otherRecipeNotice({ recipe: before, compared: before }, { ...before, primer: 'Vonk 45' });
  expect(notice).toContain('the load had no primer; by now it is Vonk 45');
});
