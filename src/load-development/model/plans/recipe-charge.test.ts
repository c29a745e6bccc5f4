import { expect, test } from 'vitest';
import {
  chargeQuestion,
  chooseRounds,
  enterRecipeCharge,
  isOfferedBought,
} from '../../plan-editor/same-charge-question';
import type { PlanEditorState } from '../../store/plan-commits/plan-editor-draft';
import type { DevelopmentRevision, DevelopmentStep, FixedRecipe } from '../records/plan-types';
import { charge, createReadyPlan, ladder } from '../testing/plan-fixture';
import { obstaclesOf } from './executable';
import { publishedIn } from './plan-powders';
import { createDevelopmentPlan, EMPTY_FIXED_RECIPE, reviseDevelopmentPlan } from './plans';
import { withBoughtRounds, withRecipeCharge } from './recipe-charge';
import { boxText, roundCharges, roundName, stepChargeText } from './round-charge';

const BOUGHT_LOAD = { powder: '', powderChargeGrains: 0 };
const setup = (values: readonly string[], members: Partial<DevelopmentStep> = {}) =>
  ladder(values, { variable: 'custom', customVariable: 'Magazine', name: 'Magazines', ...members });

/** A plan of which nothing was entered but its steps. */
function planned(step: DevelopmentStep, recipe: Partial<FixedRecipe> = {}) {
  const { profile, acknowledgement, revision: ready } = createReadyPlan();
  const draft = createDevelopmentPlan({ profile, title: 'Magazines' });
  const { safetyNoticeVersion, safetyAcknowledgementId, userConfirmedResponsibilityAt } =
    ready.safetyEnvelope;
  const { revision } = reviseDevelopmentPlan({
    plan: draft.plan,
    current: draft.revision,
    changeReason: 'Test',
    patch: {
      steps: [step],
      fixedRecipe: { ...EMPTY_FIXED_RECIPE, ...recipe },
      safetyEnvelope: { safetyNoticeVersion, safetyAcknowledgementId, userConfirmedResponsibilityAt },
    },
  });
  return { revision, acknowledgement };
}

test.each([
  ['magazines', setup(['A', 'B']), {}, BOUGHT_LOAD, true],
  ['clicks of a tuner', setup(['0', '20', '40']), {}, BOUGHT_LOAD, true],
  ['temperatures', ladder(['5', '20'], { variable: 'temperature_c' }), {}, BOUGHT_LOAD, true],
  ['a load with a powder', setup(['A']), {}, { ...BOUGHT_LOAD, powder: 'N 150' }, false],
  ['a load with a charge', setup(['A']), {}, { ...BOUGHT_LOAD, powderChargeGrains: 41 }, false],
  ['no load', setup(['A']), {}, undefined, false],
  ['a powder in the recipe', setup(['A']), { powderName: 'N 150' }, BOUGHT_LOAD, false],
  ['a charge ladder', ladder(['41', '42']), {}, BOUGHT_LOAD, false],
  ['charges in words', setup(['41 gr', '42 gr']), {}, BOUGHT_LOAD, false],
  ['charges of each point', setup(['A'], { hasOwnCharges: true }), {}, BOUGHT_LOAD, false],
  ['seating depths', ladder(['71'], { variable: 'coal_mm' }), {}, BOUGHT_LOAD, false],
  ['powders', ladder(['N 140'], { variable: 'powder' }), {}, BOUGHT_LOAD, false],
  ['powders in words', setup(['Varget', 'H4350']), {}, BOUGHT_LOAD, false],
])('%s: whether their owner may say that the rounds are bought', (_, step, recipe, load, isOffered) => {
  const { revision } = planned(step, recipe);
  expect(isOfferedBought(revision, load)).toBe(isOffered);
  // An answer that doesn't hold says nothing: no box is labelled by it, and the charge is asked for.
  const said = { ...revision, fixedRecipe: withBoughtRounds(revision.fixedRecipe) };
  const isHeld = load === BOUGHT_LOAD && !isOffered;
  if (isHeld) {
    expect(roundCharges(said, step).map(boxText).join()).not.toContain('FACTORY');
    expect(obstaclesOf(said, null).map(({ at }) => at)).toContain('source');
  }
});

/** As it stands in the editor. */
const editing = (revision: DevelopmentRevision) =>
  ({ ...revision, rawInputByKey: {}, unappliedInputKeys: [] }) as unknown as PlanEditorState;

test.each([
  ['bought', 'FACTORY AMMUNITION', 'factory ammunition'],
  ['dummies', 'DUMMY ROUNDS: NO POWDER', 'no powder'],
] as const)('%s: rounds say so on their boxes, and cost one answer', (rounds, onBox, inName) => {
  const { revision, acknowledgement } = planned(setup(['A', '40']));
  const asked = obstaclesOf(revision, acknowledgement);
  expect(asked.map(({ message }) => message)).toEqual([
    expect.stringMatching(/^How much powder .+, or say there that they are bought\.$/),
  ]);
  const { fixedRecipe, steps } = chooseRounds(rounds)(editing(revision));
  const answered = { ...revision, fixedRecipe, steps };
  expect(chargeQuestion(answered)).toBeNull();
  expect(obstaclesOf(answered, acknowledgement)).toEqual([]);
  const told = roundCharges(answered, steps[0]!);
  expect(told.map(boxText)).toEqual([`${onBox} · “A”`, `${onBox} · “40”`]);
  expect(roundName(told[0]!)).toContain(inName);
  expect(stepChargeText(answered, steps[0]!)).toBe(`${onBox} in each round`);
});

test('what was answered of dummy rounds is asked anew once they get powder', () => {
  const dummies = chooseRounds('dummies')(editing(planned(setup(['Rex 2'])).revision));
  const named = { ...dummies, fixedRecipe: { ...dummies.fixedRecipe, powderName: 'N 150' } };
  const loaded = ['', '41'].reduce((state, text) => enterRecipeCharge(text, 'step-1')(state), named);
  expect(chargeQuestion(loaded)?.question.title).toBe('41 gr N 150 in each of these rounds?');
});

test('a charge takes the place of the answer, and no maximum comes from bought rounds or from 0 gr', () => {
  const bought = chooseRounds('bought')(editing(planned(setup(['A'])).revision));
  const safetyEnvelope = { ...bought.safetyEnvelope, publishedMaxCharge: charge('45') };
  expect(publishedIn({ ...bought, safetyEnvelope })).toEqual([]);
  const loaded = { ...bought, fixedRecipe: withRecipeCharge(bought.fixedRecipe, charge('41')) };
  expect(roundCharges(loaded, loaded.steps[0]!)[0]!.isBought).toBeUndefined();
  const none = { ...loaded, safetyEnvelope: { ...safetyEnvelope, publishedMaxCharge: charge('0') } };
  expect(publishedIn(none)[0]!.limits.publishedMaxCharge).toBeNull();
});
