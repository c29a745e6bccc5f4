/*
 * Checks the sentences that confirmationAnswer puts together, by two routes. answerAfter shoots a
 * single charge, analyses it and hands over a ready-made earlier choice, so a case needs only a
 * rule and its shots. confirmedPlan builds three steps with a run for each, and confirmationAfter
 * lets chosenBefore look for the earlier choice among the analyses and decisions it is given. The
 * tests on that plan pick runs by position, so their order has to stay: charges, depths,
 * confirmation.
 */
import { expect, test } from 'vitest';
import { createDefaultSettings } from '../../document/settings';
import { onTargetInChosenUnits } from '../../shared/units-in-text';
import { analysisWithChosenPoint } from '../model/analysis/chosen-point';
import { createDevelopmentDecision } from '../model/analysis/decisions';
import { runDevelopmentAnalysis } from '../model/analysis/run-analysis';
import { toldPoints } from '../model/analysis/told-velocities';
import type { DevelopmentAnalysis, DevelopmentDecision } from '../model/records/outcome-types';
import type { DevelopmentAnalysisRule } from '../model/records/plan-types';
import type { DevelopmentPointResult } from '../model/records/run-types';
import { confirmDevelopmentReloadBatch, createDevelopmentReloadBatches } from '../model/runs/reload-batches';
import { createReadyPlan, createRun, ladder, quantity } from '../model/testing/plan-fixture';
import { group, judgedBy, type ShotPoints, shootStep, velocities } from '../model/testing/shot-step';
import { chosenBefore } from './chosen-rounds';
import { confirmationAnswer } from './confirmation-answer';

/**
 * Two limits that can fail one at a time: groups of 16 and 18 mm average 17 but differ by only 2,
 * while 8 and 14 mm average 11 but differ by 6.
 */
const REPEATABLE = {
  strategy: 'confirmation_repeatability',
  maximumAverageGroupSizeMm: 15,
  maximumGroupMeanSpreadMm: 5,
} as const;

/** The answer after these executions of one charge. */
function answerAfter(rule: Partial<DevelopmentAnalysisRule>, ...executions: ShotPoints[]) {
  const step = judgedBy(ladder(['41.5'], { kind: 'confirmation' }), rule);
  const shot = shootStep(step, executions);
  const analysis = runDevelopmentAnalysis(shot);
  const { candidates } = analysis;
  const points = toldPoints(analysis, shot.runs);
  // The point keeps its own identity but takes the figures of the single 11 mm group. The same
  // object serves as analysed and byNow, so both give the same text and the answer says “When you
  // chose it” and nothing of a correction. At 50 m those 11 mm are 0.76 MOA.
  const analysed = { ...points[0]!, ...chosenFigures };
  const chosen = { analysed, byNow: analysed, distanceM: 50, shotsPerGroup: 2 };
  const answer = confirmationAnswer({
    ...shot,
    step,
    rule: step.analysisRule,
    points,
    // The same choice is given for whatever point is asked about; how a choice is found is left to
    // the tests with confirmedPlan.
    chosenAt: () => chosen,
  });
  // The candidates come from the analysis and the words from confirmationAnswer, so a test can
  // hold one against the other.
  return { answer: answer.join(' '), isFound: candidates.length > 0 };
}

const { pointAnalyses } = runDevelopmentAnalysis(shootStep(ladder(['41.5']), [[group(11)]]));
/**
 * Read by answerAfter, which is declared above but called only inside tests, when this value is
 * already set.
 */
const chosenFigures = pointAnalyses[0]!;

/**
 * Two executions with one group each, not one execution with two groups: the rule counts runs.
 */
const twice = (first: number, second: number): ShotPoints[] => [[group(first)], [group(second)]];

// The cases follow the order in which an answer can stop: no fitting rule, no limit, no group, too
// few runs, then the verdict. A pattern that ends in $ also proves that nothing is said after it.
test.each([
  [
    'its step has no rule',
    {},
    [[{ ...group(12), ...velocities(2700, 2704) }]],
    /a group of 12 mm or 0\.41 MOA at 100 m and 2702 fps\. When you chose it: a group of 11 mm or 0\.76 MOA at 50 m\. No rule for confirmations judges this step/,
  ],
  [
    'the rule has no limits',
    { ...REPEATABLE, maximumGroupMeanSpreadMm: null },
    twice(12, 13),
    /before you enter “Maximum run-to-run spread” in the plan\.$/,
  ],
  ['only velocities were measured', REPEATABLE, [[velocities(2700)]], /no group size counts here\.$/],
  [
    'it was shot once',
    REPEATABLE,
    [[group(12)]],
    /compares 2 runs, and 1 run counted here\. Press REPEAT TEST/,
  ],
  [
    'its groups are too large',
    REPEATABLE,
    twice(16, 18),
    /Not confirmed: the groups are 17 mm on average, and the rule allows 15 mm\.$/,
  ],
  [
    'its groups differ',
    REPEATABLE,
    twice(8, 14),
    /Not confirmed: they differ by 6 mm, and the rule allows 5 mm\.$/,
  ],
  ['all is as it was asked', REPEATABLE, twice(12, 13), /Confirmed, as your rule asks\.$/],
])('a confirmation says what it has found, or what is missing: %s', (_, rule, executions, said) => {
  const { answer, isFound } = answerAfter(rule, ...(executions as ShotPoints[]));
  expect(answer).toMatch(said);
  // The capital and the comma matter: “Not confirmed:” doesn't contain “Confirmed,”. So the words
  // may confirm a load exactly where the analysis has found a candidate.
  expect(isFound).toBe(answer.includes('Confirmed,'));
});

test('a summary of its chronograph weighs as much as it has shots, as in all figures', () => {
  const summary = { actualShotsFired: 3, summaryAverageVelocityFps: 2710 };
  // Weighed by shots, two at 2700 and three at 2710 give 13530 / 5 = 2706 fps. A plain mean of the
  // two runs would give 2705.
  expect(answerAfter({}, [velocities(2700, 2700)], [summary]).answer).toMatch(/^41\.5 gr[^:]*: 2706 fps\./);
});

test.each([
  [
    10,
    / That was with 2 shots in a group, and this is with 10 shots: by that alone it would be 23\.7 mm or 1\.63 MOA at 50 m\./,
  ],
  [2, /^(?!.*shots in a group)/],
])('groups of %i shots beside those of 2 are told with what their count alone explains', (shots, told) => {
  expect(answerAfter({}, [{ ...group(16), actualShotsFired: shots }]).answer).toMatch(told);
});

/** Charges, then depths, then the chosen rounds once more: each with what its runs have shown. */
function confirmedPlan() {
  // The last step repeats 41.5 gr at 35 thou, the second depth. Its charge also stands in the
  // first step, so a choice made there could be mistaken for one of the same rounds.
  const planned = createReadyPlan([
    ladder(['41.5', '42'], { id: 'charges' }),
    ladder(['20', '35'], { id: 'depths', variable: 'jump_thousandths_in', kind: 'seating_depth' }),
    ladder(['41.5'], {
      id: 'again',
      kind: 'confirmation',
      seated: quantity('35', 'thou', 'jump_thousandths_in')!,
    }),
  ]);
  // Without a lot in the plan there would be no lot A to name beside the lot B of a batch.
  const fixedRecipe = { ...planned.revision.fixedRecipe, powderLot: 'A' };
  const ready = { ...planned, revision: { ...planned.revision, fixedRecipe } };
  const { revision } = ready;
  // Results are laid over those of the new run by position. An empty object, or none at all,
  // leaves a point as createRun made it, which is how the first depth stays unshot.
  const shootAt = (stepId: string, ...results: Partial<DevelopmentPointResult>[]) => {
    const run = createRun(ready, { stepId });
    return {
      ...run,
      distanceM: 100,
      results: run.results.map((result, i) => ({ ...result, ...results[i] })),
    };
  };
  const runs = [
    shootAt('charges', { ...group(11), ...velocities(2639, 2690) }),
    shootAt('depths', {}, { ...group(9), ...velocities(2700, 2703) }),
    shootAt('again', { ...group(17), ...velocities(2702, 2702) }),
  ];
  const records = { revisions: [revision], dispositions: [] };
  const choose = (stepId: string, pointId: string, now: string) => {
    // Always analyses the runs of this plan as they were built, so a test that changes its own
    // copy later doesn't alter what was known at the choice.
    const found = runDevelopmentAnalysis({ ...records, revision, stepId, runs });
    // A decision has to name a candidate, so the point is first made one. The analysis returned is
    // the one that holds it, since the decision refers to its id.
    const { analysis, candidate } = analysisWithChosenPoint(found, { id: pointId, name: '' }, now);
    const choice = { analysis, candidateId: candidate.id, decision: 'selected_for_confirmation' as const };
    return { analysis, decision: createDevelopmentDecision({ ...choice, now }) };
  };
  return { revision, runs, records, choose };
}

function confirmationAfter(
  { revision, runs, records }: ReturnType<typeof confirmedPlan>,
  choices: { analysis: DevelopmentAnalysis; decision: DevelopmentDecision }[],
) {
  const step = revision.steps[2]!;
  const analysis = runDevelopmentAnalysis({ ...records, revision, stepId: step.id, runs });
  const snapshot = {
    ...records,
    runs,
    analyses: choices.map((each) => each.analysis),
    decisions: choices.map(({ decision }) => decision),
  };
  // Only the confirmation's own run is handed over as evidence, while chosenAt sees the runs of
  // all steps. The first entry is the text about the point; what is missing for an answer would
  // come after it.
  return confirmationAnswer({
    ...{ revision, step, rule: step.analysisRule, runs: runs.slice(2), points: toldPoints(analysis, runs) },
    chosenAt: (pointId) => chosenBefore(snapshot, { revision, step, analysis }, pointId),
  })[0];
}

// The charge is chosen a day after the depth, so taking simply the latest choice would tell 11 mm
// in place of 9. Alone, the choice of the charge gives no comparison, as its rounds are not those
// of the confirmation.
test('a confirmation is compared with the choice of its own rounds, whatever was chosen with the same charge since', () => {
  const plan = confirmedPlan();
  const depth = plan.choose('depths', 'point-2', '2026-05-01T10:00:00.000Z');
  const charges = plan.choose('charges', 'point-1', '2026-05-02T10:00:00.000Z');
  const before = /When you chose it: a group of 9 mm or 0\.31 MOA at 100 m and 2701\.5 fps\.$/;
  expect(confirmationAfter(plan, [depth, charges])).toMatch(before);
  expect(confirmationAfter(plan, [charges])).not.toContain('chose');

  const { revision, runs } = plan;
  // Only the run of the depths gets batches with lot B. The confirmation keeps lot A from the
  // plan, so the lots differ and the earlier one is named.
  const developmentBatches = createDevelopmentReloadBatches({ revision, run: runs[1]! }).map((batch) =>
    confirmDevelopmentReloadBatch({ batch, actualRoundsLoaded: 5, powderLot: 'B' }),
  );
  const records = { ...plan.records, developmentBatches };
  expect(confirmationAfter({ ...plan, records }, [depth])).toContain('When you chose it, with powder lot B:');
});

test.each([
  [2740, true],
  [2703, false],
  [2660, false],
])('a lot that shoots faster with the same charge is told with what that means: %i fps', (fps, isTold) => {
  const plan = confirmedPlan();
  const { revision } = plan;
  const runs = plan.runs.map((run, i) =>
    i === 2
      ? { ...run, results: run.results.map((result) => ({ ...result, ...velocities(fps, fps + 2) })) }
      : run,
  );
  // This time the confirmation is loaded with lot B, and the depths keep lot A.
  const developmentBatches = createDevelopmentReloadBatches({ revision, run: runs[2]! }).map((batch) =>
    confirmDevelopmentReloadBatch({ batch, actualRoundsLoaded: 5, powderLot: 'B' }),
  );
  const records = { ...plan.records, developmentBatches };
  const depth = plan.choose('depths', 'point-2', '2026-05-01T10:00:00.000Z');
  const answer = confirmationAfter({ ...plan, runs, records }, [depth]);
  expect(answer).toContain('When you chose it, with powder lot A:');
  const told = 'With the same charge, powder lot B is 39.5 fps faster than powder lot A.';
  expect(answer!.includes(told)).toBe(isTold);
});

test('a velocity that was corrected since the choice is compared as it is now', () => {
  const plan = confirmedPlan();
  const depth = plan.choose('depths', 'point-2', '2026-05-01T10:00:00.000Z');
  // The choice still holds the 2701.5 fps it was made with, while the run now averages (2700 +
  // 2693) / 2 = 2696.5. Only results with shots are changed, or the unshot first depth would gain
  // velocities.
  const runs = plan.runs.map((run) => ({
    ...run,
    results: run.results.map((result) =>
      run.stepId === 'depths' && result.shots.length > 0 ? { ...result, ...velocities(2700, 2693) } : result,
    ),
  }));
  expect(confirmationAfter({ ...plan, runs }, [depth])).toMatch(
    / Before that: a group of 9 mm or 0\.31 MOA at 100 m and 2696\.5 fps, as corrected since you chose it\.$/,
  );
});

test('sizes, angles and distances are told in the chosen units', () => {
  const { answer } = answerAfter({}, [{ ...group(12), ...velocities(2700) }]);
  const units = {
    ...createDefaultSettings(),
    ...{ angularUnit: 'mil', distanceUnit: 'yd', velocityUnit: 'mps' },
  } as const;
  // Units are converted in the finished text, so each figure there must keep a form that
  // onTargetInChosenUnits recognises. The no-break spaces are replaced because the pattern has
  // plain ones.
  expect(onTargetInChosenUnits(answer, units).replaceAll('\u00a0', ' ')).toMatch(
    /a group of 0\.47 in or 0\.12 MIL at 109\.4 yd and 823 m\/s\. When you chose it: a group of 0\.43 in or 0\.22 MIL at 54\.7 yd\./,
  );
});
