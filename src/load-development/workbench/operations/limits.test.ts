import { expect, test } from 'vitest';
import { resolveAcceptedLoad } from '../../model/accepted-load/accepted-load';
import { createDevelopmentDecision } from '../../model/analysis/decisions';
import { analysisWithCandidate } from '../../model/testing/analysis-fixture';
import { charge } from '../../model/testing/plan-fixture';
import { requirePlace } from '../place';
import { planRoute, runRoute } from '../route/route';
import { phoneWithRun } from '../testing/phone-with-run';
import { assertPlanStillPublished, limitsNotice } from './limits';

test.each([
  ['in the current revision', 'N150'],
  ['before the plan went on to another powder', 'N 133'],
  ['before the plan left its powder open', ''],
])('a maximum that was corrected %s holds for older revisions', async (_, powderName) => {
  const phone = await phoneWithRun();
  const { do: does, goTo, place, repository, getState } = await phone.start();
  const revision = place().revision!;
  const { safetyEnvelope, fixedRecipe } = revision;
  const corrected = { ...safetyEnvelope, publishedMaxCharge: charge('41.2') };
  goTo(planRoute(revision));
  await does.commitRevision({ safetyEnvelope: corrected }, 'The maximum was a slip');
  const other = { ...safetyEnvelope, publishedMaxCharge: charge(powderName === 'N150' ? '41.2' : '50') };
  await does.commitRevision({ fixedRecipe: { ...fixedRecipe, powderName }, safetyEnvelope: other }, 'Again');
  const current = place().revision!;

  const analysis = analysisWithCandidate(revision, revision.steps[0]!.testPoints[2]!.id);
  await repository().saveAnalysis(analysis);
  const choice = { analysis, candidateId: 'candidate-1', decision: 'selected_for_confirmation' } as const;
  const decision = createDevelopmentDecision(choice);
  const load = resolveAcceptedLoad({ profile: place().profile!, revision, analysis, decision, name: 'Old' });
  for (const [attempt, named] of [
    [() => does.repeatRun(), '41.5 gr'],
    [() => does.addSample(12), '41.5 gr'],
    [() => does.createBatches(), '41.5 gr'],
    [() => does.saveAcceptedLoad(load), '42 gr'],
  ] as const) {
    goTo(runRoute(phone.run));
    expect(await attempt()).toBe(false);
    expect(getState().problem).toContain(`${named} exceeds the user-entered published maximum.`);
    expect(getState().problem).toContain('40 gr to 41.2 gr');
  }

  const toldOfPlan = limitsNotice(() => assertPlanStillPublished(requirePlace('plan', place())));
  expect(toldOfPlan).toContain('40 gr to 41.2 gr');

  goTo(planRoute(current));
  expect(await does.restoreRevision(revision)).toBe(true);
  expect(place().revision).toMatchObject({
    fixedRecipe: { powderName: 'N 150' },
    safetyEnvelope: { publishedMaxCharge: { enteredText: '41.2' } },
  });
});
