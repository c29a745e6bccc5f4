import { type HeldInstead, roundCharges } from '../plans/round-charge';
import type { DevelopmentAnalysis } from '../records/outcome-types';
import type { DevelopmentRevision } from '../records/plan-types';
import type { DevelopmentPointResult, DevelopmentRun } from '../records/run-types';
import { heldInstead, isAnyHeldOtherwise } from '../runs/held-charge';
import { holdsResult } from './run-evidence';

// What rounds with another charge or powder have shown says nothing of their test point.

interface Known {
  revisions?: readonly DevelopmentRevision[];
}

function otherThanPlanned(
  { revisionId, stepId }: DevelopmentRun,
  result: DevelopmentPointResult,
  { revisions }: Known,
): HeldInstead | null {
  if (!isAnyHeldOtherwise([result])) return null;
  const revision = revisions?.find(({ id }) => id === revisionId);
  const step = revision?.steps.find(({ id }) => id === stepId);
  const rounds = revision && step ? roundCharges(revision, step) : [];
  return heldInstead(
    result,
    rounds.find(({ point }) => point.id === result.testPointId),
  );
}

export const ofOtherCharge = (runs: readonly DevelopmentRun[], known: Known) =>
  runs.flatMap((run) =>
    run.results.filter(holdsResult).flatMap((result) => {
      const held = otherThanPlanned(run, result, known);
      return held ? { run, result, held } : [];
    }),
  );

/** What was shot at a test point in place of its own charge and powder; null where that was shot, too, or nothing was. */
export function shotInstead(
  { selectedRunIds }: Pick<DevelopmentAnalysis, 'selectedRunIds'>,
  testPointId: string,
  { runs, ...known }: Known & { runs: readonly DevelopmentRun[] },
): HeldInstead | null {
  const held = runs.flatMap((run) =>
    selectedRunIds.includes(run.id)
      ? run.results
          .filter((result) => result.testPointId === testPointId && holdsResult(result))
          .map((result) => otherThanPlanned(run, result, known))
      : [],
  );
  return held.every((each) => each !== null) ? (held[0] ?? null) : null;
}
