import { leastMissRad, type SeenGroup } from '../../../ballistics/group-centre';
import type { RifleProfile } from '../../../records/record-types';
import { firedAt, isOnlyDayKnown } from '../../../records/shot-time';
import { isNearlyAt } from '../../../shared/near';
import type { CalibrationLedger, DopeObservation, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { effectiveObservationForShot } from '../../ledger/shot-results';

/** Since when a scope is zeroed at a distance. */
export interface ZeroedAt {
  at: string;
  zeroDistanceM: number;
}

interface SeenCentre extends Pick<DopeObservation, 'observedCorrection'> {
  group?: SeenGroup;
}

/** Fewer go there by chance. */
const SHOTS_THAT_SHOW = 3;

/** Whether a group was centred with the turret's scale at 0: its scope is zeroed there, whatever the record says. */
export const showsZero = (
  { actualInitialDial: dial, target }: UsedSolutionShotEvent,
  { observedCorrection: centred, group = {} }: SeenCentre,
): boolean =>
  dial.elevationClicks === 0 &&
  !!centred &&
  (group.shotCount ?? 0) >= SHOTS_THAT_SHOW &&
  Math.abs(centred.elevation.radians) <= leastMissRad(group, target.distanceM);

/**
 * Whoever corrects the zero distance in a rifle's record may have zeroed the scope there long before: groups show since when, and others until
 * when it was zeroed where the record had it. Undefined where none tells more than the record.
 */
export function distancesShown(ledger: CalibrationLedger, rifle: RifleProfile): ZeroedAt[] | undefined {
  const isAtNow = (distanceM: number) => isNearlyAt(distanceM, rifle.zeroDistanceM);
  const writtenOf = ({ snapshot }: UsedSolutionShotEvent) => snapshot.calculation.inputs.zeroDistanceM;
  const firedAt0 = ledger.shotEvents.filter(
    ({ snapshot, actualInitialDial }) =>
      snapshot.rifle.id === rifle.id && actualInitialDial.elevationClicks === 0,
  );
  // Most records have said the same all the time.
  if (firedAt0.every((shot) => isAtNow(writtenOf(shot)))) return undefined;
  const shown = firedAt0.flatMap((shot) => {
    const { distanceM } = shot.target;
    const zeroDistanceM = isAtNow(distanceM) ? rifle.zeroDistanceM : writtenOf(shot);
    if (!isNearlyAt(distanceM, zeroDistanceM) || isOnlyDayKnown(shot)) return [];
    const result = effectiveObservationForShot(ledger, shot.id);
    if (!result || !showsZero(shot, result)) return [];
    // The group itself counts from there.
    const at = new Date(Date.parse(firedAt(shot)) - 1).toISOString();
    return { at, zeroDistanceM, isNews: !isNearlyAt(zeroDistanceM, writtenOf(shot)) };
  });
  return shown.some(({ isNews }) => isNews) ? shown : undefined;
}
