import { LETTER } from '../../shared/words';
import { HOT } from './charge-words';
import { isAboveMaximum } from './known-charge';
import { MAXIMUM } from './past-maximum';
import { DIGITS, decimal, inDecimals, UNIT } from './weights-in-words';

const SOME_WORDS = `(?:\\s+${LETTER}+){0,2}`;

const TOLD_MAXIMUM = new RegExp(
  `${MAXIMUM}${SOME_WORDS}[\\s:=]+(${DIGITS})(?![.,]?\\d)|(?<![\\d.,])(${DIGITS})(?:[\\s-]*${UNIT})?${SOME_WORDS}\\s+${MAXIMUM}`,
  'giu',
);

/** A maximum that somebody has noted, where so much powder is more: "book max 26.5" beside 27 gr. */
export const lowerMaximumIn = (words: string, grains: number): string | undefined =>
  [...inDecimals(words).matchAll(TOLD_MAXIMUM)].find(([, behind, before = '0']) => {
    const most = decimal(behind ?? before);
    return isAboveMaximum(grains, most) && most > grains / HOT;
  })?.[0];
