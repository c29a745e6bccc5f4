import { roundTo } from '../../shared/numbers';
import { textOf } from '../../shared/stored-values';
import { isOfGrams, weighed } from '../../shared/units';
import type { Doubt } from '../../ui/form/fields';
import { NOT_KNOWN, type PerhapsHeld } from './held-rounds';
import { isAboveMaximum, type KnownCharge, knownCharge, type Published, type Recipe } from './known-charge';
import { saidWords } from './maximum-in-words';
import { hotterRoundsIn } from './named-rounds';
import { isSold } from './names/made-powders';
import { tooMuchOfNamed, unknownNamed } from './names/named-instead';
import { powdersNamedIn } from './names/powders-in-words';
import {
  chargeAbove,
  chargeBeside,
  isAbove,
  isSameCharge,
  mayBeGramsAbove,
  perhapsAbove,
  weightAbove,
  weightBeside,
} from './numbers/charge-words';
import { withoutCartridge, withoutNumbersOf } from './numbers/known-names';
import { MAXIMUM } from './numbers/maximum-words';
import { mishapIn, moreWithoutNumber } from './numbers/mishaps';
import { lowerMaximumIn } from './numbers/noted-maximum';
import { asWritten, withDigits } from './numbers/numbers-in-words';
import { DIGITS, decimal, weightsIn } from './numbers/weights-in-words';
import type { WrittenNumber } from './numbers/written-numbers';
import { mostBehind } from './published/left-by-others';
import { loadsInGrams, type PublishedCharge } from './published/published-charges';

// Names and notes are their owner's word. They are shown beside the charge, and no rule tries to understand them: their owner is asked only
// where more powder stands there than the rounds may have, or a powder or bullet with which their charge is too much.

export type Maximum = Pick<Published, 'mostGrains'> &
  Partial<Published> & {
    /** For which it is, where the words may be about several rounds and others have another one. */
    ofRounds?: string;
  };

/** What people write of as “a bit more” is too much from this share of the maximum on. */
export const NEAR_MOST = 0.97;

/** What words are held to. */
export interface KnownBesideWords
  extends Pick<
    KnownCharge,
    | 'ofLoad'
    | 'ofOther'
    | 'similar'
    | 'bulletWeightGrains'
    | 'powder'
    | 'onlyWithUnit'
    | 'of'
    | 'answers'
    | 'roundsNamed'
  > {
  published?: Maximum;
  /** What they were all loaded with, where `ofLoad` is the most that was weighed in any of them. */
  ofBatch?: number;
  /** Somebody has found out what these rounds hold: they were asked about their words then, and about less. */
  isFound?: boolean;
  /** The words may be about rounds with several charges, of which `ofLoad` is one. */
  haveSeveral?: boolean;
  /** Which numbers tell of rounds without a unit, where the words may be about anything. */
  isOfRounds?: (at: WrittenNumber) => boolean;
}

/** How much of its powder a round may have at most, as far as anything published says it. */
export function mostFor({ published, similar }: Partial<KnownBesideWords>): Maximum | undefined {
  const isOpen = similar?.isClose && !similar.isSettled;
  return published ?? (isOpen ? { ...similar, mostGrains: mostBehind(similar) } : undefined);
}

function saidMost({ mostGrains, powder, ofRounds }: Maximum): string {
  const rounds = ofRounds ?? powder;
  return `${weighed(mostGrains)} is the most that is published${rounds ? ` for ${rounds}` : ''}`;
}

/** What is written, and what speaks against it. What is left by another bullet's maximum is worked out, and stands in no book. */
export function besideMost(
  written: string,
  { published, similar }: Partial<KnownBesideWords>,
  powder = '',
): string {
  if (published) return `${written}, and ${saidMost({ ...published, powder })}.`;
  return [`${written}.`, similar && saidWords(similar)].filter(Boolean).join(' ');
}

/** Words as they are read for charges: no name of a powder that the account knows is one, nor that of their cartridge. */
const withoutNames = (words: string, { powder = '', of }: Partial<KnownBesideWords>): string =>
  withoutNumbersOf(
    [
      ...new Set([
        powder,
        of?.recipe.powder ?? '',
        ...(of?.publishedCharges ?? []).map((said) => said.powder),
      ]),
    ],
    withoutCartridge(textOf(of?.recipe.cartridge), words),
  );

function besideWords(words: string, known: Partial<KnownBesideWords>) {
  const { bulletWeightGrains: bulletGrains, onlyWithUnit, isOfRounds, ofLoad = 0, published, of } = known;
  const isInGrams =
    [ofLoad, published?.mostGrains ?? 0].some(isOfGrams) || (!!of && loadsInGrams(of.publishedCharges));
  const most = mostFor(known)?.mostGrains;
  return {
    bulletGrains,
    onlyWithUnit,
    isOfRounds,
    isInGrams: isInGrams || (most !== undefined && mayBeGramsAbove(words, most)),
  };
}

export interface WrittenAbove {
  charge: string;
  most: Maximum;
}

/** What in these words reads like more powder than the rounds may have. */
export function writtenAbove(
  words: readonly string[],
  known: Partial<KnownBesideWords>,
): WrittenAbove | undefined {
  const { published: most } = known;
  const [charge] = most
    ? words
        .map((text) => withoutNames(text, known))
        .flatMap((text) => {
          const charge = chargeAbove(text, most.mostGrains, besideWords(text, known));
          return charge ? asWritten(charge, text) : [];
        })
    : [];
  return charge && most ? { charge, most } : undefined;
}

const DIGITS_ALONE = new RegExp(DIGITS);

/** "2,85 g" beside 41.5 gr seems to be less, until somebody says what it is in grains. */
export function otherMeaning(charge: string, most: number): string {
  const read = withDigits(charge);
  const [digits] = DIGITS_ALONE.exec(charge) ?? [];
  // Without a unit, only grams are read as another number.
  const above = weightsIn(/\p{L}/u.test(read) ? read : `${read} ${digits ? 'g' : 'gr'}`).find(({ grains }) =>
    isAbove(grains, most),
  );
  return above && !(digits && isAboveMaximum(decimal(digits), most))
    ? `, which may mean ${weighed(above.grains)}`
    : '';
}

const writtenHere = (charge: string, most: number): string =>
  `“${charge}” is written here${otherMeaning(charge, most)}`;

/** What stands where such words are, and nobody can be asked. */
export const aboveNotice = ({ charge, most }: WrittenAbove): string =>
  `${writtenHere(charge, most.mostGrains)}, and ${saidMost(most)} by now. Do not load or fire by that.`;

/** Whoever keeps the words says that the rounds have their own charge all the same. More than is published is proposed by no button. */
function keptBeside({ ofLoad, published }: KnownBesideWords): Pick<Doubt, 'kept' | 'isFault'> {
  const isSound = ofLoad > 0 && !(published && isAboveMaximum(ofLoad, published.mostGrains));
  return isSound ? { kept: `THE CHARGE IS ${weighed(ofLoad).toUpperCase()}`, isFault: true } : {};
}

/** Where a load names no powder, its words may: somebody has copied the whole recipe into its notes. */
export function withPowderOfWords(
  words: string,
  recipe: Recipe,
  publishedCharges: readonly PublishedCharge[],
): Recipe {
  if (recipe.powder) return recipe;
  const powders = new Set(publishedCharges.map(({ powder }) => powder));
  const [powder, ...others] = powdersNamedIn(words, [...powders]);
  return powder && others.length === 0 ? { ...recipe, powder } : recipe;
}

/** A load without a powder is held to the least that any takes, unless its words say which it is. */
function withNamedPowder(words: string, known: KnownBesideWords): KnownBesideWords {
  const { published: own, of } = known;
  if (own || !of) return known;
  const recipe = withPowderOfWords(words, of.recipe, of.publishedCharges);
  if (recipe === of.recipe) return known;
  const { published, similar } = knownCharge(recipe, of.publishedCharges);
  return { ...known, published, similar };
}

/** What in words about rounds, or about a load, may be more powder than is published for them. */
export function aboveDoubt(words: string, beside: KnownBesideWords): Doubt | undefined {
  const known = withNamedPowder(words, beside);
  const read = readMore(words, known);
  return read
    ? {
        message: `${besideMost(read.told, known)} Is it right?`,
        ...keptBeside(known),
      }
    : undefined;
}

/** What went wrong at the bench. Without a charge, nothing is said that it could contradict. */
function readMishap(words: string, { ofLoad, onlyWithUnit }: KnownBesideWords): ReadAbove | undefined {
  const told = ofLoad > 0 && !onlyWithUnit ? mishapIn(words) : undefined;
  return told ? { told: `“${told}” is written here, which may mean another charge` } : undefined;
}

/** What there is to ask of, where it may mean more powder. */
function readMore(words: string, known: KnownBesideWords): ReadAbove | undefined {
  const most = mostFor(known);
  return (most && readAbove(words, most, known)) ?? readMishap(words, known);
}

interface ReadAbove {
  /** As it is told. */
  told: string;
  /** What the rounds hold if it is so; undefined where no number says that of them. */
  grains?: number;
}

/** What in these words may mean more powder than this: the question and its answers are about one number. */
function readAbove(written: string, most: Maximum, known: KnownBesideWords): ReadAbove | undefined {
  const words = withoutNames(written, known);
  const beside = besideWords(words, { ...known, published: most });
  const sure = weightAbove(words, most.mostGrains, beside);
  const perhaps = perhapsAbove(words, most.mostGrains, { ...beside, charge: known.ofLoad });
  if (perhaps && perhaps.shown !== sure?.shown && perhaps.grains > (sure?.grains ?? 0)) {
    const told = `“${asWritten(perhaps.shown, words)}” is written here, which may mean ${weighed(perhaps.grains)}`;
    return perhaps.isAdded && known.haveSeveral ? { told } : { told, grains: perhaps.grains };
  }
  // What repeats the rounds' own charge is said of that.
  if (sure && isSameCharge(sure.grains, known.ofLoad)) return undefined;
  if (sure) return { told: writtenHere(asWritten(sure.shown, words), most.mostGrains), grains: sure.grains };
  const hasRoom = known.ofLoad > 0 && known.ofLoad < NEAR_MOST * most.mostGrains;
  const told = known.onlyWithUnit ? undefined : moreWithoutNumber(words, hasRoom);
  return told ? { told: `“${told}” is written here, which may mean more powder` } : undefined;
}

export const toldAbove = (...given: Parameters<typeof readAbove>): string | undefined =>
  readAbove(...given)?.told;

/** "Wrong jar: Thistle 9", of which nobody here has a maximum. Words about other things than rounds name many powders. */
function unknownDoubt(words: string, { of, onlyWithUnit }: KnownBesideWords): Doubt | undefined {
  const named = of && !onlyWithUnit ? unknownNamed(words, of) : undefined;
  if (!of || !named) return undefined;
  const own = of.recipe.powder;
  const [lack, wayOn] = named.powder
    ? [`no maximum of ${named.powder} is known for these rounds`, 'correct their powder, too']
    : [`what is published for ${own} holds for no other powder`, 'write which one it is'];
  return {
    message: `“${named.shown}” is written here, and ${lack}: do not load or fire them before you have looked it up. Is it ${own} after all? Otherwise ${wayOn}.`,
    kept: `YES, IT IS ${own.toUpperCase()}`,
  };
}

/** "Kestrel was out, used Harrier": no number stands there, and the charge may be too much all the same. */
export function namedDoubt(words: string, known: KnownBesideWords): Doubt | undefined {
  const { of, ofLoad } = known;
  const named = of && tooMuchOfNamed(words, ofLoad, of);
  if (!named) return unknownDoubt(words, known);
  const { shown, own, said, isOwn } = named;
  // What another bullet leaves to this one is worked out, and stands in no book.
  const most = isOwn
    ? `, and with that no more than ${weighed(said.mostGrains)} is published: do`
    : `. ${saidWords(said)} Do`;
  return {
    message: `“${shown}” is written here${most} not load or fire ${weighed(ofLoad)}. Is it ${own} after all?`,
    kept: `YES, IT IS ${own.toUpperCase()}`,
  };
}

/** "Half of them are from T442": these rounds may hold what that box does. */
export function otherRoundsDoubt(words: string, known: KnownBesideWords): Doubt | undefined {
  const { named, most } = hotterRoundsIn(words, known) ?? {};
  if (!named) return undefined;
  const held =
    named.held === NOT_KNOWN || most === undefined
      ? 'nobody knows what those hold'
      : `those hold ${weighed(named.held)} ${named.powder}, where ${weighed(most)} is the most that is published`;
  return {
    message: `“${named.name}” is written here, and ${held}. Do these rounds hold the same, or some of them?`,
    ...keptBeside(known),
  };
}

const MAXIMUM_ALONE = new RegExp(MAXIMUM, 'iu');

/** "maximum" of "Published maximum 308": a value that is called so is one, whatever else stands in its name. */
export const maximumNamed = (name: string): string | undefined => MAXIMUM_ALONE.exec(name)?.[0];

/** Of a maximum that stands only in a note. */
export const KEEP_NOTE = 'KEEP THE NOTE';

/** What is only noted holds no charge to anything, and whoever writes it counts on that. */
function notedMaximumDoubt(words: string, known: KnownBesideWords): Doubt | undefined {
  const most = mostFor(known)?.mostGrains ?? Number.POSITIVE_INFINITY;
  // What is written of a rifle or tool has other limits, too: there, only a weight with its unit is one of powder.
  const shown = lowerMaximumIn(words, most, known.ofLoad || (known.powder ? most : 0));
  return shown
    ? {
        message: `“${shown}” is written here. Charges are held only to a maximum that is entered as one: enter it as the published maximum, too, beside the charge of a load that names its powder and bullet.`,
        kept: KEEP_NOTE,
      }
    : undefined;
}

/** What there is to ask of notes on rounds, or on a load. */
export const notesDoubt = (notes: string, known: KnownBesideWords): Doubt | undefined =>
  aboveDoubt(notes, known) ??
  otherRoundsDoubt(notes, known) ??
  namedDoubt(notes, known) ??
  notedMaximumDoubt(notes, known);

/** A name that tells of the powder that its load had until now. */
function formerPowderDoubt(name: string, { ofOther, powder = '' }: KnownBesideWords): Doubt | undefined {
  if (ofOther?.part !== 'powder') return undefined;
  const named = powdersNamedIn(name, [ofOther.name, powder]);
  return named.includes(ofOther.name) && !named.includes(powder)
    ? {
        message: `${ofOther.name} was this load’s powder until now, and its name still says so. Is it right?`,
      }
    : undefined;
}

/** Which other charge than their own words give these rounds, in grains; undefined where they give none that could be in them. */
export const otherChargeIn = (written: string, known: KnownBesideWords): number | undefined => {
  const words = withoutNames(written, known);
  return known.ofLoad > 0 ? weightBeside(words, known.ofLoad, besideWords(words, known))?.grains : undefined;
};

/**
 * Which charge rounds have by the words that are asked about: the very number that the question names, also where they tell only a difference, as
 * in "0.7 gr more". Undefined where it names none.
 */
export function chargeByWords(
  words: string,
  known: KnownBesideWords,
  { kept, isFault }: Doubt,
): number | undefined {
  const isOfCharge = isFault || kept === undefined;
  if (!isOfCharge || known.ofLoad <= 0) return undefined;
  const read = readMore(words, withNamedPowder(words, known));
  const grains = read ? read.grains : otherChargeIn(words, known);
  return grains && roundTo(grains, 2);
}

/** Which other powder they say is in the rounds, where that is asked about. */
export const powderByWords = (words: string, { of, ofLoad }: KnownBesideWords): string | undefined =>
  of && (tooMuchOfNamed(words, ofLoad, of) ?? unknownNamed(words, of))?.powder;

/** The same of a bullet. */
export function bulletByWords(words: string, { of, ofLoad }: KnownBesideWords): PerhapsHeld {
  const { bullet, meantBullet } = (of && tooMuchOfNamed(words, ofLoad, of)) ?? {};
  return { otherBullet: bullet, meantBullet };
}

/** Charges that were thrown or weighed alike differ by so much. */
const AS_WEIGHED = 1.01;

/** What there is to ask of a name, also where it says less: whoever takes a box by its name goes by that. */
export function nameDoubt(name: string, known: KnownBesideWords): Doubt | undefined {
  const { ofLoad, published, ofBatch = 0 } = known;
  const words = withoutNames(name, known);
  const told = ofLoad <= ofBatch * AS_WEIGHED ? ofBatch : ofLoad;
  const charge = ofLoad > 0 ? chargeBeside(words, told, besideWords(words, known)) : undefined;
  return (
    aboveDoubt(name, known) ??
    namedDoubt(name, known) ??
    formerPowderDoubt(name, known) ??
    (charge
      ? {
          message: `${writtenHere(asWritten(charge, words), published?.mostGrains ?? ofLoad)}, and this load has ${weighed(ofLoad)}. Is it right?`,
          ...keptBeside(known),
        }
      : undefined)
  );
}

/**
 * Whatever a powder, bullet, primer, case or lot is called is shown and printed beside the charge. There, "215M, load 77.0 gr" is read as
 * one.
 */
export function partDoubt(
  name: string,
  { bulletWeightGrains }: Partial<KnownBesideWords> = {},
): Doubt | undefined {
  const [charge] = weightsIn(name).filter(({ grains }) => grains !== bulletWeightGrains);
  return charge && partOfName(charge.shown);
}

/**
 * Hardly any powder has a decimal in its name, and none a second number that stands by itself: "H4350 43.0", "N150 44". No charge
 * begins with a zero, or is so small: "D073.6" and "StaBall 6.5" are powders.
 */
const CHARGE_IN_POWDER = /(?<!\d)(?!0\d)\d{2,}[.,]\d+|(?<=\d\s+)\d{2}(?=\s*$)/;

/** "45", "45 Kestrel": only powders that are sold so begin like that, such as 50 BMG. */
const CHARGE_FIRST = /^\s*\d{2}(?=\s|$)/;

/** The same of a powder, beside which a bare number is read as its charge. */
export function powderDoubt(name: string): Doubt | undefined {
  const [charge] = (!isSold(name) && CHARGE_FIRST.exec(name)) || (CHARGE_IN_POWDER.exec(name) ?? []);
  return partDoubt(name) ?? (charge ? partOfName(charge.trim()) : undefined);
}

const partOfName = (charge: string): Doubt => ({
  message: `“${charge}” reads like a powder charge, which has a field of its own. Is it part of the name?`,
});

/** What is said of words, and asked until their owner has answered it. */
export interface WordsNotice {
  words: string;
  message: string;
  /** What the button says by which the charge stands all the same. */
  kept?: string;
  /** Where the question isn't whether they are right. */
  answers?: Doubt['answers'];
}
