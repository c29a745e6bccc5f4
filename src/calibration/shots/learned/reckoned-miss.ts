import { type Account, accountsOf, HARDLY_ODDER, meanOf, type OpenFlight, type SeenZero } from './accounts';
import {
  type Belief,
  expected,
  type Place,
  type SeenMiss,
  shownOfPowder,
  withFormerZero,
  withShownPowder,
} from './causes-of-miss';
import { ifOneIsWrong } from './one-wrong-group';
import { leastOf } from './told-miss';

/** Of less, nobody knows yet what warmer or colder powder changes. */
const MOSTLY_SHOWN = 0.75;

/**
 * So many times farther from a hit than usual, a miss may still be chance, and so many times, it hardly is. Between them, more and more of
 * it counts: no centimetre on the target decides between all of a correction and none.
 */
const OF_CHANCE = 1.7;
const BEYOND_CHANCE = 2;

/**
 * What is told of the results: by the least odd way, unless that takes the scope for moved, and the likeliest one without that is hardly odder: what was shot before goes
 * on to count until it surely doesn’t. Where the clicks of a former scope may as well have done it, nobody knows whether the load misses
 * with the next one. None of this depends on where the next shot goes, or one page would contradict the next.
 */
function likeliest(
  inOrder: readonly [Account, ...Account[]],
  groups: readonly SeenMiss[],
): readonly [Account, ...Account[]] {
  const isMovedSince = ({ tells }: Account) => tells.slice(0, groups.length).includes('former');
  const unmoved = inOrder.find((account) => !isMovedSince(account));
  const least = unmoved && unmoved.oddness <= inOrder[0].oddness + HARDLY_ODDER ? unmoved : inOrder[0];
  const ofClicks = !least.hadOtherClicks && inOrder.find(({ hadOtherClicks }) => hadOtherClicks);
  return ofClicks && ofClicks.oddness <= least.oddness + HARDLY_ODDER ? [least, ofClicks] : [least];
}

/** An angle, and how far off it may be by chance. */
export interface Known {
  missedRad: number;
  openRad: number;
}

/** What the load misses at any place, by such causes. */
function knownBy(belief: Belief, place: Place, isOfFormerZero = false): Known {
  const { missedRad, variance } = expected(belief, place, isOfFormerZero);
  return { missedRad, openRad: Math.sqrt(variance) };
}

/**
 * What to expect there, whatever the cause was. The least that any cause asks for would get less and less, the farther away the next shot
 * goes, though none makes a load miss by less there.
 */
const likelyMissRad = (accounts: readonly Account[], place: Place): number =>
  meanOf(accounts, ({ belief }) => expected(withShownPowder(belief), place).missedRad);

/** So many times as far away as any group was shot, nobody knows how a miss goes on growing: from there on, it stays about that angle. */
const KNOWN_AS_FAR = 2;

function asFarAsKnown(place: Place, groups: readonly SeenMiss[]): Place {
  const knownM = KNOWN_AS_FAR * Math.max(...groups.map(({ distanceM }) => distanceM));
  const share = Math.min(1, knownM / place.distanceM);
  return { ...place, distanceM: share * place.distanceM, askedRad: share * place.askedRad };
}

/** There, nothing but the zero makes a load miss. */
const AT_ZERO: Place = { distanceM: 0, askedRad: 0, liftRad: 0, warmerC: 0 };

/** By how much the scope is off, whatever the load's flight adds to that; 0 where something else may have done it. */
function surelyOffRad(accounts: readonly Account[]): number {
  const missedRad = meanOf(accounts, ({ belief }) => expected(belief, AT_ZERO).missedRad);
  const variance = meanOf(accounts, ({ belief }) => {
    const zero = expected(belief, AT_ZERO);
    return zero.variance + (zero.missedRad - missedRad) ** 2;
  });
  return deviationsOf({ missedRad, openRad: Math.sqrt(variance) }) > BEYOND_CHANCE ? missedRad : 0;
}

export interface Reckoned {
  /** How odd the results are by it, as the square of how far usual groups are off. */
  oddness: number;
  /** What the next clicks lack, by each of the likeliest ways in which the results may have come about. */
  likelyRads: readonly number[];
  /** The same if no group was entered wrongly. */
  askedRads: readonly number[];
  /** What the next group is expected to miss by there, whether or not that asks for other clicks. It may agree with a last one that was passed over. */
  expected: readonly Known[];
  /** What the load misses where each group was shot, by all of them together. */
  shown: readonly ShownMiss[];
  /** Which of them is the first that was shot before the scope was moved, without anybody saying so; -1 for none. */
  moved: number;
  /** By how much the scope is off, as it then is at every distance; 0 where that isn't sure. */
  offRad: number;
  /** What was shot with a former scope may come of clicks that were others than its record says. */
  areFormerClicksOpen: boolean;
  /** Groups have told what warmer or colder powder changes. */
  isPowderShown: boolean;
}

export interface ShownMiss {
  /** In the air of then as in that of now; otherwise 0. */
  rad: number;
  /** No chance explains it. */
  isSure: boolean;
}

const NOTHING_SHOWN = { rad: 0, isSure: false, held: 0 };

/** How many times farther from a hit than usual that is. */
const deviationsOf = ({ missedRad, openRad }: Known): number => Math.abs(missedRad) / openRad;

/** How much of it is a miss, and no chance, from 0 to 1. */
const shareShown = (known: Known): number =>
  Math.min(1, Math.max(0, (deviationsOf(known) - OF_CHANCE) / (BEYOND_CHANCE - OF_CHANCE)));

/** `held`: how much of it asks for clicks. The more of it the air of now may take away, the less that is: none of it goes at once. */
function shownMiss(then: Known, now: Known): ShownMiss & { held: number } {
  const rad = leastOf([then.missedRad, now.missedRad]);
  return {
    rad,
    isSure: shareShown(then) > 0,
    held: shareShown(then) * Math.min(1, deviationsOf(now) / BEYOND_CHANCE),
  };
}

/** How warm the powder was by which groups tell of a velocity: the more, the more that changes their clicks. */
export function warmthOf(groups: readonly Pick<SeenMiss, 'askedRad' | 'shotCount' | 'warmerC'>[]): number {
  const weightOf = ({ askedRad, shotCount }: (typeof groups)[number]) => askedRad ** 2 * shotCount;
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
  openFlight: OpenFlight = { isDragInDoubt: false, isVelocityOpen: false },
): Reckoned {
  const groupsC = warmthOf(zeros.flatMap(({ groups }) => groups));
  const beside = <Seen extends Place>(place: Seen): Seen => ({ ...place, warmerC: place.warmerC - groupsC });
  const there = beside(next);
  const [now, ...formerZeros] = zeros.map(
    (zero): SeenZero => ({ ...zero, groups: zero.groups.map(beside) }),
  ) as [SeenZero, ...SeenZero[]];
  const accounts = accountsOf([now, ...formerZeros], openFlight);
  const allAccounts = [...accounts, ...ifOneIsWrong([now, ...formerZeros], openFlight)];
  const likely = likeliest(accounts, now.groups);
  const isLastHeard = ({ tells }: Account) => tells[0] !== null;
  const otherwise = isLastHeard(likely[0]) ? undefined : accounts.find(isLastHeard);
  const ofOtherVelocity = openFlight.isVelocityOpen
    ? accounts.find(({ isOfWrongVelocity }) => isOfWrongVelocity)
    : undefined;
  const { belief, tells } = likely[0];
  const asFar = asFarAsKnown(
    there,
    [now, ...formerZeros].flatMap(({ groups }) => groups),
  );
  const likelyRadsBy = (ways: readonly Account[]) =>
    likely.map(({ hadOtherClicks }) =>
      likelyMissRad(
        ways.filter((account) => account.hadOtherClicks === hadOtherClicks),
        asFar,
      ),
    );
  const askedRads = likelyRadsBy(accounts);
  /** Of a group from a former zero, only what its flight missed by goes on. */
  const missedAt = (place: Place, isOfNow: boolean, by = belief): Known =>
    isOfNow ? knownBy(by, place) : knownBy(withFormerZero(by, 0), place, true);
  const ofGroups = withShownPowder(belief);
  /** What powder usually does is no miss that a group has shown. */
  const missedThen = (group: SeenMiss, isOfNow: boolean): Known => ({
    ...missedAt(group, isOfNow),
    missedRad: missedAt(group, isOfNow, ofGroups).missedRad,
  });
  const inAirOfNow = (group: SeenMiss): SeenMiss => ({
    ...group,
    liftRad: there.liftRad,
    warmerC: there.warmerC,
    isWarmthUnknown: false,
  });
  const shown = [now, ...formerZeros]
    .flatMap(({ groups }) => groups)
    .map((group, index) => {
      // What was shot before the scope was turned by known clicks tells of the zero of now, too.
      const isOfNow = tells[index] === 'now';
      if (!tells[index] || (!isOfNow && index < now.groups.length)) return NOTHING_SHOWN;
      return shownMiss(missedThen(group, isOfNow), missedAt(inAirOfNow(group), isOfNow));
    });
  const held = Math.max(0, ...shown.map((miss) => (miss.rad * askedRads[0]! > 0 ? miss.held : 0)));
  return {
    oddness: likely[0].oddness,
    likelyRads: likelyRadsBy(allAccounts).map((rad) => held * rad),
    askedRads: askedRads.map((rad) => held * rad),
    expected: [...likely, otherwise, ofOtherVelocity].flatMap((account) =>
      account ? knownBy(account.belief, there) : [],
    ),
    shown,
    moved: tells.slice(0, now.groups.length).indexOf('former'),
    offRad: surelyOffRad(accounts),
    areFormerClicksOpen: likely.some(({ hadOtherClicks }) => hadOtherClicks),
    isPowderShown: shownOfPowder(belief) >= MOSTLY_SHOWN,
  };
}
