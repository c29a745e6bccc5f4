import type { LocalData } from '../../document/local-data';
import type { Recipe } from '../../records/charges/known-charge';
import { weighedBullet } from '../../records/parts/bullet-names';
import { asCalledNow, type PartNames } from '../../records/parts/part-names';
import { otherParts, PARTS } from '../../records/rounds/rounds-as-loaded';
import { numberOr, textOf } from '../../shared/stored-values';

/** What stands in a batch's rounds besides its charge: its load may be changed once they are loaded. */
export interface LoadedWith {
  cartridge?: string;
  powder?: string;
  bullet?: string;
  bulletWeightGrains?: number;
  primer?: string;
  brass?: string;
}

/** For a new batch: what the load says today. */
export function loadedWith(loadId: string, { loads }: Pick<LocalData, 'loads'>): LoadedWith {
  const load = loads.find(({ id }) => id === loadId);
  return load ? partsOf(load) : {};
}

export const partsOf = ({
  cartridge,
  powder,
  bullet,
  bulletWeightGrains,
  primer,
  brass,
}: LoadedWith): LoadedWith => ({ cartridge, powder, bullet, bulletWeightGrains, primer, brass });

/** All that is in a batch's rounds: a part that it doesn't say itself is the one of its load. */
export function partsInRounds(rounds: LoadedWith, load: LoadedWith | undefined): LoadedWith {
  const said = Object.entries(partsOf(rounds)).filter(([, part]) => part);
  return { ...(load && partsOf(load)), ...Object.fromEntries(said) };
}

/** The same for whoever reads it: of what only their load names by now, nobody has said that it is in the rounds. */
export function toldParts(rounds: LoadedWith, load: LoadedWith | undefined): LoadedWith {
  const parts = partsInRounds(rounds, load);
  const ofLoad = PARTS.filter((part) => !rounds[part] && parts[part]);
  return { ...parts, ...Object.fromEntries(ofLoad.map((part) => [part, `${parts[part]}, by its load now`])) };
}

export const bulletText = ({ bullet, bulletWeightGrains }: LoadedWith): string =>
  weighedBullet({ bullet: textOf(bullet), bulletWeightGrains: numberOr(bulletWeightGrains, 0) });

/** A load's parts by name, with the names that they had before. */
export type NamedParts = LoadedWith & PartNames;

/** Says that a batch's rounds have another bullet than its load by now; empty where they have the same. */
export function otherBulletText(rounds: LoadedWith, load: NamedParts | undefined): string {
  return load && otherParts(asCalledNow(rounds, load), load).includes('bullet')
    ? `These rounds were loaded with ${bulletText(rounds)}, and the load has ${bulletText(load)} by now.`
    : '';
}

/** The recipe of a batch's rounds. What wasn't known when they were loaded, the load has said since. */
export const recipeOfRounds = (load: Recipe, { powder, bullet, bulletWeightGrains }: LoadedWith): Recipe => ({
  ...load,
  // Of another bullet, nobody has said how long it is.
  bulletLengthInches: !bullet || bullet === load.bullet ? load.bulletLengthInches : undefined,
  powder: textOf(powder) || load.powder,
  bullet: textOf(bullet) || load.bullet,
  bulletWeightGrains: bulletWeightGrains || load.bulletWeightGrains,
});
