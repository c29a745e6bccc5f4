import { withoutZeroMiss } from '../../ballistics/slope-wind';
import { findShot } from '../ledger/ledger-lookup';
import type { CalibrationLedger, DopeObservation, UsedSolutionShotEvent } from '../ledger/ledger-types';
import type { ShotResult } from '../ledger/shot-results';
import type { RepeatedMiss } from './told-miss';

interface OwnZero {
  ledger: CalibrationLedger;
  /** What these results say, as the turret reads it. */
  onScales(miss: RepeatedMiss): RepeatedMiss;
}

/**
 * A load's results as if the scales read 0 where it hits at the zero. What it misses by there is the same angle at every distance;
 * only the rest is its flight's, and grows.
 */
export function ownZeroOf(
  ledger: CalibrationLedger,
  missingClicks: number,
  isOfThisZero: (shot: UsedSolutionShotEvent) => boolean,
): OwnZero {
  if (missingClicks === 0) return { ledger, onScales: (miss) => miss };
  const movedResult = (result: DopeObservation): DopeObservation => {
    const { observedCorrection: centred } = result;
    if (!centred) return result;
    const elevation = { ...centred.elevation, clicks: centred.elevation.clicks - missingClicks };
    return { ...result, observedCorrection: { ...centred, elevation } };
  };
  const moved = new Set(ledger.shotEvents.filter(isOfThisZero).map(({ id }) => id));
  const asStored = <Result extends ShotResult>(result: Result): Result => ({
    ...result,
    shot: findShot(ledger, result.shot.id) ?? result.shot,
    observation: ledger.dopeObservations.find(({ id }) => id === result.observation.id) ?? result.observation,
  });
  return {
    ledger: {
      ...ledger,
      shotEvents: ledger.shotEvents.map((shot) =>
        moved.has(shot.id) ? withoutZeroMiss(shot, missingClicks) : shot,
      ),
      dopeObservations: ledger.dopeObservations.map((result) =>
        moved.has(result.shotEventId) ? movedResult(result) : result,
      ),
    },
    onScales(miss) {
      const [least, most] = miss.neededClicks ?? [];
      const isKnown = least !== undefined && most !== undefined;
      return {
        ...asStored(miss),
        ...(miss.laterOfFew && { laterOfFew: asStored(miss.laterOfFew) }),
        neededClicks: isKnown ? [least + missingClicks, most + missingClicks] : null,
      };
    },
  };
}
