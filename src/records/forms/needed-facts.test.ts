/*
 * Checks which keys missingFacts returns, in the order of the fact lists, for a half-filled rifle
 * and load.
 */
import { expect, test } from 'vitest';
import { emptyLoadForm } from './load-form';
import { LOAD_FACTS, missingFacts, type NeededFact, RIFLE_FACTS } from './needed-facts';
import { emptyRifleForm } from './rifle-form';

const missing = <Form>(facts: readonly NeededFact<Form>[], form: Form) =>
  missingFacts(facts, form).map(({ key }) => key);

test('a field is missed while it is empty or 0, and one G7 value is enough', () => {
  const rifle = { ...emptyRifleForm(), name: 'R', caliber: '6.5 CM', barrel: '0', twist: '1:8', sight: '50' };
  expect(missing(RIFLE_FACTS, rifle)).toEqual(['barrel', 'zero', 'manualClickValue']);
  // A `bc` of 0 isn't given, so `publishedBc` answers for it; the cartridge has no key and is
  // never listed.
  const load = { ...emptyLoadForm(undefined), name: 'L', bullet: 'B', bc: '0', publishedBc: '0,315' };
  expect(missing(LOAD_FACTS, load)).toEqual(['weight', 'velocity']);
});
