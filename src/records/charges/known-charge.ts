import { listOf, membersOf, numberOrNull, textOf } from '../../shared/stored-values';
import { GRAINS_PER_GRAM, weighed } from '../../shared/units';
import { bareName, capitalized } from '../../shared/words';
import {
  type Bullet,
  bulletWithWeight,
  isOneBullet,
  isOnlyOfOneWeight,
  isOtherBullet,
  isOtherWeight,
  isWeightInDoubt,
  mayBeOneBullet,
  weighedBullet,
} from '../bullet-names';
import { bulletsOfCartridge } from '../bullet-sizes';
import { mayBeSameCartridge } from '../case-capacities';
import { isAmong } from '../part-names';
import { PLAUSIBLE } from '../plausible/plausible';
import type { LoadProfile } from '../record-types';
import { testedMm, type UsualLengths } from '../round-lengths';
import { isSameCartridge } from '../same-cartridge';
import {
  besideHeavier,
  forHeavier,
  inOtherCase,
  isLighterOfLine,
  isNoHeavier,
  leftToBullet,
  lowest,
  mostBehind,
  TO_CHARGES,
  tellsOfBullet,
  tellsOfOtherBullet,
} from './left-by-others';
import type { NotedMaximum } from './noted-below';
import type { NotedCharge } from './noted-rounds';
import { areTwoPowders, isSurelyOne, powderKinship } from './powder-names';
import { type PublishedCharge, statementOf } from './published-charges';
import { namesNothing } from './unknown-names';
import { whichPowder } from './which-powder';

/** What a charge is held to that is loaded for one of the cabinet's loads. */
export interface KnownCharge {
  /** Of the load itself, in grains; 0 while it has none. */
  ofLoad: number;
  /** The most that is published for its powder behind its bullet, as far as a development plan says so. */
  published?: PublishedCharge;
  /** What its owner has noted of the same rounds in this rifle, whatever their charge. */
  remarks?: readonly NotedCharge[];
  /** Less for a bullet of this weight with a wholly other name, which may be a nickname. */
  ofOneWeight?: Published;
  /** Of other powders, as far as that is less: somebody may write of them. */
  otherPowders?: readonly Published[];
  /** The charge was worked up with another powder, or behind a lighter bullet, and only that was changed. */
  ofOther?: { part: 'powder' | 'bullet' | 'cartridge'; name: string; grains: number };
  /**
   * Where none does: what one says of another powder, of a bullet that isn't heavier, or of the bullet in another cartridge. Otherwise only
   * what contradicts it: a lower maximum for a lighter bullet of the same line.
   */
  similar?: Published & {
    otherCartridge?: string;
    /** What it leaves to this load's lighter or heavier bullet, or its other case, in place of its own maximum. */
    leavesGrains?: number;
    /** Why it tells of this load, in a sentence. */
    because?: string;
    /** Its powder may be the load's own under another name, and its bullet is no heavier or leaves less than was loaded. */
    isClose?: boolean;
    /** Where only the load's owner knows which powder its name means: all that it may be, this one first. */
    maybe?: readonly string[];
    /** The load's owner has compared its charge with this: nobody is asked again. */
    isSettled?: boolean;
  };
  /** Where somebody has told them. */
  lengths?: UsualLengths;
  cartridge?: string;
  bulletWeightGrains?: number;
  /** Which takes some powder. */
  velocityFps?: number;
  powder?: string;
  /** What else that powder was or is called. */
  powderNames?: readonly string[];
  /** What its owner has answered so far, of words anywhere: see `isKept`. */
  answers?: readonly string[];
  /** What was noted as the most anywhere in the account: see `notedBelow`. */
  maxima?: readonly NotedMaximum[];
  /** Whose own notes are asked about where they stand. */
  ownIds?: readonly string[];
  /** For which load rounds were made: what is noted there is about them, whether or not it names a powder. */
  loadId?: string;
  /** Words are held to it that may be about anything: only a weight with its unit counts. */
  onlyWithUnit?: boolean;
  /** What all this was worked out of, for words that name another powder or bullet. */
  of?: {
    recipe: Recipe;
    publishedCharges: readonly PublishedCharge[];
    /** Other powders that the words may name as their own. */
    alsoOwn?: readonly string[];
    /** What the bullet is called with its maker, where the recipe leaves that out. */
    bulletName?: string;
    /** They say how the rounds were loaded: a name that nobody knows is likely a powder. */
    isOfLoading?: boolean;
    /** The words may name any bullet that these rounds compare. */
    comparesBullets?: boolean;
    /** Takes out of words what the record knows by its number. */
    withoutKnown?(words: string): string;
  };
}

export type Published = Pick<
  PublishedCharge,
  | 'id'
  | 'planId'
  | 'plan'
  | 'bullet'
  | 'bulletWeightGrains'
  | 'powder'
  | 'names'
  | 'mostGrains'
  | 'loadId'
  | 'revisionId'
>;

/** Of the recipe itself, or of one that may be the same. */
export type Said = NonNullable<KnownCharge['similar']>;

export const NOTHING_KNOWN: KnownCharge = { ofLoad: 0 };

/** What a charge belongs to. */
export type Recipe = Pick<
  LoadProfile,
  | 'rifleId'
  | 'cartridge'
  | 'bullet'
  | 'bulletWeightGrains'
  | 'powder'
  | 'powderChargeGrains'
  | 'acceptedLoadProvenance'
> &
  Partial<Pick<LoadProfile, 'muzzleVelocityFps' | 'comparedWith' | 'partNames'>>;

/** The cartridges that one powder is made for differ by less: so much of it is likely from the wrong jar. */
const UNLIKE_ANY_CARTRIDGE = 3;

/** Another name for the rifle's cartridge is taken for the same one until its owner says that it has another barrel. */
export const isPublishedFor =
  (rifleId: string, cartridge: string) =>
  (said: Pick<PublishedCharge, 'rifleId' | 'cartridge' | 'alsoCalled' | 'otherCartridges'>): boolean =>
    [said.cartridge, ...listOf(said.alsoCalled)].some((name) => isSameCartridge(textOf(name), cartridge)) ||
    (said.rifleId === rifleId && !isSaidToBeOther(said, cartridge));

/** Whether its cartridge may at least be another name for this one, which only the owner knows. */
export const mayBePublishedFor =
  (rifleId: string, cartridge: string) =>
  (said: Parameters<ReturnType<typeof isPublishedFor>>[0]): boolean =>
    isPublishedFor(rifleId, cartridge)(said) ||
    (!isSaidToBeOther(said, cartridge) && mayBeSameCartridge(said.cartridge, cartridge));

const isSaidToBeOther = (
  { otherCartridges }: Pick<PublishedCharge, 'otherCartridges'>,
  cartridge: string,
): boolean => listOf(otherCartridges).some((other) => isSameCartridge(textOf(other), cartridge));

/** Whether rounds have the very bullet that only the first of two maxima names. */
function isForFirstAlone(
  first: PublishedCharge,
  second: PublishedCharge,
  { bullet = '', bulletWeightGrains = 0 }: Partial<Bullet>,
): boolean {
  const own = { bullet: textOf(bullet), bulletWeightGrains };
  const isCalledSo = (said: PublishedCharge) => bareName(said.bullet) === bareName(own.bullet);
  return [isCalledSo, (said: PublishedCharge) => isOneBullet(said, own)].some(
    (isOwn) => isOwn(first) && !isOwn(second),
  );
}

/**
 * What counts for the rounds of a rifle. A maximum that was confirmed for it holds there, whatever an older rifle's plan gives, except for
 * rounds with the very powder or bullet that only the other one names.
 */
export function countingFor(
  { rifleId, cartridge, powder, ...own }: Pick<Recipe, 'rifleId' | 'cartridge'> & Partial<Bullet & Recipe>,
  publishedCharges: readonly PublishedCharge[],
): readonly PublishedCharge[] {
  const confirmed = publishedCharges.filter(
    (said) => said.overrules && said.rifleId === rifleId && isPublishedFor(rifleId, cartridge)(said),
  );
  if (confirmed.length === 0) return publishedCharges;
  return publishedCharges.filter(
    (said) =>
      !confirmed.some(
        (word) =>
          word.overrules?.includes(statementOf(said)) &&
          powderKinship(word.powder, said.powder) === 'same' &&
          isSurelyOne(word.powder, textOf(powder) || said.powder) &&
          // Confirmed for a powder without a name, it says nothing of one that has its own.
          (word.powder !== '' || said.powder === '') &&
          // Compared with 143 gr, a maximum for 134 gr says nothing of the rounds with that.
          !isOtherWeight(word, said) &&
          !isForFirstAlone(said, word, own),
      ),
  );
}

/** What else a recipe's powder or bullet was or is called. */
export function otherPartNamesOf(
  recipe: Recipe,
  part: 'powder' | 'bullet',
  publishedCharges: readonly PublishedCharge[],
): string[] {
  const own = textOf(recipe[part]);
  const known = [
    ...(recipe.partNames ?? []),
    ...publishedCharges.flatMap(({ names }) => (names ? [names] : [])),
  ];
  const ofPart = own ? known.filter((names) => isAmong(names, own)) : [];
  return [...new Set(ofPart.flat())].filter((name) => name !== own);
}

/** No bullet weighs 10.9 grains: those are grams, and tell nothing of how much powder it takes. */
const withToldBullet = (recipe: Recipe): Recipe => ({
  ...recipe,
  bullet: textOf(recipe.bullet),
  bulletWeightGrains:
    recipe.bulletWeightGrains < PLAUSIBLE.bulletWeightGrains.from ? 0 : recipe.bulletWeightGrains,
});

/** Whether both names tell which bullets they take. */
const isBoreKnown = (...rounds: Pick<Recipe, 'cartridge'>[]): boolean =>
  rounds.every(({ cartridge }) => bulletsOfCartridge(cartridge).length > 0);

/** What was noted in this rifle stays true, whichever maximum counts by now. */
export const remarksIn = (load: Recipe, known: readonly PublishedCharge[]): readonly NotedCharge[] =>
  known
    .filter(
      (said) =>
        said.remarks &&
        // What came with a load was fired elsewhere.
        !said.loadId &&
        said.rifleId === load.rifleId &&
        isPublishedFor(load.rifleId, load.cartridge)(said) &&
        mayBeOneBullet(said, load) &&
        powderKinship(said.powder, load.powder) === 'same',
    )
    .flatMap(({ remarks = [] }) => remarks);

/** Whoever types a load by hand is held to what any plan for its cartridge says is published. */
export function knownCharge(
  recipe: Recipe | undefined,
  known: readonly PublishedCharge[],
  leaving = TO_CHARGES,
): KnownCharge {
  if (!recipe) return NOTHING_KNOWN;
  const load = withToldBullet(recipe);
  const publishedCharges = countingFor(load, known);
  const ofCartridge = publishedCharges.filter(isPublishedFor(load.rifleId, load.cartridge));
  const kinOf = whichPowder(textOf(load.powder));
  const exact = ofCartridge.filter((said) => isOneBullet(said, load) && kinOf(said) === 'same');
  // Its owner may have been asked about it and said no: it holds, but nothing else gives way to it.
  const beside = ofCartridge.filter((said) => !(said.isUnsaved && exact.includes(said)));
  const asClose = <Each extends Said>(said: Each) => ({
    ...said,
    isClose: true,
    isSettled: load.comparedWith === comparisonKey(load, said),
  });
  const isKin = (said: PublishedCharge) => ['same', 'alike'].includes(kinOf(said));
  const { byOwn, byHeavier } = leftToBullet(beside.filter(isKin), load, leaving);
  // A plan that names no powder may mean any of them: it speaks for no other one.
  const ofBullet = beside.filter((said) => tellsOfBullet(said, load));
  const ofAny = ofBullet.filter((said) => kinOf(said) !== 'other');
  const close = byOwn?.powder === '' ? lowest(ofAny) : byOwn;
  const published = lowest(exact);
  // Two plans contradict each other, and nobody knows which of them has the slip.
  const lessForLighter = lowest(
    beside
      .filter(
        (said) =>
          published &&
          said.mostGrains < published.mostGrains &&
          kinOf(said) === 'same' &&
          isLighterOfLine(said, load),
      )
      .map((said) => besideHeavier(said, load)),
  );
  // One cartridge has many names: what isn't surely another one holds as the load's own would, until its owner has compared the two.
  const perhapsOwn = publishedCharges
    .filter(
      (said) =>
        isKin(said) &&
        !ofCartridge.includes(said) &&
        mayBePublishedFor(load.rifleId, load.cartridge)(said) &&
        (isOneBullet(said, load) || isWeightInDoubt(load, said) || isBoreKnown(said, load)),
    )
    .map((said) => ({ ...said, otherCartridge: said.cartridge || 'another cartridge' }));
  const inPerhapsOwn = Object.values(leftToBullet(perhapsOwn, load, leaving));
  const ofKin = [close, byHeavier, ...inPerhapsOwn].flatMap((said) => (said ? asClose(said) : []));
  // A powder has many names, too. Where the bullet fits, only the owner knows whether both are others.
  const inOther = publishedCharges
    .filter(
      (said) =>
        !ofCartridge.includes(said) &&
        (isOneBullet(said, load) ||
          (kinOf(said) === 'same' && isNoHeavier(said, load) && tellsOfOtherBullet(said, load))) &&
        (isKin(said) || (kinOf(said) === 'unheard' && mayBePublishedFor(load.rifleId, load.cartridge)(said))),
    )
    .map((said) => forHeavier(inOtherCase(said, load, leaving), load, leaving));
  const mostAnywhere = publishedCharges
    .filter((said) => !ofCartridge.includes(said) && kinOf(said) === 'same')
    .sort((a, b) => b.mostGrains - a.mostGrains)
    .slice(0, 1)
    .map((said) => ({
      ...said,
      otherCartridge: said.cartridge || 'another cartridge',
      leavesGrains: said.mostGrains * UNLIKE_ANY_CARTRIDGE,
    }));
  // A powder that no plan knows may be one of theirs under a wholly wrong name. Any other speaks for itself.
  const ofUnheard = ofBullet.length > 0 ? lowest(ofAny) : lowest(inOther);
  const isOtherNumber = ofUnheard && areTwoPowders(ofUnheard.powder, load.powder);
  const ofOthers = [
    inPerhapsOwn.some((said) => said && kinOf(said) === 'same')
      ? undefined
      : ofUnheard && ofBullet.length > 0 && !isOtherNumber
        ? asClose(ofUnheard)
        : ofUnheard,
    ...mostAnywhere,
  ].flatMap((said) => said ?? []);
  // “Hodgdon 4350” with less may be the H4350 of a newer manual.
  const lessForAlike = lowest(
    beside.filter(
      (said) =>
        published &&
        said.mostGrains < published.mostGrains &&
        said.powder !== '' &&
        kinOf(said) === 'alike' &&
        isOneBullet(said, load),
    ),
  );
  // A plan's own rounds are held to these as well: its boxes and the load that comes of them tell one maximum.
  const lessForPerhapsOwn = lowest(
    [...beside, ...perhapsOwn]
      .filter(
        (said) =>
          published &&
          said.mostGrains < published.mostGrains &&
          kinOf(said) === 'same' &&
          mayBeOneBullet(said, load),
      )
      .map((said) => besideHeavier(said, load)),
  );
  const similar: KnownCharge['similar'] = exact.some((said) => !said.isUnsaved)
    ? lowest([lessForLighter, lessForAlike, lessForPerhapsOwn].flatMap((said) => (said ? asClose(said) : [])))
    : lowest([...ofKin, ...(close ? [] : ofOthers)]);
  const isNameOpen = (said: Said | PublishedCharge) =>
    said.powder !== '' && !namesNothing(textOf(load.powder)) && ['alike', 'unheard'].includes(kinOf(said));
  const isAsOpen = (said: PublishedCharge) => isNameOpen(said) && similar && kinOf(said) === kinOf(similar);
  const tested = load.acceptedLoadProvenance?.recipe;
  return {
    lengths: tested && {
      ...testedMm(tested, membersOf(tested.fixedRecipeSnapshot)),
      rounds: 'those that its load was tested with',
    },
    cartridge: load.cartridge,
    bulletWeightGrains: load.bulletWeightGrains,
    velocityFps: load.muzzleVelocityFps,
    powder: textOf(load.powder),
    powderNames: otherPartNamesOf(load, 'powder', publishedCharges),
    of: { recipe: load, publishedCharges },
    ofLoad: numberOrNull(load.powderChargeGrains) ?? 0,
    published,
    remarks: remarksIn(load, known),
    ofOneWeight: lowest(
      beside.filter(
        (said) =>
          published &&
          said.mostGrains < published.mostGrains &&
          kinOf(said) === 'same' &&
          isOnlyOfOneWeight(said, load),
      ),
    ),
    otherPowders: ofCartridge.filter(
      (said) =>
        said.powder !== '' &&
        !(published && published.mostGrains <= said.mostGrains) &&
        isOneBullet(said, load) &&
        kinOf(said) !== 'same',
    ),
    similar:
      similar && !similar.otherCartridge && isNameOpen(similar)
        ? { ...similar, maybe: [similar, ...ofAny.filter(isAsOpen)].map(powderInPlan) }
        : similar,
  };
}

/** The same for a load that is being changed: what was worked up with another powder or bullet says nothing of this one. */
export function knownWhileEdited(
  load: Recipe,
  stored: Recipe | undefined,
  publishedCharges: readonly PublishedCharge[],
): KnownCharge {
  const known = knownCharge({ ...load, comparedWith: stored?.comparedWith }, publishedCharges);
  const grains = stored?.powderChargeGrains;
  if (!stored || !grains) return { ...known, ofLoad: 0 };
  const isRenamed = (part: 'powder' | 'bullet') =>
    isAmong(otherPartNamesOf(stored, part, publishedCharges), textOf(load[part]));
  const isSamePowder = powderKinship(load.powder, stored.powder) === 'same' || isRenamed('powder');
  const isSame =
    isSamePowder &&
    (bareName(textOf(load.bullet)) === bareName(textOf(stored.bullet)) || isRenamed('bullet'));
  return {
    ...known,
    ofLoad: isSame ? grains : 0,
    ofOther: isSamePowder
      ? chargeOfOther(load, stored, grains)
      : { part: 'powder', name: stored.powder, grains },
  };
}

/** A charge of the same powder that may be too much by now. */
function chargeOfOther(load: Recipe, stored: Recipe, grains: number): KnownCharge['ofOther'] {
  const isHeavier = load.bulletWeightGrains > stored.bulletWeightGrains;
  if (isOtherWeight(load, stored) ? isHeavier : isOtherBullet(load, stored)) {
    return { part: 'bullet', name: weighedBullet(stored), grains };
  }
  const isOtherCartridge = stored.cartridge && !isSameCartridge(load.cartridge, stored.cartridge);
  return isOtherCartridge ? { part: 'cartridge', name: stored.cartridge, grains } : undefined;
}

/** Nobody weighs so little: scales for grams show hundredths. A maximum of 2.85 g is one of 44 gr, though it has 43.98. */
export const WEIGHED = GRAINS_PER_GRAM / 200;

export const isAboveMaximum = (grains: number, mostGrains: number): boolean => grains > mostGrains + WEIGHED;

/** By which a load remembers that its charge was compared with another powder's maximum. */
export const comparisonKey = ({ powderChargeGrains: grains }: Recipe, said: Published): string =>
  `${grains} ${statementOf(said)}`;

/** Who gives a maximum. A load from elsewhere doesn't always say what its plan is called. */
export function sayerOf({ plan, loadId, revisionId }: Published): string {
  if (!plan) return 'a load’s development plan';
  const origin = loadId ? ' that came with a load' : revisionId ? ' on another phone' : '';
  return `the plan “${plan}”${origin}`;
}

/** Under which name a plan has the powder of its maximum: that may have been looked up by another one. */
export const powderInPlan = ({ powder, names = [] }: Pick<Published, 'powder' | 'names'>): string =>
  names.includes(powder) ? names[0]! : powder;

export const saidWords = (said: Said): string => {
  const { mostGrains, otherCartridge, because } = said;
  return `${capitalized(sayerOf(said))} gives ${weighed(mostGrains)} as the most for ${powderInPlan(said) || 'its powder'} behind ${bulletWithWeight(said)}${otherCartridge ? ` in ${otherCartridge}` : ''}.${because ? ` ${because}` : ''}`;
};

/** The same of a bullet that has nothing but its weight in common with the own one. */
export const besideNickname = (said: Published): string =>
  `${saidWords(said)} If both names mean one bullet, load no more than that.`;

/** What speaks against so much of a recipe's powder: of the same, or of what may be the same. */
export const saidBelow = (grains: number, { published, similar }: KnownCharge): Said | undefined =>
  [published, similar].find((said) => said && isAboveMaximum(grains, mostBehind(said)));
