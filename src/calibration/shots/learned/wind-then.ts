import { clickRadians, RADIANS_PER_MOA } from '../../../ballistics/angles';
import { TURRET_SIDES, turretText } from '../../../ballistics/dial-text';
import { isSameWeather } from '../../../ballistics/environment/provenance';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { leastMissRad } from '../../../ballistics/group-centre';
import { crosswindKmh } from '../../../ballistics/misjudged-wind';
import { tellsOfZero } from '../../../ballistics/missing-at-zero';
import { firedAt } from '../../../records/shot-time';
import { roundTo } from '../../../shared/numbers';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import type { ShotResult } from '../../ledger/shot-results';
import { centringDial, wasCentred } from '../result-texts';
import { windOfShot } from '../shot-texts';
import { wentRightRad } from './beside-aim';
import { isOfSender } from './of-sender';
import { askedRad, isBeyondWind, readSideways, solvedWithDrift } from './read-sideways';
import { isNoGroup, type RepeatedMiss } from './told-miss';

// What a result says of the wind that it was shot in.

/**
 * What else than the scope may have moved a group sideways; empty for one that went where its clicks sent it. `missingRad`: what the load misses
 * at the zero, which is no wind’s.
 */
export function windText(result: ShotResult, missingRad = 0): string {
  const { shot, observation } = result;
  const wentRad = wentRightRad(result);
  if (Math.abs(wentRad) < leastMissRad(observation.group, shot.target.distanceM)) return '';
  const read = readSideways(result, missingRad);
  if (!read) return 'Sideways, wind does that, and nobody had entered it.';
  const { missedRad, openRad, isFromOtherSide } = read;
  // Whoever dialled other clicks than the solution’s went where these sent it.
  if (missedRad * wentRad > 0 || Math.abs(missedRad) < leastMissRad()) return '';
  if (Math.abs(missedRad) > openRad)
    return isFromOtherSide ? otherSideText(shot) : strongWindText(shot, 'does that');
  const chanceRad = leastMissRad(observation.group, shot.target.distanceM);
  // Today’s clicks may be others than those that were fired: it says nothing of either number.
  return enteredWindText(shot, missedRad, chanceRad, 'does that', ': it asks for no other wind clicks.');
}

const strongWindText = ({ snapshot }: UsedSolutionShotEvent, did: string): string =>
  `Sideways, a strong wind ${did}, or a scope that is off. Before you dial for it, shoot a group at ${snapshot.calculation.inputs.zeroDistanceM} m in calm air.`;

/** Whoever has typed where the wind went to would look for the fault at the scope. */
function otherSideText({ snapshot }: UsedSolutionShotEvent): string {
  const [from, entered] = snapshot.calculation.windageRadSigned < 0 ? ['right', 'left'] : ['left', 'right'];
  return `Sideways, the wind that you entered does that if it came from the ${from}, not from the ${entered}. Then press RECORDED BY MISTAKE at this shot, and record it again with the right wind.`;
}

/** Less than a click at any distance: a wind from ahead or behind. */
const NO_CROSSWIND_RAD = 1e-6;

/** What the wind must have been, beside the one that was entered; `did`: what that has to do with the clicks. */
function enteredWindText(
  shot: UsedSolutionShotEvent,
  missedRad: number,
  chanceRad: number,
  did: string,
  end: string,
): string {
  const { environment, calculation } = shot.snapshot;
  const { windageRadSigned } = calculation;
  if (!windOfShot({ ...environment }) || Math.abs(windageRadSigned) < NO_CROSSWIND_RAD) {
    const speedKmh = roundTo(crosswindKmh(calculation, missedRad), 1);
    return `Sideways, a wind of about ${Math.abs(speedKmh)} km/h from the ${speedKmh > 0 ? 'right' : 'left'} ${did}${end}`;
  }
  const share = 1 + missedRad / windageRadSigned;
  if (share <= 0) {
    return Math.abs(missedRad + windageRadSigned) < chanceRad
      ? `Sideways, it went about as in calm air${end}`
      : `Sideways, no wind from the side that you entered ${did}: it came from the other one, or the scope is off. A group in calm air tells.`;
  }
  const speedKmh = Math.round(share * environment.windSpeedKmh);
  const speed = speedKmh > 0 ? `, of about ${speedKmh} km/h,` : '';
  return `Sideways, a ${share > 1 ? 'stronger' : 'weaker'} wind than you entered${speed} ${did}${end}`;
}

/** The same of a group whose misses are told: one of the wind turret needs no reason once its clicks are the ones to dial. */
export const windBeside = (misses: readonly RepeatedMiss[]): string =>
  misses[0] && misses.every((miss) => miss.turret === 'elevation' || (miss.isUnconfirmed && !isNoGroup(miss)))
    ? windText(misses[0], misses[0].missingWindRad)
    : '';

/** Whether its wind may be that of now, and nobody has entered another one since. That of whoever sent the rifle blew elsewhere. */
export function mayStillBlow({ shot }: ShotResult, { calculatedAt, inputs }: BallisticSolution): boolean {
  const { environment: then } = shot.snapshot.calculation.inputs;
  const { environment: now } = inputs;
  return (
    !isOfSender(shot) &&
    isSameWeather(firedAt(shot), calculatedAt) &&
    now.windSpeedKmh === then.windSpeedKmh &&
    now.windFromClock === then.windFromClock
  );
}

/** Less is what the calculated clicks and those that were dialled were rounded to. */
const SURELY_OTHER_CLICKS = 1.5;

/** Of a wind that its shooter had dialled for, beside the one that was entered: where it hit, nothing else tells of that. */
function dialledWindText(result: ShotResult, missingRad = 0): string {
  const { shot, observation } = result;
  const { actualInitialDial: dial, snapshot } = shot;
  const { calculation, rifle } = snapshot;
  const clickRad = clickRadians(dial);
  // Spin drift stands beside the calculated clicks: some dial it, and some don’t.
  const solvedRads = [calculation.windageRadSigned, askedRad(calculation, rifle.twistDirection)];
  const dialledRad = dial.windClicks * clickRad - missingRad;
  const centredRad = dialledRad - wentRightRad(result);
  const chanceRad = leastMissRad(observation.group, shot.target.distanceM);
  const isDialledFor = solvedRads.every(
    (rad) =>
      (dialledRad - rad) * (centredRad - rad) > 0 &&
      Math.abs(dialledRad - rad) >= Math.max(leastMissRad(), SURELY_OTHER_CLICKS * clickRad) &&
      Math.abs(centredRad - rad) >= chanceRad,
  );
  // What it still lacked, it is told as a miss.
  const stillLackedRad = Math.abs(centredRad - solvedRads[1]!) - Math.abs(dialledRad - solvedRads[1]!);
  if (!isDialledFor || stillLackedRad >= chanceRad) return '';
  const [, right] = centringDial(result);
  const did = `asked for ${right === 0 ? 'no wind clicks' : turretText(right, ...TURRET_SIDES.windClicks)}`;
  const read = readSideways(result, missingRad);
  if (!read) return `Sideways, a wind that nobody had entered ${did}.`;
  const { missedRad } = read;
  return Math.abs(missedRad) > read.openRad
    ? strongWindText(shot, did)
    : enteredWindText(shot, missedRad, chanceRad, did, '.');
}

/**
 * The same as long as that wind may blow: the next one would miss by what such a hit knew. `missingRad`: what the scope is off to the
 * side, and was dialled for that.
 */
export const windDialledFor = (
  result: ShotResult,
  solution: BallisticSolution,
  missingRad: number,
): string => (mayStillBlow(result, solution) ? dialledWindText(result, missingRad) : '');

/** What a result says of the wind turret that went beside, and not by its scope: the clicks that would have centred it are for no other group. */
export interface OfWind {
  why: string;
  /** What the wind that was entered asks for; null where that isn’t known, or nobody can tell whether it was the scope. */
  windMoa: number | null;
}

export function ofWind(result: ShotResult): OfWind | null {
  const { shot, observation } = result;
  // At the zero, a miss may be the scope’s.
  const isOpen = !observation.observedCorrection || tellsOfZero(shot);
  const ofHit = () => (wasCentred(result, true) ? dialledWindText(result) : '');
  const why = isOpen ? '' : windText(result) || ofHit();
  if (!why) return null;
  const read = readSideways(result);
  const isMisjudged = read !== null && !isBeyondWind(read);
  const { calculation, rifle } = shot.snapshot;
  const solvedRad = solvedWithDrift(calculation, rifle.twistDirection);
  return { why, windMoa: isMisjudged ? solvedRad / RADIANS_PER_MOA : null };
}
