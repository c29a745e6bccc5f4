import { clickRadians, RADIANS_PER_MOA, wholeClicks } from '../../../ballistics/angles';
import { TURRET_SIDES, turretText } from '../../../ballistics/dial-text';
import { isSameWeather } from '../../../ballistics/environment/provenance';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { leastMissRad } from '../../../ballistics/group-centre';
import { tellsOfZero } from '../../../ballistics/missing-at-zero';
import { elevationInWindOf, missedInAnyWind } from '../../../ballistics/slope-wind';
import { againstSpinDriftRad } from '../../../ballistics/spin-drift';
import { firedAt } from '../../../records/shot-time';
import { isOtherVelocity } from '../../../records/velocity/other-velocity';
import { isNearlyAt } from '../../../shared/near';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import type { ShotResult } from '../../ledger/shot-results';
import { centredByText, fewShotsText, toDialText, wasCentred, zeroThenText } from '../result-texts';
import { windOfShot } from '../shot-texts';
import { type AirThen, withAirThen } from './air-then';
import { isOfSender } from './of-sender';
import type { OneSide } from './one-side';
import { isBeyondWind, readSideways, solvedWithDrift } from './read-sideways';
import { isPressureOpen } from './result-by-now';
import { hasSameZero, isNoGroup, type RepeatedMiss } from './told-miss';
import { isOtherWarmth, isOtherWind, unsolvedNow, unsolvedThen } from './unsolved-air';

/** A result that asks for no other clicks, and why: its shooter looks for it all the same. */
export interface QuietMiss extends ShotResult, AirThen {
  why: string;
  /** Another wind than the solution was told of blew: it may still do so. */
  isWindWrong?: boolean;
}

type Angles = Readonly<Record<'elevation' | 'wind', number>>;

const HITS: Angles = { elevation: 0, wind: 0 };

/**
 * `turned`: whether the scope was since. `missingRad`: what the load misses at the zero, and was asked for beside the solution. Null for a hit with the clicks of now, and once the solution’s clicks are for another velocity, G7 or zero than those that missed.
 */
export function quietMissOf(
  result: ShotResult,
  solution: BallisticSolution,
  { turned, missingRad = HITS }: { turned?: 'surely' | 'perhaps'; missingRad?: Angles } = {},
): QuietMiss | null {
  const { inputs } = solution;
  const { inputs: then } = result.shot.snapshot.calculation;
  const isOfNow =
    hasSameZero(result.shot, { inputs }) &&
    then.bcG7 === inputs.bcG7 &&
    !isOtherVelocity(then.muzzleVelocityFps, inputs.muzzleVelocityFps);
  if (!isOfNow) return null;
  if (turned || isOfSender(result.shot)) {
    const why = turned
      ? `${centredByText(result)} ${zeroThenText(result, turned === 'perhaps')}`
      : heightText(result, solution, missingRad);
    return why && missesNow(result) ? { ...result, why } : null;
  }
  const ofHit = windOfHitText(result);
  const isWindWrong =
    (ofHit || windText(result)) !== '' &&
    isSameWeather(firedAt(result.shot), solution.calculatedAt) &&
    inputs.environment.windSpeedKmh === then.environment.windSpeedKmh;
  const why = wasCentred(result, true)
    ? (isWindWrong && ofHit) || otherClicksText(result, solution, missingRad)
    : besideText(result, solution, missingRad);
  return why ? { ...result, why, ...(isWindWrong && { isWindWrong }) } : null;
}

/** Whether it was high or low, and not only because other clicks were dialled than the load asks for by now. */
const missesNow = (result: ShotResult): boolean =>
  wasBeside(result, 'elevation') &&
  Math.abs(missedInAnyWind(result.shot, result.observation.observedCorrection!.elevation.radians)) >=
    leastMissRad() / 2;

export const OF_FORMER_SCOPE =
  'That was with a former scope, whose clicks may not be what its record said: it asks for no other clicks now.';

/** Beside a zero that nobody has confirmed, results from a former one change no clicks: their shooter would look for them. */
export const onceZeroedText = (miss: RepeatedMiss, { inputs }: BallisticSolution): string =>
  `Once the ${inputs.zeroDistanceM} m zero is confirmed, your results ask for ${toDialText(miss)} here.`;

/** A group of another distance that asks for nothing only because of the air that it was shot in; null for any other. */
export function missOfOtherAir(
  result: ShotResult,
  solution: BallisticSolution,
  missingRad: Angles,
): QuietMiss | null {
  const textOf = wasCentred(result, true) ? airOfHitText : heightText;
  const why = textOf(result, solution, missingRad);
  const isOfAir = Object.values<string>(OF_AIR).includes(why);
  return isOfAir && hasSameZero(result.shot, solution) ? { ...result, why } : null;
}

/** Whoever hit with other clicks than the calculated ones has shown a miss of these: why it asks for nothing, if that is its air. */
function airOfHitText(result: ShotResult, solution: BallisticSolution, missingRad: Angles): string {
  const centredRad = result.observation.observedCorrection!.elevation.radians - missingRad.elevation;
  const missedRad = missedInAnyWind(result.shot, centredRad);
  return Math.abs(missedRad) < leastMissRad() ? '' : otherAirText(result, solution, missedRad);
}

function otherClicksText(result: ShotResult, solution: BallisticSolution, missingRad: Angles) {
  const { shot, observation } = result;
  const { distanceM, elevationClicks } = solution;
  const right = Math.round(observation.observedCorrection?.elevation.clicks ?? elevationClicks);
  // Other distances have other clicks anyway.
  const isThere = Math.abs(shot.target.distanceM - distanceM) < 1;
  if (!isThere || right === elevationClicks) return '';
  const ofAir = airOfHitText(result, solution, missingRad);
  if (ofAir) return ofAir;
  const { isWarmthOther, isPressureOther } = withAirThen(result, solution);
  return isWarmthOther || isPressureOther
    ? 'The air of now asks for other clicks.'
    : 'So small a difference from the calculated clicks may be chance, or the air.';
}

/** At the zero, the page says already that it hit. */
const besideText = (result: ShotResult, solution: BallisticSolution, missingRad: Angles): string =>
  solvedText(result, missingRad) ||
  windText(result) ||
  (isNearlyAt(solution.distanceM, solution.inputs.zeroDistanceM)
    ? ''
    : heightText(result, solution, missingRad));

/** How the powder of a result was beside that of now, where that moves such a hit; otherwise empty. */
function warmthOf({ shot }: ShotResult, solution: BallisticSolution): '' | 'warm' | 'cold' {
  const then = unsolvedThen(solution, shot);
  if (!isOtherWarmth(solution, then, unsolvedNow(solution, shot))) return '';
  return then.warmerC > 0 ? 'warm' : 'cold';
}

const OF_AIR = {
  warm: 'Warm powder is faster, and shoots higher: today, that asks for no other clicks.',
  cold: 'Cold powder is slower, and shoots lower: today, that asks for no other clicks.',
  seaLevel: 'That pressure may have been the one for sea level: today, it asks for no other clicks.',
} as const;

/** What its air, being another one, may have done of such a miss; empty where that explains nothing. */
function otherAirText(result: ShotResult, solution: BallisticSolution, missedRad: number): string {
  const isOfSeaLevel =
    missedRad < 0 && isPressureOpen(solution, result.shot) && withAirThen(result, solution).isPressureOther;
  if (isOfSeaLevel) return OF_AIR.seaLevel;
  const warmth = warmthOf(result, solution);
  return warmth && warmth === (missedRad < 0 ? 'warm' : 'cold') ? OF_AIR[warmth] : '';
}

/** What went beside as its dial had it go, other clicks being asked for, is no miss; empty for any other. */
function solvedText(result: ShotResult, missingRad: Angles): string {
  const { shot, observation } = result;
  const { actualInitialDial: dial, snapshot } = shot;
  const { calculation, rifle } = snapshot;
  const missedRad = {
    elevation:
      observation.observedCorrection!.elevation.radians - elevationInWindOf(shot) - missingRad.elevation,
    wind: (readSideways(result)?.missedRad ?? Number.NaN) - missingRad.wind,
  };
  const beside = (['elevation', 'wind'] as const).filter((turret) => wasBeside(result, turret));
  if (beside.length === 0 || !beside.every((turret) => Math.abs(missedRad[turret]) < leastMissRad()))
    return '';
  const askedRad = {
    elevation: calculation.elevationRadSigned + missingRad.elevation,
    wind:
      calculation.windageRadSigned + againstSpinDriftRad(calculation, rifle.twistDirection) + missingRad.wind,
  };
  // In the clicks that are known by now, as what was dialled.
  const askedClicks = (turret: 'elevation' | 'wind') => wholeClicks(askedRad[turret], dial);
  if (beside.some((turret) => askedClicks(turret) === dial[`${turret}Clicks`])) return '';
  const asked = beside.map((turret) => {
    const [positive, negative] = TURRET_SIDES[`${turret}Clicks`];
    return turretText(askedClicks(turret), positive, negative).replace(' ', '\u00a0');
  });
  return `So the calculated clicks were those to dial: ${asked.join(' / ')}.`;
}

const SO_LITTLE = 'That asks for no other clicks: so little may be chance.';

/** The same beside others that went as little to the same side: together, they are no chance. */
export const besideAlike = (
  quiet: QuietMiss,
  alike: OneSide | undefined,
  zeroDistanceM: number,
): QuietMiss =>
  alike && quiet.why === SO_LITTLE
    ? {
        ...quiet,
        why: `Your last ${alike.count} results all went a little ${alike.side}: wind does that, or the zero. A group at ${zeroDistanceM} m in calm air tells.`,
      }
    : quiet;

/** The same where all results together ask for other clicks than those that it was fired with. */
export const besideAsked = (quiet: QuietMiss, toDial: number): QuietMiss =>
  quiet.why === SO_LITTLE && quiet.shot.actualInitialDial.elevationClicks !== toDial
    ? {
        ...quiet,
        why: `By itself, so little may be chance. All your results together ask for ${turretText(toDial, ...TURRET_SIDES.elevationClicks)}.`,
      }
    : quiet;

/** Why a group that was high or low, if at all, asks for nothing; empty for one that is off sideways. */
function heightText(result: ShotResult, solution: BallisticSolution, missingRad: Angles): string {
  const sidewaysRad = (readSideways(result)?.missedRad ?? Number.POSITIVE_INFINITY) - missingRad.wind;
  if (wasBeside(result, 'wind') && Math.abs(sidewaysRad) >= leastMissRad()) return '';
  if (!wasBeside(result, 'elevation')) return SO_LITTLE;
  if (isNoGroup(result)) return fewShotsText(result);
  const centredRad = result.observation.observedCorrection!.elevation.radians - missingRad.elevation;
  const missedRad = missedInAnyWind(result.shot, centredRad);
  if (Math.abs(missedRad) < leastMissRad()) {
    const isOfWind = Math.abs(centredRad - elevationInWindOf(result.shot)) >= leastMissRad();
    return isOfWind ? 'The wind of that day may have done it.' : SO_LITTLE;
  }
  const ofAir = otherAirText(result, solution, missedRad);
  if (ofAir) return ofAir;
  const [now, then] = [unsolvedNow(solution, result.shot), unsolvedThen(solution, result.shot)];
  const isOfOtherWind = isOtherWind(solution, now, then) && missedRad * (now.liftRad - then.liftRad) > 0;
  return isOfOtherWind
    ? `Today’s crosswind sends bullets ${missedRad > 0 ? 'higher' : 'lower'} than that one: it asks for no other clicks.`
    : '';
}

const OF_GUST =
  'Sideways, a strong gust does that, or a scope that is off: shoot another group here before you dial for it.';

/** What else than the scope may have moved a group sideways; empty for one that went where its clicks sent it. */
function windText(result: ShotResult): string {
  const { shot, observation } = result;
  // To the right.
  const wentRad = -offClicksOf(result).wind * clickRadians(shot.actualInitialDial);
  if (Math.abs(wentRad) < leastMissRad(observation.group, shot.target.distanceM)) return '';
  const read = readSideways(result);
  if (!read) return 'Sideways, wind does that, and nobody had entered it.';
  const { missedRad, openRad } = read;
  // Whoever dialled other clicks than the solution’s went where these sent it.
  if (missedRad * wentRad > 0 || Math.abs(missedRad) < leastMissRad()) return '';
  if (Math.abs(missedRad) > openRad) return OF_GUST;
  return enteredWindText(shot, missedRad, leastMissRad(observation.group, shot.target.distanceM), MISSED);
}

/** The same of a hit with other wind clicks than the calculated ones: the next solution would be for the wind that was entered. */
function windOfHitText(result: ShotResult, told = HIT): string {
  const { shot, observation } = result;
  const read = wasCentred(result, true) ? readSideways(result) : null;
  const chanceRad = Math.max(
    leastMissRad(observation.group, shot.target.distanceM),
    SURELY_OTHER_CLICKS * clickRadians(shot.actualInitialDial),
  );
  const { calculation, rifle } = shot.snapshot;
  const driftRad = againstSpinDriftRad(calculation, rifle.twistDirection);
  // Many leave out the spin drift, which is only estimated.
  const isOther = read && [0, driftRad].every((rad) => Math.abs(read.missedRad + rad) >= chanceRad);
  return isOther ? enteredWindText(shot, read.missedRad, chanceRad, told) : '';
}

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
  const why = isOpen ? '' : windText(result) || windOfHitText(result, HAD_HIT);
  if (!why) return null;
  const read = readSideways(result);
  const isMisjudged = read !== null && !isBeyondWind(read);
  const { calculation, rifle } = shot.snapshot;
  const askedRad = solvedWithDrift(calculation, rifle.twistDirection);
  return { why, windMoa: isMisjudged ? askedRad / RADIANS_PER_MOA : null };
}

/** Today’s clicks may be others than those that were fired: it says nothing of either number. */
const MISSED = { does: 'does that', so: ': it asks for no other wind clicks.' };
const HIT = { does: 'asks for the clicks that hit', so: ': enter it for the next ones.' };
const HAD_HIT = { does: 'asked for the clicks that hit', so: '.' };

/** Less is what both numbers were rounded to. */
const SURELY_OTHER_CLICKS = 1.5;

/** Less than a click at any distance: a wind from ahead or behind. */
const NO_CROSSWIND_RAD = 1e-6;

/** What the wind must have been, beside the one that was entered. */
function enteredWindText(
  shot: UsedSolutionShotEvent,
  missedRad: number,
  chanceRad: number,
  { does, so }: typeof MISSED,
): string {
  const { environment, calculation } = shot.snapshot;
  const { windageRadSigned } = calculation;
  if (!windOfShot({ ...environment }) || Math.abs(windageRadSigned) < NO_CROSSWIND_RAD) {
    return `Sideways, a light wind from the ${missedRad > 0 ? 'right' : 'left'} ${does}${so}`;
  }
  const share = 1 + missedRad / windageRadSigned;
  if (share <= 0) {
    return Math.abs(missedRad + windageRadSigned) < chanceRad
      ? `Sideways, it went about as in calm air${so}`
      : `Sideways, no wind from the side that you entered ${does}: it came from the other one, or the scope is off. A group in calm air tells.`;
  }
  const speedKmh = Math.round(share * environment.windSpeedKmh);
  const speed = speedKmh > 0 ? `, of about ${speedKmh} km/h,` : '';
  return `Sideways, a ${share > 1 ? 'stronger' : 'weaker'} wind than you entered${speed} ${does}${so}`;
}

/** The same of a group whose misses are told: one of the wind turret needs no reason once its clicks are the ones to dial. */
export const windBeside = (misses: readonly RepeatedMiss[]): string =>
  misses[0] && misses.every((miss) => miss.turret === 'elevation' || (miss.isUnconfirmed && !isNoGroup(miss)))
    ? windText(misses[0])
    : '';

/** Whether a group was beside its aim by so much that it asks for clicks. */
export function wasBeside(result: ShotResult, turret: 'elevation' | 'wind'): boolean {
  const offRad = offClicksOf(result)[turret] * clickRadians(result.shot.actualInitialDial);
  return Math.abs(offRad) >= leastMissRad();
}

/** What it lacked on its turrets, up and right being positive. */
const offClicksOf = ({ shot: { actualInitialDial: dial }, observation }: ShotResult) => {
  const { elevation, wind } = observation.observedCorrection!;
  return { elevation: elevation.clicks - dial.elevationClicks, wind: wind.clicks - dial.windClicks };
};
