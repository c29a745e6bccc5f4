import { clickRadians } from '../../ballistics/angles';
import { leastMissRad } from '../../ballistics/group-centre';
import { missedInAnyWind } from '../../ballistics/slope-wind';
import type { LocalData } from '../../document/local-data';
import { WORST_TRACKING } from '../../records/rifle/scope-click';
import { isNearlyAt } from '../../shared/near';
import { remembered } from '../../shared/remembered';
import { isTrackingSheet } from '../../targets/calibration/tracking-sheet';
import type { CalibrationLedger, DopeObservation, UsedSolutionShotEvent } from '../ledger/ledger-types';
import { effectiveObservationForShot } from '../ledger/shot-results';
import { hadForgottenDial } from '../ledger/standing-shots';

type Sheets = Pick<LocalData, 'calibration' | 'targetPhotoWorkspace'>;

/** The tracking sheets, printed or planned: whoever shoots at one tries the turret, and doesn't mean to hit the centre. */
export const turretTests = ({ calibration, targetPhotoWorkspace }: Sheets): ReadonlySet<string> =>
  testsAmong(targetPhotoWorkspace.printedTargets)(calibration.rangeDays);

const testsAmong = remembered((printed: Sheets['targetPhotoWorkspace']['printedTargets']) => {
  const sheets = printed.filter(isTrackingSheet);
  return remembered((rangeDays: CalibrationLedger['rangeDays']): ReadonlySet<string> => {
    const planned = rangeDays.flatMap(({ rows }) =>
      rows.filter(({ purpose }) => purpose === 'scope_tracking'),
    );
    return new Set([...sheets, ...planned].map(({ targetId }) => targetId));
  });
});

/** From there on, what a turret moves less or more than it says may look like a miss. */
export const FAR_FROM_ZERO_RAD = leastMissRad() / WORST_TRACKING;

/** Whether a shot tried the turret, by its sheet or by its dial. */
export const isTurretTest = (
  sheets: ReadonlySet<string>,
  ledger: CalibrationLedger,
  shot: UsedSolutionShotEvent,
  result = effectiveObservationForShot(ledger, shot.id),
): boolean =>
  sheets.has(shot.targetId) ||
  (!!result &&
    wentWhereDialled(shot, result) &&
    !wasAskedFor(ledger, shot) &&
    !hadForgottenDial(ledger, shot));

/**
 * Up to the zero, nobody has to dial far. A group that went far beside, and there where its dial takes it, shows how the turret
 * moves: what is left between the two is no miss.
 */
function wentWhereDialled(
  shot: UsedSolutionShotEvent,
  { rawEvidence, observedCorrection: centred }: DopeObservation,
): boolean {
  const { distanceM } = shot.target;
  const { inputs } = shot.snapshot.calculation;
  const isBeyondZero = distanceM > inputs.zeroDistanceM && !isNearlyAt(distanceM, inputs.zeroDistanceM);
  if (isBeyondZero || rawEvidence.method !== 'measured_impact' || !centred) return false;
  const { verticalMm, horizontalMm } = rawEvidence.canonicalImpact;
  const besideRad = Math.hypot(verticalMm, horizontalMm) / (distanceM * 1000);
  const missedRad = Math.hypot(...missedBy(shot, centred.elevation.radians, centred.wind.radians));
  return besideRad > FAR_FROM_ZERO_RAD && missedRad <= WORST_TRACKING * besideRad;
}

/**
 * Whoever dials what an earlier group has asked for means to hit. Where that goes beside by as much, the scope was zeroed since, and
 * whoever forgot that would be told the same clicks for ever.
 */
function wasAskedFor(
  { shotEvents, dopeObservations }: CalibrationLedger,
  shot: UsedSolutionShotEvent,
): boolean {
  const { actualInitialDial: dial, snapshot, usedAt } = shot;
  const click = clickRadians(dial);
  const [up, right] = missedBy(shot, dial.elevationClicks * click, dial.windClicks * click);
  const earlier = new Map(
    shotEvents
      .filter(
        (each) =>
          each.usedAt < usedAt &&
          each.snapshot.rifle.id === snapshot.rifle.id &&
          each.snapshot.load.id === snapshot.load.id,
      )
      .map((each) => [each.id, each]),
  );
  return dopeObservations.some(({ shotEventId, observedCorrection: centred }) => {
    const before = earlier.get(shotEventId);
    if (!before || !centred) return false;
    const [askedUp, askedRight] = missedBy(before, centred.elevation.radians, centred.wind.radians);
    return Math.hypot(askedUp - up, askedRight - right) < Math.hypot(up, right) / 2;
  });
}

/** How far from its solution a shot's turrets were, or would have had to be. */
const missedBy = (
  shot: UsedSolutionShotEvent,
  upRad: number,
  rightRad: number,
): [up: number, right: number] => [
  missedInAnyWind(shot, upRad),
  rightRad - shot.snapshot.calculation.windageRadSigned,
];
