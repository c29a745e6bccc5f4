import { RADIANS_PER_MOA } from '../../../ballistics/angles';

export interface Place {
  distanceM: number;
  askedRad: number;
  /** How far up the crosswind there usually sends a bullet. */
  liftRad: number;
  /** How much warmer the powder is there than what the velocity is reckoned for. */
  warmerC: number;
  /** Nobody knows how warm it was, and that is reckoned as on a usual day. */
  isWarmthUnknown?: boolean;
}

/** What a group missed by, beside the angle that its rifle and load asked for. */
export interface SeenMiss extends Place {
  missedRad: number;
  /** How far off such a group may be by chance. */
  scatterRad: number;
  /** What was dialled for it on a scope that is off by now; 0 with that of now. */
  formerDialRad: number;
  shotCount: number;
}

/**
 * What makes a load miss: its zero, alike at every distance; its velocity, by a share of the angle; its drag, by a share that grows
 * with the distance; its powder, by a share for each degree that it is colder; and a crosswind, by a share of the usual lift. Each is
 * likely to be off by so much. Of days whose warmth nobody knows, that is another one, alike for all of them.
 */
export const SURE_ZERO_RAD = 0.25 * RADIANS_PER_MOA;
/** A knock seldom moves a scope by more. */
export const MOVED_ZERO_RAD = 2 * RADIANS_PER_MOA;
/** Another load, or a scope that was mounted anew and zeroed, mostly hits within this. */
export const UNSEEN_ZERO_RAD = 1.25 * RADIANS_PER_MOA;
/** One at which nobody has seen the load hit, and that somebody has left since: nobody zeroes a scope anew without a reason. */
export const LEFT_ZERO_RAD = 1.4 * RADIANS_PER_MOA;
export const OPEN_ZERO_RAD = 6 * RADIANS_PER_MOA;
/** A scope that comes from another rifle may be off by any angle. */
export const ANY_ZERO_RAD = 60 * RADIANS_PER_MOA;
export const USUAL_VELOCITY = 0.04;
/** Of another barrel, or typed wrongly. */
export const WRONG_VELOCITY = 0.12;
/** Clicks of another size than the record says miss by a share that no velocity does. */
export const ANY_SHARE = 0.5;
const DRAG_PER_KM = 0.04;
/** A coefficient that was fitted beside a wrong velocity makes up for that, and no longer beside the right one. */
const DOUBTFUL_DRAG_PER_KM = 0.15;
/** Usual loads gain up to 3 fps with each degree, a few even more, and each per cent of velocity is two and a half of the angle. */
export const POWDER_PER_C = 0.0012;
const POWDER_SPREAD_PER_C = 0.0012;
/** Warm air is thin, too, and slows a bullet less: by such a share of the angle for each degree and km. */
const THINNER_PER_C_KM = 0.0033;
/** So far from a usual day one may be by itself, and all days on which somebody shoots, because of where and when they do. */
const UNKNOWN_C = 7;
const UNKNOWN_CLIMATE_C = 5;
/** From none to one and a half times the usual lift. */
const LIFTED = 0.75;
const LIFTED_SPREAD = 0.5;

/** The truth is within these more often than not. */
const LIKELY_DEVIATIONS = 0.8;

/** Between which shares a crosswind lifts a bullet of which no group has told. */
export const LIKELY_LIFT: readonly [least: number, most: number] = [
  LIFTED - LIKELY_DEVIATIONS * LIFTED_SPREAD,
  LIFTED + LIKELY_DEVIATIONS * LIFTED_SPREAD,
];

/** The causes: the zero of now, velocity, drag, powder, a former zero, the share of the usual lift, and the warmth of unknown days. */
const POWDER = 3;
const FORMER_ZERO = 4;

/** The causes as they are believed to be, and how surely: their covariance. */
export interface Belief {
  causes: readonly number[];
  spread: readonly (readonly number[])[];
}

/** By how much more a load hits high for each degree that it was warmer than anybody knew. */
const perUnknownC = ({
  distanceM,
  askedRad,
  isWarmthUnknown,
}: Pick<Place, 'distanceM' | 'askedRad' | 'isWarmthUnknown'>): number =>
  isWarmthUnknown ? askedRad * (POWDER_PER_C + (THINNER_PER_C_KM * distanceM) / 1000) : 0;

/** How far off its usual air may have such a shot. */
export const ofUnknownAirRad = (place: Pick<Place, 'distanceM' | 'askedRad'>): number =>
  Math.hypot(UNKNOWN_C, UNKNOWN_CLIMATE_C) * perUnknownC({ ...place, isWarmthUnknown: true });

const effectAt = (place: Place, isOfFormerZero = false): number[] => [
  isOfFormerZero ? 0 : 1,
  place.askedRad,
  (place.askedRad * place.distanceM) / 1000,
  -place.askedRad * place.warmerC,
  isOfFormerZero ? 1 : 0,
  -place.liftRad,
  -perUnknownC(place),
];

function dot(one: readonly number[], other: readonly number[]): number {
  let sum = 0;
  for (let index = 0; index < one.length; index++) sum += one[index]! * other[index]!;
  return sum;
}

export const firstBelief = (zeroRad: number, velocity: number, isDragInDoubt: boolean): Belief => ({
  causes: [0, 0, 0, POWDER_PER_C, 0, LIFTED, 0],
  spread: [
    zeroRad,
    velocity,
    isDragInDoubt ? DOUBTFUL_DRAG_PER_KM : DRAG_PER_KM,
    POWDER_SPREAD_PER_C,
    0,
    LIFTED_SPREAD,
    UNKNOWN_CLIMATE_C,
  ].map((likely, row, all) => all.map((_, column) => (row === column ? likely ** 2 : 0))),
});

/** The same before another zeroing: what was believed of that former zero says nothing of the next one. */
export const withFormerZero = ({ causes, spread }: Belief, zeroRad: number): Belief => ({
  causes: causes.map((cause, index) => (index === FORMER_ZERO ? 0 : cause)),
  spread: spread.map((row, index) =>
    row.map((value, column) => {
      if (index !== FORMER_ZERO && column !== FORMER_ZERO) return value;
      return index === column ? zeroRad ** 2 : 0;
    }),
  ),
});

/** How much of what the powder does groups in warm and cold air have shown, from 0 to 1. */
export const shownOfPowder = ({ spread }: Belief): number =>
  1 - spread[POWDER]![POWDER]! / POWDER_SPREAD_PER_C ** 2;

/** The same as groups alone have shown it: what powder usually does is no reason for other clicks. */
export const withShownPowder = (belief: Belief): Belief => ({
  causes: belief.causes.map(
    (cause, index) => cause - (belief.spread[index]![POWDER]! * POWDER_PER_C) / POWDER_SPREAD_PER_C ** 2,
  ),
  spread: belief.spread.map((row, index) =>
    row.map((value, column) => (index === POWDER || column === POWDER ? 0 : value)),
  ),
});

/** What the load misses by there, and how surely that is known. */
export function expected({ causes, spread }: Belief, place: Place, isOfFormerZero = false) {
  const effect = effectAt(place, isOfFormerZero);
  const shared = spread.map((row) => dot(row, effect));
  return { missedRad: dot(causes, effect), variance: dot(shared, effect), shared };
}

/**
 * How odd a group is: the square of how many times farther off it is than usual, and the more, the more would have been usual. What
 * explains any group has foretold none.
 */
const oddnessOf = (surpriseRad: number, variance: number, scatterRad: number): number =>
  surpriseRad ** 2 / variance + Math.log(variance / scatterRad ** 2);

/** The same once a group was seen there, and how odd that was. */
export function taught(belief: Belief, seen: SeenMiss, isOfFormerZero: boolean) {
  const { missedRad, variance, shared } = expected(belief, seen, isOfFormerZero);
  const scatterRad = Math.hypot(seen.scatterRad, UNKNOWN_C * perUnknownC(seen));
  const whole = variance + scatterRad ** 2;
  const surprise = seen.missedRad - missedRad;
  const learned = onceAsked(() => ({
    causes: belief.causes.map((cause, index) => cause + (shared[index]! * surprise) / whole),
    spread: belief.spread.map((row, index) =>
      row.map((value, column) => value - (shared[index]! * shared[column]!) / whole),
    ),
  }));
  return { belief: learned, oddness: oddnessOf(surprise, whole, scatterRad) };
}

/** Most beliefs are too odd to be followed: only the others are worked out. */
function onceAsked(work: () => Belief): Belief {
  let known: Belief | undefined;
  const belief = () => (known ??= work());
  return {
    get causes() {
      return belief().causes;
    },
    get spread() {
      return belief().spread;
    },
  };
}
