import { RADIANS_PER_MOA } from '../../ballistics/angles';

interface Place {
  distanceM: number;
  askedRad: number;
  /** How far up the crosswind there usually sends a bullet. */
  liftRad: number;
}

/** What a group missed by, beside the angle that its rifle and load asked for. */
export interface SeenMiss extends Place {
  missedRad: number;
  /** How far off such a group may be by chance. */
  scatterRad: number;
}

/** What was shot between two zeroings, the latest group first. */
export interface SeenZero {
  /** The load was seen to hit there. */
  isSure: boolean;
  groups: readonly SeenMiss[];
}

/**
 * What makes a load miss: its zero, alike at every distance; its velocity, by a share of the angle; its drag, by a share that grows
 * with the distance; a crosswind, by a share of the usual lift. Each is likely to be off by so much.
 */
const SURE_ZERO_RAD = 0.25 * RADIANS_PER_MOA;
const OPEN_ZERO_RAD = 6 * RADIANS_PER_MOA;
/** A scope that comes from another rifle may be off by any angle. */
const ANY_ZERO_RAD = 60 * RADIANS_PER_MOA;
const VELOCITY = 0.12;
const DRAG_PER_KM = 0.05;
/** A coefficient that was fitted beside a wrong velocity makes up for that, and no longer beside the right one. */
const DOUBTFUL_DRAG_PER_KM = 0.15;
/** From none to one and a half times the usual lift. */
const LIFTED = 0.75;
const LIFTED_SPREAD = 0.5;

/** What is farther from its likely place contradicts what is believed. */
const MOST_DEVIATIONS = 2.5;
/** The truth is within these more often than not. */
const LIKELY_DEVIATIONS = 0.8;

/** Between which shares a crosswind lifts a bullet of which no group has told. */
export const LIKELY_LIFT: Between = [
  LIFTED - LIKELY_DEVIATIONS * LIFTED_SPREAD,
  LIFTED + LIKELY_DEVIATIONS * LIFTED_SPREAD,
];

/** The causes: the zero of now, velocity, drag, a former zero, and the share of the usual lift. */
const FORMER_ZERO = 3;
const LIFT = 4;

/** The causes as they are believed to be, and how surely: their covariance. */
interface Belief {
  causes: readonly number[];
  spread: readonly (readonly number[])[];
}

const effectAt = ({ distanceM, askedRad, liftRad }: Place, isOfFormerZero = false): number[] => [
  isOfFormerZero ? 0 : 1,
  askedRad,
  (askedRad * distanceM) / 1000,
  isOfFormerZero ? 1 : 0,
  -liftRad,
];

const dot = (one: readonly number[], other: readonly number[]): number =>
  one.reduce((sum, value, index) => sum + value * other[index]!, 0);

const firstBelief = (zeroRad: number, isDragInDoubt: boolean): Belief => ({
  causes: [0, 0, 0, 0, LIFTED],
  spread: [zeroRad, VELOCITY, isDragInDoubt ? DOUBTFUL_DRAG_PER_KM : DRAG_PER_KM, 0, LIFTED_SPREAD].map(
    (likely, row, all) => all.map((_, column) => (row === column ? likely ** 2 : 0)),
  ),
});

/** The same before another zeroing: what was believed of that former zero says nothing of the next one. */
const withFormerZero = ({ causes, spread }: Belief, zeroRad: number): Belief => ({
  causes: causes.map((cause, index) => (index === FORMER_ZERO ? 0 : cause)),
  spread: spread.map((row, index) =>
    row.map((value, column) => {
      if (index !== FORMER_ZERO && column !== FORMER_ZERO) return value;
      return index === column ? zeroRad ** 2 : 0;
    }),
  ),
});

function expected({ causes, spread }: Belief, effect: readonly number[]) {
  const shared = spread.map((row) => dot(row, effect));
  return { missedRad: dot(causes, effect), variance: dot(shared, effect), shared };
}

/** What one more group teaches; null where it contradicts what is believed. */
function learned(belief: Belief, seen: SeenMiss, isOfFormerZero: boolean): Belief | null {
  const { missedRad, variance, shared } = expected(belief, effectAt(seen, isOfFormerZero));
  const whole = variance + seen.scatterRad ** 2;
  const surprise = seen.missedRad - missedRad;
  if (surprise ** 2 > MOST_DEVIATIONS ** 2 * whole) return null;
  return {
    causes: belief.causes.map((cause, index) => cause + (shared[index]! * surprise) / whole),
    spread: belief.spread.map((row, index) =>
      row.map((value, column) => value - (shared[index]! * shared[column]!) / whole),
    ),
  };
}

/** What those groups teach, until one contradicts the later ones: the scope was moved since, or it was a fluke. */
function learnedFrom(groups: readonly SeenMiss[], before: Belief, isOfFormerZero: boolean) {
  let belief = before;
  let count = 0;
  for (const each of groups) {
    const next = learned(belief, each, isOfFormerZero);
    if (!next) break;
    belief = next;
    count += 1;
  }
  return { belief, count };
}

type Between = readonly [least: number, most: number];

export interface Reckoned {
  missedRads: Between;
  liftedShares: Between;
  count: number;
  /** All groups of now are nearer, and by what they tell, it missed there by no more. */
  isNoLess: boolean;
}

/**
 * Between which angles the load misses at another place, by what its groups did at the zero of now and at former ones, the latest
 * first; how many of now still tell; and between which shares of the usual lift its crosswinds send it. What flight can't explain is
 * a zero that is off, however sure it was.
 */
export function reckonedMiss(
  [now, ...formerZeros]: readonly [SeenZero, ...SeenZero[]],
  there: Place,
  isDragInDoubt = false,
): Reckoned {
  const taught = ({ isSure, groups }: SeenZero, before: (zeroRad: number) => Belief, isFormer: boolean) => {
    const open = learnedFrom(groups, before(OPEN_ZERO_RAD), isFormer);
    // The latest group contradicts no other.
    if (open.count === 0 && groups.length > 0) return learnedFrom(groups, before(ANY_ZERO_RAD), isFormer);
    const sure = learnedFrom(groups, before(isSure ? SURE_ZERO_RAD : OPEN_ZERO_RAD), isFormer);
    return open.count > sure.count ? open : sure;
  };
  const { belief: ofNow, count } = taught(now, (zeroRad) => firstBelief(zeroRad, isDragInDoubt), false);
  const belief = formerZeros.reduce(
    (believed, zero) => taught(zero, (zeroRad) => withFormerZero(believed, zeroRad), true).belief,
    ofNow,
  );
  const { missedRad, variance } = expected(belief, effectAt(there));
  const deviation = LIKELY_DEVIATIONS * Math.sqrt(variance);
  const isNoLess = now.groups
    .slice(0, count)
    .every(
      (group) =>
        group.distanceM <= there.distanceM &&
        expected(belief, effectAt({ ...group, liftRad: there.liftRad })).missedRad / missedRad <= 1 + 1e-9,
    );
  const lifted = belief.causes[LIFT]!;
  const liftedDeviation = LIKELY_DEVIATIONS * Math.sqrt(belief.spread[LIFT]![LIFT]!);
  return {
    missedRads: [missedRad - deviation, missedRad + deviation],
    liftedShares: [lifted - liftedDeviation, lifted + liftedDeviation],
    count,
    isNoLess,
  };
}
