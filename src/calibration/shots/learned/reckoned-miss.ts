import { isNearlyAt } from '../../../ballistics/missing-at-zero';
import {
  ANY_SHARE,
  ANY_ZERO_RAD,
  type Belief,
  expected,
  firstBelief,
  LIKELY_DEVIATIONS,
  OF_PLACE_RAD,
  OPEN_ZERO_RAD,
  type Place,
  type SeenMiss,
  SURE_ZERO_RAD,
  shownOfPowder,
  taught,
  USUAL_VELOCITY,
  WRONG_VELOCITY,
  withFormerZero,
  withShownPowder,
} from './causes-of-miss';
import { oddAt, oddPlaces, type SeenThere, seenAgain } from './odd-places';
import { leastOf, SEVERAL, SHOTS_OF_GROUP } from './told-miss';

/** A scope that is off by now. */
export interface FormerScope {
  id: string;
  /** By which shares its clicks are smaller than its record says, if that is wrong. */
  smallerBy: readonly number[];
}

/** What was shot between two zeroings, the latest group first. */
export interface SeenZero {
  /** The load was seen to hit there. */
  isSure: boolean;
  /** The scope that was on, where it is another one by now. */
  formerScope?: FormerScope;
  groups: readonly SeenMiss[];
}

/**
 * What is as odd as a group that is so many times farther from where it is expected than usual: a scope that was moved without a word,
 * one that comes from another rifle, a velocity that is quite another one, a click of another size than its record says, a place with a
 * miss of its own, a shot or two that tell nothing, because they were pulled, and a group that was entered wrongly. Two of these are odder
 * than a scope that was moved: that is believed once a second group speaks for it.
 */
const IS_MOVED = 3 ** 2;
const IS_OF_OTHER = 4 ** 2;
const IS_OF_VELOCITY = 1.75 ** 2;
const IS_OF_CLICKS = 2.5 ** 2;
const IS_OF_PLACE = 3 ** 2;
const IS_OF_ONE_PLACE = 1.75 ** 2;
const IS_FLUKE = 2.5 ** 2;
const IS_STRAY = 3.5 ** 2;
/** What is odder by no more than this may as well be true. */
export const HARDLY_ODDER = 1.5 ** 2;
/** Of the ways in which results may have come about, the least odd are followed. */
const MOST_ACCOUNTS = 12;

/** By which share of the angle a load's velocity may be wrong, and how odd that is. */
const VELOCITIES = [
  { share: USUAL_VELOCITY, oddness: 0 },
  { share: WRONG_VELOCITY, oddness: IS_OF_VELOCITY },
  { share: ANY_SHARE, oddness: IS_OF_CLICKS },
] as const;

/** Of less, nobody knows yet what warmer or colder powder changes. */
const MOSTLY_SHOWN = 0.75;

/** What is farther from a hit is a miss, and no chance. */
const SURE_DEVIATIONS = 1.9;

/** One way in which all results may have come about. */
interface Account {
  belief: Belief;
  /** How odd they are by it, as the square of how far usual groups are off. */
  oddness: number;
  /** The scope was moved since: what is next was shot from another zero. */
  isOfFormerZero: boolean;
  /** What it had if it was moved before that, too. */
  former: FormerZero;
  /** By which share the clicks of the scope that was on were smaller than its record says. */
  smallerBy: number;
  /** Those of a former scope were. */
  hadOtherClicks: boolean;
  /** Where groups of this zero were shot, and what they missed by where something makes the load do so there alone. */
  places: readonly { distanceM: number; odd?: SeenThere }[];
  /** Which zero each of them tells of; null for a fluke. */
  tells: readonly ('now' | 'former' | null)[];
}

/** What one more group teaches, if it is no fluke. */
function learned(account: Account, seen: SeenMiss): Account {
  const { isOfFormerZero, tells } = account;
  const missedRad = seen.missedRad - account.smallerBy * seen.formerDialRad;
  const { belief, oddness } = taught(account.belief, { ...seen, missedRad }, isOfFormerZero);
  return {
    ...account,
    belief,
    oddness: account.oddness + oddness,
    tells: [...tells, isOfFormerZero ? 'former' : 'now'],
  };
}

const passedOver = (account: Account, oddness: number): Account => ({
  ...account,
  oddness: account.oddness + oddness,
  tells: [...account.tells, null],
});

/**
 * The same where something may make the load miss at that place alone: then the other groups there tell of the same, and no more of rifle
 * and load.
 */
function learnedThere(account: Account, seen: SeenMiss): Account[] {
  const { places } = account;
  const place = places.find(({ distanceM }) => isNearlyAt(seen.distanceM, distanceM));
  if (place?.odd) {
    const { odd, oddness } = seenAgain(place.odd, seen);
    return [
      {
        ...account,
        oddness: account.oddness + oddness,
        places: places.map((each) => (each === place ? { ...place, odd } : each)),
        tells: [...account.tells, account.isOfFormerZero ? 'former' : 'now'],
      },
    ];
  }
  const usual = learned(account, seen);
  if (place || seen.isZeroedThere) return [usual];
  const { distanceM, scatterRad } = seen;
  const ofPlace = learned(account, { ...seen, scatterRad: Math.hypot(scatterRad, OF_PLACE_RAD) });
  return [
    { ...usual, places: [...places, { distanceM }] },
    {
      ...ofPlace,
      oddness: ofPlace.oddness + IS_OF_PLACE,
      places: [...places, { distanceM, odd: seen }],
    },
  ];
}

/** What was shot before counts from another zero. */
const beforeMove = (account: Account, zero: LikelyZero): Account => ({
  ...account,
  belief: withFormerZero(account.belief, zero.zeroRad),
  oddness: account.oddness + zero.oddness,
  isOfFormerZero: true,
  places: [],
  former: zero.former,
});

/** The same without anybody saying so, of which groups at several places tell better than those at one. */
const movedSince = (account: Account, zero: LikelyZero): Account => {
  const moved = beforeMove(account, zero);
  return account.places.length > 1 ? moved : { ...moved, oddness: moved.oddness + IS_OF_ONE_PLACE };
};

/** A former scope has the clicks of its record, or others that turrets usually have. */
const beforeScope = (account: Account, { smallerBy }: FormerScope): Account[] =>
  [0, ...smallerBy].map((share) => ({
    ...account,
    smallerBy: share,
    oddness: account.oddness + (share && IS_OF_CLICKS),
    hadOtherClicks: account.hadOtherClicks || share !== 0,
  }));

const leastOdd = (accounts: readonly Account[]): Account[] =>
  [...accounts].sort((one, other) => one.oddness - other.oddness).slice(0, MOST_ACCOUNTS);

/**
 * The least odd one, unless that takes the scope for moved, and the likeliest one without that is hardly odder: what was shot before goes
 * on to count until it surely doesn’t. Where the clicks of a former scope may as well have done it, nobody knows whether the load misses
 * with the next one. None of this depends on where the next shot goes, or one page would contradict the next.
 */
function likeliest(
  accounts: readonly Account[],
  groups: readonly SeenMiss[],
): readonly [Account, ...Account[]] {
  const inOrder = leastOdd(accounts);
  const isMovedSince = ({ tells }: Account) => tells.slice(0, groups.length).includes('former');
  const unmoved = inOrder.find((account) => !isMovedSince(account));
  const least = unmoved && unmoved.oddness <= inOrder[0]!.oddness + HARDLY_ODDER ? unmoved : inOrder[0]!;
  const ofClicks = !least.hadOtherClicks && inOrder.find(({ hadOtherClicks }) => hadOtherClicks);
  return ofClicks && ofClicks.oddness <= least.oddness + HARDLY_ODDER ? [least, ofClicks] : [least];
}

/** An angle, and how far off it may be by chance. */
export interface Known {
  missedRad: number;
  openRad: number;
}

/** What the load misses at any place, in this way. */
function knownBy({ belief, tells }: Account, groups: readonly SeenMiss[]) {
  const odd = oddPlaces(
    belief,
    groups.filter((_, index) => tells[index] === 'now'),
  );
  return (place: Place, of = belief, isOfFormerZero = false): Known => {
    const { missedRad, variance } = expected(of, place, isOfFormerZero);
    return { missedRad: missedRad + oddAt(odd, place.distanceM), openRad: Math.sqrt(variance) };
  };
}

function likelyMiss(account: Account, groups: readonly SeenMiss[], place: Place): Between {
  const { missedRad, openRad } = knownBy(account, groups)(place, withShownPowder(account.belief));
  return [missedRad - LIKELY_DEVIATIONS * openRad, missedRad + LIKELY_DEVIATIONS * openRad];
}

const isGroup = (seen: SeenMiss): boolean => seen.shotCount >= SHOTS_OF_GROUP;

/** How the results of one zero may have come about, the latest first. */
function explained(
  groups: readonly SeenMiss[],
  before: readonly Account[],
  groupCount = groups.filter(isGroup).length,
): readonly Account[] {
  /** How odd it is that a result tells nothing; null where too few others would be left to say so. */
  const oddnessOfNone = (seen: SeenMiss): number | null => {
    if (isGroup(seen)) return groupCount >= SEVERAL ? IS_STRAY : null;
    return groupCount > 0 ? IS_FLUKE : null;
  };
  let accounts = before;
  let shotCount = 0;
  for (const seen of groups) {
    const mayBeMoved = shotCount >= SHOTS_OF_GROUP;
    const tellsNothing = oddnessOfNone(seen);
    accounts = leastOdd(
      accounts.flatMap((account) => [
        ...learnedThere(account, seen),
        ...(tellsNothing === null ? [] : [passedOver(account, tellsNothing)]),
        ...(mayBeMoved
          ? zerosBefore(account.former).flatMap((zero) => learnedThere(movedSince(account, zero), seen))
          : []),
      ]),
    );
    shotCount += seen.shotCount;
  }
  return accounts;
}

/** How far off a zero may be, and how odd that is. */
interface FormerZero {
  zeroRad: number;
  oddness: number;
}

interface LikelyZero extends FormerZero {
  former: FormerZero;
}

const UNKNOWN_BEFORE: FormerZero = { zeroRad: OPEN_ZERO_RAD, oddness: IS_MOVED };

/** A scope that was knocked since it was seen to hit may have been knocked more than once. */
const zerosBefore = (former: FormerZero): LikelyZero[] => [
  { ...former, former: UNKNOWN_BEFORE },
  ...(former.zeroRad < OPEN_ZERO_RAD ? [{ ...UNKNOWN_BEFORE, former }] : []),
];

/** One that is off though the load was seen to hit there was moved since: until then, it did hit. */
function zerosOf({ isSure }: SeenZero): LikelyZero[] {
  const sure: FormerZero = { zeroRad: SURE_ZERO_RAD, oddness: 0 };
  const open: FormerZero = { zeroRad: OPEN_ZERO_RAD, oddness: 0 };
  const ofOther: FormerZero = { zeroRad: ANY_ZERO_RAD, oddness: IS_OF_OTHER };
  return isSure
    ? [
        { ...sure, former: UNKNOWN_BEFORE },
        { ...open, oddness: IS_MOVED, former: sure },
        { ...ofOther, former: sure },
      ]
    : [
        { ...open, former: UNKNOWN_BEFORE },
        { ...ofOther, former: open },
      ];
}

type Between = readonly [least: number, most: number];

export interface Reckoned {
  /** How odd the results are by it, as the square of how far usual groups are off. */
  oddness: number;
  /** By each of the likeliest ways in which the results may have come about. */
  likely: readonly Between[];
  /** What the next group is expected to miss by there, whether or not that asks for other clicks. It may agree with a last one that was passed over. */
  expected: readonly Known[];
  /** What the load misses where each group was shot, by all of them together. */
  shown: readonly ShownMiss[];
  /** Which of them is the first that was shot before the scope was moved, without anybody saying so; -1 for none. */
  moved: number;
  /** What was shot with a former scope may come of clicks that were others than its record says. */
  areFormerClicksOpen: boolean;
  /** How much warmer the powder was than now by which the load misses so; 0 once groups have told what that changes. */
  warmerC: number;
}

export interface ShownMiss {
  /** In the air of then as in that of now; otherwise 0. */
  rad: number;
  /** No chance explains it. */
  isSure: boolean;
}

const NOTHING_SHOWN = { rad: 0, isSure: false, held: 0 };

const surenessOf = ({ missedRad, openRad }: Known): number =>
  Math.abs(missedRad) / (SURE_DEVIATIONS * openRad);

/** `held`: how much of it asks for clicks. The more of it the air of now may take away, the less that is: none of it goes at once. */
function shownMiss(then: Known, now: Known): ShownMiss & { held: number } {
  const rad = leastOf([then.missedRad, now.missedRad]);
  return { rad, isSure: surenessOf(then) > 1, held: Math.min(1, surenessOf(then), surenessOf(now)) };
}

/** How warm the powder was by which groups tell of a velocity: the more, the more that changes their clicks. */
function warmthOf(groups: readonly SeenMiss[]): number {
  const weightOf = ({ askedRad, shotCount }: SeenMiss) => askedRad ** 2 * shotCount;
  const whole = groups.reduce((sum, group) => sum + weightOf(group), 0);
  return whole && groups.reduce((sum, group) => sum + weightOf(group) * group.warmerC, 0) / whole;
}

/**
 * Between which angles the load misses at another place, by what its groups did at the zero of now and at former ones, the latest
 * first.
 */
export function reckonedMiss(
  zeros: readonly [SeenZero, ...SeenZero[]],
  next: Place,
  isDragInDoubt = false,
): Reckoned {
  const groupsC = warmthOf(zeros.flatMap(({ groups }) => groups));
  const beside = <Seen extends Place>(place: Seen): Seen => ({ ...place, warmerC: place.warmerC - groupsC });
  const there = beside(next);
  const [now, ...formerZeros] = zeros.map(
    (zero): SeenZero => ({ ...zero, groups: zero.groups.map(beside) }),
  ) as [SeenZero, ...SeenZero[]];
  // Beside a zero that nobody knows, a group tells little of the velocity: it may be any.
  const velocities = now.isSure ? VELOCITIES : [{ share: WRONG_VELOCITY, oddness: 0 }];
  const first = zerosOf(now).flatMap(({ zeroRad, oddness, former }) =>
    velocities.map(
      (velocity): Account => ({
        belief: firstBelief(zeroRad, velocity.share, isDragInDoubt),
        oddness: oddness + velocity.oddness,
        isOfFormerZero: false,
        former,
        smallerBy: 0,
        hadOtherClicks: false,
        places: [],
        tells: [],
      }),
    ),
  );
  const accounts = formerZeros.reduce<readonly Account[]>(
    (known, zero, i) => {
      const { formerScope } = zero;
      const isNext = formerScope && formerScope.id !== formerZeros[i - 1]?.formerScope?.id;
      const before = isNext ? known.flatMap((account) => beforeScope(account, formerScope)) : known;
      return explained(
        zero.groups,
        zerosOf(zero).flatMap((likely) => before.map((account) => beforeMove(account, likely))),
        // A shot or two from a former zero outweigh no group of now.
        [now, zero].flatMap(({ groups }) => groups.filter(isGroup)).length,
      );
    },
    explained(now.groups, first),
  );
  const likely = likeliest(accounts, now.groups);
  const isLastHeard = ({ tells }: Account) => tells[0] !== null;
  const otherwise = isLastHeard(likely[0]) ? undefined : leastOdd(accounts).find(isLastHeard);
  const { belief, tells } = likely[0];
  const knownAt = knownBy(likely[0], now.groups);
  const { missedRad } = knownAt(there, withShownPowder(belief));
  /** Of a group from a former zero, only what its flight missed by goes on. */
  const missedAt = (place: Place, isOfNow: boolean): Known =>
    isOfNow ? knownAt(place) : knownAt(place, withFormerZero(belief, 0), true);
  const inAirOfNow = (group: SeenMiss): SeenMiss => ({
    ...group,
    liftRad: there.liftRad,
    warmerC: there.warmerC,
  });
  const shown = [now, ...formerZeros]
    .flatMap(({ groups }) => groups)
    .map((group, index) => {
      const isOfNow = index < now.groups.length;
      if (tells[index] !== (isOfNow ? 'now' : 'former')) return NOTHING_SHOWN;
      return shownMiss(missedAt(group, isOfNow), missedAt(inAirOfNow(group), isOfNow));
    });
  const held = Math.max(0, ...shown.map((miss) => (miss.rad * missedRad > 0 ? miss.held : 0)));
  return {
    oddness: likely[0].oddness,
    likely: likely.map((account) => {
      const [least, most] = likelyMiss(account, now.groups, there);
      return [held * least, held * most];
    }),
    expected: [...likely, ...(otherwise ? [otherwise] : [])].map((account) =>
      knownBy(account, now.groups)(there),
    ),
    shown,
    moved: tells.slice(0, now.groups.length).indexOf('former'),
    areFormerClicksOpen: likely.some(({ hadOtherClicks }) => hadOtherClicks),
    warmerC: shownOfPowder(belief) < MOSTLY_SHOWN ? groupsC : 0,
  };
}
