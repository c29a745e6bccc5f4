import { clickRadians } from '../../ballistics/angles';
import { type MissingClicks, missingAtZero } from '../../ballistics/missing-at-zero';
import { elevationInWindOf } from '../../ballistics/slope-wind';
import { mountedOn } from '../../records/mounted';
import { remembered } from '../../shared/remembered';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../ledger/ledger-types';
import { effectiveObservationForShot, type ShotResult } from '../ledger/shot-results';
import { isSameSighting, type Sighting } from './sighting';

/** What a load did at the distance that its rifle is zeroed for. */
export interface ZeroResult extends ShotResult {
  missingClicks: MissingClicks;
}

/** The results at this zero of a rifle, with any load; the latest last. */
export const zeroResults = (
  ledger: CalibrationLedger,
  rifleId: string,
  sighting: Sighting,
): readonly ZeroResult[] =>
  resultsAtZero(ledger).filter(
    ({ shot: { snapshot } }) =>
      snapshot.rifle.id === rifleId &&
      isSameSighting({ ...snapshot.calculation.inputs, ...mountedOn(snapshot.rifle) }, sighting),
  );

/** The last result at the zero with the load of this shot, while the rifle was as it was then. */
export const lastZeroResult = (
  ledger: CalibrationLedger,
  { snapshot: { rifle, load, calculation } }: UsedSolutionShotEvent,
): ZeroResult | undefined =>
  zeroResults(ledger, rifle.id, { ...calculation.inputs, ...mountedOn(rifle) }).findLast(
    ({ shot }) => shot.snapshot.load.id === load.id,
  );

const resultsAtZero = remembered((ledger: CalibrationLedger) =>
  ledger.shotEvents
    .flatMap((shot): ZeroResult[] => {
      const observation = effectiveObservationForShot(ledger, shot.id);
      if (!observation?.observedCorrection) return [];
      const { elevation, wind } = observation.observedCorrection;
      const centredRad = { elevation: elevation.radians, wind: wind.radians };
      const missingClicks = missingAtZero(shot, centredRad, {
        shotCount: observation.group.shotCount,
        wasCalm: observation.wasCalm,
      });
      return missingClicks ? [{ shot, observation, missingClicks }] : [];
    })
    .sort((a, b) => (a.shot.usedAt < b.shot.usedAt ? -1 : 1)),
);

/**
 * When the load last went farther away where its clicks alone would have it, and not lower or higher by what it had missed at the
 * zero; empty if it never did. The scope was corrected, or that group was luck.
 */
export function provenSince(ledger: CalibrationLedger, { shot, missingClicks }: ZeroResult): string {
  const missingRad = missingClicks.elevation * clickRadians(shot.snapshot.calculation.inputs);
  // A shot of an earlier day may have been recorded last.
  const later = ledger.shotEvents.reduce<UsedSolutionShotEvent | undefined>(
    (last, each) =>
      each.usedAt > (last ?? shot).usedAt &&
      each.snapshot.load.id === shot.snapshot.load.id &&
      effectiveObservationForShot(ledger, each.id)?.observedCorrection
        ? each
        : last,
    undefined,
  );
  const correction = later && effectiveObservationForShot(ledger, later.id)?.observedCorrection;
  if (!later || !correction) return '';
  const missedRad = correction.elevation.radians - elevationInWindOf(later);
  return Math.abs(missedRad) < Math.abs(missedRad - missingRad) ? later.usedAt : '';
}
