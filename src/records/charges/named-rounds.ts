import type { Bullet } from '../parts/bullet-names';
import { type HeldGrains, NOT_KNOWN } from './held-rounds';
import { isAboveMaximum, type KnownCharge, knownCharge } from './known-charge';
import { powderKinship } from './names/powder-names';

// "Half of them are from T442", "igual que MK-001": whoever names other rounds of theirs may say that these hold the same.

/** Another box or load of the same cartridge. */
export interface NamedRounds extends Bullet {
  /** As it is written there. */
  name: string;
  powder: string;
  /** The most that any of them holds. */
  held: HeldGrains;
}

/** The ones that words name. */
export type FindRounds = (words: string) => readonly NamedRounds[];

export interface HotterRounds {
  named: NamedRounds;
  /** What is published for them, or for as much behind the own bullet; undefined where nobody knows what they hold. */
  most?: number;
}

/** Those that hold more than these may, or than they may themselves. */
export function hotterRoundsIn(
  words: string,
  { of, ofLoad, roundsNamed }: Pick<KnownCharge, 'of' | 'ofLoad' | 'roundsNamed'>,
): HotterRounds | undefined {
  if (!of || !roundsNamed) return undefined;
  const { recipe, publishedCharges } = of;
  const mostFor = ({ bullet, bulletWeightGrains }: Bullet, { powder }: NamedRounds) =>
    knownCharge({ ...recipe, bullet, bulletWeightGrains, powder }, publishedCharges).published?.mostGrains;
  return roundsNamed(words)
    .flatMap((named): HotterRounds[] => {
      const { held } = named;
      if (held === NOT_KNOWN) return [{ named }];
      const most = Math.min(
        ...[recipe, named].map((each) => mostFor(each, named) ?? Number.POSITIVE_INFINITY),
      );
      // Of the same powder, these were found to hold as much already.
      const isMore = held > ofLoad || powderKinship(named.powder, recipe.powder) !== 'same';
      return isMore && isAboveMaximum(held, most) ? [{ named, most }] : [];
    })
    .at(0);
}
