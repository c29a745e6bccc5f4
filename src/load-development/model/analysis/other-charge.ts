import { roundCharges } from '../plans/round-charge';
import type { DevelopmentAnalysis } from '../records/outcome-types';
import type { DevelopmentRevision } from '../records/plan-types';
import type { DevelopmentPointResult, DevelopmentRun } from '../records/run-types';
import { heldInstead } from '../runs/held-charge';
import type { DevelopmentQuantity } from '../values/quantity';
import { holdsResult } from './run-evidence';

// What rounds with another charge have shown says nothing of their test point.

interface Known {
  revisions?: readonly DevelopmentRevision[];
}

function otherChargeIn(
  { revisionId, stepId }: DevelopmentRun,
  result: DevelopmentPointResult,
  { revisions }: Known,
): DevelopmentQuantity | null {
  if (!result.heldGrains) return null;
  const revision = revisions?.find(({ id }) => id === revisionId);
  const step = revision?.steps.find(({ id }) => id === stepId);
  const rounds = revision && step ? roundCharges(revision, step) : [];
  return heldInstead(result, rounds.find(({ point }) => point.id === result.testPointId)?.mayHold);
}

export const ofOtherCharge = (runs: readonly DevelopmentRun[], known: Known) =>
  runs.flatMap((run) =>
    run.results
      .filter((result) => holdsResult(result) && otherChargeIn(run, result, known))
      .map((result) => ({ run, result })),
  );

/** The charge that was shot at a test point in place of its own; null where that was shot, too, or nothing was. */
export function shotInstead(
  { selectedRunIds }: Pick<DevelopmentAnalysis, 'selectedRunIds'>,
  testPointId: string,
  { runs, ...known }: Known & { runs: readonly DevelopmentRun[] },
): DevelopmentQuantity | null {
  const held = runs.flatMap((run) =>
    selectedRunIds.includes(run.id)
      ? run.results
          .filter((result) => result.testPointId === testPointId && holdsResult(result))
          .map((result) => otherChargeIn(run, result, known))
      : [],
  );
  return held.every((charge) => charge !== null) ? (held[0] ?? null) : null;
}
