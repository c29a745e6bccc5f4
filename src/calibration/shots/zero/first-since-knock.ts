import { centreSpreadRad } from '../../../ballistics/group-centre';
import { radToCentre } from '../../../ballistics/missing-at-zero';
import { elevationInWindOf } from '../../../ballistics/slope-wind';
import type { CalibrationLedger } from '../../ledger/ledger-types';
import { effectiveObservationForShot } from '../../ledger/shot-results';
import { USUAL_VELOCITY } from '../learned/causes-of-miss';
import { shotsBetween, type ZeroResult } from './zero-results';

/**
 * A load that misses at the zero was known to go otherwise until `since`: its first shot after the scope was moved, as far as those between tell.
 * They lie where either zero has them, beside what the load’s flight misses by at all of them; unless some speak for an earlier knock, that came last.
 */
export function firstSinceKnock(ledger: CalibrationLedger, miss: ZeroResult, since: string): string {
  const missingRad = radToCentre(miss.missingClicks).elevation;
  const between = shotsBetween(ledger, miss, since, miss.shot.usedAt).flatMap((shot) => {
    const { observedCorrection, group } = effectiveObservationForShot(ledger, shot.id) ?? {};
    if (!observedCorrection) return [];
    const askedRad = elevationInWindOf(shot);
    const missedRad = observedCorrection.elevation.radians - askedRad;
    return {
      at: shot.usedAt,
      askedRad,
      missedRad,
      weight: centreSpreadRad(group!, shot.target.distanceM) ** -2,
    };
  });
  /** How far they lie from there if the scope was moved after so many of them. */
  const oddnessOf = (count: number): number => {
    let [oddness, alike, shared] = [0, USUAL_VELOCITY ** -2, 0];
    for (const [index, { askedRad, missedRad, weight }] of between.entries()) {
      const zeroRad = index < count ? 0 : missingRad;
      oddness += weight * (missedRad - zeroRad) ** 2;
      shared += weight * (missedRad - zeroRad) * askedRad;
      alike += weight * askedRad ** 2;
    }
    return oddness - shared ** 2 / alike;
  };
  const counts = [...between.keys(), between.length].reverse();
  const count = counts.reduce((least, each) => (oddnessOf(each) < oddnessOf(least) ? each : least));
  return between[count]?.at ?? miss.shot.usedAt;
}
