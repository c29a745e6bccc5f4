import { LETTER } from '../../shared/words';
import { MAXIMUM } from './bench-words';
import { HOT } from './charge-words';
import { isAboveMaximum } from './known-charge';
import { DIGITS, decimal, inDecimals, UNIT } from './weights-in-words';

const SOME_WORDS = `(?:\\s+${LETTER}+){0,2}`;

const BEFORE = `(?<![\\d.,])(${DIGITS})(?:[\\s-]*${UNIT})?${SOME_WORDS}\\s+`;
const BEHIND = `${SOME_WORDS}[\\s:=]+${DIGITS}(?![.,]?\\d)`;
const TOLD_MAXIMUM = new RegExp(`(?:${BEFORE})?${MAXIMUM}(?:${BEHIND})?`, 'giu');
const FROM_WORD = new RegExp(`${MAXIMUM}.*`, 'iu');
const LAST_NUMBER = new RegExp(`${DIGITS}$`);

/**
 * A maximum that somebody has noted, where so much powder is more: "book max 26.5" beside 27 gr. In "150 gr max 46" and "min 42 max 46",
 * it is what stands behind the word.
 */
export function lowerMaximumIn(words: string, grains: number): string | undefined {
  const isCharge = (number = '') => decimal(number) > grains / HOT;
  for (const [shown, before] of inDecimals(words).matchAll(TOLD_MAXIMUM)) {
    const [told = ''] = FROM_WORD.exec(shown) ?? [];
    const [behind] = LAST_NUMBER.exec(told) ?? [];
    const most = isCharge(behind) ? behind : before;
    if (most && isCharge(most) && isAboveMaximum(grains, decimal(most)))
      return most === behind ? told : shown;
  }
  return undefined;
}
