import type { LocalData } from '../../document/local-data';
import { rememberedFor } from '../../shared/remembered';
import { numberOrNull, textOf } from '../../shared/stored-values';
import { GRAINS_PER_GRAM, isOfGrams } from '../../shared/units';
import { isSameCartridge } from '../cartridges/same-cartridge';
import {
  type Bullet,
  isOneBullet,
  isOnlyOfOneWeight,
  isOtherWeight,
  mayBeOneBullet,
  tellsNoProduct,
} from '../parts/bullet-names';
import { isAmong } from '../parts/part-names';
import { PLAUSIBLE } from '../plausible/plausible';
import type { LoadProfile } from '../record-types';
import type { TouchingLengths, UsualLengths } from '../rounds/round-lengths';
import { comparisonKey, comparisonsOf } from './compared-maxima';
import { powderByNow } from './maximum-in-words';
import type { FindRounds } from './named-rounds';
import { isOneName, powderKinship } from './names/powder-names';
import { isOwnNickname, type KnownPowder, type Meant, namesNothing, whichPowder } from './names/which-powder';
import type { NotedCharge } from './noted-rounds';
import {
  countingFor,
  isLineInDoubt,
  isOfOtherRiflesPlan,
  isPartInDoubt,
  isPublishedFor,
} from './published/counting-maxima';
import { lowest, mostBehind, TO_CHARGES, tellsOfBullet } from './published/left-by-others';
import { otherLinesOfBook } from './published/other-lines';
import type { PublishedCharge } from './published/published-charges';
import { publishedInRifle } from './published/rifle-maxima';
import { contradicting, perhapsHolding, type RoundsAtHand } from './published/similar-maxima';
import { statementOf } from './published/statement-of';

/** What a charge is held to that is loaded for one of the cabinet's loads. */
export interface KnownCharge {
  /** Of the load itself, in grains; 0 while it has none. */
  ofLoad: number;
  /** The most that is published for its powder behind its bullet, as far as a development plan or book says so. */
  published?: PublishedCharge;
  /** Less for the same, which gave way when somebody confirmed that: others who load by it may not know. */
  setAside?: PublishedCharge;
  /** What its owner has noted of the same rounds in this rifle, whatever their charge. */
  remarks?: readonly NotedCharge[];
  /** Less for a bullet of this weight with a wholly other name, which may be a nickname. */
  ofOneWeight?: Published;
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
    /** By its owner, though the names are alike. */
    isCalledAnother?: boolean;
    /** Its powder may be the load's own under another name, and its bullet is no heavier or leaves less than was loaded. */
    isClose?: boolean;
    /** Where only the load's owner knows which powder its name means: all that it may be, this one first. */
    maybe?: readonly KnownPowder[];
    /** The load's owner has compared its charge with this: nobody is asked again. */
    isSettled?: boolean;
    /** The higher ones that its charge is more than, too: who has compared it with this one isn't asked about those. */
    alsoBelow?: () => readonly Said[];
    /** It is the load's own maximum, but perhaps looked up for another cartridge, powder or bullet. */
    inDoubt?: LineInDoubt;
  };
  /** Where somebody has told them. */
  lengths?: UsualLengths;
  touching?: TouchingLengths;
  cartridge?: string;
  bulletWeightGrains?: number;
  /** Which takes some powder. */
  velocityFps?: number;
  powder?: string;
  /** What else that powder was or is called. */
  powderNames?: readonly string[];
  /** Of new rounds: what stands for all earlier ones whose powder has the same name. See `jarDoubt`. */
  earlier?(): string;
  /** What its owner has answered so far. */
  answers?: readonly string[];
  /** For which load rounds were made: a charge that was called right there is right here. */
  loadId?: string;
  /** Other rounds of the account, by the names that their owner gives them. */
  roundsNamed?: FindRounds;
  /** Words are held to it that may be about anything: only a weight with its unit counts. */
  onlyWithUnit?: boolean;
  /** What all this was worked out of, for words that name another powder or bullet. */
  of?: {
    recipe: Recipe;
    publishedCharges: readonly PublishedCharge[];
    /** Other powders that the words may name as their own. */
    alsoOwn?: readonly string[];
    /** Bullets at hand, whether or not anything is published for them. */
    bullets?: readonly Bullet[];
  };
}

export interface LineInDoubt {
  part: 'cartridge' | 'powder' | 'bullet';
  /** Under which name it was entered, and what the rounds have. */
  entered: string;
  now: string;
  /** All maxima of which their owner is asked the same. */
  all: readonly PublishedCharge[];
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
  | 'isOfBook'
  | 'enteredFor'
  | 'onlyFor'
  | 'moreFor'
> &
  Partial<Pick<PublishedCharge, 'cartridge' | 'rifleId'>>;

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
  Partial<Pick<LoadProfile, 'muzzleVelocityFps' | 'bulletLengthInches' | 'comparedWith' | 'partNames'>>;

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

type Rounds = Pick<Recipe, 'rifleId' | 'cartridge' | 'bullet' | 'bulletWeightGrains' | 'powder'>;

/** Whether what a rifle showed with some rounds holds for others: it has fired the same powder behind the same bullet. */
export const holdsForRounds = (fired: Rounds, rounds: Rounds): boolean =>
  fired.rifleId === rounds.rifleId &&
  isPublishedFor(rounds.rifleId, rounds.cartridge)(fired) &&
  mayBeOneBullet(fired, rounds) &&
  powderKinship(fired.powder, rounds.powder) === 'same';

/** What was noted in this rifle stays true, whichever maximum counts by now. */
export const remarksIn = (load: Recipe, known: readonly PublishedCharge[]): readonly NotedCharge[] =>
  known
    // What came with a load was fired elsewhere.
    .filter((said) => said.remarks && !said.loadId && holdsForRounds(said, load))
    .flatMap(({ remarks = [] }) => remarks);

/**
 * A "Match" may be any maker's: what was entered for that, and for a "Dornfeld Match", hold for each other only as long as nothing is known of
 * the load's own. After that, they only may be the same.
 */
function ofOwnBullet(said: readonly PublishedCharge[], load: Recipe): readonly PublishedCharge[] {
  const own = said.filter((each) => tellsNoProduct(each) === tellsNoProduct(load));
  return own.length > 0 ? own : said;
}

/** Whoever types a load by hand is held to what any plan for its cartridge says is published. */
export function knownCharge(
  recipe: Recipe | undefined,
  all: readonly PublishedCharge[],
  leaving = TO_CHARGES,
): KnownCharge {
  if (!recipe) return NOTHING_KNOWN;
  const load = withToldBullet(recipe);
  const known = publishedInRifle(all, textOf(load.rifleId));
  const publishedCharges = countingFor(load, known);
  const ofCartridge = publishedCharges.filter(isPublishedFor(load.rifleId, load.cartridge));
  const isInDoubt = isLineInDoubt(load.rifleId, load.cartridge);
  const meant = whichPowder(textOf(load.powder));
  // Hardly any powder was ever called another one, and all cards ask.
  const isOwnKnown = () => ofCartridge.some((said) => meant(said) === 'same');
  const isOther = otherLinesOfBook(known, meant);
  const kinOf = (said: Published): Meant => {
    const kin = meant(said);
    return (kin === 'apart' && isOwnKnown()) || isOther(said) ? 'other' : kin;
  };
  const exact = ofOwnBullet(
    ofCartridge.filter((said) => isOneBullet(said, load) && kinOf(said) === 'same'),
    load,
  );
  const published = lowest(exact);
  const setAside = known.filter(
    (said) => !publishedCharges.includes(said) && isOneBullet(said, load) && kinOf(said) === 'same',
  );
  // Its owner may have been asked about it and said no: it holds, but nothing else gives way to it.
  const beside = ofCartridge.filter((said) => !isInDoubt(said) && !(said.isUnsaved && exact.includes(said)));
  const isLess = ({ mostGrains }: PublishedCharge) =>
    published !== undefined && mostGrains < published.mostGrains;
  // That both are right is told already.
  const isToldBeside = (said: PublishedCharge) =>
    published?.onlyFor !== undefined && isOfOtherRiflesPlan(load.rifleId)(said);
  const rounds = { load, publishedCharges, beside, kinOf };
  const isSaid = exact.some((said) => !said.isUnsaved);
  const similarIn = (at: RoundsAtHand) =>
    lowest(published && isSaid ? contradicting(at, published) : perhapsHolding(at, leaving));
  const found = similarIn(rounds);
  const isSettled = (said: Published) => comparisonsOf(load).includes(comparisonKey(load, said));
  const isOpen = (said: Said) =>
    said.isClose && kinOf(said) !== 'unheard' && isAboveMaximum(load.powderChargeGrains, mostBehind(said));
  /** The others, from the lowest up, that speak against the charge once it was compared with this one. */
  function* after(first: Said): Generator<Said> {
    const passed = new Set([statementOf(first)]);
    const isPassed = (said: Published) => passed.has(statementOf(said)) || isSettled(said);
    for (let next = similarIn(without(rounds, isPassed)); next && isOpen(next); ) {
      yield next;
      passed.add(statementOf(next));
      next = similarIn(without(rounds, isPassed));
    }
  }
  /**
   * Whoever lets a charge stand beside one maximum does so beside a higher one, unless that may be for the very load. That the other powder
   * or cartridge isn't theirs says nothing of their own.
   */
  const isSaidWith = (first: Said) => (next: Said) =>
    mostBehind(next) >= mostBehind(first) &&
    ![first, next].some(({ otherCartridge }) => otherCartridge) &&
    kinOf(next) === kinOf(first) &&
    (kinOf(first) === 'same' || (kinOf(first) === 'apart' && isOneName(next.powder, first.powder))) &&
    (isOneBullet(next, first) || (isOtherWeight(next, load) && !mayBeOneBullet(next, load)));
  const next =
    found?.isClose && isSettled(found)
      ? [...after(found)].find((said) => !isSaidWith(found)(said))
      : undefined;
  const similar = published && isInDoubt(published) ? asInDoubt(published, load, known) : (next ?? found);
  return {
    cartridge: load.cartridge,
    bulletWeightGrains: load.bulletWeightGrains,
    velocityFps: load.muzzleVelocityFps,
    powder: textOf(load.powder),
    powderNames: otherPartNamesOf(load, 'powder', publishedCharges),
    of: { recipe: load, publishedCharges },
    ofLoad: numberOrNull(load.powderChargeGrains) ?? 0,
    published,
    setAside: lowest(setAside.filter((said) => isLess(said) && !isToldBeside(said))),
    remarks: remarksIn(load, known),
    ofOneWeight: lowest(
      beside.filter(
        (said) =>
          isLess(said) &&
          kinOf(said) === 'same' &&
          isOnlyOfOneWeight(said, load) &&
          // It is asked about as that.
          !(similar && statementOf(said) === statementOf(similar)),
      ),
    ),
    similar: similar && {
      ...similar,
      ...(similar.isClose &&
        !similar.inDoubt && {
          isSettled: isSettled(similar),
          alsoBelow: () => [...after(similar)].filter(isSaidWith(similar)),
        }),
      ...(kinOf(similar) === 'apart' && {
        because: `You called ${textOf(load.powder)} another powder, and no maximum is known for that.`,
        isCalledAnother: true,
      }),
      ...maybeNamed(similar, rounds),
    },
  };
}

/** As long as nobody knows for what it was looked up, it speaks against every charge. */
function asInDoubt(published: PublishedCharge, load: Recipe, known: readonly PublishedCharge[]): Said {
  const { rifleId, cartridge } = published;
  const enteredFor = isPartInDoubt(published) ? published.enteredFor : undefined;
  const isAskedWith = (said: PublishedCharge) =>
    enteredFor
      ? said.enteredFor?.part === enteredFor.part &&
        isAmong([said.enteredFor.name], enteredFor.name) &&
        isAmong([said[enteredFor.part]], published[enteredFor.part])
      : said.rifleId === rifleId && isSameCartridge(said.cartridge, cartridge);
  const { part, name } = enteredFor ?? ({ part: 'cartridge', name: cartridge } as const);
  return {
    ...published,
    ...(enteredFor && { [part]: name, names: undefined, enteredFor: undefined }),
    ...(!enteredFor && { otherCartridge: cartridge }),
    leavesGrains: 0,
    isClose: true,
    inDoubt: { part, entered: name, now: textOf(load[part]), all: known.filter(isAskedWith) },
  };
}

/** What is published for these rounds, unless that may be another line's of the book: no charge looks like a slip beside that. */
export const surelyPublished = <Told>({
  published,
  similar,
}: Pick<KnownCharge, 'similar'> & { published?: Told }): Told | undefined =>
  similar?.inDoubt ? undefined : published;

/** Whether nothing but a "Match" tells of a load's "Dornfeld Match": that holds, and is no maximum of its own. */
export const isPerhapsOfOther = ({ published, of }: Pick<KnownCharge, 'published' | 'of'>): boolean =>
  published !== undefined && of !== undefined && tellsNoProduct(published) && !tellsNoProduct(of.recipe);

/** The same for words that may name any of these bullets. */
export const besideBullets = (known: KnownCharge, bullets: readonly Bullet[]): KnownCharge => ({
  ...known,
  of: known.of && { ...known.of, bullets },
});

/** By which an account knows how much may be loaded, and what its owner has said of that. */
export type Maxima = Pick<LocalData, 'publishedCharges' | 'confirmedChanges'>;

/** For screens: the same object until one of them changes. */
export const maximaIn = rememberedFor(
  ['publishedCharges', 'confirmedChanges'],
  ({ publishedCharges, confirmedChanges }: Maxima): Maxima => ({ publishedCharges, confirmedChanges }),
);

/** The same with what its owner has answered. */
export const knownInAccount = (
  recipe: Recipe | undefined,
  { publishedCharges, confirmedChanges: answers }: Maxima,
): KnownCharge => ({ ...knownCharge(recipe, publishedCharges), answers });

const without = (rounds: RoundsAtHand, isSettled: (said: PublishedCharge) => boolean): RoundsAtHand => {
  const open = (all: readonly PublishedCharge[]) => all.filter((said) => !isSettled(said));
  const { publishedCharges, beside } = rounds;
  return {
    ...rounds,
    publishedCharges: open(publishedCharges),
    beside: open(beside),
  };
};

/** All powders of plans that the load's own name may mean, where only its owner knows. */
function maybeNamed(similar: Said, { load, beside, kinOf }: RoundsAtHand): Pick<Said, 'maybe'> {
  const kin = kinOf(similar);
  // Whatever a name is like, it may be that of “the blue tin”.
  const mayBe = (said: PublishedCharge) =>
    kinOf(said) === kin || (kinOf(said) === 'unheard' && isOwnNickname(said.powder));
  const isOpen = similar.powder !== '' && !namesNothing(textOf(load.powder)) && kin !== 'same';
  if (similar.otherCartridge || !isOpen || kin === 'other' || kin === 'apart') return {};
  const away = ({ mostGrains }: PublishedCharge) => Math.abs(mostGrains - load.powderChargeGrains);
  const others = beside
    .filter((said) => said.powder !== '' && tellsOfBullet(said, load) && mayBe(said))
    // Hardly anybody loads far more or less of a powder than its book gives.
    .sort((one, other) => away(one) - away(other));
  return { maybe: [similar, ...others].map(powderByNow) };
}

/** Up to where a charge is no more than this: a maximum of 2.85 g is one of 44 gr, though it has 43.98. In grains, it has what was typed. */
const endOf = (mostGrains: number, grains = mostGrains): number =>
  mostGrains + ([mostGrains, grains].some(isOfGrams) ? GRAINS_PER_GRAM / 200 : 0.005);

export const isAboveMaximum = (grains: number, mostGrains: number): boolean =>
  grains > endOf(mostGrains, grains);

/** What speaks against so much of a recipe's powder: of the same, or of what may be the same. */
export const saidBelow = (grains: number, { published, similar }: KnownCharge): Said | undefined =>
  [published, similar].find((said) => said && isAboveMaximum(grains, mostBehind(said)));
