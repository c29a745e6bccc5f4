/*
 * Follows a choice made from a plan's results into what comes after it: the depth and charge of
 * later steps, the question asked when another charge is typed, the next step to shoot and the
 * loads it confirms. Between these, some tests check the pressure warnings that seating depth puts
 * on boxes. Each test builds its own plan with planned and makes the analyses and decisions it
 * needs by hand.
 */
import { expect, test } from 'vitest';
import { resolveAcceptedLoad } from '../model/accepted-load/accepted-load';
import { confirmedLoads } from '../model/accepted-load/same-rounds';
import { createDevelopmentDecision } from '../model/analysis/decisions';
import { assertRevisionExecutable } from '../model/plans/executable';
import { withRecipeCharge } from '../model/plans/recipe-charge';
import { boxText, roundCharges, roundName } from '../model/plans/round-charge';
import { seatedText } from '../model/plans/round-lengths';
import type { DevelopmentStep } from '../model/records/plan-types';
import { analysisWithCandidate } from '../model/testing/analysis-fixture';
import { charge, createReadyPlan, createRun, ladder, quantity, rifle } from '../model/testing/plan-fixture';
import { chosenDepth, otherChargeQuestion, stepAfterChoice } from './chosen-rounds';

const seating = ladder(['56.75', '56.9'], { id: 'seating', variable: 'cbto_mm', kind: 'seating_depth' });
const [blank] = ladder(['']).testPoints;
/**
 * Its single point has no value or unit of its own, so charge and depth must come from the recipe
 * or from what was chosen.
 */
const confirmation = ladder([], {
  id: 'confirmation',
  name: 'Confirmation',
  kind: 'confirmation',
  variable: 'custom',
  customVariable: 'Configuration',
  testPoints: [{ ...blank!, id: 'again', label: 'Point 1', value: null, unit: null }],
});

/** Its recipe is that of the rounds which the plan began with. */
function planned(...steps: DevelopmentStep[]) {
  const ready = createReadyPlan(steps);
  // The lengths agree with each other: 57.60 − 56.80 leaves 0.80 mm to the lands, which is the
  // 31.5 thou of jump. The figures worked out below start from them.
  const fixedRecipe = {
    ...ready.revision.fixedRecipe,
    coal: quantity('78.25', 'mm', 'coal_mm'),
    cbto: quantity('56.80', 'mm', 'cbto_mm'),
    jump: quantity('31.5', 'thou', 'jump_thousandths_in'),
    landsContactCbto: quantity('57.60', 'mm', 'cbto_mm'),
  };
  return { ...ready, revision: { ...ready.revision, fixedRecipe } };
}

test('a confirmation has the depth that was chosen before it, on its boxes and in the load that comes of it', () => {
  const { profile, revision, acknowledgement } = planned(seating, confirmation);
  // The depth was varied in the step before and none is set on this one, so the recipe's 56.80 mm
  // isn't taken in silence.
  expect(() => assertRevisionExecutable(revision, acknowledgement, [revision.steps[1]!])).toThrow(
    'How deep are the bullets of “Confirmation” seated?',
  );

  const found = analysisWithCandidate(revision, 'point-2');
  const choice = { analysis: found, candidateId: 'candidate-1' };
  const selected = createDevelopmentDecision({ ...choice, decision: 'selected_for_confirmation' });
  const records = { analyses: [found], revisions: [revision], decisions: [selected] };
  const seated = chosenDepth(records, revision, revision.steps[1]!);
  expect(seated).toEqual(quantity('56.9', 'mm', 'cbto_mm'));

  const confirmed = { ...revision.steps[1]!, seated };
  const next = { ...revision, steps: [revision.steps[0]!, confirmed] };
  expect(() => assertRevisionExecutable(next, acknowledgement, [confirmed])).not.toThrow();
  expect(roundCharges(next, confirmed).map(boxText)).toEqual([
    '41.5 gr Kestrel N 150 · CBTO 56.9 mm · Point 1',
  ]);
  // 56.9 mm is 0.1 mm longer than the recipe's CBTO, so COAL grows from 78.25 to 78.35 mm. Up to
  // the lands 0.7 mm are left, about 27.6 thou, told as 28.
  expect(seatedText(next, confirmed, confirmed.testPoints[0]!)).toBe(
    'COAL 78.35 mm (worked out) · JUMP 28 thou (worked out)',
  );

  const analysis = { ...analysisWithCandidate(next, 'again'), stepId: confirmed.id };
  const decision = createDevelopmentDecision({
    analysis,
    candidateId: 'candidate-1',
    decision: 'selected_for_confirmation',
  });
  const { recipe } = resolveAcceptedLoad({ profile, revision: next, analysis, decision, name: 'Confirmed' });
  // The recipe's COAL and jump belong to 56.80 mm, so the load leaves them out and keeps the CBTO
  // it was shot with.
  expect(recipe).toMatchObject({ cbto: seated, coal: null, jump: null });
});

test('rounds that are loaded before the depth is varied have the recipe’s', () => {
  const { revision, acknowledgement } = planned(confirmation, seating);
  expect(() => assertRevisionExecutable(revision, acknowledgement)).not.toThrow();
});

// The lands are at 57.60 mm: 57.50 stays 0.1 mm short, 57.80 is 0.2 mm past them, and at 58.60 the
// whole millimetre is told. A negative jump is past them too, while “0,5” is read with its decimal
// comma as still clear.
test.each([
  ['cbto_mm', '57.50', undefined],
  ['cbto_mm', '57.60', 'touching the rifling: HIGHER PRESSURE'],
  ['cbto_mm', '57.80', 'into the rifling: HIGHER PRESSURE'],
  ['cbto_mm', '58.60', '1 mm into the rifling: HIGHER PRESSURE'],
  ['jump_thousandths_in', '-8', 'into the rifling: HIGHER PRESSURE'],
  ['jump_thousandths_in', '0,5', undefined],
] as const)(
  'wherever the charge of bullets at the lands stands, that raises its pressure: %s %s',
  (...row) => {
    const [variable, value, told] = row;
    const { revision } = planned(ladder([value], { variable, kind: 'seating_depth' }));
    const roundIn = (plan: typeof revision) => roundCharges(plan, plan.steps[0]!)[0]!;
    for (const name of [boxText(roundIn(revision)), roundName(roundIn(revision))]) {
      expect(name.split(' · ').filter((part) => /rifling/.test(part))).toEqual(told ? [told] : []);
    }
    const fixedRecipe = withRecipeCharge(revision.fixedRecipe, charge('0'));
    expect(boxText(roundIn({ ...revision, fixedRecipe }))).not.toContain('PRESSURE');
  },
);

test('a bullet that is seated far deeper than the others of its test is told on its box', () => {
  // 51.85 is compared with the nearest of the others: 56.75 − 51.85 = 4.9 mm, not the 5.1 mm to
  // 56.95.
  const depths = ['56.75', '51.85', '56.95'];
  const { revision } = planned(ladder(depths, { variable: 'cbto_mm', kind: 'seating_depth' }));
  const boxes = roundCharges(revision, revision.steps[0]!).map(boxText);
  expect(boxes.map((box) => / · (\S+ mm deeper .*)/.exec(box)?.[1])).toEqual([
    undefined,
    '4.9 mm deeper than the others of this test: HIGHER PRESSURE',
    undefined,
  ]);
});

test.each([
  ['57.60', false],
  ['56.40', true],
])(
  'a barrel whose rifling has worn to %s mm is told on boxes with the plan’s own depth: %s',
  (lands, isTold) => {
    const { revision } = planned(ladder(['41']));
    // Only the lands change: at 56.40 mm they lie 0.4 mm short of the plan's CBTO of 56.80 mm. The
    // recipe's jump still says 31.5 thou, so the warning can't rest on that.
    const fixedRecipe = { ...revision.fixedRecipe, landsContactCbto: quantity(lands, 'mm', 'cbto_mm') };
    const plan = { ...revision, fixedRecipe };
    const box = boxText(roundCharges(plan, plan.steps[0]!)[0]!);
    expect(box.endsWith(' · into the rifling: HIGHER PRESSURE')).toBe(isTold);
  },
);

// Only the first row asks. In the others, 42.0 equals the choice, the powder is another, the
// charge was saved after the choice, or 42 gr exceeds the 41.5 gr of the plan or of the book and
// is no longer proposed.
test.each([
  ['40.2', 'N 150', 'typed now', '42', 'You chose 42 gr. Load 40.2 gr?'],
  ['42.0', 'N 150', 'typed now', '42', undefined],
  ['40.2', 'Harrier', 'typed now', '42', undefined],
  ['40.2', 'N 150', 'saved since the choice', '42', undefined],
  ['40.2', 'N 150', 'typed now', '41.5', undefined],
  ['40.2', 'N 150', 'typed now', '42', undefined, 41.5],
])(
  'a plan goes on with %s gr of %s, %s and held to %s gr, after 42 gr of N 150 was chosen',
  (typed, powderName, when, most, asked, mostInBook?: number) => {
    // The confirmation is needed as a step that loads the recipe's charge; without one there is
    // nothing to ask about.
    const { profile, plan, revision } = planned(ladder(['41', '42']), confirmation);
    const analysis = analysisWithCandidate(revision, 'point-2');
    const choice = { analysis, candidateId: 'candidate-1', decision: 'selected_for_confirmation' as const };
    const selected = createDevelopmentDecision({ ...choice, now: '2026-05-01T10:00:00.000Z' });
    const book = {
      ...{ planId: 'book', plan: '', isOfBook: true, rifleId: rifle.id, cartridge: rifle.calibre },
      ...{ bullet: 'Fielding Match', bulletWeightGrains: 140, powder: 'Kestrel N 150' },
    };
    const results = {
      ...{ analyses: [analysis], revisions: [revision], decisions: [selected] },
      ...{ plans: [plan], profiles: [profile] },
      elsewhere: mostInBook ? [{ ...book, mostGrains: mostInBook }] : [],
    };
    const fixedRecipe = withRecipeCharge({ ...revision.fixedRecipe, powderName }, charge(typed));
    const safetyEnvelope = { ...revision.safetyEnvelope, publishedMaxCharge: charge(most) };
    const content = { ...revision, fixedRecipe, safetyEnvelope };
    // “Typed now” compares with a recipe of 41.5 gr from before the choice at 10:00. Otherwise the
    // same 40.2 gr was saved at 10:05, which counts as the owner's answer.
    const before =
      when === 'typed now'
        ? { ...revision, createdAt: '2026-05-01T09:00:00.000Z' }
        : { ...content, createdAt: '2026-05-01T10:05:00.000Z' };
    expect(otherChargeQuestion(results, before, content)?.question.title).toBe(asked);
  },
);

test('after a choice the plan goes on with the next step that wasn’t shot, whose rounds are the load’s only with its charge', () => {
  const ready = planned(ladder(['41', '42']), confirmation);
  const { profile, revision } = ready;
  const [tested, next] = revision.steps as [DevelopmentStep, DevelopmentStep];
  const analysis = analysisWithCandidate(revision, 'point-2');
  const choice = { analysis, candidateId: 'candidate-1', decision: 'selected_for_confirmation' as const };
  const decision = createDevelopmentDecision(choice);
  const results = {
    analyses: [analysis],
    revisions: [revision],
    decisions: [decision],
    runs: [],
    dispositions: [],
  };
  const goesOnWith = (changes: Partial<Parameters<typeof stepAfterChoice>[0]>) =>
    stepAfterChoice({ ...results, ...changes }, { revision, step: tested }, revision);
  expect(goesOnWith({ decisions: [] })).toBeUndefined();
  expect(goesOnWith({})).toBe(next);
  const run = createRun(ready, { stepId: next.id });
  // A run that is only planned holds no results, so its step is still the next.
  expect(goesOnWith({ runs: [run] })).toBe(next);
  // A group size is enough to make the run count as shot, and no step follows the confirmation.
  const shot = { ...run, results: run.results.map((result) => ({ ...result, groupSizeMm: 12 })) };
  expect(goesOnWith({ runs: [shot] })).toBeUndefined();

  const load = resolveAcceptedLoad({ profile, revision, analysis, decision, name: 'Chosen' });
  const confirmedWith = (grains: string, changes: Partial<DevelopmentStep> = {}) => {
    // The ladder gave the load 42 gr; the confirmation shoots what the recipe says, so this charge
    // decides whether the rounds are the same.
    const fixedRecipe = withRecipeCharge(revision.fixedRecipe, charge(grains));
    const step = { ...next, ...changes };
    return confirmedLoads({ ...revision, fixedRecipe, steps: [tested, step] }, step, {
      acceptedLoads: [load],
    });
  };
  expect(confirmedWith('42.0')).toEqual([{ testPointId: 'again', load }]);
  expect(confirmedWith('41.5')).toEqual([]);
  // The charge matches here, but this kind of step confirms no load.
  expect(confirmedWith('42', { kind: 'temperature' })).toEqual([]);
});
