import { expect, test } from 'vitest';
import { createDevelopmentDisposition } from '../evidence/dispositions';
import { TAKEN_BACK } from '../evidence/taken-back';
import type { SummaryCapture } from '../records/run-types';
import { ladder } from '../testing/plan-fixture';
import { group, shootStep, velocities } from '../testing/shot-step';
import { runDevelopmentAnalysis } from './run-analysis';

const sized = (groupSizeMm: number, capturedAt: string) =>
  ({ id: capturedAt, source: 'manual', capturedAt, groupSizeMm, groupSizeMoa: null }) as SummaryCapture;
const NINE = '2026-05-01T09:00:00.000Z';
const TEN = '2026-05-01T10:00:00.000Z';
const ELEVEN = '2026-05-01T11:00:00.000Z';

test.each([
  ['after its size was entered', [sized(12, NINE)], [2700, 2704, 2715], true],
  ['before it was corrected', [sized(9, NINE), sized(12, ELEVEN)], [2700, 2704, 2715], false],
  ['because it was noted twice', [sized(12, NINE)], [2700, 2704, 2700], false],
])('a shot that was taken back %s', (_, captures, fps, isTold) => {
  const shot = shootStep(ladder(['41.5']), [[{ ...group(12), ...velocities(...fps), captures }]]);
  const [run] = shot.runs;
  const [first] = run!.results[0]!.shots;
  const taken = { ...TAKEN_BACK, run: run!, targetId: first!.id, timing: 'after_review' as const, now: TEN };
  const { warnings } = runDevelopmentAnalysis({
    ...shot,
    dispositions: [createDevelopmentDisposition(taken)],
  });
  const told = 'A group size of 41.5 gr was entered with shots that were taken back since.';
  expect(warnings.some((warning) => warning.startsWith(told))).toBe(isTold);
});
