import type { LocalData } from '../../../document/local-data';
import type { RifleProfile } from '../../../records/record-types';
import { isOnlyDayKnown } from '../../../records/shot-time';
import { rememberedBeside } from '../../../shared/remembered';
import { isMistake } from '../../ledger/standing-shots';
import { distancesSaid, zeroOfShotByNow } from './scope-then';

/** For which distances the rifle is known to have been zeroed, the latest last. */
export const distancesZeroed = rememberedBeside(
  ['calibration', 'zeroings'],
  ({ calibration, zeroings }: LocalData, rifle: RifleProfile) => {
    const shots = calibration.shotEvents.flatMap((shot) => {
      const { id, usedAt: at, snapshot } = shot;
      const zeroDistanceM = zeroOfShotByNow(rifle, shot);
      const isOfRifle = snapshot.rifle.id === rifle.id && !isMistake(calibration, id);
      return isOfRifle ? { at, zeroDistanceM, isOfOneDay: isOnlyDayKnown(shot) } : [];
    });
    const words = distancesSaid(rifle, zeroings).map((word) => ({ ...word, isOfOneDay: false }));
    return [...words, ...shots]
      .filter(({ zeroDistanceM }) => zeroDistanceM > 0)
      .sort((one, other) => one.at.localeCompare(other.at));
  },
);

/** For which distance a rifle was zeroed at that time: what was last known by then, and before anything was, the first that is. */
export function distanceZeroedAt(document: LocalData, rifle: RifleProfile, at: string): number {
  const known = distancesZeroed(document, rifle).filter(({ isOfOneDay }) => !isOfOneDay);
  return (known.findLast((each) => each.at <= at) ?? known[0] ?? rifle).zeroDistanceM;
}
