/*
 * Renders the part of the plan builder that applies to the plan as a whole, with the lifecycle
 * choice at its end. The fields write through the surrounding form, while the texts here are read
 * back from the edited content by selectors, so the folded summaries follow the typing. The
 * entered maximum is also held against the published charges the app knows of, and a different one
 * that counts is shown both in the fold's summary and as a warning inside it. Lifecycle changes
 * don't go through the draft but straight to the workbench.
 */
import { saidWords } from '../../../records/charges/maximum-in-words';
import { FormInput } from '../../../ui/form/FormInput';
import { QuietLine } from '../../../ui/QuietLine';
import { LdChoices } from '../../../ui/strong/LdChoices';
import { LdNotice, LdSection } from '../../../ui/strong/panels';
import { lifecycleOf } from '../../model/plans/lifecycle';
import { loadsRecipePowder } from '../../model/plans/plan-powders';
import { isBought } from '../../model/plans/recipe-charge';
import type { DevelopmentPlanStatus } from '../../model/records/plan-types';
import { chargeText } from '../../model/values/quantity';
import { LIMIT_FIELDS, RECIPE_FIELDS, SOURCE, TITLE } from '../../plan-editor/fields';
import type { PlanEditorState } from '../../store/plan-commits/plan-editor-draft';
import { countingInstead } from '../../workflow/published-for-plans';
import { useIsLocked, useWorkbench } from '../bench-context';
import { FieldPairs } from '../FieldPairs';
import { FormFold } from '../FormFold';
import type { PlaceProps } from '../place-props';
import { usePlanContent, usePlanEditor } from './plan-context';
import { RecipeOfLoad } from './RecipeOfLoad';
import { RecipeOfPlan } from './RecipeOfPlan';
import { SafetyNotice } from './SafetyNotice';

const IMMUTABLE =
  'Old revisions and completed runs never change. Saving this builder creates a new immutable revision. You may branch, repeat, pause, stop, or leave results blank.';
const OWN_SOURCE =
  'TallowVane does not supply load data or determine pressure. Enter and verify the current published source yourself. Changing components or seating may require a new work-up.';
/**
 * The order here is the order of the choices. A status is offered only if lifecycleOf, given that
 * status and the plan's runs, returns the same one; a status that the runs would turn into another
 * is left out.
 */
const STATUSES: readonly DevelopmentPlanStatus[] = ['draft', 'active', 'paused', 'complete', 'abandoned'];

/** What is the same for the whole plan: its name, the recipe, and the published limits. */
export function PlanSection({ place }: PlaceProps<'plan'>) {
  const { plan, revision, snapshot } = place;
  const { do: bench } = useWorkbench();
  const { isReadOnly } = usePlanEditor();
  // Two separate reasons switch the controls off: the lock, and an editor that is read-only.
  const isOff = useIsLocked() || isReadOnly();
  const title = usePlanContent((content) => content.title);
  const recipe = usePlanContent(recipeSummary);
  const limits = usePlanContent(limitsSummary);
  const powder = usePlanContent(({ fixedRecipe }) => fixedRecipe);
  const entered = usePlanContent(({ safetyEnvelope }) => safetyEnvelope.publishedMaxCharge);
  // With no maximum entered there is nothing to compare, and the missing value itself falls
  // through as "nothing counts instead". Both texts below depend on that.
  const counting = entered && countingInstead(place, powder, entered);
  const said = counting && `${saidWords(counting.said)} That counts here, too.`;
  const counts = counting ? ` · BY NOW ${chargeText(counting.maximum)} COUNTS` : '';
  // Derived from the stored status together with the runs, so it can differ from plan.status. The
  // heading and the selected choice both use this value and therefore agree.
  const lifecycle = lifecycleOf(plan, snapshot.runs);
  return (
    <LdSection
      eyebrow={`REVISION ${revision.revisionNumber} · ${lifecycle.toUpperCase()}`}
      title={title || 'Untitled development plan'}
    >
      <FormInput field={TITLE} />
      <RecipeOfLoad isOff={isOff} place={place} />
      <RecipeOfPlan isOff={isOff} place={place} />
      <FormFold holds={isIn('recipe')} summary={recipe} title="FIXED RECIPE FOR THIS REVISION">
        <FieldPairs fields={RECIPE_FIELDS} />
      </FormFold>
      <FormFold holds={isIn('safety')} summary={limits + counts} title="USER-ENTERED PUBLISHED DATA BOUNDARY">
        <LdNotice warning>{OWN_SOURCE}</LdNotice>
        <FormInput field={SOURCE} />
        <FieldPairs fields={LIMIT_FIELDS} />
        {counting && <LdNotice warning>{said}</LdNotice>}
      </FormFold>
      <SafetyNotice isOff={isOff} />
      <LdChoices
        caption="PLAN LIFECYCLE"
        disabled={isOff}
        onChoose={(status) => void bench.changePlanStatus(status)}
        options={STATUSES.filter((status) => lifecycleOf({ ...plan, status }, snapshot.runs) === status)}
        value={lifecycle}
      />
      <QuietLine onStrong texts={[IMMUTABLE]} />
    </LdSection>
  );
}

/**
 * Picks the fold that a field belongs to by the start of its key. The dot is part of the match:
 * "recipe.primer" belongs to "recipe", "recipes.primer" would not.
 */
const isIn = (part: string) => (key: string) => key.startsWith(`${part}.`);

const NEEDED = 'Needed before anything is loaded:';

/**
 * Bought ammunition is settled first, as none of the parts matter then. Otherwise a missing powder
 * name is replaced by a hint, which differs by whether the recipe's powder is loaded at all or
 * each point names its own.
 */
function recipeSummary(plan: PlanEditorState): string {
  const { powderName, primer, brass, coal } = plan.fixedRecipe;
  if (isBought(plan)) return 'Factory ammunition';
  const missing = loadsRecipePowder(plan)
    ? `${NEEDED} the name of the powder`
    : 'Each test point names its powder';
  // Empty parts drop out before joining, so no stray dots appear: powder "A", no primer, brass "B"
  // and a COAL of 70 read "A · B · COAL 70 mm".
  return [powderName || missing, primer, brass, coal && `COAL ${coal.enteredText} mm`]
    .filter(Boolean)
    .join(' · ');
}

function limitsSummary(plan: PlanEditorState): string {
  const { safetyEnvelope } = plan;
  if (isBought(plan)) return 'Not needed for factory ammunition';
  const { publishedDataReference, publishedStartCharge: start, publishedMaxCharge: most } = safetyEnvelope;
  // A range needs both ends and takes its unit from the maximum. A start of 10 with a maximum of
  // 12 reads "10 to 12" and the unit; a start alone gives an empty range, and without a source the
  // hint below still shows.
  const range = start && most ? `${start.enteredText} to ${most.enteredText} ${most.unit}` : '';
  const entered = [publishedDataReference, range].filter(Boolean).join(' · ');
  const ofRecipe = loadsRecipePowder(plan) ? ', start and maximum' : '';
  return entered || `${NEEDED} your published source${ofRecipe}`;
}
