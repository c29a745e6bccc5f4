import { roundedClicks, wholeClicks } from '../../../ballistics/angles';
import { TURRET_SIDES, turretText } from '../../../ballistics/dial-text';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { leastMissRad } from '../../../ballistics/group-centre';
import { elevationInWindOf, levelWindClicks, missedInAnyWind } from '../../../ballistics/slope-wind';
import { againstSpinDriftRad } from '../../../ballistics/spin-drift';
import { isOtherVelocity } from '../../../records/velocity/other-velocity';
import { isNearlyAt } from '../../../shared/near';
import type { ShotResult } from '../../ledger/shot-results';
import { centredByText, fewShotsText, toDialText, wasCentred, zeroThenText } from '../result-texts';
import { type AirThen, withAirThen } from './air-then';
import { wasBeside } from './beside-aim';
import { levelWindSeenRad } from './level-wind-seen';
import { isOfSender } from './of-sender';
import type { OneSide } from './one-side';
import { readSideways } from './read-sideways';
import { isPressureOpen } from './result-by-now';
import { hasSameZero, isNoGroup, type RepeatedMiss } from './told-miss';
import { isOtherWarmth, isOtherWind, unsolvedNow, unsolvedThen } from './unsolved-air';
import { mayStillBlow, windText } from './wind-then';

/** A result that asks for no other clicks, and why: its shooter looks for it all the same. */
export interface QuietMiss extends ShotResult, AirThen {
  why: string;
  /** Another wind than the solution was told of blew: it may still do so. */
  isWindWrong?: boolean;
  /** It speaks for the smaller of the numbers that stand there, the one for level wind. */
  isForLevelWind?: boolean;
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
      : heightAwayFromZero(result, solution, missingRad);
    return why && missesNow(result) ? { ...result, why } : null;
  }
  const ofWind = windText(result, missingRad.wind);
  const isWindWrong = ofWind !== '' && mayStillBlow(result, solution);
  const wind = isWindWrong && { isWindWrong };
  const ofLevelWind = levelWindSeenText(result, solution, missingRad);
  if (ofLevelWind) {
    const isForLevelWind = levelWindClicks(solution) !== null;
    const why = [ofLevelWind, ofWind].filter(Boolean).join(' ');
    return { ...result, why, ...wind, ...(isForLevelWind && { isForLevelWind }) };
  }
  const why = wasCentred(result, true)
    ? otherClicksText(result, solution, missingRad)
    : besideText(result, solution, missingRad);
  return why ? { ...result, why, ...wind } : null;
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
  const right = roundedClicks(observation.observedCorrection?.elevation.clicks ?? elevationClicks);
  // Other distances have other clicks anyway.
  const isThere = Math.abs(shot.target.distanceM - distanceM) < 1;
  if (!isThere || right === elevationClicks) return '';
  const ofAir = airOfHitText(result, solution, missingRad);
  if (ofAir) return ofAir;
  const { isSlopeOther, isWarmthOther, isPressureOther } = withAirThen(result, solution);
  if (isSlopeOther)
    return `${solution.inputs.environment.shotAngleDeg ? 'This slope' : 'A level shot'} asks for other clicks.`;
  return isWarmthOther || isPressureOther
    ? 'The air of now asks for other clicks.'
    : 'So small a difference from the calculated clicks may be chance, or the air.';
}

const besideText = (result: ShotResult, solution: BallisticSolution, missingRad: Angles): string =>
  solvedText(result, missingRad) ||
  windText(result, missingRad.wind) ||
  heightAwayFromZero(result, solution, missingRad);

/** At the zero, the page says already where it hit. */
const heightAwayFromZero = (result: ShotResult, solution: BallisticSolution, missingRad: Angles): string =>
  isNearlyAt(solution.distanceM, solution.inputs.zeroDistanceM)
    ? ''
    : heightText(result, solution, missingRad);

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
  const isExact = beside.every(
    (turret) => roundedClicks(observation.observedCorrection![turret].clicks) === askedClicks(turret),
  );
  // Those of now may be others.
  const withMiss = beside.some((turret) => missingRad[turret] !== 0) ? ' and the miss at the zero' : '';
  const calculated = `the clicks calculated for that shot${withMiss}`;
  return isExact
    ? `So ${calculated} were those to dial: ${asked.join(' / ')}.`
    : `That agrees with ${calculated}, ${asked.join(' / ')}: what is left may be chance.`;
}

const SO_LITTLE = 'That asks for no other clicks: so little may be chance.';
const ONLY_ONE = 'One such group asks for no other clicks yet: shoot another one here.';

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

/** The same where all results together ask for other clicks than those that it was fired with. Null for one that these have in them. */
export function besideAsked(quiet: QuietMiss, toDial: number): QuietMiss | null {
  if (quiet.why === ONLY_ONE) return null;
  return quiet.why === SO_LITTLE && quiet.shot.actualInitialDial.elevationClicks !== toDial
    ? {
        ...quiet,
        why: `By itself, so little may be chance. All your results together ask for ${turretText(toDial, ...TURRET_SIDES.elevationClicks)}.`,
      }
    : quiet;
}

/** Of a group on a slope, which of its two numbers was right there, and may be again; empty where that was the large one, or none. */
function levelWindSeenText(result: ShotResult, solution: BallisticSolution, missingRad: Angles): string {
  const levelWindRad = isNoGroup(result) ? undefined : levelWindSeenRad(result, missingRad.elevation);
  if (levelWindRad === undefined) return '';
  const clicks = turretText(
    wholeClicks(levelWindRad, result.shot.actualInitialDial),
    ...TURRET_SIDES.elevationClicks,
  );
  const seen = `That agrees with ${clicks.replace(' ', '\u00a0')}, the clicks for level wind: it blew level there.`;
  return levelWindClicks(solution) === null ? seen : `${seen} If it does so now, dial those for level wind.`;
}

/** Why a group that was high or low, if at all, asks for nothing; empty for one of here that is off sideways, which is told as that. */
function heightText(result: ShotResult, solution: BallisticSolution, missingRad: Angles): string {
  const sidewaysRad = (readSideways(result)?.missedRad ?? Number.POSITIVE_INFINITY) - missingRad.wind;
  const isOffSideways = wasBeside(result, 'wind') && Math.abs(sidewaysRad) >= leastMissRad();
  if (isOffSideways && !isOfSender(result.shot)) return '';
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
    : ONLY_ONE;
}
