/*
 * Checks when an analysis warns that a group size may include shots that were taken back later.
 * Each case shoots one charge, takes back one of its three shots at ten o'clock and looks for the
 * warning.
 */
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

// A size from eleven is newer than the taking back and needs no warning. An equal or nearly equal
// velocity that still stands means the shot is there after all. Taking back the second shot leaves
// one noted after it, which passes for its replacement; taking back the first leaves no earlier
// shot standing, so the whole group is in doubt.
test.each([
  ['after its size was entered', [sized(12, NINE)], [2700, 2704, 2715], 0, true],
  ['before its size was corrected', [sized(9, NINE), sized(12, ELEVEN)], [2700, 2704, 2715], 0, false],
  ['because it was noted twice', [sized(12, NINE)], [2700, 2704, 2700], 0, false],
  ['because a file has it, too', [sized(12, NINE)], [2700, 2704, 2700.3], 0, false],
  ['and written down anew', [sized(12, NINE)], [2704, 2170, 2710], 1, false],
  ['with all others, for those of another charge', [sized(12, NINE)], [2170, 2704, 2710], 0, true],
])('a group whose shot was taken back %s', (_, captures, fps, mistaken, isTold) => {
  const shot = shootStep(ladder(['41.5']), [[{ ...group(12), ...velocities(...fps), captures }]]);
  const [run] = shot.runs;
  // `mistaken` is the index of the shot that is taken back, not its number.
  const { id: targetId } = run!.results[0]!.shots[mistaken]!;
  const taken = {
    ...TAKEN_BACK,
    run: run!,
    targetId,
    timing: 'after_review' as const,
    now: TEN,
  };
  const { warnings } = runDevelopmentAnalysis({
    ...shot,
    dispositions: [createDevelopmentDisposition(taken)],
  });
  const told = 'A group size of 41.5 gr was entered with shots that were taken back since.';
  expect(warnings.some((warning) => warning.startsWith(told))).toBe(isTold);
});
