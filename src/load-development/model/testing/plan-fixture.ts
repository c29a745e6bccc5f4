/*
 * Makes the records that tests start from by calling the model's own constructors, so the fixtures
 * obey the same rules as real entries. A ladder supplies the step, createReadyPlan drafts a plan
 * and revises it once with steps, recipe and limits, and createRun starts a run from the revision
 * and acknowledgement it returns. Amounts are given as typed text and become quantities here.
 */
import { MANUAL_DEVELOPMENT_ANALYSIS_RULE } from '../plans/analysis-rule';
import { createDevelopmentPlan, EMPTY_FIXED_RECIPE, reviseDevelopmentPlan } from '../plans/plans';
import { withRecipeCharge } from '../plans/recipe-charge';
import { createDevelopmentSafetyAcknowledgement } from '../plans/safety-notice';
import { withSameCharge } from '../plans/same-charge';
import { createRifleProjectileProfile } from '../plans/workspace';
import type {
  DevelopmentRevision,
  DevelopmentSafetyAcknowledgement,
  DevelopmentStep,
  SafetyEnvelope,
} from '../records/plan-types';
import { createDevelopmentRun, type RunEntry } from '../runs/runs';
import type { DevelopmentVariable } from '../values/quantity';
import { createCanonicalDevelopmentQuantity } from '../values/quantity';

/**
 * The projectile below refers to this id by its rifleId, so the two have to change together.
 */
export const rifle = { id: 'rifle-1', name: 'Ridge rifle', calibre: '6.5 mm' };

export const projectile = {
  key: 'fielding-140',
  rifleId: 'rifle-1',
  manufacturer: 'Fielding',
  model: 'Match',
  weightGrains: 140,
};

export const createWorkspace = () =>
  createRifleProjectileProfile({ accountId: 'account-1', rifle, projectile });

/**
 * A text that is no decimal gives no quantity and throws nothing, so a slip in a fixture's number
 * shows only where the quantity is used.
 */
export const quantity = (enteredText: string, unit: string, variable: DevelopmentVariable) =>
  createCanonicalDevelopmentQuantity({ enteredText, unit, variable });

export const charge = (enteredText: string, unit = 'gr') =>
  quantity(enteredText, unit, 'powder_charge_grains');

/**
 * A variable that is not listed has no unit: its points get a null unit, the bare value as label
 * and a quantity with an empty unit.
 */
const UNITS: Partial<Record<DevelopmentVariable, string>> = {
  powder_charge_grains: 'gr',
  coal_mm: 'mm',
  cbto_mm: 'mm',
  jump_thousandths_in: 'thou',
  temperature_c: '°C',
};

/** A step with one point for each value, five shots each. */
export function ladder(values: readonly string[], members: Partial<DevelopmentStep> = {}): DevelopmentStep {
  // Read before the step is built, because unit, label and quantity of every point depend on it.
  // With the default, '41' becomes the label '41 gr'; for coal_mm, '71' becomes '71 mm'.
  const { variable = 'powder_charge_grains' } = members;
  const unit = UNITS[variable] ?? null;
  // Members are spread last, so testPoints given there replace the generated ones altogether.
  // Point ids count from 1 while order counts from 0: the first value is point-1 with order 0. The
  // analysis rule is copied, so that a test changing it in one step leaves the shared constant
  // alone.
  return {
    id: 'step-1',
    testDefinitionVersionId: 'test-1',
    factorDefinitionId: 'factor-1',
    order: 0,
    name: 'Charge ladder',
    kind: 'charge_groups',
    variable,
    customVariable: null,
    firingOrder: 'round_robin',
    chronographExpected: true,
    targetExpected: true,
    optional: false,
    instructions: '',
    analysisRule: { ...MANUAL_DEVELOPMENT_ANALYSIS_RULE },
    testPoints: values.map((value, order) => ({
      id: `point-${order + 1}`,
      order,
      label: unit ? `${value} ${unit}` : value,
      value,
      quantity: quantity(value, unit ?? '', variable),
      unit,
      shotsPlanned: 5,
      notes: '',
    })),
    ...members,
  };
}

/** What a plan may be loaded by once the notice is accepted. */
export const publishedLimits = (acknowledgement: DevelopmentSafetyAcknowledgement) => ({
  publishedDataReference: 'Manual, page 212',
  publishedStartCharge: charge('40'),
  publishedMaxCharge: charge('42.5'),
  safetyNoticeVersion: acknowledgement.noticeVersion,
  safetyAcknowledgementId: acknowledgement.id,
  userConfirmedResponsibilityAt: acknowledgement.acceptedAt,
});

/** Every round gets 41.5 gr, whatever the steps vary besides. */
export const withChargesSaid = ({
  fixedRecipe,
  steps,
}: Pick<DevelopmentRevision, 'fixedRecipe' | 'steps'>) => ({
  fixedRecipe: withRecipeCharge(fixedRecipe, charge('41.5')),
  steps: steps.map((step) => withSameCharge(step, { fixedRecipe, steps })),
});

/**
 * Laid over the empty recipe, so each field that is not named here stays as it is there.
 */
const COMPONENTS = { powderManufacturer: 'Kestrel', powderName: 'N 150', primer: 'Large 210' };

/** A plan that may go to the loading bench: its limits are entered, the notice is accepted, and every charge is known. */
export function createReadyPlan(
  steps: readonly DevelopmentStep[] = [ladder(['41', '41.5', '42'])],
  envelope: Partial<SafetyEnvelope> = {},
) {
  const profile = createWorkspace();
  // The draft has neither the steps nor the limits yet; it only serves as the base of the revision
  // below.
  const draft = createDevelopmentPlan({ profile, title: 'Find the charge' });
  const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile });
  const planned = { steps, fixedRecipe: { ...EMPTY_FIXED_RECIPE, ...COMPONENTS } };
  // One step that varies something else is enough to make this false, and then the recipe and
  // steps get the common charge of 41.5 gr. In a pure charge ladder each point brings its own
  // charge, so nothing is added.
  const isLadder = steps.every(({ variable }) => variable === 'powder_charge_grains');
  // The envelope is spread over the published limits, so a test can spoil a single limit and keep
  // the others valid.
  const { plan, revision } = reviseDevelopmentPlan({
    plan: draft.plan,
    current: draft.revision,
    changeReason: 'Ready to load',
    patch: {
      ...(isLadder ? planned : withChargesSaid(planned)),
      safetyEnvelope: { ...publishedLimits(acknowledgement), ...envelope },
    },
  });
  // Plan and revision are the revised ones. The acknowledgement is the one whose id the limits
  // hold, so a run should be made with this pair and not with one from another call.
  return { profile, plan, revision, acknowledgement };
}

type ReadyPlan = ReturnType<typeof createReadyPlan>;

/** A run of the plan's first step. */
export const createRun = (
  { revision, acknowledgement }: Pick<ReadyPlan, 'revision' | 'acknowledgement'>,
  entry: Partial<RunEntry> = {},
) =>
  createDevelopmentRun({
    revision,
    safetyAcknowledgement: acknowledgement,
    stepId: revision.steps[0]!.id,
    rifleConfigurationEpochId: 'epoch-1',
    ...entry,
  });
