import { textOf } from '../../../shared/stored-values';
import { bareName } from '../../../shared/words';
import { isSlip } from './letter-slips';
import { madeKinship, makesAnother, OF_TIN } from './made-powders';
import {
  comparedName,
  FEWEST_LETTERS,
  isTelling,
  nameAsLotIn,
  partsOfName,
  plainName,
  withoutLot,
  wordsIn,
} from './words-of-name';

/** Whether two names mean one powder: surely, perhaps, or not. */
export type PowderKinship = 'same' | 'alike' | 'other';

/** "N 150" stands in "Kestrel N 150", and "Fenn 9" in "Fenn 9 Magnum". One that isn't named may be any. */
export function isWithinOther(one: string, other: string): boolean {
  const [short, long] = one.length < other.length ? [one, other] : [other, one];
  return short === '' || (long.includes(short) && !/^\d/.test(long.split(short).at(-1)!));
}

const YEAR = /^(?:19|20)\d\d$/;

/** Whether one name is the other with its maker in front, or with words about its tin behind it: "Kestrel N 150" and "N 150, old can". */
function isSame(one: string, other: string): boolean {
  const [short, long] = [one, other].sort((a, b) => bareName(a).length - bareName(b).length) as [
    string,
    string,
  ];
  const name = bareName(short);
  const words = wordsIn(long);
  const before = bareName(words.join('')).lastIndexOf(name);
  if (name === '' || before < 0) return name === '';
  const after = before + name.length;
  const isTold = /\d/.test(name);
  let at = 0;
  return words.every((word) => {
    const [begin, end] = [at, at + word.length];
    at = end;
    if (end <= before) return !makesAnother(word);
    // "Harrierr" has a letter twice; "SC" is no "S".
    if (begin < after) return end <= after || (end === after + 1 && word.length >= FEWEST_LETTERS);
    return OF_TIN.test(word) || (isTold && YEAR.test(word));
  });
}

/** Powders are told apart by their numbers, and a label is easily misread: "S34l" is S341. */
const numbersIn = (name: string): string[] =>
  name.replace(/[lI|](?=\d)|(?<=\d[lI|oOSB]*)[lI|oOSB]/g, (letter) => MISREAD[letter]!).match(/\d{2,}/g) ??
  [];

const MISREAD: Readonly<Record<string, string>> = {
  l: '1',
  I: '1',
  '|': '1',
  o: '0',
  O: '0',
  S: '5',
  B: '8',
};

/** 150 for 510, or with a digit left out: 15, 50. Another digit is another powder. */
function isMistyped(one: string, other: string): boolean {
  const [short, long] = one.length < other.length ? [one, other] : [other, one];
  if (short.length === long.length) return [...short].sort().join() === [...long].sort().join();
  const isLeftOut = (at: number) => long.slice(0, at) + long.slice(at + 1) === short;
  return long.length > 2 && [...long].some((_, at) => isLeftOut(at));
}

/**
 * Whether one name surely is the other, without a slip: only a longer word has those. "Magpie SR" and "Magpie LR", or "AMax" and "VMax",
 * are two parts.
 */
export function isMisspelt(one: string, other: string): boolean {
  const [words, others] = [wordsIn(one), wordsIn(other)];
  const changed = words.flatMap((word, at) => (word === others[at] ? [] : [[word, others[at] ?? '']]));
  return (
    words.length === others.length &&
    (changed.length === 0 || isSlip(words.join(''), others.join(''))) &&
    changed.every(([word = '', now = '']) => word[0] === now[0] && Math.min(word.length, now.length) > 3)
  );
}

/** A maker or a series may be written by its initials: "KT N150" is Kestrel N 150, "BL-16" is Bushveld 16. */
export function isAbbreviated(one: string, other: string): boolean {
  // Notes are long, and few of their words have this number.
  if (!other.match(/\d+/g)?.some((number) => one.includes(number))) return false;
  const words = wordsIn(one);
  const others = wordsIn(other);
  const left = words.filter((word) => !others.includes(word));
  const right = others.filter((word) => !words.includes(word));
  const [short = '', long = ''] = [...left, ...right].sort((a, b) => a.length - b.length);
  const hasNumber = words.some((word) => /\d/.test(word) && others.includes(word));
  // Behind the number, a word tells products apart: "Fenn 9 SC" and "Fenn 9 SSC".
  const isOneEach = left.length === 1 && right.length === 1 && words.at(-1) === others.at(-1);
  return hasNumber && isOneEach && short.length > 1 && short[0] === long[0] && isWithin(short, long);
}

/** "TMK" may be a Tipped Match King. */
export const hasLettersOf = (short: string, long: string): boolean =>
  isWithin(bareName(short), bareName(long));

/** Whether the letters stand in the word in this order. */
function isWithin(letters: string, word: string): boolean {
  let at = -1;
  return [...letters].every((letter) => {
    at = word.indexOf(letter, at + 1);
    return at >= 0;
  });
}

/** "Fenn Rifle 9" may be a Fenn 9. */
const hasAllWordsOf = (one: string, other: string): boolean => {
  const [words, wanted] = [wordsIn(one), wordsIn(other)];
  return wanted.length > 1 && wanted.every((word) => words.includes(word));
};

/** Whether all of one name stands in the other: the words that are left may make another powder of it. */
const isPartOfOther = (one: string, other: string): boolean =>
  isWithinOther(bareName(one), bareName(other)) || hasAllWordsOf(one, other) || hasAllWordsOf(other, one);

/** Whether two names are taken for one powder. */
export function mayBeSamePowder(one: unknown, other: unknown): boolean {
  const names = [comparedName(one), comparedName(other)] as const;
  return (
    isSame(...names) ||
    isAbbreviated(...names) ||
    (hasAllWordsOf(...names) && hasAllWordsOf(names[1], names[0]))
  );
}

/** "URP (i stedet for 203-B)" and "URP / 203-B" may be either of them, in whatever language. */
const isOneOfSeveral = (name: unknown, other: unknown): boolean => {
  const parts = withoutLot(textOf(name)).split(SEVERAL);
  return parts.length > 1 && parts.some((part) => bareName(part) !== '' && mayBeSamePowder(part, other));
};

const SEVERAL = /[()/,;+]/;

/** "VGT" is short for Varget, and "KN7" for Kestrel N7. Another digit is another powder. */
function isShortened(short: string, long: string): boolean {
  const [letters, all] = [short, long].map((name) => name.replace(/\d/g, '')) as [string, string];
  return (
    short.length > 2 &&
    letters.length < FEWEST_LETTERS &&
    letters.length < all.length &&
    short[0] === long[0] &&
    short.replace(/\D/g, '') === long.replace(/\D/g, '') &&
    isWithin(short, long)
  );
}

/**
 * "Hodg Varget", "old Vargrt", "Varget new" and "VGT" may all be a Hodgdon Varget: a name ends with what tells the powder, and its maker's
 * alone tells none.
 */
const endsAsNamed = (name: string, other: string): boolean =>
  partsOfName(name)
    .filter((part) => bareName(name).endsWith(part))
    .some(
      (ending) =>
        isShortened(bareName(other), ending) ||
        partsOfName(other).some((part) => part === ending || isSlip(part, ending)),
    );

/** "N105" beside N150: both are sold, and two keys that changed places make one of the other. */
const haveSwappedKeys = (one: string, other: string): boolean =>
  [...bareName(one)].sort().join('') === [...bareName(other)].sort().join('');

/** "S355" for S335, or "S35". A maker is often left out, so the ends of both names are compared. */
export function isOneDigitOff(one: string, other: string): boolean {
  const names = [one, other].map((name) => bareName(plainName(name))) as [string, string];
  const length = Math.min(...names.map((name) => name.length));
  const [end, otherEnd] = names.map((name) => name.slice(-length)) as [string, string];
  const changed = [...end].flatMap((letter, at) => (letter === otherEnd[at] ? [] : letter + otherEnd[at]));
  return (
    length > 2 &&
    ((changed.length === 1 && /^\d\d$/.test(changed[0]!)) ||
      isDigitLeftOut(...names) ||
      isDigitLeftOut(names[1], names[0]))
  );
}

/** "Tolm 6" for Tolm 66. */
const isDigitLeftOut = (short: string, long: string): boolean =>
  [...long.matchAll(/\d/g)]
    .map(({ index }) => long.slice(0, index) + long.slice(index + 1))
    .some((left) => left.length > 2 && /\d$/.test(left) && (left.endsWith(short) || short.endsWith(left)));

/** Makers' names come and go, and several makers give one number to different powders: only their owner knows those. */
export function powderKinship(one: unknown, other: unknown): PowderKinship {
  const kinship = ownKinship(one, other);
  const mayBeAsLot = (name: unknown, powder: unknown) => {
    const lot = nameAsLotIn(textOf(name));
    return lot !== '' && ownKinship(lot, powder) !== 'other';
  };
  return kinship === 'other' && (mayBeAsLot(one, other) || mayBeAsLot(other, one)) ? 'alike' : kinship;
}

/** The same of two names without their lots. */
function ownKinship(one: unknown, other: unknown): PowderKinship {
  const names = [comparedName(one), comparedName(other)] as const;
  const made = madeKinship(...names);
  const isWritten = mayBeSamePowder(one, other) || isOneOfSeveral(one, other) || isOneOfSeveral(other, one);
  const isPart = isPartOfOther(...names);
  if (made === 'other') return isWritten || isPart || haveSwappedKeys(...names) ? 'alike' : made;
  if (isWritten || made === 'same') return 'same';
  const [bare, otherBare] = names.map(bareName) as [string, string];
  const [numbers, others] = names.map(numbersIn) as [string[], string[]];
  const areAlike = numbers.some((number) =>
    others.some((other) => number === other || isMistyped(number, other)),
  );
  return made ||
    isPart ||
    areAlike ||
    isSlip(bare, otherBare) ||
    endsAsNamed(...names) ||
    endsAsNamed(names[1], names[0])
    ? 'alike'
    : 'other';
}

const makersWordsIn = (name: string): string[] =>
  wordsIn(plainName(name)).filter((word) => isTelling(word) && /^\p{L}/u.test(word) && !OF_TIN.test(word));

/** "Borel 4350" beside Ardent 4350: several makers give one number to powders of their own. */
const isOfOtherMaker = (one: string, other: string): boolean => {
  const [words, others] = [makersWordsIn(one), makersWordsIn(other)];
  const isLike = (word: string, each: string) => isWithinOther(word, each) || isSlip(word, each);
  return (
    words.length > 0 && others.length > 0 && !words.some((word) => others.some((each) => isLike(word, each)))
  );
};

/** Whether words that name one powder name another one by that, though only their owner knows whether the two are one. */
export const isNamedApart = (name: string, powder: string): boolean => {
  const kinship = powderKinship(name, powder);
  return kinship === 'other' || (kinship === 'alike' && isOfOtherMaker(name, powder));
};

const isNamedAlike = (one: string, other: string): boolean => {
  const names = [comparedName(one), comparedName(other)] as const;
  return bareName(names[0]) === bareName(names[1]) || madeKinship(...names) === 'same';
};

/**
 * Whether two names are one, however it is written: "VV N140" and "Vihtavuori N-140 lot 7". What is said of a name with another powder's behind it
 * is said of both.
 */
export const isOneName = (one: string, other: string): boolean =>
  isNamedAlike(one, other) && bareName(nameAsLotIn(one)) === bareName(nameAsLotIn(other));

/** Whether what was said of one holds for the other: “4831” alone may mean an H4831 or an IMR 4831, and says nothing surely of either. */
export const isSurelyOne = (one: string, other: string): boolean =>
  isNamedAlike(one, other) ||
  (madeKinship(plainName(one), plainName(other)) === undefined && powderKinship(one, other) === 'same');
