/*
 * Walks one plan through the whole chain with the real functions: plan, revision, branch, batches,
 * two runs, analysis, decision and accepted load. Each stage takes what the one before returned,
 * so the order of the blocks can't be changed, and a failure may come from an earlier stage than
 * the one that reports it. The numbers are picked so that only the middle charge, 41.5, can win,
 * and so that one left-out velocity shows in the averages.
 */
import { expect, test } from 'vitest';
import { assertAcceptedLoadIntegrity, resolveAcceptedLoad } from './accepted-load/accepted-load';
import { assertCurrentAnalysisForCandidateDecision, developmentAnalysisIsStale } from './analysis/currency';
import { createDevelopmentDecision } from './analysis/decisions';
import { runDevelopmentAnalysis } from './analysis/run-analysis';
import { createDevelopmentDisposition } from './evidence/dispositions';
import {
  appendDevelopmentShotObservations,
  assertDevelopmentRunEvidenceAppendOnly,
} from './evidence/run-collections';
import { assertRevisionExecutable } from './plans/executable';
import { branchDevelopmentPlan, createDevelopmentPlan, reviseDevelopmentPlan } from './plans/plans';
import { createDevelopmentSafetyAcknowledgement } from './plans/safety-notice';
import { createRifleProjectileProfile } from './plans/workspace';
import type { DevelopmentRun } from './records/run-types';
import {
  confirmDevelopmentReloadBatch,
  createDevelopmentReloadBatches,
  createDevelopmentRunBatchAllocations,
} from './runs/reload-batches';
import { createDevelopmentRun, updateDevelopmentPointResult, updateDevelopmentRun } from './runs/runs';
import { ladder, projectile, publishedLimits, rifle } from './testing/plan-fixture';
import { importedVelocity } from './testing/shot-fixture';
import { judgedBy } from './testing/shot-step';

/**
 * Sizes belong to results by place, so there must be one for each. Every update starts from the
 * run that the last one returned; starting from the first run each time would keep only the last
 * size.
 */
const withGroups = (run: DevelopmentRun, sizesMm: number[]) =>
  run.results.reduce(
    (measured, { testPointId }, i) =>
      updateDevelopmentPointResult(measured, testPointId, { groupSizeMm: sizesMm[i] }),
    run,
  );

test('from a plan to a load', () => {
  // A handloader opens a workspace for a rifle and a projectile, and plans a ladder of charges.
  const profile = createRifleProjectileProfile({ accountId: 'account-1', rifle, projectile });
  // Of the averages measured further down, only the middle charge's 12 mm is within these 15.
  const smallestGroup = { strategy: 'group_precision_threshold', maximumAverageGroupSizeMm: 15 } as const;
  const template = { steps: [judgedBy(ladder(['41', '41.5', '42']), smallestGroup)] };
  const draft = createDevelopmentPlan({ profile, title: 'Find the charge', template });
  // The pattern holds on to the start of the message, so that a refusal for some other reason
  // doesn't pass for this one.
  expect(() => assertRevisionExecutable(draft.revision, null)).toThrow(/^Add the current published/);

  // The manual's limits are entered and the notice is accepted: now the plan may go to the bench.
  const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile });
  // Builds on the draft's plan together with its revision; what comes back replaces both from here
  // on.
  const revised = reviseDevelopmentPlan({
    plan: draft.plan,
    current: draft.revision,
    changeReason: 'Published limits entered',
    patch: {
      fixedRecipe: { powderName: 'N 150', primer: 'Large 210' },
      safetyEnvelope: publishedLimits(acknowledgement),
    },
  });
  // The same check that refused the draft, now with the limits in the revision and the
  // acknowledgement handed in beside it.
  expect(() => assertRevisionExecutable(revised.revision, acknowledgement)).not.toThrow();

  // Another primer is tried on a branch of its own.
  const { plan, revision } = branchDevelopmentPlan({
    plan: revised.plan,
    from: revised.revision,
    label: 'Magnum primer',
    reason: 'Cold weather',
    patch: { fixedRecipe: { ...revised.revision.fixedRecipe, primer: 'Magnum 215' } },
  });
  // From here on the branch's revision is the one used, not the revised one. That is why the load
  // at the end must name the Magnum primer.
  expect(plan.activeRevisionId).toBe(revision.id);

  // The rounds are loaded, one batch for each charge.
  const [step] = revision.steps;
  const [, middle] = step!.testPoints;
  // Both runs are created from this one entry. The second can only count as an exact repeat if
  // revision, step and rifle epoch are the same.
  const entry = {
    revision,
    safetyAcknowledgement: acknowledgement,
    stepId: step!.id,
    rifleConfigurationEpochId: 'epoch-1',
  };
  const planned = createDevelopmentRun(entry);
  const batches = createDevelopmentReloadBatches({ revision, run: planned }).map((batch) =>
    confirmDevelopmentReloadBatch({ batch, actualRoundsLoaded: 5 }),
  );
  const allocations = createDevelopmentRunBatchAllocations({ run: planned, batches });
  // One allocation for each of the three charges, with the 5 rounds confirmed as loaded.
  expect(allocations.map(({ actualRoundCount }) => actualRoundCount)).toEqual([5, 5, 5]);

  // At the range the chronograph's file is read, and read again by mistake.
  const atRange = updateDevelopmentRun(planned, { status: 'at_range', distanceM: 100 });
  const file = [2701, 2705, 2790].map((velocityFps, i) => importedVelocity(i + 1, velocityFps));
  // The middle charge's result is at place 1, as its point is in the step. The second reading must
  // start from what the first returned, or there would be nothing to recognise as already held.
  const once = appendDevelopmentShotObservations(atRange.results[1]!, file);
  const { shots } = appendDevelopmentShotObservations(once, file);
  const shot = updateDevelopmentPointResult(atRange, middle!.id, { shots, actualShotsFired: 3 });
  // Three and not six: the second reading of the file added nothing.
  expect(shot.results[1]!.shots).toHaveLength(3);
  // Compares the run before the shots with the one after, so the earlier run has to be kept under
  // its own name.
  expect(() => assertDevelopmentRunEvidenceAppendOnly(atRange, shot)).not.toThrow();

  // One reading was an error. It stays on record, but doesn't count.
  const exclusion = createDevelopmentDisposition({
    run: shot,
    targetType: 'shot_velocity',
    targetId: shots[2]!.id,
    decision: 'exclude',
    reason: 'chronograph_error',
    timing: 'after_review',
  });

  // The very same test is shot again.
  const repeat = createDevelopmentRun({ ...entry, existingRuns: [shot], repeatOfRunId: shot.id });
  // The repeat is number 2 and takes the first run's id as its sample group, which ties the two
  // together.
  expect(repeat).toMatchObject({ executionKind: 'exact_repeat', repeatNumber: 2, sampleGroupId: shot.id });

  // The groups of both days are measured, and looked at together.
  const runs = [
    withGroups(shot, [18, 11, 16]),
    withGroups(updateDevelopmentRun(repeat, { distanceM: 100 }), [17, 13, 19]),
  ];
  // The analysis and the later check of whether it is stale are given this same evidence. A run or
  // disposition added between them would no longer be what was analysed.
  const evidence = { revision, runs, dispositions: [exclusion] };
  const analysis = runDevelopmentAnalysis({ ...evidence, stepId: step!.id });
  // All three velocities stay in the raw count. Without 2790 the mean is (2701 + 2705) / 2 = 2703;
  // with it, it would be 2732. The groups of the two days give (11 + 13) / 2 = 12.
  expect(analysis.pointAnalyses[1]).toMatchObject({
    rawVelocity: { n: 3 },
    curatedVelocity: { n: 2, mean: 2703 },
    curatedGroupSizeMm: { n: 2, mean: 12 },
  });
  // The list must match in length too, so there is exactly one candidate: the outer charges
  // average (18 + 17) / 2 and (16 + 19) / 2, both 17.5 and above the limit of 15.
  expect(analysis.candidates).toMatchObject([{ title: 'Smallest recorded group average: 41.5 gr' }]);

  // The middle charge is chosen, and becomes a load with all that led to it.
  const stale = developmentAnalysisIsStale({ analysis, ...evidence });
  expect(() => assertCurrentAnalysisForCandidateDecision(analysis, stale)).not.toThrow();
  const decision = createDevelopmentDecision({
    analysis,
    candidateId: analysis.candidates[0]!.id,
    decision: 'selected_for_confirmation',
  });
  const load = resolveAcceptedLoad({ profile, revision, analysis, decision, name: 'Winter load' });
  // The charge comes from the chosen candidate, the primer from the branch.
  expect(load.recipe).toMatchObject({
    powderCharge: { canonicalDecimal: '41.5', unit: 'gr' },
    primer: { label: 'Magnum 215' },
  });
  expect(() => assertAcceptedLoadIntegrity(load)).not.toThrow();
});
