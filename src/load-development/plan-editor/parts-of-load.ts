import type { LoadProfile } from '../../records/record-types';
import type { RecipeText } from '../model/plans/recipe-parts';
import type { Edit } from './inputs';
import { enterRecipeText } from './lots';

type Part = readonly [member: RecipeText, text: string];

/** The parts that a load names, as its plan calls them. Its charge is what the plan is to find. */
export const recipePartsOf = (
  { powder, primer, brass }: Pick<LoadProfile, 'powder' | 'primer' | 'brass'>,
  isPowderFixed: boolean,
): readonly Part[] => {
  const parts: Part[] = [
    ['powderName', isPowderFixed ? powder.trim() : ''],
    ['primer', primer.trim()],
    ['brass', brass.trim()],
  ];
  return parts.filter(([, text]) => text !== '');
};

export const enterRecipeTexts =
  (parts: readonly Part[]): Edit =>
  (state) =>
    parts.reduce((current, [member, text]) => enterRecipeText(member, text)(current), state);
