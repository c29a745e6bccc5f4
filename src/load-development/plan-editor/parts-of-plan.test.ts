/*
 * Checks how a plan without a recipe takes over that of the plan before it: which revision is
 * found, which parts are proposed, and what the state holds once they are entered. A powder that
 * has been renamed since is followed as well.
 */
import { expect, test } from 'vitest';
import { createDevelopmentPlan } from '../model/plans/plans';
import { charge, createReadyPlan, ladder, quantity } from '../model/testing/plan-fixture';
import { editingStateOf } from './editing-state';
import { enterRecipeText } from './lots';
import { enterParts } from './parts-of-load';
import { partsOfPlan, planBefore, recipeByNow } from './parts-of-plan';

test('the next plan for a rifle and bullet takes the recipe and limits of the last one, but neither its charge nor over anything typed', () => {
  const { plan, revision, profile } = createReadyPlan([ladder(['A'], { variable: 'primer' })]);
  const coal = quantity('71.37', 'mm', 'coal_mm');
  const fixedRecipe = { ...revision.fixedRecipe, powderLot: 'L2231', coal, coalMm: 71.37 };
  const before = { ...revision, fixedRecipe };
  const next = createDevelopmentPlan({ profile, title: 'Seating' });
  const state = editingStateOf(next.plan, next.revision);
  const records = { plans: [plan, next.plan], revisions: [before, next.revision] };
  expect(planBefore(next.plan, records)).toBe(before);

  const parts = partsOfPlan(before, state);
  // The manufacturer's part tells an empty text, which `|| []` drops here, but it is entered like
  // the others.
  expect(parts.flatMap(({ told }) => told || [])).toEqual([
    'Kestrel N 150',
    'Powder lot L2231',
    'Large 210',
    'COAL 71.37 mm',
    'published 40 gr to 42.5 gr',
  ]);
  // Their book gives less by now.
  const others = partsOfPlan(before, state, true);
  expect(others.map(({ told }) => told)).not.toContain('published 40 gr to 42.5 gr');
  const entered = enterParts(parts)(state);
  expect(entered.fixedRecipe).toEqual({ ...fixedRecipe, additional: next.revision.fixedRecipe.additional });
  expect(entered.safetyEnvelope).toMatchObject({
    publishedDataReference: 'Manual, page 212',
    publishedMaxCharge: charge('42.5'),
    safetyAcknowledgementId: null,
  });
  // One text of the recipe is enough for a plan to count as begun: nothing is proposed then, not
  // even the fields that are still empty.
  expect(partsOfPlan(before, enterRecipeText('primer', 'CCI 200')(state))).toEqual([]);
});

test.each([
  ['N 150', false],
  ['Merlin 12', true],
])('a powder that is called %s by now goes into the next plan so', (name, isOfOther) => {
  const { revision } = createReadyPlan([ladder(['A'], { variable: 'primer' })]);
  // The pair has the new name first. “N 150” still reads as “Kestrel N 150”, while “Merlin 12”
  // makes it another powder.
  const byNow = recipeByNow(revision, [[name, 'Kestrel N 150']]);
  expect(byNow.revision.fixedRecipe.powderName).toBe(name);
  expect(byNow.isOfOther).toBe(isOfOther);
});
