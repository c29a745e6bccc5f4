import { clickRadians, wholeClicks } from '../../../ballistics/angles';
import { TURRET_SIDES, turretText } from '../../../ballistics/dial-text';
import { isSameWeather } from '../../../ballistics/environment/provenance';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { wasWindLevel } from '../../../ballistics/slope-wind';
import type { LocalData } from '../../../document/local-data';
import { firedAt } from '../../../records/shot-time';
import type { DevelopedVelocity } from '../../../records/velocity/retold-velocities';
import { madeAt } from '../../../shared/ids';
import { counted } from '../../../shared/words';
import { findShot } from '../../ledger/ledger-lookup';
import { isSameProfileVersion } from '../../ledger/profile-versions';
import { effectiveObservationForShot, isShotWithOthers } from '../../ledger/shot-results';
import { baselineCalibrationProfileVersion } from '../../profiles/baseline-profile';
import { wasBeside } from '../learned/beside-aim';
import { contradictedResult, learnedMisses, quietMiss } from '../learned/learned-miss';
import { missEverywhereText } from '../learned/miss-everywhere';
import { isNoGroup, leastToDial, type RepeatedMiss, SHOTS_OF_GROUP, shotCountOf } from '../learned/told-miss';
import { besideDeveloped, nextOfDoubt, velocityDoubt } from '../learned/velocity-doubt';
import { withVelocityOfHits } from '../learned/velocity-of-hits';
import { windBeside } from '../learned/wind-then';
import {
  againstText,
  askedByFewText,
  farOffText,
  learnedText,
  levelWindText,
  missText,
  toDialText,
  wasCentred,
  withLevelWind,
} from '../result-texts';
import { whereShot } from '../shot-texts';
import { wasTurnedWrongWay } from '../zero/turned-wrong-way';
import { missToldAtZero, zeroOfLoad } from '../zero/zero-of-load';
import { besideLoadText, looseText, TURNED_WRONG_WAY } from '../zero/zero-texts';
import { openAgainText } from './mistake';
import { otherRoundsText, otherRoundsWarning } from './other-rounds';
import type { SavedShot } from './saved-notice';

/** What a result that was just saved asks for, the first thing first. The first miss is the time to measure: no later result mends a wrong velocity. */
export function nextSteps(
  document: LocalData,
  saved: SavedShot,
  developed: DevelopedVelocity | undefined,
): string[] {
  if (saved.isTurretTest) return [];
  const clicks = nextClicksText(document, saved.shot.id);
  const alike = missedAlikeText(document, saved);
  if (alike) return [alike, clicks];
  // Nobody looks for the cause of a hit, whatever was dialled for it.
  const wentHighOrLow =
    saved.observation.observedCorrection &&
    !isShotWithOthers(saved.observation) &&
    wasBeside(saved, 'elevation');
  const { calculation } = saved.shot.snapshot;
  const open = wentHighOrLow
    ? withVelocityOfHits(document, calculation, velocityDoubt(document, saved.shot.id))
    : null;
  const doubt = besideDeveloped(open, developed);
  if (!doubt) return [clicks];
  return doubt.openZero || doubt.otherClick ? [nextOfDoubt(doubt), clicks] : [clicks, nextOfDoubt(doubt)];
}

/** What all misses since tell together, if this is one of them. */
function missedAlikeText(document: LocalData, saved: SavedShot): string {
  const { calculation } = saved.shot.snapshot;
  if (!saved.observation.observedCorrection || isShotWithOthers(saved.observation)) return '';
  const missed = learnedMisses(document, calculation).filter(({ turret }) => wasBeside(saved, turret));
  return missEverywhereText(missed, calculation);
}

/** The clicks that a result that was just saved asks for, or why it asks for none; empty where there is nothing to tell. */
export function nextClicksText(document: LocalData, shotId: string): string {
  const { calibration, rifles, loads } = document;
  const shot = findShot(calibration, shotId);
  const rifle = rifles.find(({ id }) => id === shot?.snapshot.rifle.id);
  const load = loads.find(({ id }) => id === shot?.snapshot.load.id);
  if (!shot || !rifle || !load) return '';
  const observation = effectiveObservationForShot(calibration, shotId);
  if (observation && isShotWithOthers(observation)) {
    const result = { shot, observation };
    return [otherRoundsText(result), openAgainText(calibration, shot), otherRoundsWarning(result, document)]
      .filter(Boolean)
      .join(' ');
  }
  const { calculation: solution, ballisticProfileVersion } = shot.snapshot;
  // Another velocity or zero since gives other clicks than those that missed.
  const now = baselineCalibrationProfileVersion(calibration, rifle, load);
  if (!isSameProfileVersion(now, ballisticProfileVersion)) return '';
  const isThis = (told?: { shot: { id: string } }) => told?.shot.id === shotId;
  const zero = zeroOfLoad(document, solution);
  if (observation && isThis(missToldAtZero(zero))) {
    const wasHit = zero?.state === 'misses' && !!zero.hitUntil;
    const why = wasTurnedWrongWay(document, { shot, observation })
      ? TURNED_WRONG_WAY
      : wasHit && looseText(document, solution);
    if (besideLoadText(document, solution)) return '';
    const told = 'Until the zero is settled, the SOLUTION tab tells this miss beside all clicks.';
    return why ? `${why} ${told}` : told;
  }
  const learned = learnedMisses(document, solution);
  const misses = learned.filter(isThis);
  const contradicted = contradictedResult(document, solution);
  const against =
    contradicted?.shownBy === shotId ? `${missText(contradicted)} ${againstText(contradicted.other)}` : '';
  const quiet = quietMiss(document, solution);
  if (misses[0]?.isUntold)
    return [learnedText(...(misses as [RepeatedMiss])), against].filter(Boolean).join(' ');
  if (misses.length === 0) {
    if (against) return against;
    if (quiet && isThis(quiet)) return wasCentred(quiet, true) && !quiet.isWindWrong ? '' : quiet.why;
    const isBeside = observation?.observedCorrection && wasBeside({ shot, observation }, 'elevation');
    return isBeside ? askedByAllText(learned) : '';
  }
  // Of an earlier shot, they are for its own air.
  const isNow = misses.every(({ shot, observation }) =>
    isSameWeather(firedAt(shot), madeAt({ ...observation, at: observation.observedAt })),
  );
  const wasLevel = wasWindLevel(shot);
  const neededText = (miss: RepeatedMiss) =>
    wasLevel && miss.inLevelWind !== undefined ? levelWindText(miss) : withLevelWind(toDialText(miss), miss);
  const where = whereShot(shot);
  const toDial = misses.filter(({ isUnconfirmed }) => !isUnconfirmed);
  const alone = isNow && !against && aloneText(toDial, solution);
  const told =
    isNow && misses.every(toDialText)
      ? [
          toDial.length > 0 && `Next at ${where}: ${toDial.map(neededText).join(' / ')}.`,
          alone,
          askedByFew(alone ? misses.filter(isSideways) : misses, where, against !== ''),
        ]
      : [`The SOLUTION tab tells what this asks for beside your next clicks for ${where}.`, alone];
  const ofWind = windBeside(misses) || (quiet && isThis(quiet) && quiet.isWindWrong && quiet.why);
  return [...told, against || farOffText(misses), ofWind].filter(Boolean).join(' ');
}

const isSideways = ({ turret }: RepeatedMiss): boolean => turret === 'wind';

/** What isn’t to be dialled yet; empty where all of it is. */
function askedByFew(misses: readonly RepeatedMiss[], where: string, isContradicted: boolean): string {
  const few = misses.filter(({ isUnconfirmed }) => isUnconfirmed);
  if (few.length === 0) return '';
  const asked = `${few.map(askedByFewText).join(', and ')} at ${where}`;
  if (isContradicted) return `${asked}: your clicks stay until another group agrees.`;
  // What may have sent a whole group there is told behind it, with what to do.
  return few.some(isNoGroup)
    ? `${asked}: shoot a group of ${SHOTS_OF_GROUP} before you dial that.`
    : `${asked}.`;
}

/** Where another result is the one that is told, a miss of the dial that was set still changes what all of them ask for. */
function askedByAllText(learned: readonly RepeatedMiss[]): string {
  const miss = learned.find(({ turret, isUnconfirmed }) => turret === 'elevation' && !isUnconfirmed);
  return miss?.neededClicks ? learnedText({ ...miss, isUntold: true }) : '';
}

/** Whoever has turned the turret until the group was centred must know why the next clicks are others. */
function aloneText(misses: readonly RepeatedMiss[], { inputs }: BallisticSolution): string {
  const miss = misses.find(({ turret }) => turret === 'elevation');
  const { elevation } = miss?.observation.observedCorrection ?? {};
  if (!miss?.neededClicks || !elevation) return '';
  const { actualInitialDial: dial } = miss.shot;
  const alone = wholeClicks(elevation.clicks * clickRadians(dial), inputs);
  const { neededClicks, side, inLevelWind } = miss;
  const asked = leastToDial(neededClicks, side);
  if (alone === (wasWindLevel(miss.shot) ? (inLevelWind ?? asked) : asked)) return '';
  const why = miss.isOfAll
    ? 'your other results say otherwise'
    : `${counted(shotCountOf(miss), 'shot')} tell that only partly`;
  return `By itself, this group asks for ${turretText(alone, ...TURRET_SIDES.elevationClicks)}: ${why}.`;
}
