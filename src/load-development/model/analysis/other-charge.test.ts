/*
 * Checks that rounds which held another charge or powder than planned don't count for their test
 * point. Only the third point of the second run is altered, so the other two means must stay as
 * they are, and a warning must name what was left out.
 */
import { expect, test } from 'vitest';
import type { Held } from '../../../records/charges/held-rounds';
import { shootVelocityLadder } from '../testing/shot-step';
import { runDevelopmentAnalysis } from './run-analysis';
import { velocityAt } from './told-velocities';

const shot = shootVelocityLadder(2700, 2730);

// Both runs give the third point (2721 + 2751) / 2 = 2736; without the altered result the first
// run's 2721 remains. A weighed charge equal to the plan changes nothing.
test.each<[string, held: Held, mean: number | null, told: boolean]>([
  ['nobody has weighed', {}, 2736, false],
  ['held what was planned', { heldGrains: 42, heldPowder: 'N150' }, 2736, false],
  ['held another charge', { heldGrains: 42.3 }, 2721, true],
  ['held another powder', { heldPowder: 'Harrier' }, 2721, true],
])(
  'an analysis counts for a test point only what was shot with its charge and powder: rounds that %s',
  (_, held, mean, told) => {
    const runs = shot.runs.map((run, i) => ({
      ...run,
      results: run.results.map((result) =>
        i === 1 && result.testPointId === 'point-3' ? { ...result, ...held } : result,
      ),
    }));
    const analysis = runDevelopmentAnalysis({ ...shot, runs, dispositions: [] });
    expect(analysis.pointAnalyses.map(({ curatedVelocity }) => curatedVelocity.mean)).toEqual([
      2716,
      2726,
      mean,
    ]);
    const question = { runs, dispositions: [], revisions: [shot.revision] };
    expect(velocityAt('point-3', analysis, question).measured?.fps).toBe(mean);
    // It stops before the word for charge or powder, so that it fits both cases.
    const sentence = 'Not counted with the rest: 42 gr of “Charge ladder - run 2”. These rounds held another';
    expect(analysis.warnings.some((warning) => warning.startsWith(sentence))).toBe(told);
  },
);
