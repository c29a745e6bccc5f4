import { rememberedText } from '../../../shared/remembered';
import { LETTER } from '../../../shared/words';
import { withoutAppWords } from '../../app-notes';
import { isSold } from '../names/made-powders';
import { withDigits } from './numbers-in-words';
import { isPartOfName } from './part-of-name';
import { UNIT, weighedIn } from './weight-units';

// How people write a weight in their own words: a number with its unit. What it may mean for a charge is judged elsewhere.

export interface WrittenCharge {
  shown: string;
  grains: number;
}

export const DIGITS = /\d+(?:[.,]\d+)?/.source;

const WEIGHT = new RegExp(`(${DIGITS})[\\s.-]*(${UNIT})`, 'giu');

const WATER = 'h2o|water|wasser|vatten|vand?n|eau|agua';
const CAPACITY = `(?:case|hülsen|huls|hyls[eo]?)[\\s-]*(?:capacity|vol[uy]m|kapa[cs]it|inhou|inhalt)${LETTER}*`;

/** Cases are measured by it: "agua 66,5 gr", "56.5 gr H2O", "case capacity 52.5 gr". */
const OF_WATER = new RegExp(
  `(?<!${LETTER})(?:${WATER}|${CAPACITY})[\\s:=]+${DIGITS}(?:\\s*${UNIT})?|${DIGITS}\\s*${UNIT}\\s+(?:(?:of|de|van|av)\\s+)?(?:${WATER})(?!${LETTER})`,
  'giu',
);

/** Scales are checked with 50 g. */
const CHECKED = /check|calib|kalib|prüf|kontroll|ijk/iu;
const CHECK_WEIGHT = new RegExp(`(?<![\\d.,])[125]0+\\s*g(?!${LETTER})`, 'giu');

/** What else is weighed at a bench is no powder. */
const withoutOtherWeights = (text: string): string =>
  (CHECKED.test(text) ? text.replace(CHECK_WEIGHT, ' ') : text).replace(OF_WATER, ' ');

/** No inches. */
const QUOTED = new RegExp(`["“”](${DIGITS})["“”]`, 'g');

/**
 * "42½ gr" and "42 3/4 gr" are more than 42, ".5" is half of one, "42’5" has a point, and an Asian keyboard writes "４２". What else is
 * weighed is left out, and what the app itself has written.
 */
export const plainNumbers = (text: string): string =>
  withoutOtherWeights(withDigits(withoutAppWords(text)))
    .replace(/(?<=\d)(?=[¼½¾])/g, ' ')
    .normalize('NFKC')
    // Ladders: "43..46", "43,44,45,46".
    .replace(/(?<=\d)\.{2,}(?=\d)/g, ' - ')
    .replace(/(?<![\d.,])\d{1,2}(?:,\d{1,2}){2,}(?![.,]?\d)/g, (list) => list.replaceAll(',', ', '))
    .replace(/(?<![^\s+(±-])[.,](?=\d)/g, '0.')
    .replace(/(?<=(?<!\d)\d{2})[·’'](?=\d{1,2}(?!\d))/g, '.')
    .replace(QUOTED, ' $1 ')
    .replace(/(?<![\d/])(?:(\d+)\s+)?(\d)[/⁄]([2-8])(?![\d/])/g, (_, whole = 0, part, of) =>
      String(Number(whole) + part / of),
    );

/** A label has no room: "42grN140". */
const NO_GAP = /(\p{Ll})(?=\p{Lu})/gu;

export const weightsIn = rememberedText((text): readonly WrittenCharge[] => {
  const words = plainNumbers(text.replace(NO_GAP, '$1 '));
  const withUnit = [...words.matchAll(WEIGHT)].flatMap(([shown, number = '', unit = '']) =>
    weighedIn(unit, decimal(number)).map((grains) => ({ shown, grains })),
  );
  return [...withUnit, ...besidePowders(words)].filter(({ grains }) => grains < MOST_GRAINS);
});

const BARE = /(?<![\d.,])(?:\d{2}(?:[.,]\d{1,2})?|\d[.,]\d{2})(?![.,]?\d)/g;
const NAME_BEHIND = /^\s*(\p{L}[\p{L}\d]*)(?:\s+([\p{L}\d]+))?/u;
const NAME_BEFORE = /(?:(\p{L}[\p{L}\d]*)\s+)?(?<![\p{L}\d])([\p{L}\d]+)\s+$/u;
/** In long notes, reading all that stands before each of their numbers would hold up typing. */
const LONGEST_NAME = 40;

/** "Varget 24 °C" and "Varget 45 rounds" measure and count something else. */
const ENDS_THERE = /^\s*(?:$|[,;)\n])/;

/** "45 Varget", "H4350 41": beside the name of a powder that is sold, a number needs no unit. */
const besidePowders = (words: string): WrittenCharge[] =>
  [...words.matchAll(BARE)]
    .filter(({ 0: shown, index }) => {
      const before = words.slice(Math.max(0, index - LONGEST_NAME), index);
      const behind = words.slice(index + shown.length);
      if (isPartOfName({ shown, before, behind })) return false;
      const [, one = '', two = ''] = NAME_BEHIND.exec(behind) ?? [];
      if (isSold(one) || isSold(`${one} ${two}`)) return true;
      const [, first = '', last = ''] = (ENDS_THERE.test(behind) && NAME_BEFORE.exec(before)) || [];
      // The number of "RL15 tin 24" is behind another word.
      const isOne = first !== '' && !isSold(first) && isSold(`${first} ${last}`);
      return isOne || (/^\D/.test(last) && isSold(last));
    })
    .flatMap(([shown]) => weighedIn('gr', decimal(shown)).map((grains) => ({ shown, grains })));

/** Neither a charge nor a bullet is heavier: "8 lb" and "500 g" of powder are a tin. */
const MOST_GRAINS = 1000;

export const decimal = (number: string): number => Number(number.replace(',', '.'));
