import type { Question } from '../core/asking';
import { isNearlyAt } from '../shared/near';
import { METRES_PER_FOOT } from '../shared/units';
import { counted } from '../shared/words';
import { clickRadians, moreClicks, RADIANS_PER_MOA, wholeClicks } from './angles';
import { missedBesideLiftRad, type ShotInWind } from './crosswind-lift';
import { dialText, TURRET_SIDES, turretText } from './dial-text';
import type { BallisticSolution } from './firing-solution-types';
import { LEAST_MISS_MOA, leastMissRad, type SeenGroup } from './group-centre';
import { type InWind, type KnownWind, knownWind, misjudgedWindRad } from './misjudged-wind';
import { type DialledShot, elevationInWindOf, elevationsRad, type SolvedElevation } from './slope-wind';

/** Whole clicks; up and right are positive. */
export interface MissingClicks extends Readonly<Record<'elevation' | 'wind', number>> {
  /** Too little for a miss, or what its wind may have done. */
  besideMiss?: Readonly<Record<'elevation' | 'wind', number>>;
  /** It missed sideways too, and nobody knows whether the scope or the wind did that. */
  isWindOpen?: boolean;
  /** The clicks for its wind, which are none of these. */
  windClicks?: number;
  /** What would have centred it besides, and the wind may have done as well. */
  untoldWind?: number;
  /** There was a wind, or nobody knows. */
  mayBeWind?: boolean;
  /** With its scale at 0, a scope that is zeroed farther or nearer sends the load so much beside the centre there, low being positive. */
  lowWhenZeroed?: number;
  /** What other air than that of its zero asks for there: a scope that is zeroed anew is so in the air of now. */
  ofAir?: number;
  /** So many shots tell it, where the last groups count as one. */
  ofShots?: number;
  /** The last of these groups by itself asks for clicks. */
  isLastBeside?: boolean;
  /** It was shot on an earlier day than its result was entered: the scope may have been turned since. */
  isOfEarlierDay?: boolean;
  /** What the clicks were rounded from. */
  exactRad: Readonly<Record<'elevation' | 'wind', number>>;
}

/** A velocity that is off changes the drop by such a share. */
const OPEN_DROP = 0.12;
const GRAVITY = 9.81;

/**
 * Whether what a load misses by there is its zero's, and hardly its flight's: at the zero distance, and wherever else a scope is zeroed,
 * with its scale at 0.
 */
export function tellsOfZero(
  { snapshot, actualInitialDial }: DialledShot<SolvedShot>,
  zeroDistanceM = snapshot.calculation.inputs.zeroDistanceM,
): boolean {
  const { distanceM, inputs } = snapshot.calculation;
  const { muzzleVelocityFps } = inputs;
  if (isNearlyAt(distanceM, zeroDistanceM)) return true;
  const velocityMps = muzzleVelocityFps * METRES_PER_FOOT;
  const openRad = (OPEN_DROP * GRAVITY * Math.abs(distanceM - zeroDistanceM)) / (2 * velocityMps ** 2);
  // Nearer, the height of the scope counts for more than anybody measures it.
  const isTooNear = distanceM < zeroDistanceM / 2;
  return (
    actualInitialDial.elevationClicks === 0 && !isTooNear && openRad < (LEAST_MISS_MOA / 2) * RADIANS_PER_MOA
  );
}

export type SolvedShot = SolvedElevation & InWind & Pick<BallisticSolution, 'windClicks' | 'windDirection'>;

export interface GroupAtZero extends SeenGroup {
  /** Its shooter says that there was no wind. */
  wasCalm?: boolean;
}

/** A shot with what is known of its wind. */
export interface ShotAtZero extends DialledShot<SolvedShot> {
  snapshot: { calculation: SolvedShot } & Pick<ShotInWind['snapshot'], 'unmeasured' | 'rifle'>;
  actualInitialDial: { elevationClicks: number; windClicks: number };
}

/**
 * What a load that was shot at the zero needs there beyond its solution's clicks, and so at every distance; 0 is a hit. Null
 * farther away, where a miss also tells of the load's flight, and on a slope, where it may be the wind's. `click` is the one to
 * tell them in, where that of the shot was wrong.
 */
export function missingAtZero(
  shot: ShotAtZero,
  centredRad: Readonly<Record<'elevation' | 'wind', number>>,
  { wasCalm = false, ...group }: GroupAtZero = {},
  click: Parameters<typeof clickRadians>[0] = shot.snapshot.calculation.inputs,
): MissingClicks | null {
  const { calculation, unmeasured } = shot.snapshot;
  const { distanceM, windageRadSigned, inputs } = calculation;
  if (!tellsOfZero(shot)) return null;
  const known = knownWind(unmeasured, wasCalm);
  const windRad = known === 'calm' ? 0 : windageRadSigned;
  const beyond = (leastRad: number, missingRad: number) =>
    Math.abs(missingRad) <= leastRad ? 0 : wholeClicks(missingRad, click);
  const leastRad = leastMissRad(group, distanceM);
  const elevationRad = centredRad.elevation - elevationInWindOf(shot);
  // A crosswind may explain a miss, unless it lifts by less than a turret can make up for. The clicks for one are whole: a scope
  // is zeroed in the wind of the day.
  const isOfWind = Math.abs(missedBesideLiftRad(shot, elevationRad, clickRadians(click) / 2)) <= leastRad;
  const elevation = isOfWind ? 0 : wholeClicks(elevationRad, click);
  const [onSlope, inLevelWind] = elevationsRad(calculation);
  if (elevation !== 0 && Math.abs(inLevelWind - onSlope) > LEAST_MISS_MOA * RADIANS_PER_MOA) return null;
  const sidewaysRad = centredRad.wind - windRad;
  const beyondWind = (wind: KnownWind) =>
    beyond(Math.hypot(leastRad, misjudgedWindRad(calculation, wind)), sidewaysRad);
  const wind = beyondWind(known === 'unknown' ? 'entered' : known);
  const exactRad = { elevation: elevationRad, wind: sidewaysRad };
  if (wind !== 0 && beyondWind(known) === 0) return { elevation, wind: 0, isWindOpen: true, exactRad };
  // Whoever hits the middle sees a hit, and so does whoever hits where the wind of the day sends it.
  const seenRad = centredRad.wind - shot.actualInitialDial.windClicks * clickRadians(click);
  const besideRad = seenRad * sidewaysRad > 0 ? Math.min(Math.abs(seenRad), Math.abs(sidewaysRad)) : 0;
  const besideMiss = {
    elevation: elevation === 0 ? wholeClicks(elevationRad, click) : 0,
    wind: wind === 0 ? wholeClicks(besideRad, click) : 0,
  };
  const windClicks = wholeClicks(windRad, click);
  // Nobody zeroes a scope on a slope, which asks for other clicks, too.
  const isLevel = inputs.environment.shotAngleDeg === 0;
  return {
    elevation,
    wind,
    besideMiss,
    windClicks,
    untoldWind: wholeClicks(centredRad.wind, click) - wholeClicks(windRad, click) - wind,
    mayBeWind: known === 'unknown' || (known === 'entered' && inputs.environment.windSpeedKmh !== 0),
    ...(isNearlyAt(distanceM, inputs.zeroDistanceM)
      ? { ofAir: isLevel ? moreClicks(elevation && elevationRad, onSlope!, click) : 0 }
      : { lowWhenZeroed: wholeClicks(onSlope!, click) }),
    exactRad,
  };
}

/** Whoever confirms a zero, and whoever asks for clicks there, go by this. */
export const isHitAtZero = ({ elevation, wind, isWindOpen }: MissingClicks): boolean =>
  elevation === 0 && wind === 0 && !isWindOpen;

/**
 * The angles that centre a load that misses at the zero. Each turret goes by what its own direction shows: a miss upwards makes no more of what
 * chance may have done sideways.
 */
export const radToCentre = ({ elevation, wind, exactRad }: MissingClicks) => ({
  elevation: elevation && exactRad.elevation,
  wind: wind && exactRad.wind,
});

/**
 * How the scope is zeroed with a load that misses there; empty where no click would bring a hit nearer. Clicks that stay on the
 * scale at the zero are missing in every solution. Those that would have centred the shot may stand beside them, with its wind in
 * them.
 */
export function howToZero(missing: MissingClicks): string {
  const { elevation, wind, isWindOpen, windClicks = 0, untoldWind = 0, lowWhenZeroed = 0 } = missing;
  const turnedUp = elevation + (missing.ofAir ?? 0);
  const besideUp = missing.besideMiss?.elevation ?? 0;
  const byShots = missing.ofShots ? `by your last ${missing.ofShots} shots there, ` : '';
  const mayBe = `may be chance${missing.mayBeWind ? ', or the wind' : ''}`;
  const asItMust = `${counted(Math.abs(lowWhenZeroed), 'click')} ${lowWhenZeroed > 0 ? 'low' : 'high'} here`;
  if (isHitAtZero(missing)) {
    const isBeside = besideUp !== 0 || untoldWind !== 0;
    const larger = besideUp === 0 ? '' : ' A larger group tells, best in calm air.';
    // Whoever centres it where the scope isn’t zeroed loses the zero.
    const forZero = lowWhenZeroed !== 0 && `for your zero distance, it must hit ${asItMust}`;
    const why = [forZero, isBeside && `${byShots}so little ${forZero ? 'more ' : ''}${mayBe}`].filter(
      Boolean,
    );
    // Whoever reads what that group asks for would dial it.
    if (why.length === 0 && missing.isLastBeside) why.push(`${byShots}it hits`);
    return why.length > 0 ? `Leave the scope as it is: ${why.join(', and ')}.${isBeside ? larger : ''}` : '';
  }
  const isOff = elevation !== 0 || wind !== 0;
  const isCentred = isOff && turnedUp === 0 && wind === 0;
  const more = windClicks + untoldWind;
  const texts = [
    isCentred && 'Leave the scope as it is: with its scales at 0, it hits there in today’s air.',
    isOff &&
      !isCentred &&
      `To zero the scope with this load, ${byShots}turn it to ${dialText(turnedUp, wind)} and set the turrets’ scales to 0 there.`,
    isOff && besideUp !== 0 && `${turretText(besideUp, ...TURRET_SIDES.elevationClicks)} more may be chance.`,
    isOff &&
      more !== 0 &&
      `${turretText(more, ...TURRET_SIDES.windClicks)} more ${untoldWind === 0 ? 'were for that shot’s wind' : mayBe}.`,
    isOff && lowWhenZeroed !== 0 && `It then hits ${asItMust}, as it must for your zero distance.`,
    isWindOpen &&
      'Sideways, the wind may have done it, which wasn’t measured: enter it, and shoot there again before you turn the scope that way.',
    missing.isOfEarlierDay && 'If the scope was zeroed or changed since that day, leave it as it is.',
  ];
  return texts.filter(Boolean).join(' ');
}

/** Asked before such a result is saved: only the shooter knows. */
export const SIDE_WIND_QUESTION: Question = {
  title: 'Did wind blow from a side?',
  message: `The wind wasn’t measured for this shot. It moves a group sideways, and so does a scope that is off.`,
  confirm: 'NO, IT WAS CALM',
  cancel: 'YES, OR NOT SURE',
  isCancelFirst: true,
};
