import { clickRadians } from '../../ballistics/angles';
import { centreSpreadRad, leastMissRad } from '../../ballistics/group-centre';
import type { LocalData } from '../../document/local-data';
import { answerTo } from '../../records/called-right';
import { firedAt, firedOn, isOnlyDayKnown } from '../../records/shot-time';
import { grouped } from '../../shared/grouped';
import { remembered } from '../../shared/remembered';
import { compareText } from '../../shared/text-order';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../ledger/ledger-types';
import { effectiveObservationForShot, type ShotResult } from '../ledger/shot-results';
import { canBeMistake } from './entry/mistake';

/** Two results that may be of the same shots: two people entered them, or one did so twice. Only they know. */
export interface EnteredTwice {
  first: ShotResult;
  /** The one that doesn’t count until somebody has said that its shots are others. */
  again: ShotResult;
}

/** Nobody fires a shot, looks where it went and enters it any faster. */
const LEAST_MS_A_SHOT = 10_000;

/** People measure to this, and no finer. */
const MEASURED_TO_M = 0.01;

/** What is worked out of the same numbers. */
const SAME_RAD = 1e-9;

/** What was said of shots that look like others: they are no others’. */
export const areOtherShots = ({ id }: UsedSolutionShotEvent): string => answerTo('other shots', id);

/** What it lacked on both turrets. */
function besideRad({ shot: { actualInitialDial: dial }, observation }: ShotResult) {
  const { elevation, wind } = observation.observedCorrection!;
  const click = clickRadians(dial);
  return [
    (elevation.clicks - dial.elevationClicks) * click,
    (wind.clicks - dial.windClicks) * click,
  ] as const;
}

function mayBeSame(one: ShotResult, other: ShotResult): boolean {
  const { group } = one.observation;
  const { distanceM } = one.shot.target;
  const isPlannedApart = one.shot.rangeDayRowId !== null && other.shot.rangeDayRowId !== null;
  if (isPlannedApart || group.shotCount !== other.observation.group.shotCount) return false;
  const [up, right] = besideRad(one);
  const [otherUp, otherRight] = besideRad(other);
  const apartRad = Math.hypot(up - otherUp, right - otherRight);
  const chanceRad = leastMissRad(group, distanceM);
  const isHourKnown = !isOnlyDayKnown(one.shot) && !isOnlyDayKnown(other.shot);
  const apartMs = Math.abs(Date.parse(firedAt(one.shot)) - Date.parse(firedAt(other.shot)));
  if (isHourKnown && apartMs < LEAST_MS_A_SHOT * (group.shotCount ?? 1)) return apartRad < chanceRad;
  // Many groups are called centred, and near by, many are measured alike. Farther away, no second one misses by the same centimetres.
  const isRareTwice =
    Math.hypot(up, right) > chanceRad && centreSpreadRad(group, distanceM) * distanceM > MEASURED_TO_M;
  return isRareTwice && apartRad < SAME_RAD;
}

const shotAlike = ({ snapshot, target, actualInitialDial: dial }: UsedSolutionShotEvent): string =>
  [
    ...[snapshot.rifle.id, snapshot.load.id, snapshot.load.powderChargeGrains, target.distanceM],
    ...[dial.elevationClicks, dial.windClicks, dial.clickValue, dial.clickUnit],
  ].join(' ');

/** Those that nobody has spoken of yet. `ledger`: without results that don’t count anyway. */
export const enteredTwice = remembered((answers: LocalData['confirmedChanges']) =>
  remembered((ledger: CalibrationLedger): readonly EnteredTwice[] =>
    [...grouped(ledger.shotEvents, shotAlike).values()]
      .filter(({ length }) => length > 1)
      .flatMap((alike) => [...grouped(alike, firedOn).values()])
      .filter(({ length }) => length > 1)
      .flatMap((ofDay) => twiceAmong(ledger, ofDay, answers)),
  ),
);

function twiceAmong(
  ledger: CalibrationLedger,
  shots: readonly UsedSolutionShotEvent[],
  answers: readonly string[],
): EnteredTwice[] {
  const results = shots
    .flatMap((shot): ShotResult[] => {
      const observation = effectiveObservationForShot(ledger, shot.id);
      return observation?.observedCorrection ? [{ shot, observation }] : [];
    })
    // What can’t be taken back stays. Every phone puts them in the same order.
    .map((result) => ({
      result,
      stays: !canBeMistake(ledger, result.shot),
      place: `${result.shot.usedAt} ${result.shot.id}`,
    }))
    .sort((one, other) => Number(other.stays) - Number(one.stays) || compareText(one.place, other.place));
  const counting: ShotResult[] = [];
  const twice: EnteredTwice[] = [];
  for (const { result, stays } of results) {
    const isOpen = !stays && !answers.includes(areOtherShots(result.shot));
    const first = isOpen && counting.find((each) => mayBeSame(each, result));
    if (first) twice.push({ first, again: result });
    else counting.push(result);
  }
  return twice;
}
