import { Text } from 'react-native';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { obstaclesOf } from '../../model/plans/executable';
import type { DevelopmentRevision, DevelopmentStep } from '../../model/records/plan-types';
import { chargeText } from '../../model/values/quantity';
import { chargePlaceKey } from '../../plan-editor/fields';
import { placeToMend } from '../../plan-editor/way-through-fields';
import { type Places, placeAt, revisionAbove } from '../../workbench/place';
import { planRoute } from '../../workbench/route/route';
import { otherThanChosen, stepAfterChoice } from '../../workflow/chosen-rounds';
import { useBench, useWorkbench } from '../bench-context';

/** The step with which the plan goes on after a choice. */
export function nextInPlan(place: Places['step']): DevelopmentStep | undefined {
  const { plan, snapshot } = place;
  const current = revisionAbove(place);
  const isOver = plan.status === 'complete' || plan.status === 'abandoned';
  return isOver || plan.activeRevisionId !== current.id
    ? undefined
    : stepAfterChoice(snapshot, place, current);
}

/** Where the plan goes on after a choice, and what its rounds still wait for. */
export function NextStep({ place }: { place: Places['step'] }) {
  const { goTo } = useWorkbench();
  const { planEditors, stages } = useBench();
  const { snapshot } = place;
  const current = revisionAbove(place);
  const next = nextInPlan(place);
  if (!next) return null;
  const { acknowledgement } = placeAt(planRoute(current), snapshot);
  const [lacking] = obstaclesOf(current, acknowledgement, [next]);
  const text = lacking?.message ?? otherCharge(place, current, next);

  /** To what is missing there, or else to the bench. */
  function goOn(step: DevelopmentStep) {
    if (text !== '') {
      planEditors.openAt(current, lacking ? placeToMend(lacking) : chargePlaceKey(step.id));
      return;
    }
    goTo(planRoute(current));
    stages.openAmmunition(step.id);
  }

  return (
    <LdSection eyebrow="NEXT IN YOUR PLAN" title={`${current.steps.indexOf(next) + 1}. ${next.name}`}>
      {text !== '' && <Text style={common.text}>{text}</Text>}
      <LdButton label="GO ON IN THE PLAN" onPress={() => goOn(next)} primary />
    </LdSection>
  );
}

/** The recipe may still have the charge from before the choice. */
function otherCharge(
  { snapshot }: Places['step'],
  current: DevelopmentRevision,
  next: DevelopmentStep,
): string {
  const other = otherThanChosen(snapshot, current, next);
  return other
    ? `You chose ${chargeText(other.chosen)}. These rounds still get ${chargeText(other.charge)}: change that in the plan first.`
    : '';
}
