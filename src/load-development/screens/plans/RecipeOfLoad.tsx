import { useDocument } from '../../../core/core-context';
import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import { nameAmong } from '../../../records/names/name-among';
import { LdButton } from '../../../ui/strong/LdButton';
import { loadsRecipePowder } from '../../model/plans/plan-powders';
import { enterRecipeTexts, recipePartsOf } from '../../plan-editor/parts-of-load';
import { loadOfWorkspace } from '../../workbench/desks/choices';
import type { PlaceProps } from '../place-props';
import { usePlanContent, usePlanEditor } from './plan-context';

interface RecipeOfLoadProps extends PlaceProps<'plan'> {
  isOff: boolean;
}

/** What stands in the load needn't be typed again. Whether a plan develops another powder, only its owner knows. */
export function RecipeOfLoad({ place: { profile, snapshot }, isOff }: RecipeOfLoadProps) {
  const { edit } = usePlanEditor();
  const load = useDocument((document) => loadOfWorkspace(profile, document, snapshot));
  const name = useDocument(({ loads, settings }) => load && nameAmong('load', load, { loads, settings }));
  const { powderName, primer, brass } = usePlanContent(({ fixedRecipe }) => fixedRecipe);
  const isPowderFixed = usePlanContent(loadsRecipePowder);
  const parts = load && isPersonalItemVisible(load) ? recipePartsOf(load, isPowderFixed) : [];
  if (isOff || parts.length === 0 || [powderName, primer, brass].some((text) => text.trim())) return null;
  return (
    <LdButton
      label={`AS IN ${name}: ${parts.map(([, text]) => text).join(' · ')}`}
      onPress={() => edit(enterRecipeTexts(parts))}
    />
  );
}
