/*
 * Checks what is told once the rifle or load in use has been put away, and how parts that the app
 * archived are listed and then decided on. One normalized document with two rifles and two loads
 * is the base of both tests. The first spreads a change over it, normalizes again and asks
 * `putAwayFromUse`; the second swaps in its own components and passes what `partsPutAway` finds to
 * the text and to the decision.
 */
import { expect, test } from 'vitest';
import { exampleLoad, exampleRifle } from '../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../document/defaults';
import type { LocalData } from '../document/local-data';
import { normalizeData } from '../document/normalize';
import { partsPutAway, partsPutAwayText, putAwayFromUse, withPartsDecided } from './put-away';
import type { ComponentRecord } from './record-types';

const spare = { ...exampleRifle, id: 'rifle-2', name: 'Spare rifle' };
const otherLoad = { ...exampleLoad, id: 'load-2', name: 'Other load' };
const changedAt = '2026-01-10T12:00:00.000Z';
/**
 * `putAwayFromUse` prints the day of `changedAt`, hence “on 10 January” in the expected texts.
 * `byItself` is left out, so an item in this state doesn't count as put away by the app.
 */
const inState = <Item extends object>(item: Item, state: 'archived' | 'trashed'): Item => ({
  ...item,
  lifecycle: { state, changedAt, archivedAt: null, trashedAt: null, restoredAt: null, restoreTo: 'active' },
});

const inUse = normalizeData({
  ...createDefaultData(),
  rifles: [exampleRifle, spare],
  loads: [exampleLoad, otherLoad],
  activeRifleId: exampleRifle.id,
  activeLoadId: exampleLoad.id,
});

// A row without `restore` expects none: what is deleted for good can't be had back. An empty
// `activeLoadId` alone tells nothing either, as long as the active rifle differs from that of the
// last pair.
test.each<[what: string, change: Partial<LocalData>, text: string | undefined, restore?: string]>([
  ['nothing', {}, undefined],
  ['another load was chosen', { activeLoadId: 'load-2' }, undefined],
  [
    'another rifle was chosen, whose load is still to be',
    { activeRifleId: 'rifle-2', activeLoadId: '' },
    undefined,
  ],
  [
    'the load was archived',
    { loads: [inState(exampleLoad, 'archived'), otherLoad] },
    'Match load, the load in use, was archived on 10 January.',
    'RESTORE MATCH LOAD',
  ],
  [
    'the load was deleted for good',
    { loads: [otherLoad] },
    'Match load, the load in use, was deleted for good.',
  ],
  [
    'the rifle was thrown away',
    { rifles: [inState(exampleRifle, 'trashed'), spare] },
    'Range rifle, the rifle in use, was put in Trash on 10 January.',
    'RESTORE RANGE RIFLE',
  ],
])('of what is in use, also before its first clicks: %s', (_, change, text, restore) => {
  // Whatever happens to the document later, what became of it is still told.
  const later = normalizeData({ ...normalizeData({ ...inUse, ...change }), updatedAt: changedAt });
  const found = putAwayFromUse(later);
  expect([found?.text, found?.restore]).toEqual([text, restore]);
});

test.each([
  ['needed after all', true, 'active'],
  ['rightly there', false, 'archived'],
] as const)(
  'parts that the app has put away are told until their owner calls them %s',
  (_, isNeeded, state) => {
    const part = (name: string, byItself?: true): ComponentRecord => {
      const item = inState(
        { id: name, name, categoryCode: 'projectile', updatedAt: changedAt } as ComponentRecord,
        'archived',
      );
      return {
        ...item,
        archivedAt: changedAt,
        lifecycle: { ...item.lifecycle!, archivedAt: changedAt, byItself },
      };
    };
    // What is made with a part of the same name would seem to be made with the one that was put away.
    const inLoads = { id: 'named-anew', name: 'heron 1', categoryCode: 'projectile' } as ComponentRecord;
    // Only Scout and Ridge are to be told: “Own choice” lacks `byItself`, and “Heron 1” has a
    // visible namesake that differs just in its capital.
    const components = [
      ...[part('Scout', true), part('Own choice'), part('Ridge', true)],
      ...[part('Heron 1', true), inLoads],
    ];
    const parts = partsPutAway({ components });
    expect(partsPutAwayText(parts)).toBe(
      'Scout and Ridge are in the archive: nothing is made with them any more.',
    );
    const decided = withPartsDecided(parts, isNeeded)({ ...inUse, components });
    // Either answer empties the list: a needed part is no longer archived, and one archived anew
    // by its owner's word no longer counts as put away by the app.
    expect(partsPutAway(decided)).toEqual([]);
    const states = decided.components.map((each) => each.lifecycle?.state);
    // Parts outside `parts` come back untouched, so the second and fourth stay archived under both
    // answers, and the last still has no lifecycle.
    expect(states).toEqual([state, 'archived', state, 'archived', undefined]);
  },
);
