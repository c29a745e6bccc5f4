import { PLAUSIBLE } from '../plausible/plausible';
import { openNumbersIn, partsOf } from './bare-numbers';
import { LOADED } from './bench-words';
import { isAboveMost, type KnownBesideWords, type Maximum, mostFor } from './most-for-rounds';
import { isDecimal } from './number-neighbours';
import { withoutDenied } from './pressure-signs';
import { DIGITS, decimal, weightsIn } from './weights-in-words';

// "44 gelaai in plaas van 41": no list has all words by which people tell a charge. Where a maximum is known, each number above it that nothing
// explains may be one, in any language.

/** Hardly more fits into a case. */
const ROOM = 1.2;

/** Hardly any rifle is loaded with less. */
const FEWEST = 10;

/** The first number in these words that is above a maximum, published or noted, and may be powder as far as anything tells. */
export function unexplainedAbove(words: string, known: KnownBesideWords): string | undefined {
  const { ofLoad, loaded = ofLoad, of, powder = '', powderNames = [], bulletWeightGrains } = known;
  const maxima = mostFor(known);
  const [first] = maxima;
  if (!first) return undefined;
  const { cartridge = '', bullet = '' } = of?.recipe ?? {};
  const own = partsOf([powder, ...powderNames, cartridge, bullet, bulletWeightGrains].join(' '));
  return openNumbersIn(words, first.noted ? loaded : first.mostGrains).find(({ shown }) => {
    const grains = decimal(shown);
    const isAbove = (most: Maximum) =>
      grains < Math.max(most.mostGrains, loaded) * ROOM &&
      (!most.noted || grains > loaded) &&
      isAboveMost(grains, most, known);
    return !own.includes(shown) && maxima.some(isAbove);
  })?.shown;
}

/** The one charge in a note, where nothing says what it is of. Of several, none is told as the most. */
export function loneCharge(note: string): string | undefined {
  if (LOADED.test(note) || withoutDenied(note) !== note) return undefined;
  const weights = weightsIn(note).filter(
    ({ grains, isOther }) => !isOther && grains > FEWEST && grains < PLAUSIBLE.powderChargeGrains.to,
  );
  const numbers = openNumbersIn(note);
  const told = [...weights, ...numbers].map(({ shown }) => shown);
  const [first = ''] = told;
  const isOne = new Set(told.map((shown) => decimal(shown.match(DIGITS)?.[0] ?? ''))).size === 1;
  return isOne && (weights.length > 0 || isDecimal(first)) ? first : undefined;
}

export const aboveAsCharge = (number: string): string =>
  `As a powder charge, “${number}” would be above the maximum.`;
