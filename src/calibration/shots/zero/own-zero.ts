import { clickRadians } from '../../../ballistics/angles';
import type { ZeroAtmosphere } from '../../../ballistics/firing-solution-types';
import { withoutZeroMiss } from '../../../ballistics/slope-wind';
import { asZeroedIn, isZeroAirOther } from '../../../ballistics/zero-air';
import { findShot } from '../../ledger/ledger-lookup';
import type { CalibrationLedger, DopeObservation, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import type { ShotResult } from '../../ledger/shot-results';

interface ToldResult extends ShotResult {
  laterOfFew?: ShotResult;
}

interface OwnZero {
  ledger: CalibrationLedger;
  /** The same result as it is stored, with what is told of it. */
  asStored<Told extends ToldResult>(told: Told): Told;
}

/** What is known by now of a load's zero: what it misses there, and in which air that was found. */
interface KnownZero {
  missingRad: number;
  air?: ZeroAtmosphere;
}

/**
 * A load's results as if the scales read 0 where it hits at the zero. What it misses by there is the same angle at every distance;
 * only the rest is its flight's, and grows. A shot may have been solved before anybody knew in which air its zero was found.
 */
export function ownZeroOf(
  ledger: CalibrationLedger,
  { missingRad, air }: KnownZero,
  isOfThisZero: (shot: UsedSolutionShotEvent) => boolean,
): OwnZero {
  const ofThisZero = ledger.shotEvents.filter(isOfThisZero);
  const isOtherAir = ({ snapshot }: UsedSolutionShotEvent) =>
    air !== undefined && isZeroAirOther(snapshot.calculation, air);
  if (missingRad === 0 && !ofThisZero.some(isOtherAir)) return { ledger, asStored: (told) => told };
  const moved = new Map(ofThisZero.map((shot) => [shot.id, shot]));
  const movedResult = (result: DopeObservation): DopeObservation => {
    const { observedCorrection: centred, shotEventId } = result;
    const shot = moved.get(shotEventId);
    if (!centred || !shot) return result;
    const clicks = centred.elevation.clicks - missingRad / clickRadians(shot.actualInitialDial);
    return { ...result, observedCorrection: { ...centred, elevation: { ...centred.elevation, clicks } } };
  };
  const stored = <Result extends ShotResult>(result: Result): Result => ({
    ...result,
    shot: findShot(ledger, result.shot.id) ?? result.shot,
    observation: ledger.dopeObservations.find(({ id }) => id === result.observation.id) ?? result.observation,
  });
  return {
    ledger: {
      ...ledger,
      shotEvents: ledger.shotEvents.map((shot) =>
        moved.has(shot.id) ? zeroedIn(withoutZeroMiss(shot, missingRad), air) : shot,
      ),
      dopeObservations: ledger.dopeObservations.map(movedResult),
    },
    asStored: (told) => ({
      ...stored(told),
      ...(told.laterOfFew && { laterOfFew: stored(told.laterOfFew) }),
    }),
  };
}

function zeroedIn(shot: UsedSolutionShotEvent, air?: ZeroAtmosphere): UsedSolutionShotEvent {
  const { snapshot } = shot;
  return air
    ? { ...shot, snapshot: { ...snapshot, calculation: asZeroedIn(snapshot.calculation, air) } }
    : shot;
}
