/*
 * Pins down what a recipe may say is in the rounds while their steps vary something else: a
 * charge, no powder, or factory ammunition. A bare revision is built, dressed as editor state and
 * answered through chooseRounds; the answered recipe and steps are then read back as obstacles,
 * questions, box texts and published limits. An answer isn't final: a powder or charge entered
 * later ends it, and values that read like charges raise a question again.
 */
import { expect, test } from 'vitest';
import { chargeQuestion, chooseRounds, enterRecipeCharge } from '../../plan-editor/same-charge-question';
import type { PlanEditorState } from '../../store/plan-commits/plan-editor-draft';
import type { DevelopmentRevision, DevelopmentStep, FixedRecipe } from '../records/plan-types';
import { charge, createReadyPlan, ladder } from '../testing/plan-fixture';
import { obstaclesOf } from './executable';
import { publishedIn } from './plan-powders';
import { createDevelopmentPlan, EMPTY_FIXED_RECIPE, reviseDevelopmentPlan } from './plans';
import { mayBeBought, withBoughtRounds, withRecipeCharge } from './recipe-charge';
import { boxText, roundCharges, roundName, stepChargeText } from './round-charge';

const setup = (values: readonly string[], members: Partial<DevelopmentStep> = {}) =>
  ladder(values, { variable: 'custom', customVariable: 'Magazine', name: 'Magazines', ...members });

/** A plan of which nothing was entered but its steps. */
function planned(step: DevelopmentStep, recipe: Partial<FixedRecipe> = {}) {
  const { profile, acknowledgement, revision: ready } = createReadyPlan();
  const draft = createDevelopmentPlan({ profile, title: 'Magazines' });
  // Only these three members are handed over from the ready plan, so its acknowledgement can go
  // with the new revision while none of its published charges does.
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

// Each refused row trips a condition of mayBeBought: a powder named in the recipe, a variable
// other than temperature_c or custom, charges of each point's own, or words that hold a weight or
// the name of a sold powder. Bare numbers such as 0, 20 and 40 carry no unit, so the tuner clicks
// are still offered the answer, while "41 gr" is not.
test.each([
  ['magazines', setup(['A', 'B']), {}, true],
  ['clicks of a tuner', setup(['0', '20', '40']), {}, true],
  ['temperatures', ladder(['5', '20'], { variable: 'temperature_c' }), {}, true],
  ['a powder in the recipe', setup(['A']), { powderName: 'N 150' }, false],
  ['a charge ladder', ladder(['41', '42']), {}, false],
  ['charges in words', setup(['41 gr', '42 gr']), {}, false],
  ['charges of each point', setup(['A'], { hasOwnCharges: true }), {}, false],
  ['seating depths', ladder(['71'], { variable: 'coal_mm' }), {}, false],
  ['powders', ladder(['N 140'], { variable: 'powder' }), {}, false],
  ['powders in words', setup(['Varget', 'H4350']), {}, false],
])('%s: whether their owner may say that the rounds are bought', (_, step, recipe, isOffered) => {
  const { revision, acknowledgement } = planned(step, recipe);
  expect(mayBeBought(revision)).toBe(isOffered);
  // What is asked names no answer that can't be given.
  const asked = obstaclesOf(revision, acknowledgement).map(({ message }) => message);
  // Compared with isOffered in both directions: the hint must appear where the answer would hold
  // and be absent where it wouldn't.
  expect(asked.join().includes('say there that they are bought')).toBe(isOffered);
  // An answer that doesn't hold says nothing: no box is labelled by it, and the charge is asked for.
  const said = { ...revision, fixedRecipe: withBoughtRounds(revision.fixedRecipe) };
  // The recipe now holds the text "factory ammunition", but isBought also asks mayBeBought, which
  // is false for these rows. recipeCharge finds no "number gr" in that text either, so the source
  // obstacle must remain. Other obstacles may stand beside it, since no acknowledgement is passed.
  if (!isOffered) {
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
  // The array has one element, so this also proves that nothing else is asked of a plan without
  // powder, charge or maximum.
  expect(asked.map(({ message }) => message)).toEqual([
    expect.stringMatching(/^How much powder .+, or say there that they are bought\.$/),
  ]);
  const { fixedRecipe, steps } = chooseRounds(rounds)(editing(revision));
  // Only the recipe and the steps go back onto the revision; the members that editing added for
  // the editor stay out of it.
  const answered = { ...revision, fixedRecipe, steps };
  expect(chargeQuestion(answered)).toBeNull();
  expect(obstaclesOf(answered, acknowledgement)).toEqual([]);
  const told = roundCharges(answered, steps[0]!);
  expect(told.map(boxText)).toEqual([`${onBox} · “A”`, `${onBox} · “40”`]);
  expect(roundName(told[0]!)).toContain(inName);
  expect(stepChargeText(answered, steps[0]!)).toBe(`${onBox} in each round`);
  // Whatever was noted of them stands wherever they are named.
  const [noted] = roundCharges(answered, steps[0]!, { [steps[0]!.testPoints[0]!.id]: 'NOTED: “Refilled”' });
  for (const name of [boxText(noted!), roundName(noted!)]) expect(name).toContain('· NOTED: “Refilled”');
});

test.each([
  ['dummies', 'Dummy rounds, with no powder in any'],
  ['bought', 'Factory ammunition, as its maker loaded it'],
] as const)('%s: values that may be charges are asked about, whenever they were typed', (rounds, told) => {
  // The rounds are answered for with the first values, then the points are swapped for the second
  // ones. This shows that the question follows the values that stand there now, and not those that
  // were there when the answer was given.
  const asked = (before: readonly string[], after: readonly string[]) => {
    const chosen = chooseRounds(rounds)(editing(planned(setup(before)).revision));
    const steps = chosen.steps.map((step) => ({ ...step, testPoints: setup(after).testPoints }));
    return chargeQuestion({ ...chosen, steps })?.question.title ?? null;
  };
  const question = `${told}, though 45.2 is written there?`;
  // Of 44.4 and 45.2 the title names the greater one. The next case has the same values from the
  // start, and answering with them in view doesn't silence the question.
  expect(asked(['A', 'B'], ['44.4', '45.2'])).toBe(question);
  expect(asked(['44.4', '45.2'], ['44.4', '45.2'])).toBe(question);
  expect(asked(['1', '2'], ['1', '2'])).toBeNull();
  expect(asked(['3', '5'], ['3', '6'])).toBeNull();
  expect(asked(['0', '20', '40'], ['0', '22', '44'])).toBeNull();
});

test('what was answered of dummy rounds is asked anew once they get powder', () => {
  const dummies = chooseRounds('dummies')(editing(planned(setup(['Rex 2'])).revision));
  const named = { ...dummies, fixedRecipe: { ...dummies.fixedRecipe, powderName: 'N 150' } };
  // The field is emptied before 41 is entered, each edit working on the state that the one before
  // returned. The dummy answer given earlier must not count as consent to 41 gr of a named powder.
  const loaded = ['', '41'].reduce((state, text) => enterRecipeCharge(text)(state), named);
  expect(chargeQuestion(loaded)?.question.title).toBe('41 gr N 150 in each of these rounds?');
});

test('a charge takes the place of the answer, and no maximum comes from bought rounds or from 0 gr', () => {
  const bought = chooseRounds('bought')(editing(planned(setup(['A'])).revision));
  const safetyEnvelope = { ...bought.safetyEnvelope, publishedMaxCharge: charge('45') };
  // Although 45 gr is entered as the maximum, a bought plan yields no published entry at all, not
  // one with a blank limit.
  expect(publishedIn({ ...bought, safetyEnvelope })).toEqual([]);
  // The charge and the bought answer share one entry among the recipe's additional texts. Writing
  // "41 gr" therefore replaces "factory ammunition", and the rounds stop counting as bought
  // without a separate step to clear it.
  const loaded = { ...bought, fixedRecipe: withRecipeCharge(bought.fixedRecipe, charge('41')) };
  expect(roundCharges(loaded, loaded.steps[0]!)[0]!.isBought).toBeUndefined();
  const none = { ...loaded, safetyEnvelope: { ...safetyEnvelope, publishedMaxCharge: charge('0') } };
  // Here the entry itself exists, and only its maximum is null: 0 gr is taken as no maximum.
  expect(publishedIn(none)[0]!.limits.publishedMaxCharge).toBeNull();
});
