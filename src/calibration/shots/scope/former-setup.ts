import type { DocumentSettings } from '../../../document/local-data';
import type { ComponentRecord, LoadProfile, RifleProfile } from '../../../records/record-types';
import { barrelOf, isOtherPart, stillHasBarrel } from '../../../records/rifle/barrel';
import { hasSameScope, mountedOn, remountedOn } from '../../../records/rifle/mounted';
import { clickTextOf } from '../../../records/rifle/scope-click';
import { isSameClick } from '../../../records/rifle/sight';
import { otherRoundText } from '../../../records/rounds/former-recipes';
import { isOnlyDayKnown } from '../../../records/shot-time';
import { roundTo } from '../../../shared/numbers';
import { dayText } from '../../../shared/times';
import { rifleLengthText } from '../../../shared/units';
import { listed } from '../../../shared/words';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import type { ShotResult } from '../../ledger/shot-results';
import { isSaidSince, type KnownZeroing, scalesSet, trueSince } from '../zero/zeroing';

type Fired = Pick<UsedSolutionShotEvent, 'snapshot' | 'actualInitialDial'>;

/** What a shot is told beside. */
export interface SetupNow {
  rifle: RifleProfile;
  load?: LoadProfile;
  components?: readonly ComponentRecord[];
}

/** " with scope Longview, barrel Karoo 26 and 41 gr Veld 5": what a shot was fired with, where that is another one by now; or empty. */
export function formerSetupText(
  { snapshot: { rifle, load, fromBox } }: Fired,
  { rifle: now, load: loadNow = load, components = [] }: SetupNow,
  settings: Pick<DocumentSettings, 'distanceUnit'>,
): string {
  const [before, barrel] = [barrelOf(rifle), barrelOf(now)];
  const name = isOtherPart(before, barrel) && components.find(({ id }) => id === before.part)?.name;
  const former = [
    rifle.scope && !hasSameScope(mountedOn(rifle), mountedOn(now)) ? `scope ${rifle.scope}` : [],
    stillHasBarrel(rifle, now)
      ? []
      : name
        ? `barrel ${name}`
        : `a former ${rifleLengthText(before.barrelLengthMm, settings)} barrel`,
    otherRoundText(load, loadNow) || [],
  ].flat();
  const from = fromBox ? ` from “${fromBox.name}”` : '';
  return former.length > 0 ? `${from} with ${listed(former)}` : from;
}

type Clicked = Pick<RifleProfile, 'clickUnit' | 'clickValue'>;

/** "¼ MOA": what one click of a shot was, where the rifle has others by now; or empty. */
export const formerClick = ({ actualInitialDial }: Fired, now: Clicked): string =>
  isSameClick(actualInitialDial, now) ? '' : clickTextOf(actualInitialDial);

/** What one click was on the turret that a result was dialled on, where that is another one by now: whoever reads its clicks has to know. */
export interface ClickThen {
  formerClick?: string;
}

export function withClickThen<Result extends ShotResult>(result: Result, now: Clicked): Result & ClickThen {
  const before = formerClick(result.shot, now);
  return before ? { ...result, formerClick: before } : result;
}

/** Clicks are told as they are dialled now, and whoever remembers others must know. */
export function formerClickText(shot: Fired, now: Clicked): string {
  const before = formerClick(shot, now);
  return before && `Dialled in clicks of ${before}; told in those of now, ${clickTextOf(now)}`;
}

/** From which zero clicks counted, and when. */
interface ZeroThen {
  at: string;
  shot?: Parameters<typeof isSaidSince>[1];
  zeroDistanceM?: number;
}

export const zeroOfShot = (shot: UsedSolutionShotEvent): ZeroThen => ({
  at: shot.usedAt,
  shot,
  zeroDistanceM: shot.snapshot.calculation.inputs.zeroDistanceM,
});

/** Clicks that count from another zero than the rifle has now are none to dial. */
export function formerZeroText(
  { at, shot, zeroDistanceM }: ZeroThen,
  now: Partial<RifleProfile>,
  zeroings: readonly KnownZeroing[],
  isKept = false,
): string {
  if (zeroDistanceM && now.zeroDistanceM && zeroDistanceM !== now.zeroDistanceM) {
    return `, from the ${roundTo(zeroDistanceM, 1)} m zero of that day`;
  }
  const set = scalesSet(zeroings, now);
  if (set?.isPutOn && at && set.at > at) {
    return `, before the scope was put on another rifle on ${dayText(set.at, isKept)}`;
  }
  // With a rifle out of a file comes a word without a load, and nobody has turned its scope since.
  const isZeroedSince = !!set?.loadId && (shot ? isSaidSince(set, shot) : at !== '' && set.at > at);
  if (isZeroedSince) {
    // The first word on a zero tells that the scales read 0, and not since when: an old notebook’s clicks may count from the same.
    const isFirstWord = !!shot && isOnlyDayKnown(shot) && !set.saidBy && !set.replaced;
    return set.shownBy || isFirstWord
      ? ', and the scope may have been turned since'
      : `, before the scope was zeroed on ${dayText(trueSince(set), isKept)}`;
  }
  const { remountedAt = '' } = now;
  // Its owner may have written the change down later than the shot.
  const isOfNow = !!shot && shot.snapshot.rifle.remountedAt === now.remountedAt;
  return at && remountedAt > at && !isOfNow
    ? `, before scope, barrel or mount was changed on ${dayText(remountedOn(now), isKept)}`
    : '';
}
