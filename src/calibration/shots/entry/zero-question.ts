import { wholeClicks } from '../../../ballistics/angles';
import { elevationInWindOf } from '../../../ballistics/slope-wind';
import type { Question } from '../../../core/asking';
import type { LocalData } from '../../../document/local-data';
import { isSameMounted, mountedOn } from '../../../records/rifle/mounted';
import { isOnlyDayKnown } from '../../../records/shot-time';
import { isNearlyAt } from '../../../shared/near';
import { distanceText } from '../../../shared/units';
import { counted } from '../../../shared/words';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { apartFrom } from '../learned/expected-centre';
import { showsZero } from '../scope/zero-shown';
import type { SeenHit } from './entered-hit';

/** Asks whether the scope of a rifle is zeroed elsewhere than its record says, and where. */
export interface OtherZero extends Question {
  zeroDistanceM: number;
  /** The answer that it is as recorded. */
  asRecorded: string;
}

/**
 * A group that is centred with the scales at 0 shows where the scope is zeroed. Where the record has another distance, as after a new scope, all
 * clicks are wrong by what lies between. Null where it says the same, or chance may have done it.
 */
export function zeroQuestion(
  { rifles, settings }: Pick<LocalData, 'rifles' | 'settings'>,
  shot: UsedSolutionShotEvent,
  hit: SeenHit | null,
): OtherZero | null {
  const { snapshot, target, actualInitialDial: dial } = shot;
  const { distanceM } = target;
  const rifle = rifles.find(({ id }) => id === snapshot.rifle.id);
  if (!rifle || !hit?.observedCorrection || !showsZero(shot, hit) || isOnlyDayKnown(shot)) return null;
  const { zeroDistanceM } = snapshot.calculation.inputs;
  // A far zero moves with the air, and stays one.
  if (isNearlyAt(distanceM, zeroDistanceM)) return null;
  const isOfNow =
    isNearlyAt(zeroDistanceM, rifle.zeroDistanceM) &&
    isSameMounted(mountedOn(snapshot.rifle), mountedOn(rifle));
  const askedRad = elevationInWindOf(shot);
  const asked = [{ rad: askedRad, openRad: 0, levelWindRad: 0 }];
  const isChance =
    apartFrom(hit.observedCorrection.elevation.radians, asked, hit.group ?? {}, distanceM) <= 1;
  if (!isOfNow || isChance) return null;
  const clicks = wholeClicks(askedRad, dial);
  const [here, there] = [distanceM, zeroDistanceM].map((each) => distanceText(each, settings));
  const beside = `${counted(Math.abs(clicks), 'click')} ${clicks > 0 ? 'low' : 'high'}`;
  return {
    zeroDistanceM: distanceM,
    title: `Is the scope zeroed at ${here}?`,
    message: `With the turret at 0, this group was centred there. The rifle’s record says that the scope is zeroed at ${zeroDistanceM} m, and then it goes ${beside} at ${distanceM} m. All clicks count from the zero.`,
    confirm: `ZEROED AT ${here}`.toUpperCase(),
    asRecorded: `ZEROED AT ${there}`.toUpperCase(),
  };
}
