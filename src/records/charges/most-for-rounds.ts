import { roundTo } from '../../shared/numbers';
import { textOf } from '../../shared/stored-values';
import { weighed } from '../../shared/units';
import { isAboveMaximum, type KnownCharge, type Published } from './known-charge';
import { isNamedItself, saidOfPowders } from './names/powder-names';
import { grainsOfAmount, tellsOfMaximum, withoutBook } from './notes/lower-maximum';
import { notedBelow, notedFor } from './notes/noted-below';
import type { OwnRifles } from './notes/other-rifles';
import { withoutForbidden } from './notes/said-of-rounds';
import { chargeAbove, isAbove, roomFor } from './numbers/charge-words';
import { inFigures } from './numbers/spelled-numbers';
import { decimal, weightsIn } from './numbers/weights-in-words';
import { lowest, mostBehind } from './published/left-by-others';

// How much of its powder a round may have at most, and whose word that is: one answer, by which all words are read.

/** What words are held to. */
export interface KnownBesideWords
  extends Pick<
    KnownCharge,
    | 'ofLoad'
    | 'ofOther'
    | 'otherPowders'
    | 'similar'
    | 'bulletWeightGrains'
    | 'powder'
    | 'powderNames'
    | 'onlyWithUnit'
    | 'of'
    | 'answers'
    | 'maxima'
    | 'ownIds'
    | 'loadId'
    | 'roundCount'
    | 'ownPowders'
  > {
  published?: Maximum;
  /** What the rounds hold, where the words may also tell of others. */
  loaded?: number;
  /** The same where rounds have several charges: "41 to 44 gr". */
  loadedText?: string;
  /** Of notes that may tell of another rifle's rounds. What stands on a box or is its name is read as what is in it. */
  ownRifles?: OwnRifles;
}

type Beside = Omit<KnownBesideWords, 'ofLoad'>;

export type Maximum = Pick<Published, 'mostGrains'> & Partial<Published>;

/** Whose word a maximum is, behind an "and". */
export const saidMost = ({ mostGrains, powder, noted }: Maximum): string =>
  noted
    ? `“${noted.words}” is noted at ${noted.place}`
    : `${weighed(mostGrains)} is the most that is published${powder ? ` for ${powder}` : ''}`;

/** All that is known of the most for these rounds: first what is published, or may be for the same. */
export function mostFor(known: Partial<KnownBesideWords>): Maximum[] {
  const { published, similar, loaded = known.ofLoad } = known;
  const close = similar?.isClose ? { ...similar, mostGrains: mostBehind(similar) } : undefined;
  return [published ?? close ?? [], notedFor(known, loaded)].flat();
}

/** Whether so much is more, and its owner hasn't said that it is right all the same. */
export const isAboveMost = (grains: number, most: Maximum, known: Partial<KnownBesideWords>): boolean =>
  isAboveMaximum(grains, most.mostGrains) && (!most.noted || notedBelow(grains, known) !== undefined);

export const besideWords = ({
  bulletWeightGrains: bulletGrains,
  powder = '',
  powderNames = [],
  onlyWithUnit,
  loaded,
  published,
}: Beside) => ({
  bulletGrains,
  powder: [powder, ...powderNames].join(' '),
  onlyWithUnit,
  loaded,
  roomGrains: published && roomFor(published.mostGrains),
});

export const readAbove = (words: string, mostGrains: number, known: Beside): string | undefined =>
  chargeAbove(withoutForbidden(words), mostGrains, besideWords(known));

export interface WrittenAbove {
  charge: string;
  most: Maximum;
}

/** What words are held to: the rounds' own maximum, and what they say of another powder to that one's. */
function heldIn(words: string, known: Beside): { said: string; most: Maximum; beside: Beside }[] {
  const { published, powder = '', otherPowders = [] } = known;
  const own = published ? [{ said: words, most: published, beside: known }] : [];
  // Most words tell of no such weight, and which powder they name isn't soon seen.
  const isInDoubt = weightsIn(words).some(({ grains }) =>
    otherPowders.some(({ mostGrains }) => isAbove(grains, mostGrains)),
  );
  if (!isInDoubt) return own;
  const names = [powder, ...otherPowders.map((other) => other.powder)];
  const ofOthers = saidOfPowders(words, names).flatMap(({ said, named }) => {
    // “Hodgdon: max 44.5” says whose book that is, and of none of its powders.
    const isMeant = (other: string) =>
      named.includes(other) && (!tellsOfMaximum(said) || isNamedItself(said, other));
    const most = lowest(otherPowders.filter((each) => isMeant(each.powder)));
    if (!most || named.includes(powder)) return [];
    return { said, most, beside: { ...known, powder: most.powder, powderNames: [], loaded: undefined } };
  });
  return [...own, ...ofOthers];
}

/** The same of what was only noted. Up to the charge that stands there, that was asked about, and a higher maximum tells of no rounds. */
function aboveNoted(words: string, known: Beside): WrittenAbove | undefined {
  const { maxima = [], loaded = 0 } = known;
  // Most words tell of no number at all, and which maxima are for a powder isn't soon seen.
  if (maxima.length === 0 || !/\d|\p{L}{3}/u.test(words)) return undefined;
  for (const noted of notedFor(known, loaded)) {
    const most = { ...noted, mostGrains: Math.max(noted.mostGrains, loaded) };
    const charge = readAbove(withoutBook(words, most.mostGrains), most.mostGrains, {
      ...known,
      published: undefined,
    });
    const grains = charge ? grainsOfAmount(inFigures(charge)) : 0;
    // "1 gr over max" is more than that, however much it is.
    if (charge && (!isAboveMaximum(grains, most.mostGrains) || isAboveMost(grains, most, known))) {
      return { charge, most: noted };
    }
  }
  return undefined;
}

/** What in these words reads like more powder than the rounds may have. */
export const writtenAbove = (words: readonly unknown[], known: Beside): WrittenAbove | undefined => {
  const texts = words.map(textOf);
  const [above] = texts
    .flatMap((text) => heldIn(text, known))
    .flatMap(({ said, most, beside }) => {
      const charge = readAbove(said, most.mostGrains, beside);
      return charge ? { charge, most } : [];
    });
  return above ?? texts.map((text) => aboveNoted(text, known)).find(Boolean);
};

/** "2,85 gr" beside 41.5 gr seems to be less, until somebody says that it was read as grams. */
export function otherMeaning(charge: string, most: number): string {
  const [number = ''] = charge.match(/\d+(?:[.,]\d+)?/) ?? [];
  const isBare = /^\d+[.,]\d+$/.test(charge);
  // Nobody means grams by a number that would be far more powder than a case holds.
  const weights = weightsIn(isBare ? `${charge} g` : charge);
  const above = weights.find(({ grains }) => (isBare ? isAbove(grains, most) : grains > most));
  const isInGrains = isBare || weights.some(({ grains }) => grains === decimal(number));
  // “2750 mg” says little to whoever weighs in grains.
  const isPlain = !above || !number || (decimal(number) > most && isInGrains);
  return isPlain ? '' : `, which may mean ${weighed(roundTo(above.grains, 1))}`;
}

export const writtenHere = (charge: string, most: number): string =>
  `“${charge}” is written here${otherMeaning(charge, most)}`;

/** What stands where such words are, and nobody can be asked. */
export const aboveNotice = ({ charge, most }: WrittenAbove): string =>
  `${writtenHere(charge, most.mostGrains)}, and ${saidMost(most)}${most.noted ? '' : ' by now'}. Do not load or fire by that.`;
