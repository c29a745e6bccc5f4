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
import { chargeToConfirm, otherThanChosen, stepAfterChoice } from '../../workflow/chosen-rounds';
import { useBench, useIsLocked, useWorkbench } from '../bench-context';

const ONCE_MORE =
  'One good group may be luck. This adds a step for this charge alone to your plan, ready to be saved and loaded.';

/** The revision that a plan goes on with; undefined once it is over. */
function goingOn(place: Places['step']): DevelopmentRevision | undefined {
  const { status, activeRevisionId } = place.plan;
  const current = revisionAbove(place);
  const isOver = status === 'complete' || status === 'abandoned';
  return isOver || activeRevisionId !== current.id ? undefined : current;
}

/** The step with which the plan goes on after a choice. */
export function nextInPlan(place: Places['step']): DevelopmentStep | undefined {
  const current = goingOn(place);
  return current && stepAfterChoice(place.snapshot, place, current);
}

/** A plan that ends with its ladder has no place yet to shoot the chosen charge alone. */
export function ConfirmChosen({ place }: { place: Places['step'] }) {
  const { planEditors } = useBench();
  const isLocked = useIsLocked();
  const current = goingOn(place);
  const charge = current && !nextInPlan(place) && chargeToConfirm(place.snapshot, place.step, current);
  if (!charge) return null;
  return (
    <LdSection eyebrow="BEFORE YOU RELY ON IT" title={`Shoot ${chargeText(charge)} once more`}>
      <Text style={common.text}>{ONCE_MORE}</Text>
      <LdButton
        disabled={isLocked}
        label={`PLAN MORE SHOTS OF ${chargeText(charge)}`}
        onPress={() => void planEditors.planConfirmation(current, charge)}
        primary
      />
    </LdSection>
  );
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
