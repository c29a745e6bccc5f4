import { expect, test } from 'vitest';
import type { PublishedCharge } from '../../records/charges/published/published-charges';
import type { LoadProfile } from '../../records/record-types';
import { besideUsualDoubt } from '../editor/value-doubts';
import { type Held, knownForBatch } from './known-rounds';

const mm = (enteredText: string) => ({ canonicalDecimal: enteredText, enteredText, unit: 'mm' });

/** A load that its plan has tested with this CBTO, 0.76 mm before the rifling if nothing else is said. */
const testedWith = (cbto: string) => {
  const recipe = { coal: mm('70.84'), cbto: mm(cbto) };
  return {
    ...{ id: 'load-1', rifleId: 'rifle-1', cartridge: '6.5 Creedmoor', powder: 'Tarn 45' },
    ...{ bullet: 'Hawk 140 ELX', bulletWeightGrains: 140, createdAt: '2026-05-01' },
    acceptedLoadProvenance: {
      planId: 'plan',
      recipe: { ...recipe, fixedRecipeSnapshot: { ...recipe, landsContactCbto: mm('56.4') } },
    },
  } as unknown as LoadProfile;
};
const accepted = testedWith('55.64');
const typed = { ...accepted, acceptedLoadProvenance: undefined };
/** What the plan says by now. */
const measured = (touchingCbtoMm: number, planId = 'plan') =>
  ({ ...accepted, planId, mostGrains: 42, touchingCbtoMm }) as unknown as PublishedCharge;
const { id: _, ...ofPlan } = measured(56.4);

test.each<[string, LoadProfile, PublishedCharge[], ['coal' | 'cbto', number], string | null]>([
  ['two digits swapped', accepted, [], ['cbto', 56.54], '0.14 mm into the rifling'],
  ['a COAL that does the same', accepted, [], ['coal', 71.74], '0.14 mm into the rifling'],
  ['what touches within a caliper', accepted, [], ['cbto', 56.43], null],
  ['bullets that were tested in the rifling', testedWith('56.6'), [], ['cbto', 56.62], null],
  ['more of that', testedWith('56.6'), [], ['cbto', 56.8], '0.4 mm into the rifling'],
  ['a barrel that was measured anew', accepted, [measured(55.5)], ['cbto', 55.64], '0.14 mm into'],
  ['its own plan before others', accepted, [measured(56.4), measured(55.5, 'b')], ['cbto', 55.64], null],
  ['a load that was typed by hand', typed, [ofPlan], ['cbto', 56.54], '0.14 mm into'],
  ['another rifle', { ...typed, rifleId: 'rifle-2' }, [ofPlan], ['cbto', 56.54], null],
  ['another bullet', { ...typed, bullet: 'Fielding Hunter' }, [ofPlan], ['cbto', 56.54], null],
])('a depth at a batch is held to where the rifling begins: %s', (_, load, published, [key, value], told) => {
  const document = { loads: [load], publishedCharges: published, formerRecords: [], reloadBatches: [] };
  const known = knownForBatch({ id: '', loadId: load.id }, {
    ...document,
    components: [],
  } as unknown as Held);
  const doubt = besideUsualDoubt({ key, unit: 'mm' }, value, known);
  if (told) expect(doubt?.message).toContain(told);
  else expect(doubt).toBeUndefined();
});
