/*
 * Lets one phone enter a new zero distance while the other, also offline, confirms the old one,
 * and checks that the later of the two acts stands on both. Which phone gets reception first must
 * make no difference.
 */
import { expect, test } from 'vitest';
import type { LocalData } from '../../document/local-data';
import { overruledText } from '../../records/join/replaced-values';
import { household, MINUTE, type Owned } from './testing/household';
import { FAIR, OFFLINE } from './testing/weather';

/**
 * Adds a word on the distance that the phone knows at that moment. Phone b hasn't heard of the
 * 200, so it confirms 100.
 */
const zeroed =
  (at: string) =>
  (document: LocalData): LocalData => {
    const { id: rifleId, zeroDistanceM } = document.rifles[0]!;
    const word = { rifleId, loadId: '', zeroDistanceM, at, isNew: true };
    return { ...document, zeroings: [...document.zeroings, word] };
  };

test.each([
  ['said last', true, 'a'],
  ['said last', true, 'b'],
  ['entered last', false, 'a'],
  ['entered last', false, 'b'],
] as const)(
  'the zero distance that was %s stands on both phones (%s): %s online first',
  async (_what, isSaidLast, first) => {
    const { world, buy } = household();
    const phones: Record<'a' | 'b', Owned> = { a: buy('a'), b: buy('b') };
    const { a, b } = phones;
    a.put('rifle', 'r', { name: 'Rooi', zeroDistanceM: 100 });
    await world.pass(3000);
    await b.sync();
    for (const { phone } of [a, b]) phone.weather = OFFLINE;
    const enter = () => a.put('rifle', 'r', { zeroDistanceM: 200 });
    // The time is taken when this runs, so the order of the loop below decides which act is the
    // later.
    const say = () => b.edit(zeroed(b.app.nowIso()));
    for (const edit of isSaidLast ? [enter, say] : [say, enter]) {
      edit();
      await world.pass(MINUTE);
    }
    phones[first].phone.weather = FAIR;
    await phones[first].sync();
    for (const { phone } of [a, b]) phone.weather = FAIR;
    await world.pass(MINUTE);
    for (const one of [a, b, a, b]) await one.sync();
    for (const one of [a, b]) expect(one.document().rifles[0]?.zeroDistanceM).toBe(isSaidLast ? 100 : 200);
    const told = a.document().overruledEdits.map((edit) => overruledText(a.document(), edit));
    // An entered 200 that loses to the word must be told to its owner. If it wins, nothing was
    // overruled, and the joined text is empty.
    expect(told.join()).toMatch(isSaidLast ? /200/ : /^$/);
  },
);
