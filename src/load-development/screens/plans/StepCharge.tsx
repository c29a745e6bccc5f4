/*
 * Asks where the powder of a step is stated and shows the matching input: one charge for the whole
 * plan, or entries at the points. The chosen place is derived from the step itself, so choosing
 * another one edits the step. The shared charge lives in the plan's fixed recipe, which is why
 * changing it here also changes the other steps that use it. Beneath that, or alone where the
 * values are clearly charges, stands the question whether the entries mean what they seem to mean.
 */
import { useMemo, useState } from 'react';
import { Text, View } from 'react-native';
import { textOf } from '../../../shared/stored-values';
import { listed } from '../../../shared/words';
import { useFormState } from '../../../ui/form/Form';
import { FormInput } from '../../../ui/form/FormInput';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdChoices } from '../../../ui/strong/LdChoices';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { mayBeBought, recipeCharge } from '../../model/plans/recipe-charge';
import type { DevelopmentStep } from '../../model/records/plan-types';
import { chargeText } from '../../model/values/quantity';
import { aboveAtPoints } from '../../plan-editor/charge-doubts';
import { chargeOfStep } from '../../plan-editor/fields';
import {
  CHARGE_PLACES,
  type ChargePlace,
  chargePlaceOf,
  chooseChargePlace,
  powderKey,
} from '../../plan-editor/powder-places';
import {
  chooseRounds,
  enterRecipeCharge,
  isStepOpen,
  ROUNDS,
  type Rounds,
  roundsIn,
} from '../../plan-editor/same-charge-question';
import { chosenCharge } from '../../workflow/chosen-rounds';
import { useWorkbenchState } from '../bench-context';
import { usePlanContent, usePlanEditor } from './plan-context';

/**
 * Typed as a record over the places, so a new place without a label fails the type check.
 */
const LABELS: Record<ChargePlace, string> = {
  recipe: 'THE SAME IN ALL',
  points: 'ANOTHER AT EACH POINT',
  values: 'THE VALUES ARE THE CHARGES',
  powders: 'THE VALUES ARE POWDERS',
};

/** How much powder is in the rounds of a step that varies something else. */
export function StepCharge({ step, isOff }: { step: DevelopmentStep; isOff: boolean }) {
  const { edit } = usePlanEditor();
  const { id, variable, testPoints } = step;
  const { guide } = useFormState();
  // Read from the step on every render and not kept in state, so the selected choice follows edits
  // made elsewhere.
  const place = chargePlaceOf(step);
  // Whoever has said by mistake that the values are the charges finds the other answers where they were.
  const [wasAsked] = useState(variable !== 'powder_charge_grains');
  // A point is readable if its value was understood as a quantity or if it is blank. Values “42.1”
  // with a quantity and an empty one pass; “abc” without a quantity doesn't, and then the choices
  // stay visible even for a step that began with charges.
  const isReadable = testPoints.every(({ value, quantity }) => quantity || textOf(value).trim() === '');
  // All hooks of this component are above this return. One added below it would be skipped on some
  // renders, which React doesn't allow.
  if (variable === 'powder_charge_grains' && !wasAsked && isReadable)
    return <SamePowder isOff={isOff} step={step} />;

  // The edit comes first because it decides whether the points have a powder field to go to. Only
  // the two answers that put powder at the points lead anywhere, and without points there is
  // nowhere to go.
  function choose(chosen: ChargePlace) {
    edit(chooseChargePlace(id, chosen));
    const [first] = testPoints;
    // Its field has come above the finger.
    if ((chosen === 'points' || chosen === 'powders') && first) guide.goTo(powderKey(first.id, 'charge'));
  }

  // The plan's own charge field appears only for the recipe, while the question below it may arise
  // with any of the answers.
  return (
    <View style={{ gap: 8 }}>
      <LdChoices
        caption="POWDER IN THESE ROUNDS"
        disabled={isOff}
        labelOf={(option) => LABELS[option]}
        onChoose={choose}
        options={CHARGE_PLACES}
        value={place}
      />
      {place === 'recipe' && <RecipeCharge isOff={isOff} step={step} />}
      <SamePowder isOff={isOff} step={step} />
    </View>
  );
}

/** Whoever changes the charge here changes it there. */
const sharingSteps = (steps: readonly DevelopmentStep[], stepId: string): string =>
  listed(
    steps.flatMap((step, i) =>
      step.id !== stepId && chargePlaceOf(step) === 'recipe' ? `${i + 1}. ${step.name}` : [],
    ),
  );

/**
 * These are the answers to what the rounds are. The choice is made for the plan, so it looks the
 * same in each step that uses the recipe.
 */
const ROUNDS_LABELS: Record<Rounds, string> = {
  loaded: 'HANDLOADS',
  bought: 'FACTORY AMMUNITION',
  dummies: 'DUMMY ROUNDS',
};

/**
 * The inputs of the recipe are selected one by one, so the memo below depends on just those parts
 * of the plan that it uses.
 */
function RecipeCharge({ step, isOff }: { step: DevelopmentStep; isOff: boolean }) {
  const { edit, plan, seen } = usePlanEditor();
  const snapshot = useWorkbenchState((state) => state.snapshot);
  const fixedRecipe = usePlanContent((content) => content.fixedRecipe);
  const safetyEnvelope = usePlanContent((content) => content.safetyEnvelope);
  const others = usePlanContent(({ steps }) => sharingSteps(steps, step.id));
  const field = useMemo(() => chargeOfStep(step.id), [step.id]);
  const chosen = useMemo(
    () => chosenCharge(snapshot, plan.id, { fixedRecipe, safetyEnvelope })?.charge,
    [snapshot, plan.id, fixedRecipe, safetyEnvelope],
  );
  // Compared as displayed text with the charge in the recipe, so the button goes away once both
  // read the same. Without a chosen charge it isn't offered at all.
  const label = chargeText(chosen);
  // Only the first remark that isn't empty is shown, even if several points have one.
  const above = usePlanContent((content) => aboveAtPoints(seen(content), step).find(Boolean));
  const rounds = usePlanContent(roundsIn);
  // As long as the plan shows no powder, what it lacks before loading names this choice.
  const isOffered = usePlanContent(mayBeBought);
  // Factory ammunition has no charge field, while dummy rounds keep it. The hint about a friend's
  // handloads needs both the offered choice and the answer “loaded”.
  return (
    <>
      {isOffered && (
        <LdChoices
          caption="WHAT ARE THESE ROUNDS?"
          disabled={isOff}
          labelOf={(option) => ROUNDS_LABELS[option]}
          onChoose={(option) => edit(chooseRounds(option))}
          options={ROUNDS}
          value={rounds}
        />
      )}
      {isOffered && rounds === 'loaded' && (
        <Text style={common.muted}>
          If a friend has loaded them, ask for their powder and charge, and enter both as your own.
        </Text>
      )}
      {rounds !== 'bought' && <FormInput field={field} />}
      {above && (
        <Text aria-live="polite" style={common.warning}>
          {above}
        </Text>
      )}
      {chosen && label !== chargeText(recipeCharge(fixedRecipe)) && (
        <LdButton
          disabled={isOff}
          label={`AS CHOSEN: ${label}`}
          onPress={() => edit(enterRecipeCharge(chosen.enteredText))}
        />
      )}
      {others !== '' && (
        <Text
          style={common.muted}
        >{`${rounds === 'loaded' ? 'One charge' : 'The same'} for the whole plan, also in ${others}.`}</Text>
      )}
    </>
  );
}

/**
 * Where something else may be meant by what is written there, the owner is asked, as they are once more before the plan is saved. While points are
 * still empty, the next of them may change the question.
 */
function SamePowder({ step, isOff }: { step: DevelopmentStep; isOff: boolean }) {
  // Agreeing hands back the whole question, so the editor knows what was confirmed.
  const { agree, powderQuestion, seen } = usePlanEditor();
  // One blank value is enough to hold the question back; with values “42”, “43” and an empty one
  // nothing is asked yet.
  const isFilled = step.testPoints.every(({ value }) => textOf(value).trim() !== '');
  const question = usePlanContent((plan) =>
    isFilled && isStepOpen(step, seen(plan)) ? powderQuestion([step])?.beside : undefined,
  );
  // The selector above hands out only the text. The whole question is fetched here, and only when
  // that text exists, because the button needs its label and whether it is refused. A refused one
  // shows its text without a button.
  const asked = question ? powderQuestion([step]) : null;
  if (!asked) return null;
  return (
    <>
      <Text style={common.warning}>{question}</Text>
      {!asked.isRefused && (
        <LdButton disabled={isOff} label={asked.question.confirm} onPress={() => agree(asked)} />
      )}
    </>
  );
}
