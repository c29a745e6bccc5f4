import { clickRadians, moreClicks, roundedClicks, wholeClicks } from '../ballistics/angles';
import type {
  BallisticSolution,
  ElevationDirection,
  WindDirection,
} from '../ballistics/firing-solution-types';
import type { MissingClicks } from '../ballistics/missing-at-zero';
import { elevationsRad, levelWindClicks } from '../ballistics/slope-wind';
import { againstSpinDriftRad } from '../ballistics/spin-drift';
import { unroundedRad } from '../ballistics/unrounded';
import type { ActualDial } from '../calibration/shots/entry/actual-dial';
import { leastToDial, type RepeatedMiss } from '../calibration/shots/learned/told-miss';
import { onlyInLevelWind } from '../calibration/shots/result-texts';
import { isStanding, zeroOfLoad } from '../calibration/shots/zero/zero-of-load';
import type { RifleProfile } from '../records/record-types';
import { besideSolution } from './beside-solution';

export interface Clicks {
  clicks: number;
  direction: ElevationDirection | WindDirection;
}

/** What the solver doesn't know: others for a level wind, clicks to be added, and those that the large ones have in them. */
export interface Correction extends Clicks {
  turret: 'elevation' | 'wind';
  why: 'level wind' | 'open miss at the zero' | 'miss at the zero' | 'spin drift';
  /** Before they were rounded, up and right being positive; where that is known. */
  exactClicks?: number;
}

/** As it stands beneath the large number. */
const TEXTS: Readonly<Record<Correction['why'], (clicks: string) => string>> = {
  'level wind': onlyInLevelWind,
  // Whoever sees a miss at the zero zeroes the scope: what the other answer changes is told, and no second sum. Nor is a side: where it
  // was seen to hit, clicks were dialled.
  'open miss at the zero': (clicks) => `If not zeroed since its miss at the zero: +\u00a0${clicks}`,
  'miss at the zero': (clicks) => `${clicks} for its miss at the zero included`,
  'spin drift': (clicks) => `${clicks} for spin drift included`,
};

export function correctionText(correction: Correction): string {
  const { why, clicks, direction, exactClicks = clicks } = correction;
  // By what its sum was rounded to, a drift would be less here and there for a longer way. Of a miss, its shooter has read that sum before.
  const told = why === 'spin drift' ? Math.max(1, Math.abs(roundedClicks(exactClicks))) : clicks;
  return TEXTS[why](`${told}\u00a0${direction}`);
}

/** What whoever dials these clicks must know with them, seen or heard. Observed clicks have all of it in them. */
export const correctionsOf = besideSolution((document, solution): readonly Correction[] => {
  if (solution.calibrationAdjustment) return [];
  const rifle = document.rifles.find(({ id }) => id === solution.rifleId);
  const zero = zeroOfLoad(document, solution);
  const driftRad = againstSpinDriftRad(solution, rifle?.twistDirection);
  const zeroMiss =
    zero?.state === 'misses' ? atZero(zero.result.missingClicks, isStanding(zero), solution, driftRad) : [];
  const [included] = partsOf('elevation', 0, zeroMiss, unrounded).clicks;
  return [inLevelWind(solution, included), ...zeroMiss, spinDrift(solution, rifle?.twistDirection)].filter(
    (correction) => correction !== null,
  );
});

export const signed = ({ clicks, direction }: Clicks): number =>
  direction === 'DOWN' || direction === 'LEFT' ? 0 - clicks : clicks;
export const unrounded = (correction: Correction): number => correction.exactClicks ?? signed(correction);

type SolvedClicks = Pick<
  BallisticSolution,
  'elevationClicks' | 'elevationDirection' | 'windClicks' | 'windDirection'
>;

/** The large clicks: those to dial for what was entered, with what surely belongs to them. */
export function largeClicks(
  turret: Correction['turret'],
  solution: SolvedClicks,
  corrections: readonly Correction[],
): Clicks {
  const [clicks = 0] = partsOf(turret, solvedDial(solution)[`${turret}Clicks`], corrections).clicks;
  if (turret === 'elevation') return elevationOf(clicks);
  return clicks === 0 ? { clicks, direction: 'CENTER' } : windOf(clicks);
}

/** The solver's clicks as they are set; up and right are positive. */
export const solvedDial = (solution: SolvedClicks): ActualDial => ({
  elevationClicks: signed({ clicks: solution.elevationClicks, direction: solution.elevationDirection }),
  windClicks: signed({ clicks: solution.windClicks, direction: solution.windDirection }),
});

/** This surely belongs to the clicks. What was shot at the zero may have been mended since. */
export const isIncluded = ({ why }: Correction): boolean =>
  why === 'spin drift' || why === 'miss at the zero';

/** What there is to say beside one turret's clicks. What adds none to them is only held. */
export const toldBeside = (
  turret: Correction['turret'],
  corrections: readonly Correction[],
): readonly Correction[] =>
  corrections.filter((each) => each.turret === turret && (each.clicks > 0 || isInstead(each)));

const isInstead = ({ why }: Correction): boolean => why === 'level wind';
/** Only the shooter knows whether the scope was zeroed since. */
export const isOpen = (correction: Correction): boolean => !isInstead(correction) && !isIncluded(correction);

/** What may be dialled on one turret, the large clicks first, and what may have to be added to any of it. */
function partsOf(
  turret: Correction['turret'],
  solvedClicks: number,
  corrections: readonly Correction[],
  signedOf: (correction: Correction) => number = signed,
) {
  const ofTurret = corrections.filter((correction) => correction.turret === turret);
  const added = ofTurret.filter(isOpen);
  const sumOfAll = (all: readonly Correction[]) => all.reduce((sum, each) => sum + signedOf(each), 0);
  const included = sumOfAll(ofTurret.filter(isIncluded));
  return {
    clicks: [solvedClicks + included, ...ofTurret.filter(isInstead).map(signedOf)],
    added: added.map(signedOf),
    addedClicks: sumOfAll(added),
  };
}

/** The dials that the card asks for: its clicks as they are, and with what may have to be added. */
export function dialsBeside(solution: SolvedClicks, corrections: readonly Correction[]): ActualDial[] {
  const { elevationClicks, windClicks } = solvedDial(solution);
  const elevation = partsOf('elevation', elevationClicks, corrections);
  const wind = partsOf('wind', windClicks, corrections);
  const [asWindIs = 0] = wind.clicks;
  const dials = elevation.clicks.flatMap((clicks) => [
    { elevationClicks: clicks, windClicks: asWindIs },
    { elevationClicks: clicks + elevation.addedClicks, windClicks: asWindIs + wind.addedClicks },
  ]);
  return [...new Map(dials.map((dial) => [`${dial.elevationClicks}/${dial.windClicks}`, dial])).values()];
}

export type ToldMiss = Pick<RepeatedMiss, 'turret' | 'neededClicks'> &
  Partial<Pick<RepeatedMiss, 'inLevelWind' | 'side' | 'isOfOtherZero' | 'isUnconfirmed'>>;

/** What the shooter's results say of one turret's clicks. What counted from another zero doesn't tell where these hit. */
export const resultsOn = <Miss extends ToldMiss>(
  turret: Correction['turret'],
  misses: readonly Miss[],
): readonly Miss[] => misses.filter((miss) => miss.turret === turret && !miss.isOfOtherZero);

/** The miss that groups have shown so well that its clicks are the ones to dial, in place of the solution's. */
export const dialledByResults = <Miss extends ToldMiss>(
  turret: Correction['turret'],
  misses: readonly Miss[],
): Miss | undefined => resultsOn(turret, misses).find((miss) => miss.neededClicks && !miss.isUnconfirmed);

/** What to dial on a turret for that; undefined where the solution's clicks are the ones to dial. */
export const dialByResults = (
  turret: Correction['turret'],
  misses: readonly ToldMiss[],
): Clicks | undefined => {
  const shown = dialledByResults(turret, misses);
  return shown?.neededClicks ? clicksOn(turret, leastToDial(shown.neededClicks, shown.side)) : undefined;
};

/** The same, and on a slope those for a level wind behind it: only the shooter knows how it blows. */
export function clicksByResults(turret: Correction['turret'], misses: readonly ToldMiss[]): Clicks[] {
  const asked = dialByResults(turret, misses);
  const { inLevelWind } = dialledByResults(turret, misses) ?? {};
  return [...(asked ? [asked] : []), ...(inLevelWind === undefined ? [] : [clicksOn(turret, inLevelWind)])];
}

/** Whether whoever set the clicks by results had seen a level wind; undefined where these tell nothing of it. */
export function isForLevelWind(elevationClicks: number, misses: readonly ToldMiss[]): boolean | undefined {
  const [onSlope, inLevelWind] = clicksByResults('elevation', misses).map(signed);
  if (inLevelWind === undefined || ![onSlope, inLevelWind].includes(elevationClicks)) return undefined;
  return elevationClicks === inLevelWind;
}

/**
 * The clicks that results ask for have a miss at the zero in them, and their own number for a level wind: beside those, one without the
 * results would be one answer too many. `isOpen` tells where only the shooter knows whether that miss still holds, and so whether the results do.
 */
export function besideResults(corrections: readonly Correction[], misses: readonly ToldMiss[]) {
  const isByResults = (turret: Correction['turret']) => dialByResults(turret, misses) !== undefined;
  return {
    told: corrections.filter((correction) => isIncluded(correction) || !isByResults(correction.turret)),
    isOpen: (turret: Correction['turret']) =>
      isByResults(turret) &&
      corrections.some((correction) => correction.turret === turret && isOpen(correction)),
  };
}

/** What to hold on one turret's scale, in parts of its clicks: several where only the shooter knows how the wind blows. */
export function holdsOf(
  turret: Correction['turret'],
  solution: BallisticSolution,
  corrections: readonly Correction[],
  /** Otherwise what may have to be added to the clicks is in it. */
  isZeroedSince = true,
): Clicks[] {
  const solvedClicks = unroundedRad(solution)[turret] / clickRadians(solution.inputs);
  const { clicks, addedClicks } = partsOf(turret, solvedClicks, corrections, unrounded);
  return [...new Set(clicks)].map((each) => clicksOn(turret, each + (isZeroedSince ? 0 : addedClicks)));
}

/** What the card asks for: its large clicks, unless the typed one is what else it says would hit. */
export function askedDial(
  solved: ActualDial,
  typed: ActualDial,
  corrections: readonly Correction[],
  misses: readonly ToldMiss[] = [],
): ActualDial {
  const asked = (turret: Correction['turret'], solvedClicks: number, typedClicks: number) => {
    const { clicks, added } = partsOf(turret, solvedClicks, corrections);
    const dials = added.reduce<number[]>((sums, more) => sums.concat(sums.map((sum) => sum + more)), clicks);
    const isLearned = misses.some(({ turret: missed, neededClicks, inLevelWind }) => {
      const [least, most] = neededClicks ?? [];
      const isInRange = typedClicks >= least! && typedClicks <= most!;
      return missed === turret && (isInRange || typedClicks === inLevelWind);
    });
    return isLearned || dials.includes(typedClicks) ? typedClicks : clicks[0]!;
  };
  return {
    elevationClicks: asked('elevation', solved.elevationClicks, typed.elevationClicks),
    windClicks: asked('wind', solved.windClicks, typed.windClicks),
  };
}

type TurretClicks = Pick<Correction, 'turret' | keyof Clicks>;

const elevationOf = (signedClicks: number): TurretClicks => ({
  turret: 'elevation',
  clicks: Math.abs(signedClicks),
  direction: signedClicks < 0 ? 'DOWN' : 'UP',
});

const windOf = (signedClicks: number): TurretClicks => ({
  turret: 'wind',
  clicks: Math.abs(signedClicks),
  direction: signedClicks < 0 ? 'LEFT' : 'RIGHT',
});

/** What one turret shows; up and right are positive. */
export const clicksOn = (turret: Correction['turret'], signedClicks: number): Clicks =>
  (turret === 'elevation' ? elevationOf : windOf)(signedClicks);

/** What a miss at the zero adds to this solution's clicks: the angles are added first, and rounded once. */
function atZero(
  missingClicks: MissingClicks,
  isSure: boolean,
  solution: BallisticSolution,
  driftRad: number,
): Correction[] {
  const { inputs, elevationRadSigned, windageRadSigned } = solution;
  const added = (turret: Correction['turret'], solvedRad: number): Correction[] => {
    if (missingClicks[turret] === 0) return [];
    const missingRad = missingClicks.exactRad[turret];
    const clicks = moreClicks(solvedRad, missingRad, inputs);
    // Too little for a click here is still held in the reticle.
    if (clicks === 0 && !isSure) return [];
    const why = isSure ? 'miss at the zero' : 'open miss at the zero';
    return [{ ...clicksOn(turret, clicks), turret, why, exactClicks: missingRad / clickRadians(inputs) }];
  };
  return [...added('elevation', elevationRadSigned), ...added('wind', windageRadSigned + driftRad)];
}

/** The clicks to dial on a slope where the wind doesn't follow it, in place of the large ones; `included`: what both have in them. */
export function inLevelWind(solution: BallisticSolution, included = 0): Correction | null {
  if (levelWindClicks(solution) === null) return null;
  const click = clickRadians(solution.inputs);
  const exactClicks = elevationsRad(solution)[1] / click + included;
  return {
    ...elevationOf(wholeClicks(exactClicks * click, solution.inputs)),
    why: 'level wind',
    exactClicks,
  };
}

/**
 * The solver knows no spin drift: about how much of it the wind clicks lack, as whole clicks that bring them nearer to the truth, which
 * may be none, and in full for the hold. Fractions of both may make one more or less than its own rounded number, which would look
 * miscounted.
 */
export function spinDrift(
  solution: BallisticSolution,
  twistDirection?: RifleProfile['twistDirection'],
): Correction | null {
  const driftRad = againstSpinDriftRad(solution, twistDirection);
  if (driftRad === 0) return null;
  const click = clickRadians(solution.inputs);
  const adds =
    wholeClicks(solution.windageRadSigned + driftRad, solution.inputs) - solvedDial(solution).windClicks;
  return { ...windOf(adds), why: 'spin drift', exactClicks: driftRad / click };
}
