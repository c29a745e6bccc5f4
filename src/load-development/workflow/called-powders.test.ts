/*
 * Checks what happens when the name of a test point mentions another powder than the recipe's. The
 * first test saves a plan, lets a lower limit become known afterwards, and goes from the warnings
 * to the question and the saved answer, which silences both. The second covers which names raise
 * the question at all, and that the plan has an obstacle while it is open.
 */
import { expect, test } from 'vitest';
import { obstaclesOf } from '../model/plans/executable';
import type { DevelopmentStep } from '../model/records/plan-types';
import { createReadyPlan, ladder, withChargesSaid } from '../model/testing/plan-fixture';
import { editingStateOf } from '../plan-editor/editing-state';
import { chargeQuestion, withStandingAnswers } from '../plan-editor/same-charge-question';
import { requirePlace } from '../workbench/place';
import { planRoute } from '../workbench/route/route';
import { hearOfPowder } from '../workbench/testing/hear-of-powder';
import { phoneWithRun } from '../workbench/testing/phone-with-run';
import { saysYes } from '../workbench/testing/says-yes';
import { heldByNow, publishedFor } from './limits';
import { saidOfCharges } from './loaded-boxes';
import { noticeOfCharges } from './still-published';

/** 41.5 gr N 150 in each round, by a plan that was saved before anything was known of another powder. */
async function comparing(values: readonly string[], members: Partial<DevelopmentStep>) {
  const phone = await phoneWithRun();
  const workbench = await phone.start(saysYes);
  workbench.goTo(planRoute(workbench.place().revision!));
  const { fixedRecipe, safetyEnvelope } = workbench.place().revision!;
  const content = { ...withChargesSaid({ fixedRecipe, steps: [ladder(values, members)] }), safetyEnvelope };
  expect(await workbench.do.commitRevision(content, 'Compared')).toBe(true);
  // This comes after the commit, so 41.5 gr is already saved when the lower limit of 41 gr
  // arrives.
  hearOfPowder(workbench, 'Tuva 200', 41);
  return workbench;
}

test.each<[string, string, Partial<DevelopmentStep>]>([
  ['primers or other parts', 'Tuva 200', { variable: 'primer' }],
  ['anything', 'Tuva 200, new tin', { variable: 'custom', customVariable: 'Configuration' }],
])(
  'a point of a step that compares %s is held to the powder that it is called after',
  async (_, called, members) => {
    const workbench = await comparing(['N 150', called], members);
    const place = requirePlace('plan', workbench.place());
    // Point 1 is missing because 41.5 gr lies within the 40 to 42.5 gr of N 150; at point 2 it is
    // 0.5 gr over. The words after the comma in “Tuva 200, new tin” don't hide the powder.
    expect(saidOfCharges(place)).toEqual({ 'point-2': 'ABOVE THE PUBLISHED 41 gr' });
    expect(noticeOfCharges(place)).toMatch(/^“Tuva 200” is written at test point 2 .* 41 gr is the most/);

    const { plan, revision } = place;
    expect(publishedFor(place, revision.steps[0]!)).toEqual([
      expect.stringMatching(/^Published for N 150.*: 40 gr to 42.5 gr/),
      expect.stringMatching(/^Published for Tuva 200.*: up to 41 gr/),
    ]);
    const state = withStandingAnswers(editingStateOf(plan, revision));
    const { question, confirmed } = chargeQuestion(heldByNow(place, state))!;
    expect(question.title).toBe('41.5 gr N 150 in each of these rounds, though Tuva 200 is written there?');
    const answered = confirmed(state);
    // The answer is kept in the returned state, so the same question isn't asked again.
    expect(chargeQuestion(heldByNow(place, answered))).toBeNull();
    // What is said in the current revision holds for the runs of the former one.
    const { steps, fixedRecipe, safetyEnvelope } = answered;
    expect(await workbench.do.commitRevision({ steps, fixedRecipe, safetyEnvelope }, 'Said')).toBe(true);
    // Only the snapshot is new here: place still holds the revision from before the answer.
    const { snapshot } = workbench.place();
    expect([saidOfCharges({ ...place, snapshot }), noticeOfCharges({ ...place, snapshot })]).toEqual([
      {},
      '',
    ]);
  },
);

// A name counts only where it is a powder other than the recipe's: “Lapua with N 150” names the
// plan's own, and primers such as CCI 450 name none.
test.each([
  [['N 150', 'Björk 220'], 'Björk 220'],
  [['Lapua', 'Norma, Varget'], 'Varget'],
  [['Lapua with N 150', 'Norma with N 150'], undefined],
  [['CCI 450', 'Fed 215M'], undefined],
])('of %j nobody loads any before the powder is said: %s', (values, named) => {
  const { plan, revision, acknowledgement } = createReadyPlan([ladder(values, { variable: 'primer' })]);
  const { question } = chargeQuestion(withStandingAnswers(editingStateOf(plan, revision))) ?? {};
  // Where named is undefined, the expected title is undefined too, which is what a missing
  // question gives.
  expect(question?.title).toEqual(named && expect.stringContaining(`though ${named} is written there?`));
  expect(obstaclesOf(revision, acknowledgement)).toHaveLength(named ? 1 : 0);
});
