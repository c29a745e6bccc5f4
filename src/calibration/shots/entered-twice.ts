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
import { notedAnewIds } from '../ledger/standing-shots';
import { canBeMistake } from './entry/mistake';

/** Two results that may be of the same shots: two people entered them, or one did so twice. Only they know. */
export interface EnteredTwice {
  first: ShotResult;
  /** The one that doesn’t count until somebody has said that its shots are others. */
  again: ShotResult;
}

/** No shot is fired, measured and entered any faster. */
const LEAST_MS_A_SHOT = 10_000;

/** People measure to this, and no finer. */
const MEASURED_TO_M = 0.01;

/** What is worked out of the same numbers. */
const SAME_RAD = 1e-9;

/** What was said of shots that look like others: they are no others’. */
export const areOtherShots = ({ id }: Pick<UsedSolutionShotEvent, 'id'>): string =>
  answerTo('other shots', id);

/** The answers, also as those to the shots that were noted anew since. */
const answersByNow = remembered((ledger: CalibrationLedger) =>
  remembered((answers: LocalData['confirmedChanges']): LocalData['confirmedChanges'] => {
    const anew = [...notedAnewIds(ledger)].flatMap(([first, last]) =>
      answers.includes(areOtherShots({ id: first })) ? areOtherShots({ id: last }) : [],
    );
    return anew.length > 0 ? [...answers, ...anew] : answers;
  }),
);

/** What it lacked on both turrets. */
function besideRad({ shot: { actualInitialDial: dial }, observation }: ShotResult) {
  const { elevation, wind } = observation.observedCorrection!;
  const click = clickRadians(dial);
  return [
    (elevation.clicks - dial.elevationClicks) * click,
    (wind.clicks - dial.windClicks) * click,
  ] as const;
}

/** Nobody shoots, measures and enters a next group so soon. */
function isTooSoon(one: UsedSolutionShotEvent, other: UsedSolutionShotEvent, shotCount: number): boolean {
  if (isOnlyDayKnown(one) || isOnlyDayKnown(other)) return false;
  return Math.abs(Date.parse(firedAt(one)) - Date.parse(firedAt(other))) < LEAST_MS_A_SHOT * shotCount;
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
  if (apartRad >= chanceRad || firedOn(one.shot) !== firedOn(other.shot)) return false;
  // Many groups are called centred, and near by, many are measured alike. Farther away, no second one misses by the same centimetres.
  const isRareTwice =
    Math.hypot(up, right) > chanceRad && centreSpreadRad(group, distanceM) * distanceM > MEASURED_TO_M;
  return isTooSoon(one.shot, other.shot, group.shotCount ?? 1) || (isRareTwice && apartRad < SAME_RAD);
}

const shotAlike = ({ snapshot, target, actualInitialDial: dial }: UsedSolutionShotEvent): string =>
  [
    ...[snapshot.rifle.id, snapshot.load.id, snapshot.load.powderChargeGrains, target.distanceM],
    ...[dial.elevationClicks, dial.windClicks, dial.clickValue, dial.clickUnit],
  ].join(' ');

const DAY_MS = 86_400_000;

/** Those that another one was fired within a day of: in a record of years, few are worth a closer look. */
function ofOneDay(alike: readonly UsedSolutionShotEvent[]): UsedSolutionShotEvent[] {
  const inOrder = alike
    .map((shot) => ({ shot, atMs: Date.parse(shot.usedAt) }))
    .sort((one, other) => one.atMs - other.atMs);
  const isNext = (index: number) =>
    index > 0 && index < inOrder.length && inOrder[index]!.atMs - inOrder[index - 1]!.atMs < DAY_MS;
  return inOrder.flatMap(({ shot }, index) => (isNext(index) || isNext(index + 1) ? shot : []));
}

/** Those that nobody has spoken of yet, among results that count otherwise. */
export const enteredTwice = ({
  calibration,
  confirmedChanges,
}: Pick<LocalData, 'calibration' | 'confirmedChanges'>) =>
  twiceBeside(answersByNow(calibration)(confirmedChanges));

const twiceBeside = remembered((answers: LocalData['confirmedChanges']) =>
  remembered((ledger: CalibrationLedger): readonly EnteredTwice[] =>
    [...grouped(ledger.shotEvents, shotAlike).values()]
      .map(ofOneDay)
      .flatMap((shots) => twiceAmong(ledger, shots, answers)),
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
    // What can’t be taken back stays, and so does what a Range Day waits for. Every phone puts them in the same order.
    .map((result) => {
      const { usedAt, id, rangeDayRowId } = result.shot;
      const stays = !canBeMistake(ledger, result.shot);
      return { result, stays, place: `${stays ? 0 : rangeDayRowId ? 1 : 2} ${usedAt} ${id}` };
    })
    .sort((one, other) => compareText(one.place, other.place));
  const counting: ShotResult[] = [];
  const twice: EnteredTwice[] = [];
  const isSaid = ({ shot }: ShotResult) => answers.includes(areOtherShots(shot));
  for (const { result, stays } of results) {
    const isOpen = !stays && !isSaid(result);
    const first = isOpen && counting.find((each) => !isSaid(each) && mayBeSame(each, result));
    if (first) twice.push({ first, again: result });
    else counting.push(result);
  }
  return twice;
}
