/*
 * Checks which written words raise a question because they read like another charge or powder than
 * the rounds have. One table tries words against a plan with a maximum for each powder, the other
 * tries a branch name against present and earlier powders.
 */
import { expect, test } from 'vitest';
import { charge, createReadyPlan, ladder } from '../model/testing/plan-fixture';
import { printedWordsDoubt, sourceDoubt } from './written-doubts';

/** N 150 up to 42 gr, and N 160 up to 46 gr. */
function comparingPowders() {
  const { testPoints, ...step } = ladder(['N 150', 'N 160'], { variable: 'powder' });
  const maxima = ['42', '46'];
  const points = testPoints.map((point, i) => {
    const limits = { publishedStartCharge: null, publishedMaxCharge: charge(maxima[i]!) };
    return { ...point, powder: { name: String(point.value), charge: charge(maxima[i]!), ...limits } };
  });
  const { revision } = createReadyPlan([{ ...step, testPoints: points }]);
  // Without a maximum of the whole plan, the limits at the points are what counts.
  const safetyEnvelope = { ...revision.safetyEnvelope, publishedMaxCharge: null };
  return { ...revision, safetyEnvelope, steps: [{ ...step, testPoints: points }] };
}

// 45 lies between the two maxima, so the powder named beside it decides: too much for N 150,
// within the 46 of N 160. 47 is above both.
test.each([
  ['Load 45 gr', true],
  ['Load 45 gr N 150', true],
  ['Load 45 gr N 160', false],
  ['N 160: 47 gr', true],
  ['42 gr N 150, 46 gr N 160', false],
  ['41.5 gr', false],
])('where each powder has its own maximum, “%s” is asked about: %s', (words, isAsked) => {
  const plan = comparingPowders();
  expect(printedWordsDoubt(words, plan) !== undefined).toBe(isAsked);
  expect(printedWordsDoubt(words, plan, plan.steps[0]!.id) !== undefined).toBe(isAsked);
  expect(sourceDoubt(words, plan) !== undefined).toBe(isAsked);
});

test.each([
  ['Larkel 43', false],
  ['Back to Velor 44', false],
  ['Larkel 43, 43.1', true],
  ['Brannor 43', true],
])(
  'a branch may be named after a powder that the plan has or had: “%s” is asked about: %s',
  (name, isAsked) => {
    const { revision } = createReadyPlan();
    const fixedRecipe = { ...revision.fixedRecipe, powderManufacturer: '', powderName: 'Larkel 43' };
    // Numbers in these names are not read as charges: “Larkel 43” passes, while the 43.1 after it
    // is still asked about.
    const plan = { ...revision, fixedRecipe, everPlanned: ['Velor 44', 'Larkel 43'] };
    expect(printedWordsDoubt(name, plan) !== undefined).toBe(isAsked);
  },
);
