/*
 * Checks whose click a rifle's own click is once scopes come off and go on. A rifle is stored
 * through a row of saved changes, then another scope is put on it, and the question about the old
 * click has to name the right one or stay away. The last test chooses a saved scope instead, where
 * the click that the form ends up with tells.
 */
import { expect, test } from 'vitest';
import { rifles } from '../document-parts';
import { rifleFormOf } from '../forms/rifle-form';
import { selectPersonalPart } from '../forms/rifle-parts';
import type { ComponentRecord, RifleProfile } from '../record-types';
import { normalizeRifles } from '../repair/rifle';
import { formerClickDoubt } from '../rounds/former-values';

const QUARTER = {
  clickUnit: 'moa',
  clickValue: 0.25,
  manualClickUnit: 'moa',
  manualClickValue: 0.25,
} as const;
const TENTH = { clickUnit: 'mil', clickValue: 0.1, manualClickUnit: 'mil', manualClickValue: 0.1 } as const;
/**
 * No manual click is given here: the ¼ MOA that was typed before stays stored beneath this one,
 * and can come back with its scope's name.
 */
const PUBLISHED = {
  scope: 'Pelorin',
  clickUnit: 'mil',
  clickValue: 0.1,
  scopeAdjustmentSource: 'catalog',
} as const;
const NONE = { scope: '', scopeAdjustmentSource: 'manual' } as const;

/** The rifle after somebody has saved each of these changes. */
function after(...changes: Partial<RifleProfile>[]): RifleProfile {
  let [rifle] = normalizeRifles([{ id: 'r', scope: 'Ridge 10x', ...QUARTER, updatedAt: '2026-05-01' }]) as [
    RifleProfile,
  ];
  for (const [day, change] of changes.entries()) {
    // Dated from 2 May on, a day apart, so each change is later than the last; the single digit
    // holds for eight of them.
    const edited = { ...rifle, ...change, updatedAt: `2026-05-0${day + 2}` };
    [rifle] = rifles.edited!([rifle], [edited]) as [RifleProfile];
  }
  return rifle;
}

// In the fourth, the manual click goes from 0.25 MOA to 0.1 mil while no scope is named, so
// clickScopeOf drops the Ridge. In the last, naming the Hawk beside an own click makes that click
// the Hawk's.
test.each<[string, Partial<RifleProfile>[], asked: string]>([
  ['typed over it', [], 'Ridge 10x'],
  ['mounted days after it was taken off', [NONE, { notes: 'At the gunsmith’s.' }], 'Ridge 10x'],
  ['mounted after a published one was on in between', [PUBLISHED, { ...NONE, ...QUARTER }], 'Ridge 10x'],
  ['of which the click was entered before its name', [NONE, TENTH], ''],
  ['mounted after one for which the click was called right', [NONE, { scope: 'Hawk' }, NONE], 'Hawk'],
])('a former scope’s click is asked about for the next one, %s', (_, changes, asked) => {
  const stored = after(...changes);
  const said = formerClickDoubt({ ...stored, scope: 'Tor R1' }, stored, [])?.message;
  if (asked) expect(said).toBe(`¼ MOA was the click of ${asked}. Is it right for this scope, too?`);
  else expect(said).toBeUndefined();
});

test.each([
  ['Ridge 10x42', false],
  ['Rigde 10x', false],
  ['Ridge 12x', true],
])(
  'a click is asked about for another scope, and not where its name was only mended: %s',
  (scope, isAsked) => {
    const stored = after();
    expect(formerClickDoubt({ ...stored, scope }, stored, []) !== undefined).toBe(isAsked);
  },
);

test('a saved scope brings its own click, whatever is left of the one that was off before', () => {
  const values = [{ fieldKey: 'scope.click_value', value: 0.1, unit: 'mil' }];
  const part = { id: 'tor', name: 'Tor R1', categoryCode: 'scope', values } as ComponentRecord;
  const clickWith = (stored: RifleProfile) =>
    selectPersonalPart(rifleFormOf(stored), 'scope', part, [stored], stored.id).form.manualClickValue;
  // Here 0.25 is still the click of the Ridge, so the part's 0.1 takes its place.
  expect(clickWith(after(NONE))).toBe('0.1');
  // Entered since, it is that of the scope to come.
  expect(clickWith(after(NONE, { manualClickValue: 0.5, clickValue: 0.5 }))).toBe('0.5');
});
