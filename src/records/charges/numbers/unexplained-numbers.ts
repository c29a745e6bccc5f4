import { isAboveMost, type KnownBesideWords, type Maximum, mostFor } from '../most-for-rounds';
import { openNumbersIn, partsOf } from './bare-numbers';
import { decimal } from './weights-in-words';

// "44 gelaai in plaas van 41": no list has all words by which people tell a charge. Where a maximum is known, each number above it that nothing
// explains may be one, in any language.

/** Hardly more fits into a case. */
const ROOM = 1.2;

/** The first number in these words that is above a maximum, published or noted, and may be powder as far as anything tells. */
export function unexplainedAbove(words: string, known: KnownBesideWords): string | undefined {
  const {
    ofLoad,
    loaded = ofLoad,
    of,
    powder = '',
    powderNames = [],
    bulletWeightGrains,
    roundCount,
  } = known;
  const maxima = mostFor(known);
  const [first] = maxima;
  if (!first) return undefined;
  const { cartridge = '', bullet = '' } = of?.recipe ?? {};
  const own = partsOf([powder, ...powderNames, cartridge, bullet, bulletWeightGrains, roundCount].join(' '));
  return openNumbersIn(words, first.noted ? loaded : first.mostGrains).find(({ shown }) => {
    const grains = decimal(shown);
    const isAbove = (most: Maximum) =>
      grains < Math.max(most.mostGrains, loaded) * ROOM &&
      (!most.noted || grains > loaded) &&
      isAboveMost(grains, most, known);
    return !own.includes(shown) && maxima.some(isAbove);
  })?.shown;
}

export const aboveAsCharge = (number: string): string =>
  `As a powder charge, “${number}” would be above the maximum.`;
