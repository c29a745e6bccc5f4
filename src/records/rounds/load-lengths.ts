import { roundTo } from '../../shared/numbers';
import { membersOf } from '../../shared/stored-values';
import { type Bullet, mayBeTwoBullets } from '../parts/bullet-names';
import type { LoadProfile } from '../record-types';
import { recipeAt } from './former-recipes';
import { testedMm } from './round-lengths';

/** How long the rounds of a load are made, in millimetres. */
export type LoadLengths = Partial<Record<'coal' | 'cbto', number>>;

/** As its rounds were tested in load development, for as long as they have that bullet: another one is seated to its own length. */
export function testedLengths(load: LoadProfile, rounds: Bullet = load) {
  const tested = load.acceptedLoadProvenance?.recipe;
  return tested && !mayBeTwoBullets(recipeAt(load, load.createdAt), rounds)
    ? testedMm(tested, membersOf(tested.fixedRecipeSnapshot))
    : undefined;
}

export function lengthsOfLoad(load: LoadProfile): LoadLengths {
  const { coal = 0, cbto = 0 } = testedLengths(load) ?? {};
  const lengths = Object.entries({ coal, cbto });
  return Object.fromEntries(lengths.flatMap(([name, mm]) => (mm > 0 ? [[name, roundTo(mm, 2)]] : [])));
}
