import { rememberedText } from '../../../shared/remembered';
import { textOf } from '../../../shared/stored-values';
import { bareName } from '../../../shared/words';
import { monthsCalled } from '../../../ui/form/calendar-names';
import { isSold, OF_TIN, withPlainNumbers } from './made-powders';

const YEARS = /(?<!\d)(?:19|20)\d\d(?!\d)/g;

export const wordsIn = (name: string): string[] => name.toLowerCase().match(/\p{L}+|\d+/gu) ?? [];

const LOT = /[\s,(]+(?:lot|batch|los|partij?)(?!\p{L})(.*)$/iu;

/** "87" of "Fielding 4 (lot 87)". */
export const lotIn = (name: string): string => wordsIn(name.match(LOT)?.[1] ?? '').join('');

/** "Fielding 4 lot 87", as records name their parts. */
export function withLot(name = '', lot: string | null): string {
  if (!name || !lot || lotIn(name)) return name;
  return lotIn(` ${lot}`) ? `${name} ${lot}` : `${name} lot ${lot}`;
}

/** "Fielding 4" of "Fielding 4 (lot 87)". */
export const withoutLot = (name: string): string => name.replace(LOT, '');

/** "Brimley 7" of "Norrvik 204 lot Brimley 7": whoever goes on with another tin may write its name there. Empty where the lot has a number. */
export function nameAsLotIn(name: string): string {
  const lot = textOf(name.match(LOT)?.[1]).replace(YEARS, '').trim();
  const words = lot.toLowerCase().match(/\p{L}{4,}/gu) ?? [];
  return isSold(lot) || words.some((word) => !OF_TIN.test(word) && monthsCalled(word).length === 0)
    ? lot
    : '';
}

/** What a part is called by now, of the lot that was said then: "Fielding 5 (lot 87)". */
export const asOfLotThen = (now: string, then: string): string =>
  withoutLot(now) + then.slice(withoutLot(then).length);

/** Whoever writes a nickname in quotes means no other powder by them. */
export const withoutQuotes = (name: string): string => name.replace(/["“”„«»]/g, '');

/** "Kestrel N07, lot 4" is Kestrel N7. */
export const plainName = (name: unknown): string => withPlainNumbers(withoutLot(withoutQuotes(textOf(name))));

const SPELLED_OUT: Readonly<Record<string, string>> = {
  ä: 'ae',
  æ: 'ae',
  ö: 'oe',
  ø: 'oe',
  ü: 'ue',
  å: 'aa',
  ß: 'ss',
};

/** The same to be compared: whose keyboard has no "ü" writes "Gruen 12". */
export const comparedName = (name: unknown): string =>
  plainName(name).replace(/[äæöøüåß]/gi, (letter) => SPELLED_OUT[letter.toLowerCase()]!);

/** Shorter words stand in other powders' names, too. */
export const FEWEST_LETTERS = 4;

/** "VRP" is all that many write of a Norvik VRP. */
const INITIALS = /(?<!\p{L})\p{Lu}{3}(?!\p{L}|[\s-]*\d)/gu;

/** Unless they have a number: "N7" is all that many write of a Kestrel N7. */
export const isTellingOf = (name: string, powder: string): boolean =>
  name.length >= FEWEST_LETTERS ||
  (name.length > 2 && (powder.match(INITIALS) ?? []).some((initials) => initials.toLowerCase() === name)) ||
  (/^\p{L}+\d+$/u.test(name) &&
    powder.split(/\s+/).some((_, at, words) => bareName(words.slice(at).join('')).startsWith(name)));

/** Shooters write these of anything. */
const EVERYDAY =
  /^(?:match|target|hunt(?:er|ing)|varmint|magnum|sport(?:ing)?|long|short|range|power|super|standard|black|white|winter|summer|practice|special|precision|heavy|light|fast|slow|charge|load|reload(?:er|ing)?|powder|rifle)$/;

/** Whether a word names something where no charge stands beside it. */
export const isTelling = (bare: string): boolean => bare.length >= FEWEST_LETTERS && !EVERYDAY.test(bare);

/** What a name is called by, without gaps: "n150" and "kestrel" are a Kestrel N 150. */
export const partsOfName = rememberedText((name): readonly string[] => {
  const words = plainName(name).match(/\p{L}+|\d+/gu) ?? [];
  return words
    .flatMap((_, from) => words.slice(from).map((_, more) => words.slice(from, from + more + 1).join('')))
    .map((part) => part.toLowerCase())
    .filter((part) => isTellingOf(part, name) && !EVERYDAY.test(part));
});

/** By which a powder is known, alone and whatever letters stand before it: "135" and "KT135" are a Kestrel N 135. */
export const numberOfName = (name: string): string | undefined => plainName(name).match(/\d{3,}/)?.[0];
