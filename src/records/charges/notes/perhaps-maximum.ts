import { rememberedText } from '../../../shared/remembered';
import { LETTER } from '../../../shared/words';
import { isAboveMaximum } from '../known-charge';
import { withoutDates } from '../numbers/bare-numbers';
import { HOT } from '../numbers/charge-words';
import { DIGITS } from '../numbers/weights-in-words';
import { FOR_WHICH, LOADED, MAXIMUM, word } from './bench-words';
import {
  AMOUNT,
  amountAt,
  grainsOfAmount,
  isNearMaximum,
  maximaIn,
  plainWords,
  TO,
  type ToldMaximum,
  tellsOfMaximum,
  weightsOf,
} from './lower-maximum';

// "Max 44.2, now 42.9", "Lyman max 44.2, VV 42.9": where words tell a maximum and hold several charges, any of these may be it. No rule knows
// which one, so each counts, and by that the lowest. Left out is only what surely is something else.

/** A dot may belong to "Max." or to a date. */
const SENTENCE = /\n|(?<=\d\D{0,9})[.!?]\s+(?=\p{Lu})/u;
/** "VV 42.9" and "2027: 42.9" in a line of its own go on with the maximum before it. */
const GOES_ON = new RegExp(
  `^\\s*(?!${word('my|charge|load|ladung|lading|laddning|ladning|carga')})(?:${LETTER}+|20\\d\\d)(?:\\s+${LETTER}+)?[\\s:=]+${DIGITS}(?:\\s*gr?)?\\s*(?:\\([^)]*\\))?[.\\s]*$`,
  'iu',
);

function sentencesIn(words: string): string[] {
  const sentences: string[] = [];
  for (const sentence of words.split(SENTENCE)) {
    if (GOES_ON.test(sentence) && sentences.length > 0) sentences.push(`${sentences.pop()}; ${sentence}`);
    else sentences.push(sentence);
  }
  return sentences;
}

const SAYS_MAXIMUM = new RegExp(MAXIMUM, 'iu');
const EACH_AMOUNT = new RegExp(`(?<![\\d.,]|${LETTER}-?)${AMOUNT}`, 'giu');

/** What somebody has loaded, or found to shoot well, is no maximum: "loaded 42.0", "best group at 42.0". */
const SHOT_WELL =
  'best(?:e[nrs]?)?|node|groups?|gruppen?|groepe?|groupes?|grupos?|meilleure?|mejor|accurate(?:ly)?';
const OWN = new RegExp(
  `(?:(?:${LOADED.source})${LETTER}*|${word(SHOT_WELL)})(?:\\s+${LETTER}+){0,2}[\\s:=]*$`,
  'iu',
);

/** What somebody has loaded goes from one charge to another, too. */
const TESTED =
  'ladder|leiter|tests?|tested|getestet|getoets|tried|shot|fired|worked|went|geschossen|probiert|geskiet|testad|testet|testé';
const OWN_RANGE = new RegExp(`${LOADED.source}|${word(TESTED, 'loads?')}`, 'iu');

const OTHER_TIMES =
  'was|were|before|last|next|now|try|same|moa|war|vorher|jetzt|voorheen|nou|nu|var|før|före|avant|antes';

/** Whether somebody tells what they have loaded, and how that shot. Where a word for it is missing here, they are asked once more. */
const TELLS_OF_OWN = new RegExp(`${LOADED.source}|${word(TESTED, SHOT_WELL, OTHER_TIMES)}`, 'iu');
export const tellsOfOwn = (sentence: string): boolean => TELLS_OF_OWN.test(sentence);

/** Nobody counts or numbers by tenths: "33 - 36 gr", "33 - 36.5". */
const RANGE = new RegExp(`\\d(?:\\s*gr)?${TO}\\d+(?:[.,]\\d|[\\s-]*gr?(?!${LETTER}))`, 'iu');
const GOES_FURTHER = new RegExp(`^${TO}\\d`, 'iu');
/** Where a rifle shoots well is narrower than what a book gives. */
const NARROW = 0.97;

function isOfBook(range: string): boolean {
  const [start = 0, most = 0] = weightsOf(range);
  return start < most * NARROW && start * HOT > most;
}

interface Amount {
  amount: string;
  from: number;
  to: number;
}

const amountsIn = (sentence: string): Amount[] =>
  [...sentence.matchAll(EACH_AMOUNT)].flatMap(({ 0: found, index }) => {
    const amount = amountAt(sentence, found, index);
    return amount ? { amount, from: index, to: index + amount.length } : [];
  });

/** "Lyman 40 - 43.9": a start and a maximum, which no word has to call so. */
const rangesIn = (sentence: string): Amount[] =>
  amountsIn(sentence).filter(
    ({ amount, from, to }) =>
      RANGE.test(amount) &&
      isOfBook(amount) &&
      !OWN_RANGE.test(sentence.slice(0, from)) &&
      // "39.0 / 40.3 / 41.5" is more than a start and a maximum.
      !GOES_FURTHER.test(sentence.slice(to)),
  );

export const tellsOfRange = (words: string): boolean =>
  RANGE.test(words) && sentencesIn(plainWords(words)).some((sentence) => rangesIn(sentence).length > 0);

/** As they were written, without what ends them. */
export const sentencesOf = (words: string): string[] =>
  words.split(SENTENCE).map((sentence) => sentence.trim().replace(/[.;,!]+$/, ''));

/** What tells a maximum in some words; all of them where no sentence does by itself. */
export function tellingIn(words: string): string[] {
  const sentences = sentencesOf(words);
  const telling = sentences.filter(
    (each) => tellsOfMaximum(each) || tellsOfRange(each) || GOES_ON.test(each),
  );
  return telling.length > 0 ? telling : sentences;
}

/** Whether all that tells a maximum in some words still stands in others, whatever else was changed. */
export function tellsStill(before: string, now: string): boolean {
  const left = sentencesOf(now);
  return tellingIn(before).every((each) => left.includes(each));
}

const clauseAt = (sentence: string, from: number): number =>
  from -
  sentence
    .slice(0, from)
    .split(/[.,!?;]\s+/)
    .at(-1)!.length;

/** In inches, rounds are as long: that counts only beside another one in grams. */
const BARE_GRAMS = /^\d[.,]\d+$/;

/** What no word surely calls the most, whichever charge it stands beside. */
const furtherIn = rememberedText((words): readonly ToldMaximum[] =>
  sentencesIn(withoutDates(plainWords(words))).flatMap((sentence) => {
    const { 0: word = '', index = 0 } = sentence.match(SAYS_MAXIMUM) ?? {};
    const amounts = word
      ? amountsIn(sentence).filter(({ from }) => !OWN.test(sentence.slice(0, from)))
      : rangesIn(sentence);
    return amounts.map(({ amount, from, to }) => {
      const [closing = ''] = sentence.slice(to).match(/^[^(\d]*\)/) ?? [];
      const begin = word ? Math.min(index, from) : clauseAt(sentence, from);
      const shown = sentence.slice(begin, Math.max(index + word.length, to + closing.length));
      return { shown: shown.trim(), amount, grains: grainsOfAmount(amount), isPerhaps: word !== '' };
    });
  }),
);

/** All that may be a maximum in words, beside such a charge. */
export function perhapsMaximaIn(
  words: string,
  grains: number | undefined,
  others: readonly number[] = [],
  within?: number,
): ToldMaximum[] {
  const told = maximaIn(words, grains, others, { within });
  const further = furtherIn(words).filter((each) =>
    isNearMaximum(each, grains, others, each.isPerhaps ? undefined : within),
  );
  const isInGrams = told.some(({ amount }) => BARE_GRAMS.test(amount));
  return [
    ...told,
    ...further.filter(
      ({ amount }) => !told.some((each) => each.amount === amount) && (isInGrams || !BARE_GRAMS.test(amount)),
    ),
  ];
}

/** The lowest one that is less than stands beside it: "book max 26.5" at 27 gr. Where several may be it, all words are shown. */
export function lowerMaximumIn(words: string, grains: number, startGrains = 0): string | undefined {
  const told = tellsOfMaximum(words) ? perhapsMaximaIn(words, grains, [startGrains]) : [];
  const [lowest] = told
    .filter((each) => isAboveMaximum(grains, each.grains))
    .sort((a, b) => a.grains - b.grains);
  return lowest && told.some(({ isPerhaps }) => isPerhaps) ? words.trim() : lowest?.shown;
}

const BEFORE_BREAK = /(?=[;/(|\n]|[.,](?!\d))/;
const [CHARGE, OWN_CHARGE] = ['\uE000', '\uE001'] as const;
const IS_CHARGE = /[\uE000\uE001]/;

/**
 * What stands at a charge, wherever that is written among others, and then what stands before: "175 max 42.9 / 168 max 43.9", "42.9 (175:
 * 41.5)". A label holds until the next one.
 */
export function labelsAt({ amount }: ToldMaximum, words: string, told: readonly ToldMaximum[]): string[][] {
  const marked = [...told]
    .sort((a, b) => b.amount.length - a.amount.length)
    .reduce(
      (text, each) => text.replaceAll(each.amount, each.amount === amount ? OWN_CHARGE : CHARGE),
      words,
    );
  const parts: string[] = [];
  for (const part of marked.split(BEFORE_BREAK)) {
    if (parts.length === 0 || (IS_CHARGE.test(parts.at(-1)!) && IS_CHARGE.test(part))) parts.push(part);
    else parts.push(parts.pop() + part);
  }
  const labels = parts.flatMap((part, at) =>
    part.includes(OWN_CHARGE) ? [parts.slice(0, at + 1).reverse()] : [],
  );
  return labels.length > 0 ? labels : [[words]];
}

const ONLY_NAMED = new RegExp(`${FOR_WHICH}|(?<!${LETTER})gr(?:ains?|s)?(?!${LETTER})`, 'giu');
const SAYS_MORE = /(?<!\p{L})\p{Ll}{2}/u;

/**
 * What surely is a label: "max 43.5 gr, 200 gr left" and "good in the .30-06, too. Max 43.5 gr" tell something else beside the charge. What
 * stands before it, and names no more than a bullet or cartridge, is its heading.
 */
export function withoutAside(label: string): string {
  const clauses = label.split(/(?<=[;:\n]|[.,](?!\d))|(?=[(/])/);
  const at = clauses.findIndex((clause) => clause.includes(OWN_CHARGE));
  const isHeading = (clause: string, i: number) =>
    (at < 0 || i < at || /^[(/]/.test(clause)) && !SAYS_MORE.test(clause.replace(ONLY_NAMED, ' '));
  return clauses.map((clause, i) => (i === at || isHeading(clause, i) ? clause : '.')).join('');
}
