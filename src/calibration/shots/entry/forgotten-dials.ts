import { clickRadians } from '../../../ballistics/angles';
import { isSameMounted, mountedOn } from '../../../records/rifle/mounted';
import { markedClick } from '../../../records/rifle/scope-click';
import { firedOn, isOnlyDayKnown } from '../../../records/shot-time';
import { roundTo } from '../../../shared/numbers';
import type { CalibrationLedger, InitialDial, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { effectiveObservationForShot } from '../../ledger/shot-results';
import { isMistake } from '../../ledger/standing-shots';
import type { ActualDial } from './actual-dial';

/** What turrets stand at that nobody has turned, or that were turned the wrong way. */
export interface ForgottenDial extends ActualDial {
  /** The distance that it was for. */
  asAtM?: number;
}

/** So much of the clicks between two dials may be the load’s own miss. */
const OPEN_SHARE = 0.2;

/** How far apart two dials send a group, if what is left may be the load’s. */
export const isTurnedBy = (
  leftRad: number,
  recorded: Pick<InitialDial, keyof ActualDial | 'clickUnit' | 'clickValue'>,
  { elevationClicks }: ForgottenDial,
): boolean =>
  Math.abs(leftRad) <=
  OPEN_SHARE * Math.abs(elevationClicks - recorded.elevationClicks) * clickRadians(recorded);

/** Where the turrets may have stood in place of the dial that a shot was recorded with. */
export function forgottenDials(ledger: CalibrationLedger, shot: UsedSolutionShotEvent): ForgottenDial[] {
  const { elevationClicks, windClicks } = shot.actualInitialDial;
  return [
    leftFromBefore(ledger, shot) ?? [],
    { elevationClicks: 0, windClicks: 0 },
    { elevationClicks: -elevationClicks, windClicks },
  ].flat();
}

/** The clicks of a turret that was recorded as it reads: 1.2 on one of tenths is 12 clicks. */
export function dialsRead({
  actualInitialDial,
}: Pick<UsedSolutionShotEvent, 'actualInitialDial'>): ActualDial[] {
  const [elevationClicks, windClicks] = (['elevationClicks', 'windClicks'] as const).map((turret) => {
    const recorded = actualInitialDial[turret];
    const read = roundTo(recorded / markedClick(actualInitialDial), 6);
    return Number.isInteger(read) ? read : recorded;
  }) as [number, number];
  return elevationClicks === actualInitialDial.elevationClicks ? [] : [{ elevationClicks, windClicks }];
}

/** Undefined where nobody knows what was fired before it on that day, with the same scope. */
function leftFromBefore(ledger: CalibrationLedger, shot: UsedSolutionShotEvent): ForgottenDial | undefined {
  const { rifle } = shot.snapshot;
  if (isOnlyDayKnown(shot)) return undefined;
  const before = ledger.shotEvents.findLast(
    (each) =>
      each.usedAt < shot.usedAt &&
      each.snapshot.rifle.id === rifle.id &&
      firedOn(each) === firedOn(shot) &&
      !isOnlyDayKnown(each) &&
      !isMistake(ledger, each.id),
  );
  if (!before || !isSameMounted(mountedOn(before.snapshot.rifle), mountedOn(rifle))) return undefined;
  const { rawEvidence } = effectiveObservationForShot(ledger, before.id) ?? {};
  const { elevationClicks, windClicks } = before.actualInitialDial;
  const asAtM = before.target.distanceM;
  return rawEvidence?.method === 'dialled_to_centre'
    ? {
        asAtM,
        elevationClicks: rawEvidence.elevation.finalClicks,
        windClicks: rawEvidence.wind.finalClicks,
      }
    : { asAtM, elevationClicks, windClicks };
}
