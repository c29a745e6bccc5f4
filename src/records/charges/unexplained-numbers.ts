import { openNumbersIn, partsOf } from './bare-numbers';
import type { KnownBesideWords } from './charge-doubts';
import { endOf } from './known-charge';
import { mostBehind } from './left-by-others';
import { notedBelow, notedFor } from './noted-below';
import { decimal } from './weights-in-words';

// "44 gelaai in plaas van 41": no list has all words by which people tell a charge. Where a maximum is known, each number above it that nothing
// explains may be one, in any language.

/** Hardly more fits into a case. */
const ROOM = 1.2;

/** What is known as the most for these rounds; 0 where nothing is. */
export const mostBeside = ({ published, similar }: Partial<KnownBesideWords>): number =>
  published?.mostGrains ?? (similar?.isClose ? mostBehind(similar) : 0);

/** Whether anything says how much these rounds may have at most: a plan, or a note anywhere. */
export const isMaximumKnown = (known: KnownBesideWords): boolean =>
  mostBeside(known) > 0 || notedFor(known, known.loaded ?? known.ofLoad).length > 0;

/** The first number in these words that is above a maximum, published or noted, and may be powder as far as anything tells. */
export function unexplainedAbove(words: string, known: KnownBesideWords): string | undefined {
  const { ofLoad, loaded = ofLoad, of, powder = '', powderNames = [], bulletWeightGrains } = known;
  const most = mostBeside(known);
  const { cartridge = '', bullet = '' } = of?.recipe ?? {};
  const own = partsOf([powder, ...powderNames, cartridge, bullet, bulletWeightGrains].join(' '));
  return openNumbersIn(words, most || loaded).find(({ shown }) => {
    const grains = decimal(shown);
    const isAbove = most > 0 && grains > endOf(most) && grains < most * ROOM;
    return (
      !own.includes(shown) &&
      (isAbove ||
        (grains > loaded &&
          (loaded <= 0 || grains < loaded * ROOM) &&
          notedBelow(grains, known) !== undefined))
    );
  })?.shown;
}

export const aboveAsCharge = (number: string): string =>
  `As a powder charge, “${number}” would be above the maximum.`;
