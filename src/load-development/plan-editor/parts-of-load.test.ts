/*
 * Checks what a plan can take over from a load: its powder, primer, charge and the limits that an
 * earlier plan gives for it. The helper builds that earlier plan and a new one without limits,
 * gets the proposed parts, and enters them. It returns the words that tell of the parts along with
 * the source that ends up in the new plan, so a case covers both the proposal and its effect.
 */
import { expect, test } from 'vitest';
import type { PublishedCharge } from '../../records/charges/published/published-charges';
import type { LoadProfile } from '../../records/record-types';
import type { DevelopmentStep } from '../model/records/plan-types';
import { charge, createReadyPlan, ladder } from '../model/testing/plan-fixture';
import { editingStateOf } from './editing-state';
import { enterParts, limitsOfLoad, partsOfLoad } from './parts-of-load';

/**
 * The load and the published charge share these members, so that both speak of the same cartridge,
 * bullet and powder.
 */
const ROUNDS = { cartridge: '6.5 Creedmoor', bullet: 'Match', bulletWeightGrains: 140, powder: 'N 150' };
const LOAD = { ...ROUNDS, name: 'Load', rifleId: 'r', powderChargeGrains: 41, primer: '', brass: '' };
const LIMITS = { publishedStartCharge: charge('38'), publishedMaxCharge: charge('41.5') };
const magazines = ladder(['A', 'B'], { variable: 'custom', customVariable: 'Magazine' });

/** What one press enters into a new plan of this step, where an earlier one has told what is published. */
function taken(
  step: DevelopmentStep,
  powderName = '',
  powderChargeGrains = 41,
  mostGrains = 41.5,
  primer = '',
) {
  // The earlier plan holds 38 gr to 41.5 gr from "Manual 9, p. 12", and this is where the limits
  // expected below come from.
  const load = { ...LOAD, powderChargeGrains, primer };
  const before = createReadyPlan([ladder(['41'])], { ...LIMITS, publishedDataReference: 'Manual 9, p. 12' });
  const { plan, revision } = before;
  const fixedRecipe = { ...revision.fixedRecipe, powderManufacturer: '', powderName: 'N 150' };
  const said = { ...ROUNDS, planId: plan.id, plan: plan.title, rifleId: 'r', mostGrains: 41.5 };
  const known = limitsOfLoad(load as unknown as LoadProfile, [said as PublishedCharge], {
    plans: [plan],
    revisions: [{ ...revision, fixedRecipe }],
  });
  // The new plan starts without limits or source, so whatever stands there afterwards was entered
  // from the parts.
  const nothing = { publishedDataReference: '', publishedStartCharge: null, publishedMaxCharge: null };
  const state = editingStateOf(plan, {
    ...revision,
    steps: [step],
    fixedRecipe: { ...fixedRecipe, powderName, primer: '', brass: '', additional: {} },
    safetyEnvelope: { ...revision.safetyEnvelope, ...nothing },
  });
  // enterParts gives an edit, which changes nothing until it is applied to the state.
  const parts = partsOfLoad(load, state, known, mostGrains);
  const { safetyEnvelope } = enterParts(parts)(state);
  return [parts.map(({ told }) => told).join(' · '), safetyEnvelope.publishedDataReference];
}

// A powder that already stands in the plan is not told again, even when written N150. Another
// powder takes nothing, neither charge nor limits. A ladder of charges leaves out the load's 41
// gr, since there the charge is what the step varies.
test.each<[string, DevelopmentStep, string, string[]]>([
  ['magazines', magazines, '', ['N 150 · 41 gr · published 38 gr to 41.5 gr', 'Manual 9, p. 12']],
  ['its powder by hand', magazines, 'N150', ['41 gr · published 38 gr to 41.5 gr', 'Manual 9, p. 12']],
  ['another powder', magazines, 'N 140', ['', '']],
  ['charges', ladder(['']), '', ['N 150 · published 38 gr to 41.5 gr', 'Manual 9, p. 12']],
])('a plan with %s takes from its load what that says of it', (_, step, powder, told) => {
  expect(taken(step, powder)).toEqual(told);
});

// 41.7 gr is above the published 41.5 gr, and 41 gr is above the 40.5 gr given as the most in the
// second case. Both times only the charge drops out, while the powder and the limits are still
// proposed.
test('the charge of a load that is above what is published is proposed by no button', () => {
  expect(taken(magazines, '', 41.7)[0]).toBe('N 150 · published 38 gr to 41.5 gr');
  // As a friend's book says.
  expect(taken(magazines, '', 41, 40.5)[0]).toBe('N 150 · published 38 gr to 41.5 gr');
});

// With the magnum primer the limits drop out, but powder, primer and charge are still told. With
// "Large 210" the limits stay.
test('limits that were looked up for a usual primer are proposed for no magnum one', () => {
  expect(taken(magazines, '', 41, 41.5, 'Large 210')[0]).toContain('published 38 gr to 41.5 gr');
  expect(taken(magazines, '', 41, 41.5, 'Magnum 215')[0]).toBe('N 150 · Magnum 215 · 41 gr');
});
