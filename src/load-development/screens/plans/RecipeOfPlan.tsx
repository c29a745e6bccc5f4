/*
 * Offers one button that fills the gaps of a plan's recipe from an earlier revision found by
 * planBefore. That revision is first brought up to date with the barrel's lands and the snapshot's
 * powders, then compared with the edited content to get the parts to enter. The button is hidden
 * if the one for the load already covers them.
 */
import { useMemo } from 'react';
import { LdButton } from '../../../ui/strong/LdButton';
import type { PowderPlan } from '../../model/plans/plan-powders';
import { enterParts } from '../../plan-editor/parts-of-load';
import { partsOfPlan, planBefore, recipeByNow } from '../../plan-editor/parts-of-plan';
import { withLandsOfBarrel } from '../../workflow/measured-lands';
import { countingInstead } from '../../workflow/published-for-plans';
import type { PlaceProps } from '../place-props';
import { usePlanContent, usePlanEditor } from './plan-context';
import { usePartsOfLoad } from './RecipeOfLoad';

interface RecipeOfPlanProps extends PlaceProps<'plan'> {
  isOff: boolean;
}

/** Nobody types a recipe twice for the same rifle and bullet. */
export function RecipeOfPlan({ place, isOff }: RecipeOfPlanProps) {
  const { plan, snapshot } = place;
  const { edit, shown } = usePlanEditor();
  const { plans, revisions } = snapshot;
  const before = useMemo(() => planBefore(plan, { plans, revisions }), [plan, plans, revisions]);
  const from = useMemo(() => before && plans.find(({ id }) => id === before.planId), [before, plans]);
  // Asks whether another maximum now counts in place of the one the earlier plan entered. Either
  // this or a recipe marked isOfOther sets the flag that partsOfPlan gets.
  const isOverruled = useMemo(() => {
    if (!before || !from) return false;
    const { fixedRecipe, safetyEnvelope } = before;
    return (
      countingInstead({ plan: from, snapshot }, fixedRecipe, safetyEnvelope.publishedMaxCharge) !== undefined
    );
  }, [before, from, snapshot]);
  const recipe = useMemo(
    () =>
      before &&
      from &&
      recipeByNow(withLandsOfBarrel({ plan: from, revision: before, snapshot }), snapshot.powders),
    [before, from, snapshot],
  );
  const partsIn = (content: PowderPlan) =>
    recipe ? partsOfPlan(recipe.revision, content, isOverruled || recipe.isOfOther) : [];
  const ofLoad = usePartsOfLoad(place);
  // With parts A and B, a load that offers A, B and C yields an empty text, while one that offers
  // only A leaves "A · B". No parts at all give an empty text too, as every() holds for an empty
  // list.
  const told = usePlanContent((content) => {
    const parts = partsIn(content).flatMap((part) => part.told || []);
    const byLoad = ofLoad.partsIn(content).map((part) => part.told);
    // Then the button of the load enters the same, or more.
    return parts.every((part) => byLoad.includes(part)) ? '' : parts.join(' · ');
  });
  // The label is computed from the content as rendered, but a press computes the parts again from
  // shown(), so that what is entered fits the plan at that moment.
  if (isOff || !before || told === '') return null;
  return (
    <LdButton label={`AS IN “${before.title}”: ${told}`} onPress={() => edit(enterParts(partsIn(shown())))} />
  );
}
