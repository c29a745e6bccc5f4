import { RADIANS_PER_MOA } from '../../ballistics/angles';
import { isNearlyAt, LEAST_MISS_MOA } from '../../ballistics/missing-at-zero';
import { missedInAnyWind } from '../../ballistics/slope-wind';
import type { LocalData } from '../../document/local-data';
import { isMeasuredVelocity } from '../../records/provenance';
import { storedText } from '../../shared/units';
import { findShot } from '../ledger/ledger-lookup';
import { effectiveObservationForShot } from '../ledger/shot-results';
import { isOtherVelocity } from '../profiles/calibrated-values';
import { flightLedger } from './flight-ledger';
import { zeroOfLoad } from './zero-of-load';

/** A miss beyond the zero that a wrong velocity explains, of a load whose velocity nobody has measured. */
interface VelocityDoubt {
  side: 'low' | 'high';
  muzzleVelocityFps: number;
  /** Nobody had entered the air either. */
  isAirOpen: boolean;
}

export function velocityDoubt(document: LocalData, shotEventId: string): VelocityDoubt | null {
  const ledger = flightLedger(document);
  const shot = findShot(ledger, shotEventId);
  const centred = effectiveObservationForShot(ledger, shotEventId)?.observedCorrection;
  if (!shot || !centred) return null;
  const { calculation, load, unmeasured } = shot.snapshot;
  const { muzzleVelocityFps, zeroDistanceM } = calculation.inputs;
  const { distanceM } = shot.target;
  if (distanceM < zeroDistanceM || isNearlyAt(distanceM, zeroDistanceM)) return null;
  const missedMoa = missedInAnyWind(shot, centred.elevation.radians) / RADIANS_PER_MOA;
  if (Math.abs(missedMoa) < LEAST_MISS_MOA) return null;
  const now = document.loads.find(({ id }) => id === load.id);
  if (!now || isOtherVelocity(now.muzzleVelocityFps, muzzleVelocityFps)) return null;
  if (isMeasuredVelocity({ loadId: load.id, muzzleVelocityFps }, document.chronographSessions)) return null;
  // That is the first thing to mend, and explains this miss, too.
  const zero = zeroOfLoad(document, calculation);
  if (zero?.state === 'misses' && zero.result.missingClicks.elevation !== 0) return null;
  const isAirOpen = !!unmeasured?.examples.some(
    (field) => field === 'temperatureC' || field === 'pressureHpa',
  );
  return { side: missedMoa > 0 ? 'low' : 'high', muzzleVelocityFps, isAirOpen };
}

/** Beside a solution, where the clicks that would have hit stand already. */
export const unmeasuredText = ({ muzzleVelocityFps }: VelocityDoubt): string =>
  `Is ${storedText(muzzleVelocityFps, 'fps')} right? No chronograph session says so.`;

/** What a saved result says of it. */
export const velocityDoubtText = ({ side, muzzleVelocityFps, isAirOpen }: VelocityDoubt): string =>
  `A ${side === 'low' ? 'slower' : 'faster'} bullet hits ${side} like this, and no chronograph session gave this load its ${storedText(muzzleVelocityFps, 'fps')}. Measure or correct the muzzle velocity first: if it is wrong, so are the clicks at every distance beyond the zero.${isAirOpen ? ` ${side === 'low' ? 'Denser' : 'Thinner'} air does the same, and nobody had entered that of this shot.` : ''}`;
