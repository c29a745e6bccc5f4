import { roundTo } from '../../shared/numbers';
import { membersOf } from '../../shared/stored-values';
import { isOtherBullet } from '../parts/bullet-names';
import type { LoadProfile } from '../record-types';
import { recipeAt } from './former-recipes';
import { testedMm } from './round-lengths';

/** How long the rounds of a load are made, in millimetres. */
export type LoadLengths = Partial<Record<'coal' | 'cbto', number>>;

/** As it was tested in load development, for as long as the load has that bullet: another one is seated to its own length. */
export function lengthsOfLoad(load: LoadProfile): LoadLengths {
  const tested = load.acceptedLoadProvenance?.recipe;
  if (!tested || isOtherBullet(recipeAt(load, load.createdAt), load)) return {};
  const lengths = Object.entries(testedMm(tested, membersOf(tested.fixedRecipeSnapshot)));
  return Object.fromEntries(lengths.flatMap(([name, mm]) => (mm > 0 ? [[name, roundTo(mm, 2)]] : [])));
}
