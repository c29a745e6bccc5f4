import { editedAtOf } from '../../document/items/lifecycle';
import { isSameContent } from '../../shared/same-content';
import { listOf, membersOf, type Stored, textOf } from '../../shared/stored-values';
import { weighedAll } from '../../shared/units';
import { isImported } from '../names/import-mark';
import { daysShot } from '../names/session-words';
import { type Bullet, isOtherWeight, weighedBullet } from '../parts/bullet-names';
import { asCalledNow, type PartNames } from '../parts/part-names';
import { isOtherPart } from '../parts/surely-called';
import type { LoadProfile } from '../record-types';
import type { ChronographSession } from '../velocity/chronograph-session';

// What was measured of a load belongs to what that was made of then.

/** What decides how fast a round is. */
export interface Driven
  extends Bullet,
    Pick<LoadProfile, 'powder' | 'powderChargeGrains'>,
    Partial<Pick<LoadProfile, 'primer'>> {
  /** The most in any of them, where rounds were weighed and differ: then the other charge is the least. */
  upToGrains?: number;
}

type Charged = Partial<Pick<Driven, 'powderChargeGrains' | 'upToGrains'>>;

/** Rounds of which nothing is known. */
export const UNSAID: Driven = { bullet: '', bulletWeightGrains: 0, powder: '', powderChargeGrains: 0 };

/** What a load was made of, and until when. */
export interface FormerRecipe extends Driven {
  until: string;
}

type History = Pick<LoadProfile, 'formerRecipes' | 'recipeSince' | 'wrongRecipes'>;
export type Remade = Driven &
  Partial<
    History &
      PartNames &
      Pick<LoadProfile, 'name' | 'recipeCorrectedAt' | 'createdAt' | 'updatedAt' | 'lifecycle'>
  >;

export const drivenOf = ({
  bullet,
  bulletWeightGrains,
  powder,
  powderChargeGrains,
  upToGrains,
  primer,
}: Driven): Driven => ({
  bullet,
  bulletWeightGrains,
  powder,
  powderChargeGrains,
  upToGrains,
  primer,
});

/** Every shot keeps its load as it was, and so a copy of these. */
const MOST_FORMER = 20;

/** Since when it is known what a load was made of: earlier releases kept only how it was last saved. */
const knownSince = (load: Partial<Remade>): string => load.recipeSince ?? editedAtOf(load);

/** What an edited load keeps of its past. Small changes add up, so each is kept. Another name for a part is none. */
export function historyOf(before: Remade, now: Remade, until: string): History {
  const { formerRecipes = [], wrongRecipes = [] } = before;
  const former = drivenOf(asCalledNow(before, now));
  const recipeSince = knownSince(before);
  const isCorrected = now.recipeCorrectedAt !== before.recipeCorrectedAt;
  if (isCorrected || isSameContent(former, drivenOf(now))) {
    return {
      recipeSince,
      ...(before.formerRecipes && { formerRecipes }),
      ...(isCorrected && { wrongRecipes: [...wrongRecipes, { ...former, until }].slice(-MOST_FORMER) }),
    };
  }
  const all = [...formerRecipes, { ...former, until }];
  return {
    recipeSince: all.at(-MOST_FORMER - 1)?.until ?? recipeSince,
    formerRecipes: all.slice(-MOST_FORMER),
  };
}

/**
 * What a load was made of, where two phones have changed it: of its recipe and of its primer, each as the phone tells whose
 * version stands. What the other one says was replaced by its own changes only.
 */
export function joinedRecipes(ofRecipe: Remade, ofPrimer: Remade): FormerRecipe[] {
  const untils = [ofRecipe, ofPrimer].flatMap(({ formerRecipes = [] }) =>
    formerRecipes.map(({ until }) => until),
  );
  const joined = (until?: string): Driven => {
    const [recipe, { primer }] = [ofRecipe, ofPrimer].map(
      (load) => load.formerRecipes?.find((each) => until !== undefined && until <= each.until) ?? load,
    ) as [Driven, Driven];
    return { ...drivenOf(recipe), primer };
  };
  const times = [...new Set(untils)].sort();
  return times
    .filter((until, i) => !isSameContent(joined(until), joined(times[i + 1])))
    .map((until) => ({ ...joined(until), until }))
    .slice(-MOST_FORMER);
}

/** What a load was made of at a time, or as early as that is known, with the names that its parts have by now. */
export function recipeAt(load: Remade, time: string): Driven {
  const former = load.formerRecipes?.find(({ until }) => time < until);
  return former ? asCalledNow(former, load) : load;
}

/** A load with what it was made of before. */
export const withFormerRecipe = (load: LoadProfile, former: Driven): LoadProfile => {
  const then = drivenOf(asCalledNow(former, load));
  return { ...load, ...then, primer: then.primer ?? '' };
};

/** A load as it was at a time. */
export function loadAt(load: LoadProfile, time: string): LoadProfile {
  const then = recipeAt(load, time);
  if (then === load) return load;
  const formerRecipes = load.formerRecipes?.filter(({ until }) => until <= time);
  return { ...withFormerRecipe(load, then), formerRecipes };
}

/** What measured rounds keep of their load once they are saved: another phone may have said something else of it by then. */
export type LoadSaidThen = Driven & Pick<LoadProfile, 'formerRecipes'>;

export const loadSaidThen = (load: LoadProfile): LoadSaidThen => ({
  ...drivenOf(load),
  ...(load.formerRecipes && { formerRecipes: load.formerRecipes }),
});

/** Where rounds were saved, and what of them went into their load since. */
export type SavedRounds = Partial<
  Pick<
    ChronographSession,
    'createdAt' | 'calibrationEvents' | 'appliedVelocity' | 'capturedAt' | 'fromBox' | 'loadSaid'
  >
> &
  Stored;

/** Whether rounds may have been fired with a recipe as well as with the next one, because their day is only half known. */
function isRecipeOpen(load: Remade, saved: SavedRounds): boolean {
  const [first, ...others] = daysShot(saved);
  const last = others.at(-1);
  if (!first || !last) return false;
  const [from, until] = [first, last].map((day) => new Date(`${day}T23:59`).toISOString()) as [
    string,
    string,
  ];
  const then = recipeAt(load, until);
  return (load.formerRecipes ?? []).some(
    (former) => from < former.until && former.until <= until && isOtherRound(then, asCalledNow(former, load)),
  );
}

/** The end of the day on which rounds were fired, where they were saved later: perhaps by years. */
function firedEarlier(saved: SavedRounds): string {
  const day = daysShot(saved).at(-1);
  const end = day ? new Date(`${day}T23:59`).toISOString() : '';
  return end < textOf(saved.createdAt) ? end : '';
}

/** By when it is known what a load was made of once rounds were saved; undefined where it was edited since, and kept nothing of before. */
function knownBy(load: Remade, { createdAt, calibrationEvents, appliedVelocity }: SavedRounds) {
  const since = knownSince(load);
  // Whoever has put a value of theirs into the load took them for what that was by then.
  const applied = [
    ...listOf(calibrationEvents).map((event) => membersOf(event).at),
    membersOf(appliedVelocity).appliedAt,
  ];
  return [createdAt, ...applied].map(textOf).find((each) => each >= since);
}

/** What a shot was fired with, as a record of any age tells it: what was only filled in later is the same ammunition. */
const filledIn = (before: Partial<Driven>, load: Remade): Driven => {
  const said = Object.entries(drivenOf(asCalledNow({ ...UNSAID, ...before }, load)));
  return { ...drivenOf(load), ...Object.fromEntries(said.filter(([, value]) => value)) };
};

const LEFT_OPEN = ['bullet', 'bulletWeightGrains', 'powder', 'powderChargeGrains', 'primer'] as const;

/** Naming what a load had left open makes no other ammunition of it, but the next change does: such rounds had what was named first. */
function withNamedSince<Then extends Partial<Driven>>(then: Then, load: Remade): Then {
  const { formerRecipes } = load;
  if (!formerRecipes) return then;
  const named = LEFT_OPEN.flatMap((member) => {
    const opened = then[member] ? -1 : formerRecipes.findIndex((former) => !former[member]);
    const first = opened < 0 ? undefined : formerRecipes.find((former, i) => i > opened && former[member]);
    return first ? [[member, asCalledNow(first, load)[member]]] : [];
  });
  return named.length > 0 ? { ...then, ...Object.fromEntries(named) } : then;
}

/**
 * What a shot, a box or a word on the zero keeps of its rounds. Where only the record of their load was wrong, its owner has said so once, and that
 * is true of all that went by it. What a load had left open then is known by now, too.
 */
export function asPutRight<Then extends Partial<Remade>>(then: Then, load: Remade): Then {
  const { wrongRecipes = [] } = load;
  if (wrongRecipes.length === 0) return withNamedSince(then, load);
  const said = filledIn(then, load);
  // What was recorded after a correction has a charge that may have come back.
  const isKnown = ({ until }: FormerRecipe) => then.wrongRecipes?.some((known) => known.until === until);
  const wrong = wrongRecipes.find((each) => !isKnown(each) && isSameContent(filledIn(each, load), said));
  return withNamedSince(wrong ? { ...then, ...drivenOf(recipeAt(load, wrong.until)) } : then, load);
}

/** What the phone that saved rounds had of their load, unless its owner has said since that this was never in them. */
function ownWord(said: LoadSaidThen, load: Remade, firedOn: string): Driven | undefined {
  const former = firedOn && said.formerRecipes?.find(({ until }) => firedOn < until);
  const then = drivenOf(asCalledNow(former || said, load));
  if (isSameContent(then, drivenOf(load))) return load;
  const isWrong = load.wrongRecipes?.some((wrong) => isSameContent(drivenOf(asCalledNow(wrong, load)), then));
  return isWrong ? undefined : then;
}

/** What a session's rounds were made of; null where nobody knows. */
export function recipeWhenFired(load: Remade, saved: SavedRounds): Driven | null {
  const { createdAt = '', fromBox = 'load', loadSaid } = saved;
  if (fromBox === 'unknown') return null;
  if (fromBox !== 'load') return asCalledNow(fromBox, load);
  if (!createdAt) return load;
  const time = loadSaid ? createdAt : knownBy(load, saved);
  if (time === undefined) return null;
  const firedOn = time === createdAt ? firedEarlier(saved) : '';
  if (firedOn && isRecipeOpen(load, saved)) return null;
  const fired = firedOn || time;
  const first = textOf(load.createdAt);
  if (fired < first && load.formerRecipes) {
    // What somebody else loaded by it is nobody's here, and of what an own one was before it was entered, only its first words tell:
    // whatever was corrected before the rounds were given to it was never in them, also where it came back.
    const since = load.formerRecipes
      .filter(({ until }) => until <= time)
      .map(({ until }) => recipeAt(load, until));
    const isCorrected = since.some((each) => isOtherRound(recipeAt(load, first), each));
    if (isImported(load) || isCorrected) return null;
  }
  const then = (loadSaid && ownWord(loadSaid, load, firedOn)) ?? recipeAt(load, fired);
  return then === load ? load : withNamedSince(then, load);
}

/** The same where it is another one than the load has; undefined where it still is. */
export function otherRecipeOf(load: Remade, saved: SavedRounds): Driven | null | undefined {
  const then = recipeWhenFired(load, saved);
  return then && (then === load || !isOtherRound(load, then)) ? undefined : then;
}

const leastAndMost = ({ powderChargeGrains = 0, upToGrains }: Charged): [number, number] => [
  powderChargeGrains,
  upToGrains || powderChargeGrains,
];

/** One percent more or less powder changes a velocity by some 20 fps, more than two series of one load differ. */
export function isOtherCharge(one: Charged, other: Charged): boolean {
  const charges = leastAndMost(one);
  return leastAndMost(other).some(
    (charge, i) => charge > 0 && charges[i]! > 0 && Math.abs(charges[i]! - charge) > charge / 100,
  );
}

/** Such rounds are other ammunition, whatever the load is called. */
export const isForOtherBullet = (load: Driven, then: Driven): boolean =>
  isOtherWeight(load, then) || isOtherPart('bullet', then, load);

/** Whether a load's rounds have another velocity than those that were made so. What either doesn't say may be the same. */
export const isOtherRound = (load: Driven, then: Driven): boolean =>
  isOtherCharge(load, then) ||
  isOtherPart('powder', then, load) ||
  isForOtherBullet(load, then) ||
  isOtherPart('primer', then, load);

/** What a shot was fired with, by what is known of it now. */
export const roundThen = (before: Driven, load: Remade): Driven => filledIn(asPutRight(before, load), load);

/** "41.5 gr Harrier", with the bullet and primer where a load has others. */
export function formerRoundText(then: Driven, load: Driven): string {
  const { powder, powderChargeGrains, upToGrains, primer } = then;
  const charge = [powderChargeGrains && weighedAll(powderChargeGrains, upToGrains), powder.trim()]
    .filter(Boolean)
    .join(' ');
  const round = [charge, isForOtherBullet(load, then) && weighedBullet(then)]
    .filter(Boolean)
    .join(' behind ');
  return [round, isOtherPart('primer', then, load) && `primer ${primer}`].filter(Boolean).join(' and ');
}

/** The same for a shot's card: however little the load has changed since; empty where it hasn't. */
export function otherRoundText(before: Driven, load: Remade): string {
  const then = roundThen(before, load);
  const [was, is] = [formerRoundText(then, load), formerRoundText(load, then)];
  return was === is ? '' : was;
}
