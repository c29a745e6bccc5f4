/*
 * Checks how maximum charges that two phones enter apart from each other come together. The phones
 * first share a starting point, then edit their own documents, and a sync of one, two and one
 * again brings both to the same state. Of two numbers entered for the same thing the lower one
 * holds. Further cases cover what is told about it, deletions, answers already given, and numbers
 * for a single rifle.
 */
import { expect, test } from 'vitest';
import { withConfirmed } from '../../records/called-right';
import { comparisonOf } from '../../records/charges/load-notices';
import { maximumOfBook, withMaximumOfBook } from '../../records/charges/published/entered-maximum';
import { withMaximumOfRifle, withoutMaximum } from '../../records/charges/published/maximum-of-rifle';
import { publishedInRifle } from '../../records/charges/published/rifle-maxima';
import { withPartCalled } from '../../records/parts/renamed-part';
import type { LoadProfile } from '../../records/record-types';
import { household, type Owned } from './testing/household';

const LOAD = {
  ...{ rifleId: 'rifle-1', name: 'Match', cartridge: '.223 Remington', powder: 'N133' },
  ...{ bullet: 'Sierra MatchKing', bulletWeightGrains: 69, powderChargeGrains: 22 },
};

// Both phones start from 23. Entered apart, 22.5 and 24.2 leave 22.5 and one message on each
// phone; 22.5 beside a withdrawal stays without a message. Where phone one enters nothing more,
// phone two changes a number it knows, so its 24.2 or its withdrawal takes effect.
test.each([
  ['a raise that was entered without knowing of the lower one', 22.5, 24.2, 22.5, 1],
  ['one that is taken back elsewhere', 22.5, 0, 22.5, 0],
  ['no maximum, once it is taken back on the phone that knows it', undefined, 0, undefined, 0],
  ['a slip that is put right', undefined, 24.2, 24.2, 0],
])('of a maximum on two phones holds the lower one, beside %s', async (_, first, second, holds, told) => {
  const { buy } = household();
  const [one, two] = [buy('one'), buy('two')];
  // Zero grains takes the maximum back, after which maximumOfBook gives undefined.
  const enter = (phone: Owned, grains: number) =>
    phone.edit((document) => withMaximumOfBook(LOAD as LoadProfile, grains)(document));
  const most = ({ document }: Owned) => maximumOfBook(LOAD as LoadProfile, document().publishedCharges);
  one.put('rifle', 'rifle-1', { name: 'Howa', caliber: '.223 Remington' });
  enter(one, 23);
  await one.sync();
  await two.sync();
  expect(most(two)).toBe(23);
  if (first !== undefined) enter(one, first);
  // Nobody types on two phones within one millisecond.
  await new Promise((resolve) => setTimeout(resolve, 3));
  enter(two, second);
  // One goes again at the end, because two's entry isn't on the server yet at its first turn.
  for (const phone of [one, two, one]) await phone.sync();
  expect([most(one), most(two)]).toEqual([holds, holds]);
  // The messages counted here are the plain strings among the overruled edits; entries in another
  // form are left out.
  const read = ({ document }: Owned) => document().overruledEdits.filter((edit) => typeof edit === 'string');
  expect([read(one), read(two)].map((texts) => texts.length)).toEqual([told, told]);
  if (told) expect(read(two)[0]).toContain('22.5 gr and 24.2 gr. The lower one was taken');
});

test.each([
  [['other'], []],
  [[], ['other']],
])('another’s lower maximum gives way only where both phones have said so: %j and %j', async (...said) => {
  const { buy } = household();
  const phones = [buy('one'), buy('two')];
  const [one, two] = phones as [Owned, Owned];
  one.put('rifle', 'rifle-1', { name: 'Howa', caliber: '.223 Remington' });
  one.edit((document) => withMaximumOfBook(LOAD as LoadProfile, 23)(document));
  for (const phone of [one, one, two]) await phone.sync();
  for (const [i, phone] of phones.entries()) {
    // Nobody types on two phones within one millisecond.
    await new Promise((resolve) => setTimeout(resolve, 3));
    // Phone one enters 24 and phone two 25, and in each row just one of them names 'other' with
    // its entry. The merged maximum is 24 with nothing overruled, also when the lower entry was
    // the one that named it.
    phone.edit((document) => withMaximumOfBook(LOAD as LoadProfile, 24 + i, said[i])(document));
  }
  for (const phone of [one, two, one]) await phone.sync();
  for (const { document } of phones) {
    const [said] = publishedInRifle(document().publishedCharges, 'rifle-1');
    expect([said?.mostGrains, said?.overrules ?? []]).toEqual([24, []]);
  }
});

test('a maximum that each phone has entered for a can of its own holds for both', async () => {
  const { buy } = household();
  const phones = ['one', 'two'].map((name) => buy(name));
  const [one, two] = phones as [Owned, Owned];
  one.edit((document) => withMaximumOfBook(LOAD as LoadProfile, 23)(document));
  for (const phone of [one, two]) await phone.sync();
  for (const [i, phone] of phones.entries()) {
    // Nobody types on two phones within one millisecond.
    await new Promise((resolve) => setTimeout(resolve, 3));
    phone.put('component', `can-${i}`, { categoryCode: 'powder', name: LOAD.powder, values: [] });
    // One says 22 with can-0 and two says 21 with can-1, cans that the other phone hasn't seen
    // yet. Keeping the lower entry alone would lose can-0, so both ids have to stand beside the
    // 21.
    phone.edit((document) => withMaximumOfBook(LOAD as LoadProfile, 22 - i)(document));
  }
  for (const phone of [one, two, one]) await phone.sync();
  for (const { document } of phones)
    expect(document().statedMaxima).toMatchObject([{ mostGrains: 21, partIds: ['can-0', 'can-1'] }]);
});

test('for what a maximum was looked up is asked once, whatever two phones have entered for it since', async () => {
  const { buy } = household();
  const phones = ['one', 'two'].map((name) => buy(name));
  const [one, two] = phones as [Owned, Owned];
  one.put('rifle', 'rifle-1', { name: 'Howa', caliber: '.223 Remington' });
  one.put('component', 'can', { categoryCode: 'powder', name: LOAD.powder, values: [] });
  one.put('load', 'load-1', LOAD);
  const loadOn = ({ document }: Owned) => document().loads[0]!;
  const questionOn = (phone: Owned) => comparisonOf(loadOn(phone), phone.document().publishedCharges);
  one.edit((document) => withMaximumOfBook(loadOn(one), 23)(document));
  one.edit((document) => withPartCalled('can', 'Norrsken 133 Sport')(document));
  // This line throws if the rename raised no question or the answer isn't offered, so the test
  // can't pass with nothing to ask.
  const { keeps } = questionOn(one)!.answers!.find(({ label }) => label === 'ONE POWDER BY TWO NAMES')!;
  one.edit((document) => withConfirmed(keeps)(document));
  // Both phones start from the answered question. The new maxima of 25 and 24 must not open it
  // again.
  for (const phone of phones) await phone.sync();
  for (const [i, phone] of phones.entries()) {
    // Nobody types on two phones within one millisecond.
    await new Promise((resolve) => setTimeout(resolve, 3));
    phone.edit((document) => withMaximumOfBook(loadOn(phone), 25 - i)(document));
  }
  for (const phone of [one, two, one]) await phone.sync();
  expect(phones.map(questionOn)).toEqual([undefined, undefined]);
  expect(one.document().statedMaxima).toMatchObject([{ mostGrains: 24, besideGrains: 25 }]);
});

test.each([
  ['with rounds above it that its owner didn’t know of', 23.6, 23],
  ['with rounds within it', 22.8, undefined],
])('a maximum that is deleted without reception, %s', async (_, powderChargeGrains, holds) => {
  const { buy } = household();
  const [one, two] = [buy('one'), buy('two')];
  const enter = (phone: Owned, grains: number) =>
    phone.edit((document) => withMaximumOfBook(LOAD as LoadProfile, grains)(document));
  const most = () =>
    [one, two].map(({ document }) => maximumOfBook(LOAD as LoadProfile, document().publishedCharges));
  const inStep = async () => {
    for (const phone of [one, two, one]) await phone.sync();
  };
  one.put('rifle', 'rifle-1', { name: 'Howa', caliber: '.223 Remington' });
  one.put('load', 'load-1', LOAD);
  enter(one, 23);
  await inStep();
  // The deletion waits on phone one while two's batch reaches the server first. A batch of 23.6
  // lies above 23, so the maximum stays and each phone is told once; one of 22.8 lies within it,
  // and the deletion goes through without a word.
  enter(one, 0);
  two.put('reloadBatch', 'batch-1', { name: 'B1', loadId: 'load-1', rounds: 40, powderChargeGrains });
  await two.sync();
  await inStep();
  expect(most()).toEqual([holds, holds]);
  const told = ({ document }: Owned) => document().overruledEdits.filter((edit) => typeof edit === 'string');
  expect([one, two].map((phone) => told(phone).length)).toEqual(holds ? [1, 1] : [0, 0]);
  // Now its owner can read of them.
  enter(two, 0);
  // Phone two holds the batch itself, so its deletion is made with the rounds known, and the 23 no
  // longer stays.
  await inStep();
  expect(most()).toEqual([undefined, undefined]);
});

const loadIn = (rifleId: string) => ({ ...LOAD, rifleId }) as LoadProfile;

// The pairs give the maximum for the old rifle, then for the new one, which phone one raises from
// 50 to 51. A correction to 44 holds, while a raise to 47 leaves the 45. Against 51 the lower 49
// holds, and once the rifle's own number is taken back, the new rifle falls to the general 45.
test.each([
  ['corrects the line for all others', withMaximumOfBook(loadIn('old'), 44), [44, 51]],
  ['raises the line for all others', withMaximumOfBook(loadIn('old'), 47), [45, 51]],
  ['has another number for that rifle', withMaximumOfRifle(loadIn('new'), 49), [45, 49]],
  ['takes the number of that rifle back', withoutMaximum(loadIn('new')), [45, 45]],
])('what one phone enters for a rifle alone, where another one %s', async (_, change, holds) => {
  const { buy } = household();
  const phones = ['one', 'two'].map((name) => buy(name));
  const [one, two] = phones as [Owned, Owned];
  const inStep = async () => {
    for (const phone of [one, two, one]) await phone.sync();
  };
  const mostOn = ({ document }: Owned) =>
    ['old', 'new'].map((rifleId) => maximumOfBook(loadIn(rifleId), document().publishedCharges));
  for (const id of ['old', 'new']) one.put('rifle', id, { name: id, caliber: LOAD.cartridge });
  one.edit(withMaximumOfBook(loadIn('old'), 45));
  one.edit(withMaximumOfRifle(loadIn('new'), 50));
  await inStep();
  expect(mostOn(two)).toEqual([45, 50]);
  one.edit(withMaximumOfRifle(loadIn('new'), 51));
  // Nobody types on two phones within one millisecond.
  await new Promise((resolve) => setTimeout(resolve, 3));
  two.edit(change);
  await inStep();
  expect(phones.map(mostOn)).toEqual([holds, holds]);
});
