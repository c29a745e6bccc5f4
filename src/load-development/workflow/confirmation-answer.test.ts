import { expect, test } from 'vitest';
import { runDevelopmentAnalysis } from '../model/analysis/run-analysis';
import type { DevelopmentAnalysisRule } from '../model/records/plan-types';
import { charge, ladder } from '../model/testing/plan-fixture';
import { group, judgedBy, type ShotPoints, shootStep, velocities } from '../model/testing/shot-step';
import { confirmationAnswer } from './confirmation-answer';

const REPEATABLE = {
  strategy: 'confirmation_repeatability',
  maximumAverageGroupSizeMm: 15,
  maximumGroupMeanSpreadMm: 5,
} as const;

/** The answer after these executions of one charge. */
function answerAfter(rule: Partial<DevelopmentAnalysisRule>, ...executions: ShotPoints[]) {
  const step = judgedBy(ladder(['41.5'], { kind: 'confirmation' }), rule);
  const shot = shootStep(step, executions);
  const { pointAnalyses: points, candidates } = runDevelopmentAnalysis(shot);
  const chosen = { charge: charge('41.5')!, analysed: { ...points[0]!, ...chosenFigures } };
  const answer = confirmationAnswer({ ...shot, step, rule: step.analysisRule, points, chosen });
  return { answer: answer.join(' '), isFound: candidates.length > 0 };
}

const { pointAnalyses } = runDevelopmentAnalysis(shootStep(ladder(['41.5']), [[group(11)]]));
const chosenFigures = pointAnalyses[0]!;

const twice = (first: number, second: number): ShotPoints[] => [[group(first)], [group(second)]];

test.each([
  [
    'its step has no rule',
    {},
    [[{ ...group(12), ...velocities(2700, 2704) }]],
    /a group of 12 mm and 2702 fps\. When you chose it: a group of 11 mm\. No rule for confirmations judges this step/,
  ],
  [
    'the rule has no limits',
    { ...REPEATABLE, maximumGroupMeanSpreadMm: null },
    twice(12, 13),
    /before you enter “Maximum run-to-run spread” in the plan\.$/,
  ],
  ['only velocities were measured', REPEATABLE, [[velocities(2700)]], /no group size was entered\.$/],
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
  expect(isFound).toBe(answer.includes('Confirmed,'));
});
