import { remembered } from '../../shared/remembered';
import { findShot, observationsOf } from './ledger-lookup';
import type { CalibrationLedger, DopeObservation, UsedSolutionShotEvent } from './ledger-types';

/** The observations that no other one corrects: a sound chain of corrections leaves exactly one. */
export function uncorrected<
  Observation extends { readonly id: string; readonly supersedesObservationId?: string | null },
>(observations: readonly Observation[]): Observation[] {
  const corrected = new Set(observations.map(({ supersedesObservationId }) => supersedesObservationId));
  return observations.filter(({ id }) => !corrected.has(id));
}

/** The result that counts for a shot; null while it has none. */
export function effectiveObservationForShot(
  ledger: CalibrationLedger,
  shotEventId: string,
): DopeObservation | null {
  const observations = observationsOf(ledger, shotEventId);
  if (observations.length === 0) return null;
  const [effective, ...others] = uncorrected(observations);
  if (effective && others.length === 0) return effective;
  throw new Error(`Shot event ${shotEventId} has an ambiguous observation correction chain.`);
}

/** The shots that still wait for a result: the nearest first, then in the order they were fired. */
export const listPendingObservationShots = remembered(
  (ledger: CalibrationLedger): readonly UsedSolutionShotEvent[] =>
    ledger.shotEvents
      .filter(({ id }) => !effectiveObservationForShot(ledger, id))
      .sort((a, b) => a.target.distanceM - b.target.distanceM || compareTimes(a.usedAt, b.usedAt)),
);

function compareTimes(a: string, b: string): number {
  return a < b ? -1 : Number(a > b);
}

/** A shot and the result that counts for it. */
export interface ShotResult {
  shot: UsedSolutionShotEvent;
  observation: DopeObservation;
}

/** The shot and result that a record names, while that is still the result that counts. */
export function effectiveResult(
  ledger: CalibrationLedger,
  { shotEventId, observationId }: { shotEventId: string; observationId: string },
): ShotResult | null {
  const shot = findShot(ledger, shotEventId);
  const observation = effectiveObservationForShot(ledger, shotEventId);
  return shot && observation?.id === observationId ? { shot, observation } : null;
}

/** Whether a slip in the result can still be mended: what a candidate was fitted or judged by stays as it was. */
export function isCorrectable(
  { calibrationProposals, calibrationWorkflowEvents }: CalibrationLedger,
  observationId: string,
): boolean {
  const isFitted = calibrationProposals.some(({ evidence }) =>
    evidence.some((link) => link.observationId === observationId),
  );
  const isJudgedBy = calibrationWorkflowEvents.some(
    (event) => event.type === 'holdout_evaluated' && event.evaluation.observationIds.includes(observationId),
  );
  return !isFitted && !isJudgedBy;
}
