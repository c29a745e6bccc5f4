import { RADIANS_PER_MOA } from '../../ballistics/angles';
import { isNearlyAt, LEAST_MISS_MOA } from '../../ballistics/missing-at-zero';
import { missedInAnyWind } from '../../ballistics/slope-wind';
import type { LocalData } from '../../document/local-data';
import { gapText, isOtherVelocity, type VelocityGap, velocityGap } from '../../records/provenance';
import { markedClick } from '../../records/scope-click';
import { storedText } from '../../shared/units';
import { findShot } from '../ledger/ledger-lookup';
import { effectiveObservationForShot } from '../ledger/shot-results';
import { flightLedger } from './flight-ledger';
import { zeroOfLoad } from './zero-of-load';

/** A miss beyond the zero that a wrong velocity explains, of a load whose velocity nobody has measured. */
interface VelocityDoubt {
  side: 'low' | 'high';
  muzzleVelocityFps: number;
  gap: VelocityGap;
  /** Where nobody knows yet how high the load hits at the zero; null once that is known. */
  openZeroM: number | null;
  /** Nobody had entered the air either. */
  isAirOpen: boolean;
  /** Nor does the rifle's click say that somebody has measured it. */
  isClickOpen: boolean;
}

export function velocityDoubt(document: LocalData, shotEventId: string): VelocityDoubt | null {
  const ledger = flightLedger(document);
  const shot = findShot(ledger, shotEventId);
  const centred = effectiveObservationForShot(ledger, shotEventId)?.observedCorrection;
  if (!shot || !centred) return null;
  const { calculation, load, unmeasured } = shot.snapshot;
  const { zeroDistanceM } = calculation.inputs;
  const { distanceM } = shot.target;
  if (distanceM < zeroDistanceM || isNearlyAt(distanceM, zeroDistanceM)) return null;
  const missedMoa = missedInAnyWind(shot, centred.elevation.radians) / RADIANS_PER_MOA;
  if (Math.abs(missedMoa) < LEAST_MISS_MOA) return null;
  // It may have been measured since, and be a little another one.
  const muzzleVelocityFps = document.loads.find(({ id }) => id === load.id)?.muzzleVelocityFps;
  if (!muzzleVelocityFps || isOtherVelocity(muzzleVelocityFps, calculation.inputs.muzzleVelocityFps)) {
    return null;
  }
  const rifle = document.rifles.find(({ id }) => id === calculation.rifleId);
  const gap = velocityGap({ loadId: load.id, muzzleVelocityFps }, document.chronographSessions, rifle);
  if (!gap) return null;
  // That is the first thing to mend, and explains this miss, too.
  const zero = zeroOfLoad(document, calculation);
  if (zero?.state === 'misses' && zero.result.missingClicks.elevation !== 0) return null;
  const isZeroOpen = zero?.state === 'unknown' && !zero.inOpenWind;
  const isAirOpen = !!unmeasured?.examples.some(
    (field) => field === 'temperatureC' || field === 'pressureHpa',
  );
  const isClickOpen = markedClick(calculation.inputs) === calculation.inputs.clickValue;
  return {
    side: missedMoa > 0 ? 'low' : 'high',
    muzzleVelocityFps,
    gap,
    openZeroM: isZeroOpen ? zeroDistanceM : null,
    isAirOpen,
    isClickOpen,
  };
}

/** Beside a solution, where the clicks that would have hit stand already. */
export function unmeasuredText({ side, muzzleVelocityFps, gap, isClickOpen }: VelocityDoubt): string {
  const why =
    gap === 'never measured' ? 'No chronograph session says so.' : 'It was measured with another barrel.';
  const velocity = `Is ${storedText(muzzleVelocityFps, 'fps')} right? ${why}`;
  return isClickOpen
    ? `${velocity} The scope may also track ${side === 'low' ? 'short' : 'long'}.`
    : velocity;
}

/** What a saved result says of it. */
export function velocityDoubtText({
  side,
  muzzleVelocityFps,
  gap,
  openZeroM,
  isAirOpen,
  isClickOpen,
}: VelocityDoubt): string {
  const [bullet, clicks, air] = side === 'low' ? ['slower', 'less', 'Denser'] : ['faster', 'more', 'Thinner'];
  const isZeroOpen = openZeroM !== null;
  return [
    isZeroOpen &&
      `The ${openZeroM} m zero is not confirmed with this load. Shoot there first: a load that hits ${side} at the zero does so at every distance.`,
    `A ${bullet} bullet hits ${side} like this${isZeroOpen ? ', too' : ''}, and ${gapText(gap, muzzleVelocityFps)}. Measure or correct the muzzle velocity ${isZeroOpen ? 'next' : 'first'}: if it is wrong, so are the clicks at every distance beyond the zero.`,
    isClickOpen &&
      `A scope whose clicks move ${clicks} than they say does the same: a SCOPE TRACKING sheet shows it.`,
    isAirOpen && `${air} air does the same, and nobody had entered that of this shot.`,
  ]
    .filter(Boolean)
    .join(' ');
}
