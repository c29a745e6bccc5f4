/*
 * Checks the two messages a powder charge can raise: a question when it is well above the load's
 * own charge, and a notice when it exceeds a published maximum. The maximum is gathered from the
 * other loads of the cabinet, so the cases vary rifle, cartridge, bullet and powder one by one to
 * show which of them must agree.
 */
import { expect, test } from 'vitest';
import { knownCharge, maximumNotice, moreThanKnown } from './known-charge';
import type { LoadProfile } from './record-types';

const load = (members: Partial<LoadProfile>) =>
  ({
    rifleId: 'rifle-1',
    bullet: 'Match 140',
    powder: 'Kestrel N 150',
    powderChargeGrains: 41.7,
    ...members,
  }) as LoadProfile;
const accepted = (most: number, members: Partial<LoadProfile> = {}) =>
  load({
    acceptedLoadProvenance: { recipe: { powder: { label: 'Kestrel N 150' } }, publishedMaxGrains: most },
    ...members,
  });

// The question starts above 1.02 times the load's charge: 41.7 gives 42.534, so 42.5 passes. A
// load with 0 has nothing to compare with.
test.each<[number, number, string | undefined]>([
  [47.1, 41.7, '47.1 gr is 5.4 gr more powder than the 41.7 gr of this load. Is it right?'],
  [42.5, 41.7, undefined],
  [40, 41.7, undefined],
  [47.1, 0, undefined],
])('%d gr for a load of %d gr', (grains, ofLoad, message) => {
  expect(moreThanKnown(grains, { ofLoad, most: null })?.message).toBe(message);
});

test('a known maximum is told also of a load that was typed by hand, as long as it is the same powder and bullet', () => {
  // The lowest matching maximum holds, 42.5 rather than 43; the 30 belongs to another rifle and
  // must not win.
  const loads = [accepted(42.5), accepted(43), accepted(30, { rifleId: 'rifle-2' })];
  const told = (typed: LoadProfile) => maximumNotice(42.6, knownCharge(typed, [...loads, typed]));
  expect(told(load({ powder: 'N150' }))).toContain('42.6 gr exceeds the published maximum of 42.5 gr');
  expect(moreThanKnown(42.6, knownCharge(load({}), loads))?.message).toContain('exceeds');
  expect(told(load({ powder: 'N 140' }))).toBe('');
  expect(told(load({ powder: '' }))).toContain('for Kestrel N 150 behind this bullet');
  expect(told(load({ bullet: 'Match 120' }))).toBe('');
  expect(maximumNotice(42.5, knownCharge(load({}), loads))).toBe('');

  const elsewhere = { rifleId: 'imported', cartridge: '6.5 CM' };
  expect(told(load(elsewhere))).toBe('');
  // The helper spreads this array anew at each call, so the pushed load counts from here on,
  // matched by its cartridge despite the other rifle.
  loads.push(accepted(42.4, { cartridge: '6.5 Creedmoor' }));
  expect(told(load(elsewhere))).toContain('published maximum of 42.4 gr');
});
