import { isAboveMaximum } from '../known-charge';
import { clausesAround } from './around';
import { isNear, isSameCharge } from './charge-words';
import { AT_MOST, FROM_BOOK } from './maximum-words';
import { asWritten } from './numbers-in-words';
import { FEWEST_GRAINS, weighedIn } from './weight-units';
import { meaningOf, numbersIn, phraseOf, type WrittenNumber } from './written-numbers';

// A maximum that somebody has only written down: "new book says 38.5", "ne pas dépasser 37 gr".

const LAST = (words: string) => new RegExp(`${words}(?!.*${words}).*$`, 'iu');
const AT_MOST_BEFORE = LAST(AT_MOST);
const BOOK_BEFORE = LAST(FROM_BOOK);
/** "40 at most", "38.5 gr au maximum" */
const AT_MOST_BEHIND = new RegExp(`^[\\s(]*(?:\\S{1,3}\\s+)?${AT_MOST}`, 'iu');

/** With the words that call it one; undefined where none do. A page of the book has no tenths, and the rounds’ own charge may be from there. */
function calledMaximum(at: WrittenNumber, isOwnCharge: boolean): string | undefined {
  const [before, behind] = clausesAround(at);
  const number = phraseOf(at);
  const [called] = AT_MOST_BEFORE.exec(before) ?? [];
  if (called) return called + number;
  const [calledBehind] = AT_MOST_BEHIND.exec(behind.slice(number.length - at.shown.length)) ?? [];
  if (calledBehind) return number + calledBehind;
  const [book] = at.mayCount || isOwnCharge ? [] : (BOOK_BEFORE.exec(before) ?? []);
  return book && book + number;
}

/** A maximum in words that is lower than this one: "max 40 gr", and "max 40" beside a charge of about as much. */
export function lowerMaximumIn(words: string, most: number, charge = 0): string | undefined {
  const [highest] = numbersIn(words)
    .flatMap((at) => {
      const grains = at.unit ? Math.max(...weighedIn(at.unit, at.number)) : at.number;
      const meaning = meaningOf(at);
      const mayBeCharge = at.unit
        ? // Twice as much is the bullet's: "max 40 behind 140 gr".
          meaning === 'weight' && grains > FEWEST_GRAINS && grains < 2 * (charge || most)
        : !meaning && isNear(grains, charge);
      const shown = mayBeCharge && calledMaximum(at, isSameCharge(grains, charge));
      return shown ? [{ shown, grains }] : [];
    })
    .sort((one, other) => other.grains - one.grains);
  return highest && isAboveMaximum(most, highest.grains) ? asWritten(highest.shown, words) : undefined;
}
