import { clickRadians } from '../../../ballistics/angles';
import { radToCentre } from '../../../ballistics/missing-at-zero';
import { elevationInWindOf, withoutZeroMiss } from '../../../ballistics/slope-wind';
import { againstSpinDriftRad } from '../../../ballistics/spin-drift';
import { isNearlyAt } from '../../../shared/near';
import type { CalibrationLedger } from '../../ledger/ledger-types';
import { effectiveObservationForShot, type ShotResult } from '../../ledger/shot-results';
import { shotsBetween, type ZeroResult } from './zero-results';

/**
 * The last hit farther away, if it was dialled with what the load misses at the zero: its shooter hadn’t zeroed the scope by then. At the
 * zero itself, whoever is about to zero it dials the same.
 */
export function hitWithMissDialled(
  ledger: CalibrationLedger,
  zero: ZeroResult,
  since: string,
): ShotResult | undefined {
  const last = shotsBetween(ledger, zero, since)
    .flatMap((shot) => {
      const observation = effectiveObservationForShot(ledger, shot.id);
      if (!observation) return [];
      const wasDialled = wasMissDialled(zero, { shot, observation });
      return wasDialled === null ? [] : { shot, observation, wasDialled };
    })
    .at(-1);
  return last?.wasDialled ? last : undefined;
}

/** Null where it hit by neither these clicks nor those without the miss. */
function wasMissDialled({ missingClicks }: ZeroResult, { shot, observation }: ShotResult): boolean | null {
  const { calculation, rifle } = shot.snapshot;
  const { actualInitialDial: dial } = shot;
  const { observedCorrection } = observation;
  if (!observedCorrection || isNearlyAt(calculation.distanceM, calculation.inputs.zeroDistanceM)) return null;
  const missingRad = radToCentre(missingClicks);
  const clickRad = clickRadians(dial);
  const solvedRad = {
    elevation: elevationInWindOf(withoutZeroMiss(shot, missingRad.elevation)),
    wind: calculation.windageRadSigned + againstSpinDriftRad(calculation, rifle.twistDirection),
  };
  const told = (['elevation', 'wind'] as const).flatMap((turret) => {
    const dialled = dial[`${turret}Clicks`];
    const isHit =
      Math.abs(observedCorrection[turret].clicks - dialled) * clickRad <= Math.abs(missingRad[turret]) / 2;
    if (missingRad[turret] === 0 || !isHit) return [];
    const addedRad = dialled * clickRad - solvedRad[turret];
    const isDialled = (rad: number) => Math.abs(addedRad - rad) < clickRad;
    return isDialled(missingRad[turret]) ? true : isDialled(0) ? false : [];
  });
  return told.length === 0 ? null : !told.includes(false);
}
