import { isNearlyAt } from '../../../shared/near';
import {
  ANY_SHARE,
  ANY_ZERO_RAD,
  type Belief,
  firstBelief,
  LEFT_ZERO_RAD,
  MOVED_ZERO_RAD,
  OPEN_ZERO_RAD,
  type SeenMiss,
  SURE_ZERO_RAD,
  taught,
  UNSEEN_ZERO_RAD,
  USUAL_VELOCITY,
  WRONG_VELOCITY,
  withFormerZero,
} from './causes-of-miss';
import { SEVERAL, SHOTS_OF_GROUP } from './told-miss';

/** A scope that is off by now. */
export interface FormerScope {
  id: string;
  /** By which shares its clicks are smaller than its record says, if that is wrong. */
  smallerBy: readonly number[];
}

/** What of a load’s flight nobody knows for sure. */
export interface OpenFlight {
  /** Its coefficient was found beside other values, and nobody has called it right since. */
  isDragInDoubt: boolean;
  /** Nobody has measured its velocity with this barrel: a box tells that of a long one on a warm day. */
  isVelocityOpen: boolean;
}

/** What was shot between two zeroings, the latest group first. */
export interface SeenZero {
  /** The load was seen to hit there. */
  isSure: boolean;
  /** Nobody has seen that, but its owner has entered it and shoots this load: how odd it is all the same that the scope is zeroed with that. */
  enteredOddness?: number;
  /**
   * What it missed by there, beside where it hits by now: by so much the scope was turned since, and these groups tell of the zero of now,
   * too. Undefined where nobody knows.
   */
  missedThereRad?: number;
  /** The scope that was on, where it is another one by now. */
  formerScope?: FormerScope;
  groups: readonly SeenMiss[];
}

/** Whether results from a former zero tell of their load beside today’s. */
export const isKnownZero = ({ isSure, missedThereRad }: Omit<SeenZero, 'groups'>): boolean =>
  isSure || missedThereRad !== undefined;

// Each of these is as odd by itself as a group that is so many times farther from where it is expected than usual.

/** The scope was moved without a word. */
export const IS_MOVED = 2.2 ** 2;
/** The scope comes from another rifle. */
const IS_OF_OTHER = 4 ** 2;
/** It was turned by other clicks than it was told to be. */
const IS_TURNED_OTHERWISE = 2 ** 2;
/** The velocity is quite another one. */
const IS_OF_VELOCITY = 1.3 ** 2;
/** A former scope had other clicks than its record says. */
const IS_OF_CLICKS = 2.5 ** 2;
/** The clicks of now are of any other size. */
const IS_OF_ANY_SHARE = 2.75 ** 2;
/** All that tells of a move was shot at one distance. This comes on top of the move. */
const IS_OF_ONE_PLACE = 1.75 ** 2;
/** A shot or two were pulled, and tell nothing. */
const IS_FLUKE = 2.7 ** 2;
/** A group was entered wrongly. */
const IS_STRAY = 3.9 ** 2;
/** The scope is zeroed with the load that was shot first, though there were others to zero it with. */
const IS_OF_SHOT_FIRST = 1;
/** What is odder by no more than this may as well be true. */
export const HARDLY_ODDER = 1.5 ** 2;
/** Of the ways in which results may have come about, the least odd are followed. */
const MOST_ACCOUNTS = 12;

/** By which share of the angle a load's velocity may be wrong, and how odd that is. */
const VELOCITIES = [
  { share: USUAL_VELOCITY, oddness: 0 },
  { share: WRONG_VELOCITY, oddness: IS_OF_VELOCITY },
  { share: ANY_SHARE, oddness: IS_OF_ANY_SHARE },
] as const;

/** One way in which all results may have come about. */
export interface Account {
  belief: Belief;
  /** How odd they are by it, as the square of how far usual groups are off. */
  oddness: number;
  /** The load has another velocity than its record says. */
  isOfWrongVelocity: boolean;
  /** The scope was moved since: what is next was shot from another zero. */
  isOfFormerZero: boolean;
  /** What it had if it was moved before that, too. */
  former: FormerZero;
  /** By which share the clicks of the scope that was on were smaller than its record says. */
  smallerBy: number;
  /** Those of a former scope were. */
  hadOtherClicks: boolean;
  /** Where groups of this zero were shot. */
  placesM: readonly number[];
  /** Which zero each of them tells of; null for a fluke. */
  tells: readonly ('now' | 'former' | null)[];
}

/** What one more group teaches, if it is no fluke. */
function learned(account: Account, seen: SeenMiss): Account {
  const { isOfFormerZero, placesM, tells } = account;
  const missedRad = seen.missedRad - account.smallerBy * seen.formerDialRad;
  const { belief, oddness } = taught(account.belief, { ...seen, missedRad }, isOfFormerZero);
  const isThere = placesM.some((placeM) => isNearlyAt(seen.distanceM, placeM));
  return {
    ...account,
    belief,
    oddness: account.oddness + oddness,
    placesM: isThere ? placesM : [...placesM, seen.distanceM],
    tells: [...tells, isOfFormerZero ? 'former' : 'now'],
  };
}

export const odderBy =
  (oddness: number) =>
  (account: Account): Account => ({ ...account, oddness: account.oddness + oddness });

const passedOver = (account: Account, oddness: number): Account => ({
  ...account,
  oddness: account.oddness + oddness,
  tells: [...account.tells, null],
});

/** What was shot before counts from another zero. */
const beforeMove = (account: Account, zero: LikelyZero): Account => ({
  ...account,
  belief: withFormerZero(account.belief, zero.zeroRad),
  oddness: account.oddness + zero.oddness,
  isOfFormerZero: true,
  placesM: [],
  former: zero.former,
});

/** The same without anybody saying so, of which groups at several places tell better than those at one. */
const movedSince = (account: Account, zero: LikelyZero): Account => {
  const moved = beforeMove(account, zero);
  return account.placesM.length > 1 ? moved : { ...moved, oddness: moved.oddness + IS_OF_ONE_PLACE };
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

const isGroup = (seen: SeenMiss): boolean => seen.shotCount >= SHOTS_OF_GROUP;

const shotsOf = (results: readonly SeenMiss[]): number =>
  results.reduce((sum, { shotCount }) => sum + shotCount, 0);

/** One result against several groups never tells that the scope was moved: the next ones do, if they agree. */
const tellOfMove = (since: readonly SeenMiss[], groupCount: number): boolean =>
  shotsOf(since) >= SHOTS_OF_GROUP && (groupCount < SEVERAL || since.length > 1);

const groupCountOf = (zeros: readonly SeenZero[]): number =>
  zeros.flatMap(({ groups }) => groups.filter(isGroup)).length;

/** How the results of one zero may have come about, the latest first. `groupCount`: how many groups tell of the load beside them, themselves included. */
function explained(
  groups: readonly SeenMiss[],
  before: readonly Account[],
  groupCount: number,
): readonly Account[] {
  const shotCount = shotsOf(groups);
  /** How odd it is that a result tells nothing; null where too few others would be left to say so. */
  const oddnessOfNone = (seen: SeenMiss): number | null => {
    if (isGroup(seen)) return groupCount >= SEVERAL ? IS_STRAY : null;
    return groupCount > 0 || shotCount - seen.shotCount >= SHOTS_OF_GROUP ? IS_FLUKE : null;
  };
  let accounts = before;
  for (const [index, seen] of groups.entries()) {
    const mayBeMoved = tellOfMove(groups.slice(0, index), groupCount);
    const tellsNothing = oddnessOfNone(seen);
    accounts = leastOdd(
      accounts.flatMap((account) => [
        learned(account, seen),
        ...(tellsNothing === null ? [] : [passedOver(account, tellsNothing)]),
        ...(mayBeMoved
          ? zerosBefore(account.former).map((zero) => learned(movedSince(account, zero), seen))
          : []),
      ]),
    );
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

/** A velocity that nobody has measured explains a far miss as well as a scope that is far off does: that one is odder then. */
const IS_NOT_ZEROED = 1.5 ** 2;

const UNKNOWN_BEFORE: FormerZero = { zeroRad: OPEN_ZERO_RAD, oddness: IS_MOVED };

/** A scope that was knocked since it was seen to hit may have been knocked more than once. */
const zerosBefore = (former: FormerZero): LikelyZero[] => [
  { ...former, former: UNKNOWN_BEFORE },
  ...(former.zeroRad < OPEN_ZERO_RAD ? [{ ...UNKNOWN_BEFORE, former }] : []),
];

/** One that is off though the load was seen to hit there was moved since: until then, it did hit. */
function zerosOf(
  { isSure, enteredOddness }: SeenZero,
  isVelocityOpen: boolean,
  unseenRad = UNSEEN_ZERO_RAD,
): LikelyZero[] {
  const sure: FormerZero = { zeroRad: SURE_ZERO_RAD, oddness: 0 };
  const open: FormerZero = { zeroRad: OPEN_ZERO_RAD, oddness: 0 };
  const ofOther: FormerZero = { zeroRad: ANY_ZERO_RAD, oddness: IS_OF_OTHER };
  if (isSure) {
    return [
      { ...sure, former: UNKNOWN_BEFORE },
      { zeroRad: MOVED_ZERO_RAD, oddness: IS_MOVED, former: sure },
      { ...ofOther, former: sure },
    ];
  }
  const unseen = [
    ...(isVelocityOpen ? [{ zeroRad: unseenRad, oddness: 0, former: UNKNOWN_BEFORE }] : []),
    { ...open, oddness: isVelocityOpen ? IS_NOT_ZEROED : 0, former: UNKNOWN_BEFORE },
    { ...ofOther, former: open },
  ];
  return enteredOddness === undefined
    ? unseen
    : [{ ...sure, oddness: enteredOddness + IS_OF_SHOT_FIRST, former: UNKNOWN_BEFORE }, ...unseen];
}

/** How results of a former zero may have come about, beside those since. */
function beforeZeroed(since: readonly Account[], zero: SeenZero, isVelocityOpen: boolean): Account[] {
  const { missedThereRad } = zero;
  const unseenRad = missedThereRad === undefined ? LEFT_ZERO_RAD : UNSEEN_ZERO_RAD;
  const ofOtherZero = zerosOf(zero, isVelocityOpen, unseenRad).flatMap((likely) =>
    since.map((account) => beforeMove(account, likely)),
  );
  if (missedThereRad === undefined) return ofOtherZero;
  // The farther the load missed there, the likelier the scope was knocked between its shots and that miss.
  const ofSameZero = since.map(odderBy((missedThereRad / UNSEEN_ZERO_RAD) ** 2));
  return [...ofSameZero, ...ofOtherZero.map(odderBy(IS_TURNED_OTHERWISE))];
}

/** How the results of these zeros, the latest first, may have come about: the least odd way first. */
export function accountsOf(
  [now, ...formerZeros]: readonly [SeenZero, ...SeenZero[]],
  { isDragInDoubt, isVelocityOpen }: OpenFlight,
): readonly [Account, ...Account[]] {
  // With whichever scope a load was seen to hit, and to fly like this, one group of now doesn't overturn that.
  const groupCount = groupCountOf([now, ...formerZeros.filter(({ isSure }) => isSure)]);
  const isAgainstSeveral = now.groups.length === 1 && groupCount >= SEVERAL;
  // What was shot before somebody zeroed the scope doesn’t tell that it was moved since.
  const isAsSaid = now.isSure && (now.groups.length === 0 || isAgainstSeveral);
  const [asSaid, ...moved] = zerosOf(now, isVelocityOpen);
  const first = [asSaid!, ...(isAsSaid ? [] : moved)].flatMap(({ zeroRad, oddness, former }) =>
    VELOCITIES.map(
      (velocity): Account => ({
        belief: firstBelief(zeroRad, velocity.share, isDragInDoubt),
        oddness: oddness + velocity.oddness,
        isOfWrongVelocity: velocity.share === WRONG_VELOCITY,
        isOfFormerZero: false,
        former,
        smallerBy: 0,
        hadOtherClicks: false,
        placesM: [],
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
        beforeZeroed(before, zero, isVelocityOpen),
        // A shot or two from a former zero outweigh no group of now.
        groupCountOf([now, zero]),
      );
    },
    explained(now.groups, first, groupCount),
  );
  return leastOdd(accounts) as [Account, ...Account[]];
}

/** Each way counts, the less the odder it is: a centimetre more or less on the target makes no leap from one to another. */
export function meanOf(accounts: readonly Account[], of: (account: Account) => number): number {
  const leastOdd = Math.min(...accounts.map(({ oddness }) => oddness));
  const weights = accounts.map(({ oddness }) => Math.exp((leastOdd - oddness) / 2));
  const whole = weights.reduce((sum, weight) => sum + weight, 0);
  return accounts.reduce((sum, account, index) => sum + weights[index]! * of(account), 0) / whole;
}
