/*
 * Shoots a ladder, then revises nothing but its rule. The run stays with the former revision, yet
 * ruleByNow has to find the rule of the active one, which makes the first analysis stale and a
 * second one current.
 */
import { expect, test } from 'vitest';
import { developmentAnalysisIsStale } from '../model/analysis/currency';
import { runDevelopmentAnalysis } from '../model/analysis/run-analysis';
import { reviseDevelopmentPlan } from '../model/plans/plans';
import { ladder } from '../model/testing/plan-fixture';
import { group, judgedBy, shootStep } from '../model/testing/shot-step';
import { ruleByNow } from './counting-runs';

test('what was shot is judged by the rule that the plan has now', () => {
  const shot = shootStep(ladder(['41', '42']), [[group(12), group(15)]]);
  const before = runDevelopmentAnalysis(shot);
  expect(before.candidates).toEqual([]);

  // Of the groups of 12 and 15 mm only the first is within 14, hence the one candidate below.
  const rule = {
    strategy: 'group_precision_threshold',
    maximumAverageGroupSizeMm: 14,
    minimumGroupSamplesPerPoint: 1,
    minimumCompatibleRuns: 1,
    requireExactRepeat: false,
  } as const;
  const { plan, revision } = reviseDevelopmentPlan({
    plan: shot.plan,
    current: shot.revision,
    patch: { steps: shot.revision.steps.map((step) => judgedBy(step, rule)) },
    changeReason: 'Another rule',
  });
  // Both revisions are needed: the former to look up the step that was shot, the new one for its
  // rule.
  const snapshot = { plans: [plan], revisions: [shot.revision, revision] };
  const now = { ...shot, rule: ruleByNow(shot.revision, shot.stepId, snapshot) };
  expect(developmentAnalysisIsStale({ ...now, analysis: before })).toBe(true);
  const anew = runDevelopmentAnalysis(now);
  expect(anew.candidates).toHaveLength(1);
  expect(developmentAnalysisIsStale({ ...now, analysis: anew })).toBe(false);
});
