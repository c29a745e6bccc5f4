import { leastMissRad } from '../../../ballistics/group-centre';
import { elevationInWindOf, missedInAnyWind } from '../../../ballistics/slope-wind';
import type { LocalData } from '../../../document/local-data';
import { firedAt } from '../../../records/shot-time';
import { isOtherVelocity } from '../../../records/velocity/other-velocity';
import { isNearlyAt } from '../../../shared/near';
import { dayText } from '../../../shared/times';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import type { ShotResult } from '../../ledger/shot-results';
import { flightLedger } from '../flight-ledger';
import { lastHitWithAny } from '../zero/found-at-zero';
import { zeroedAt } from '../zero/last-zeroed';
import { type ZeroOfLoad, zeroOfLoad } from '../zero/zero-of-load';
import { missedBesideWindRad } from './read-sideways';
import { isNoGroup, resultsFor } from './told-miss';
import { isOfWarmerPowder } from './unsolved-air';

/**
 * Why a shot at the zero comes first after a miss farther away: it is told beside all clicks that the load isn’t confirmed there, it was
 * never seen to hit anywhere, or the scope may have moved since.
 */
export type OpenZero = 'unconfirmed' | 'never seen' | 'moved' | null;

/** What else may have made a group miss. */
interface OtherCauses {
  /** Nobody has measured the load’s velocity, or another one than it has. */
  isVelocityOpen?: boolean;
  /** The miss is so small that G7 or air may have done it, too. */
  isOfFlight?: boolean;
}

/** A scope that is off misses at every distance, and a shot at the zero costs less than a velocity that was right. */
export function openZeroOf(
  document: LocalData,
  missed: ShotResult,
  { isVelocityOpen = false, isOfFlight = false }: OtherCauses = {},
): OpenZero {
  const { shot } = missed;
  const { calculation } = shot.snapshot;
  const zero = zeroOfLoad(document, calculation);
  if (zero?.state === 'unknown' && !zero.inOpenWind) return 'unconfirmed';
  const load = document.loads.find(({ id }) => id === calculation.loadId);
  const results = load ? resultsFor(flightLedger(document), calculation, load, '') : [];
  const hits = results.filter((result) => hitBefore(result, shot));
  // A hit farther away tells of the zero, too.
  const seenAt = heightSeenAt(zero) || (hits[0] ? firedAt(hits[0].shot) : '');
  if (!seenAt) return 'never seen';
  const missedAt = firedAt(shot);
  // A scope that another load hits with wasn’t moved until then, either.
  const settledAt = [seenAt, lastHitWithAny(document, calculation)].sort().at(-1)!;
  if (settledAt > missedAt) return null;
  // No velocity moves a group sideways.
  if (missedBesideWindRad(missed) !== 0) return 'moved';
  // Of a load that never flew so far as calculated, a velocity is the likelier reason on the day of a hit, or where the miss is small.
  const isFlightOpen =
    isVelocityOpen && !hits.some((hit) => isAsFar(hit, shot.target) && !isOfPowder(hit, missed));
  const isOfVelocity = isOfFlight || dayText(seenAt) === dayText(missedAt);
  if (isFlightOpen && isOfVelocity) return null;
  const zeroed = zeroedAt(document, calculation);
  const wasFlight = results.some(
    (result) => result.shot.usedAt > zeroed && firedAt(result.shot) < settledAt && flewAlike(result, missed),
  );
  return wasFlight ? null : 'moved';
}

/** Whether it went as high or low before, for its angle: so it flies, and its scope is where it was. */
function flewAlike(result: ShotResult, missed: ShotResult): boolean {
  const { distanceM, inputs } = result.shot.snapshot.calculation;
  const isFarther = distanceM > inputs.zeroDistanceM && !isNearlyAt(distanceM, inputs.zeroDistanceM);
  return isFarther && !isNoGroup(result) && shareMissed(result) / shareMissed(missed) > 1 / 2;
}

const shareMissed = ({ shot, observation }: ShotResult): number =>
  missedInAnyWind(shot, observation.observedCorrection!.elevation.radians) /
  shot.snapshot.calculation.elevationRadSigned;

/** Whether the clicks for that velocity were right before. */
function hitBefore({ shot, observation }: ShotResult, missed: UsedSolutionShotEvent): boolean {
  const velocityOf = ({ snapshot }: UsedSolutionShotEvent) => snapshot.calculation.inputs.muzzleVelocityFps;
  const missedRad = observation.observedCorrection!.elevation.radians - elevationInWindOf(shot);
  return (
    shot.usedAt < missed.usedAt &&
    !isOtherVelocity(velocityOf(shot), velocityOf(missed)) &&
    Math.abs(missedRad) < leastMissRad()
  );
}

const isAsFar = ({ shot: { target } }: ShotResult, { distanceM }: UsedSolutionShotEvent['target']): boolean =>
  target.distanceM > distanceM || isNearlyAt(target.distanceM, distanceM);

/** Whether powder that had another warmth explains why a load misses that had hit: that hit then tells nothing of the scope of now. */
function isOfPowder({ shot: hit }: ShotResult, { shot, observation }: ShotResult): boolean {
  const snapshots = [hit.snapshot, shot.snapshot];
  if (snapshots.some(({ unmeasured }) => unmeasured?.examples.includes('temperatureC'))) return false;
  const [then = 0, now = 0] = snapshots.map(({ environment }) => environment.temperatureC);
  const missedRad = missedInAnyWind(shot, observation.observedCorrection!.elevation.radians);
  return isOfWarmerPowder(shot.snapshot.calculation, now - then, missedRad);
}

/** When the load was last known to hit at the right height at the zero; empty where no shot or word says so. */
function heightSeenAt(zero: ZeroOfLoad | null): string {
  if (zero?.state === 'hits') return zero.since;
  const result = zero?.state === 'misses' ? zero.result : zero?.inOpenWind;
  return result && 'shot' in result ? firedAt(result.shot) : '';
}
