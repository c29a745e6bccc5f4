/*
 * Checks how the click setting of a rifle is read, picked and named, mostly with tables of inputs
 * and the exact result. Catalogue settings are built from facts that may lack a unit or bear an
 * unusable one, manual ones from numbers or text as a form holds them. The tests change nothing
 * they share: a setup that needs other values spreads rifle into a new object, and reference makes
 * a new record on each call.
 */
import { describe, expect, test } from 'vitest';
import type { CatalogReference } from '../record-types';
import {
  activeCatalogScopeResearchKey,
  catalogScopeAdjustment,
  manualScopeAdjustment,
  matchingManualClickChoice,
  scopeAdjustmentBasisLabel,
  validClickValue,
} from './scope-click';

type Fact = [fieldKey: string, value: unknown, unit?: string];

function reference(key: string, ...facts: Fact[]): CatalogReference {
  // A fact given without a unit gets null. The facts keep the order they are passed in, which
  // decides where two of them name a click value.
  const publishedFacts = facts.map(([fieldKey, value, unit = null]) => ({ fieldKey, value, unit }));
  return { researchKey: key, canonicalName: '', publishedFacts } as unknown as CatalogReference;
}

const rifle = { clickUnit: 'moa', clickValue: 0.25 } as const;

// A click value has to be above 0 and at most 10, and 10 itself still counts. Blanks around a
// number in text do no harm, but a decimal comma makes it no number.
test.each([
  [10, 10],
  [' 0.25 ', 0.25],
  [0, null],
  [-0.1, null],
  [10.5, null],
  ['0,25', null],
  ['', null],
  [undefined, null],
])('a click value of %j counts as %j', (value, expected) => {
  expect(validClickValue(value)).toBe(expected);
});

describe('the click setting that the catalogue publishes', () => {
  test.each<[string, Fact[], Fact[], string | undefined]>([
    ['the unit may stand on the value', [], [['scope.click_value', 0.1, ' MRAD ']], 'scope mil 0.1'],
    [
      'a unit of its own counts before it',
      [],
      [
        ['scope.click_value', '0.25', 'mil'],
        ['scope.adjustment_unit', 'MOA'],
      ],
      'scope moa 0.25',
    ],
    [
      'an empty unit of its own hides it',
      [],
      [
        ['scope.click_value', 0.1, 'mil'],
        ['scope.adjustment_unit', ''],
      ],
      undefined,
    ],
    [
      'a word that only means something to the engine is no unit',
      [],
      [['scope.click_value', 0.1, 'constructor']],
      undefined,
    ],
    [
      'neither is a record, whatever its members',
      [],
      [
        ['scope.click_value', 0.1, 'mil'],
        ['scope.adjustment_unit', { toString: 'mil' }],
      ],
      undefined,
    ],
    [
      'the first value in stored order wins, whichever part it names',
      [],
      [
        ['turret.click_value', 0.05, 'mils'],
        ['scope.click_value', 0.1, 'mil'],
      ],
      'scope mil 0.05',
    ],
    [
      'the turret counts before the scope',
      [['turret.click_value', 0.5, 'moa']],
      [['scope.click_value', 0.25, 'moa']],
      'turret moa 0.5',
    ],
    [
      'a turret without a usable unit leaves it to the scope',
      [['turret.click_value', 0.5, 'inch']],
      [['scope.click_value', 0.25, 'moa']],
      'scope moa 0.25',
    ],
  ])('%s', (_, turret, scope, expected) => {
    // Each row has both references, so a turret without facts yields no setting and the search
    // goes on to the scope. The role in the result is that of the reference, not of the fact key:
    // turret.click_value 0.05 in the scope's record gives “scope mil 0.05”.
    const setting = catalogScopeAdjustment({
      scope: reference('s', ...scope),
      turret: reference('t', ...turret),
    });
    expect(setting && `${setting.referenceRole} ${setting.clickUnit} ${setting.clickValue}`).toBe(expected);
  });
});

test.each([
  ['moa', '0.25', '0.25'],
  ['moa', 0.3, 'custom'],
  ['mil', 0.1, '0.1'],
  ['mil', '', ''],
] as const)('%s and %j select the choice %j', (unit, value, choice) => {
  expect(matchingManualClickChoice(unit, value)).toBe(choice);
});

test('an unknown manual unit or value falls back to the setting in force', () => {
  // As a manual unit only “mil” and “moa” count, and 0 is no click. Unit and value fall back
  // separately, so one bad member would not discard a good one.
  const setup = { ...rifle, manualClickUnit: 'mrad', manualClickValue: 0 };
  expect(manualScopeAdjustment(setup)).toEqual({ clickUnit: 'moa', clickValue: 0.25 });
});

// Fractions are written for MOA only: 0.125 in mil stays a decimal.
test.each([
  [{ ...rifle }, 'MANUAL · ¼ MOA/CLICK'],
  [{ ...rifle, clickValue: 1 }, 'MANUAL · 1 MOA/CLICK'],
  [{ clickUnit: 'mil', clickValue: 0.125 }, 'MANUAL · 0.125 MRAD/CLICK'],
  [{ ...rifle, clickValue: '' }, 'MANUAL · INCOMPLETE CLICK SETTING'],
  [{ ...rifle, scopeAdjustmentSource: 'catalog', scope: ' ' }, 'CATALOG SCOPE · ¼ MOA/CLICK'],
  [{ ...rifle, scopeAdjustmentSource: 'catalog', scope: ' Ridge 5-25 ' }, 'Ridge 5-25 · ¼ MOA/CLICK'],
] as const)('%j is labelled %j', (setup, label) => {
  expect(scopeAdjustmentBasisLabel(setup)).toBe(label);
});

test('the key behind the setting is the turret’s, and a manual setting has none', () => {
  const catalogReferences = { scope: reference('s'), turret: reference('t') };
  const setup = { ...rifle, catalogReferences };
  expect(activeCatalogScopeResearchKey({ ...setup, scopeAdjustmentSource: 'catalog' })).toBe('t');
  // A setup that names no source counts as manual, so this is null although both references have a
  // key.
  expect(activeCatalogScopeResearchKey(setup)).toBeNull();
});
