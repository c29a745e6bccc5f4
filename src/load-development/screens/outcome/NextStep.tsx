import { Text } from 'react-native';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { obstaclesOf } from '../../model/plans/executable';
import { recipeCharge } from '../../model/plans/plan-powders';
import { getsRecipeCharge } from '../../model/plans/same-charge';
import type { DevelopmentRevision, DevelopmentStep } from '../../model/records/plan-types';
import { chargeText, grainsOf } from '../../model/values/quantity';
import { type Places, placeAt, revisionAbove } from '../../workbench/place';
import { planRoute } from '../../workbench/route/route';
import { chosenCharge, stepAfterChoice } from '../../workflow/chosen-rounds';
import { useWorkbench } from '../bench-context';

/** Where the plan goes on after a choice, and what its rounds still wait for. */
export function NextStep({ place }: { place: Places['step'] }) {
  const { goTo } = useWorkbench();
  const { plan, snapshot } = place;
  const current = revisionAbove(place);
  const isOver = plan.status === 'complete' || plan.status === 'abandoned';
  const next =
    isOver || plan.activeRevisionId !== current.id ? undefined : stepAfterChoice(snapshot, place, current);
  if (!next) return null;
  const { acknowledgement } = placeAt(planRoute(current), snapshot);
  const [lacking] = obstaclesOf(current, acknowledgement, [next]);
  const text = lacking?.message ?? otherCharge(place, current, next);
  return (
    <LdSection eyebrow="NEXT IN YOUR PLAN" title={`${current.steps.indexOf(next) + 1}. ${next.name}`}>
      {text !== '' && <Text style={common.text}>{text}</Text>}
      <LdButton label="GO ON IN THE PLAN" onPress={() => goTo(planRoute(current))} />
    </LdSection>
  );
}

/** The recipe may still have the charge from before the choice. */
function otherCharge(
  { snapshot }: Places['step'],
  current: DevelopmentRevision,
  next: DevelopmentStep,
): string {
  const charge = recipeCharge(current.fixedRecipe);
  const chosen = chosenCharge(snapshot, current.planId, current)?.charge;
  if (!getsRecipeCharge(next) || !charge || !chosen || grainsOf(charge) === grainsOf(chosen)) return '';
  return `You chose ${chargeText(chosen)}. These rounds still get ${chargeText(charge)}: change that in the plan first.`;
}
