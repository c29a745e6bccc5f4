/*
 * Checks that taking back two of four shots lowers the number fired only as far as somebody's own
 * count allows.
 */
import { expect, test } from 'vitest';
import { TAKEN_BACK } from '../model/evidence/taken-back';
import { createReadyPlan, createRun, ladder } from '../model/testing/plan-fixture';
import { exclusionOf, velocities } from '../model/testing/shot-step';
import { withCountsSettled } from './settled-counts';

// In the last row two shots still stand but 3 were counted by hand, so the 4 fired come down to 3,
// not 2.
test.each([
  ['was just that of all shots', 4, undefined, 2],
  ['was another one, and so somebody’s', 5, undefined, 5],
  ['was somebody’s', 4, 4, 4],
  ['was somebody’s before there were shots', 4, 3, 3],
])(
  'without shots that were taken back, the number fired that %s',
  (_, actualShotsFired, countedShots, left) => {
    const planned = createRun(createReadyPlan([ladder(['41'])]));
    const { shots } = velocities(2700, 2710, 2700, 2710);
    const results = planned.results.map((result) => ({ ...result, shots, actualShotsFired, countedShots }));
    const run = { ...planned, results };
    const dispositions = shots
      .slice(2)
      .map(({ id }) => ({ ...exclusionOf(run, 'shot_all', id), ...TAKEN_BACK }));
    // With no evidence, no session adds missed rounds: the upper limit is the hand count or the
    // standing shots, whichever is larger.
    const settled = withCountsSettled({ runs: [run], evidence: [], dispositions });
    expect(settled.runs[0]!.results[0]!.actualShotsFired).toBe(left);
  },
);
