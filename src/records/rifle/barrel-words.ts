import type { LocalData } from '../../document/local-data';
import { rifleLengthText } from '../../shared/units';
import type { RifleProfile } from '../record-types';
import type { SavedRounds } from '../rounds/former-recipes';
import { asHeard, type Barrel, barrelOf, isKnownBefore, isOfThisBarrel, isSameTwist } from './barrel';

type Known = Pick<LocalData, 'components' | 'settings'>;

/** All barrels that a rifle had, the one of now last: "Karoo 26 · 660 mm". */
export function barrelNames(rifle: RifleProfile, { components, settings }: Known): string[] {
  const formers = rifle.formerBarrels ?? [];
  const now = { ...barrelOf(rifle), twistInches: rifle.twistInches };
  const isTwistTold = formers.some(({ twistInches }) => !isSameTwist(twistInches, now.twistInches));
  return [...formers, now].map(
    ({ part, barrelLengthMm, twistInches }: Barrel & { twistInches?: number }) =>
      [
        components.find(({ id }) => id === part)?.name,
        barrelLengthMm > 0 && rifleLengthText(barrelLengthMm, settings),
        isTwistTold && twistInches && `1:${twistInches}`,
      ]
        .filter(Boolean)
        .join(' · ') || 'not named',
  );
}

interface BarrelOfRounds {
  name: string;
  isFormer: boolean;
  /** Otherwise they may have been fired before a change. */
  isCertain: boolean;
}

/** For which of a rifle's barrels measured rounds count; null where it never had another one. */
export function barrelOfRounds(
  rifle: RifleProfile,
  rounds: SavedRounds,
  known: Known,
): BarrelOfRounds | null {
  const { formerBarrels = [] } = rifle;
  if (formerBarrels.length === 0) return null;
  const isOfThis = isOfThisBarrel(rifle, rounds);
  const isFormer = isOfThis === false;
  const at = isFormer
    ? formerBarrels.findIndex(({ until }) => isKnownBefore(asHeard(rifle, rounds), until))
    : -1;
  const name = barrelNames(rifle, known).at(at)!;
  return { name, isFormer, isCertain: isOfThis !== null };
}
