import { partDoubt, powderDoubt } from '../../records/charges/charge-doubts';
import { doubtOf } from '../../records/plausible/plausible';
import { type MeasuredLength, roundLengthDoubt } from '../../records/plausible/plausible-lengths';
import { recipeMm } from '../../records/round-lengths';
import type { Doubt, FormField } from '../../ui/form/fields';
import { readTypedNumber } from '../../ui/form/typed-number';
import type { Published } from '../model/plans/plan-powders';
import { RECIPE_TEXTS, type RecipeText } from '../model/plans/recipe-parts';
import {
  coalDoubt,
  type DepthMeasure,
  depthDoubt,
  jumpDoubt,
  oddestRound,
  riflingDoubt,
} from '../model/plans/round-lengths';
import type { DevelopmentStep } from '../model/records/plan-types';
import type { DevelopmentVariable } from '../model/values/quantity';
import type { PlanEditorState, PointControls } from '../store/plan-commits/plan-editor-draft';
import {
  abovePublished,
  besideTested,
  comparedAsPowder,
  farAboveStart,
  inGramsBeside,
  leastCharge,
  lowerInPlan,
  pointNameDoubt,
  printedWordsDoubt,
  sourceDoubt,
  titleDoubt,
} from './charge-doubts';
import {
  type Edit,
  enterAside,
  enterPublishedSource,
  enterQuantity,
  enterTitle,
  PUBLISHED_LIMITS,
  type QuantityInput,
  RECIPE_QUANTITIES,
} from './inputs';
import { enterRecipeText } from './lots';
import {
  enterPoint,
  enterPointText,
  MOST_SHOTS,
  mustBeNumber,
  type PointText,
  pointControls,
  pointKey,
} from './points';
import {
  enterPointPowder,
  type PowderMember,
  pointPowderText,
  powderKey,
  publishedAt,
} from './powder-places';
import { enterProgression, enterUnit, type ProgressionField, progressionOf } from './progression';
import { enterRuleNumber, type RuleInput, ruleKey, ruleText } from './rule-inputs';
import { enterRecipeCharge, RECIPE_CHARGE_KEY } from './same-charge-question';
import { changeStep, depthKey, enterDepth, findStep } from './steps';

/** A field of the plan editor: what it shows of all that stands there, and what a typed text makes of that. */
export interface PlanField extends FormField {
  load(state: PlanEditorState): string;
  enter(text: string): Edit;
}

type Look = Partial<
  Pick<
    PlanField,
    'keyboard' | 'unit' | 'isStep' | 'multiline' | 'placeholder' | 'fullName' | 'problem' | 'doubt'
  >
>;

const field = (
  key: string,
  label: string,
  load: PlanField['load'],
  enter: PlanField['enter'],
  look: Look = {},
): PlanField => ({ key, label, load, enter, read: (typed) => typed, ...look });

/** A text that is no such number holds up the commit for as long as it stands there. */
const numeric = (key: string, problem = 'Enter a plain number, such as 41.5, or leave it empty.') => ({
  keyboard: 'decimal' as const,
  problem: (_: unknown, { unappliedInputKeys }: PlanEditorState) =>
    unappliedInputKeys.includes(key) ? problem : undefined,
});

const needed = (missing: string) => ({
  problem: (text: string) => (text.trim() ? undefined : missing),
});

/** Charges are planned in grains, also where a field is called "Value": grams may be typed there, too. */
const unitOf = ({ variable }: Pick<DevelopmentStep, 'variable'>) =>
  variable === 'powder_charge_grains' ? { unit: 'gr' } : {};

const LENGTHS: Partial<Record<DevelopmentVariable, MeasuredLength>> = {
  coal_mm: 'coalMm',
  cbto_mm: 'cbtoMm',
};

/** Lengths of the recipe that are judged beside its others. */
const BESIDE_LENGTHS: Partial<
  Record<QuantityInput['quantity'], (value: number | null, plan: PlanEditorState) => Doubt | undefined>
> = { coal: coalDoubt, cbto: riflingDoubt, jump: jumpDoubt };

/** Of a powder: a charge, or what is published for it. */
const weighed = {
  doubt: (grains: number, plan: PlanEditorState) =>
    doubtOf('powderChargeGrains', grains) ?? inGramsBeside(grains, plan),
};

function quantityField(input: QuantityInput): PlanField {
  const length = LENGTHS[input.variable];
  return {
    ...field(
      input.key,
      input.label,
      ({ rawInputByKey }) => rawInputByKey[input.key] ?? '',
      (text) => enterQuantity(input, text),
      numeric(input.key),
    ),
    read: readTypedNumber,
    ...(input.variable === 'powder_charge_grains'
      ? weighed
      : {
          doubt: (value: number | null, plan: PlanEditorState) =>
            (length && roundLengthDoubt(length, value, recipeMm(plan.fixedRecipe))) ??
            BESIDE_LENGTHS[input.quantity]?.(value, plan),
        }),
  };
}

const printedBeside = (stepOrPointId?: string) => ({
  doubt: (words: string, state: PlanEditorState) => printedWordsDoubt(words, state, stepOrPointId),
});

/** Why the rounds of a point look too long or too short. */
function lengthDoubt(state: PlanEditorState, stepId: string, pointId: string): Doubt | undefined {
  const step = findStep(state, stepId);
  const oddest = step && oddestRound(state, step);
  if (oddest?.pointId !== pointId) return undefined;
  const { doubt, isFine } = oddest;
  return isFine ? { ...doubt, answer: { label: 'ALL IN MM', enters: IN_MM } } : doubt;
}

/** Entered at one point of a ladder, it says of all numbers there what they are. */
const IN_MM = 'mm';

/** Why the charge of a point, be it its value or beside that, is far less than others. */
function leastDoubt(state: PlanEditorState, stepId: string, pointId: string): Doubt | undefined {
  const step = findStep(state, stepId);
  const least = step && leastCharge(state, step);
  return least?.pointId === pointId ? least.doubt : undefined;
}

export const TITLE = field('title', 'Plan title', ({ title }) => title, enterTitle, {
  ...needed('Enter a title for the plan.'),
  doubt: titleDoubt,
});

const QUANTITY_FIELDS = RECIPE_QUANTITIES.map(quantityField);

/** Where the owner says how much powder is in the rounds of a step that varies something else. */
export const chargePlaceKey = (stepId: string): string => `step.${stepId}.charge`;

/** The one charge of the recipe. It stands among its members, and beneath the test points of each step that gets it. */
const chargeField = (key: string, label: string, stepId?: string): PlanField => ({
  ...field(
    key,
    label,
    ({ rawInputByKey }) => rawInputByKey[RECIPE_CHARGE_KEY] ?? '',
    (text) => enterRecipeCharge(text, stepId),
    numeric(RECIPE_CHARGE_KEY),
  ),
  read: readTypedNumber,
  ...weighed,
});

export const CHARGE: PlanField = {
  ...chargeField(RECIPE_CHARGE_KEY, 'Powder charge (gr)'),
  doubt: (grains: number, state: PlanEditorState) =>
    weighed.doubt(grains, state) ?? abovePublished(grains, state) ?? besideTested(grains, state),
};

export const chargeOfStep = (stepId: string): PlanField =>
  chargeField(chargePlaceKey(stepId), 'Powder in each round (gr)', stepId);

/** Beneath the test points of a step whose depth an earlier one has found. */
export const depthOfStep = (stepId: string, { name, unit, variable }: DepthMeasure): PlanField => {
  const key = depthKey(stepId);
  return {
    ...field(
      key,
      `Bullets seated to ${name} (${unit})`,
      (state) =>
        state.unappliedInputKeys.includes(key)
          ? (state.rawInputByKey[key] ?? '')
          : (findStep(state, stepId)?.seated?.enteredText ?? ''),
      (text) => enterDepth(stepId, text),
      numeric(key),
    ),
    read: readTypedNumber,
    doubt(length: number | null, state: PlanEditorState) {
      const step = findStep(state, stepId);
      const measure = unit === 'mm' ? LENGTHS[variable] : undefined;
      return (measure && roundLengthDoubt(measure, length, {})) ?? (step && depthDoubt(state, step));
    },
  };
};

export const recipeTextKey = (member: RecipeText): string => `recipe.${member}`;

const TEXT_FIELDS = RECIPE_TEXTS.map(([member, label]) =>
  field(
    recipeTextKey(member),
    label,
    ({ fixedRecipe }) => fixedRecipe[member],
    (text) => enterRecipeText(member, text),
    // A bullet has a weight of its own.
    member === 'projectileLot'
      ? printedBeside()
      : { doubt: member === 'powderName' ? powderDoubt : partDoubt },
  ),
);

/** The powder's maker, name and lot, how much of it, and the rest. */
export const RECIPE_FIELDS: readonly PlanField[] = [
  ...TEXT_FIELDS.slice(0, 3),
  CHARGE,
  ...TEXT_FIELDS.slice(3),
  ...QUANTITY_FIELDS,
];

export const SOURCE = field(
  'safety.source',
  'Published source / edition / page',
  ({ safetyEnvelope }) => safetyEnvelope.publishedDataReference,
  enterPublishedSource,
  { doubt: sourceDoubt },
);

/** A published maximum, which is judged beside the start that stands there with it. */
const asMaximum = (
  maximum: PlanField,
  start: PlanField,
  ownOf: (state: PlanEditorState) => Published,
): PlanField => ({
  ...maximum,
  doubt: (grains: number, state: PlanEditorState) =>
    maximum.doubt?.(grains, state) ??
    farAboveStart(grains, readTypedNumber(start.load(state)), state) ??
    lowerInPlan(grains, ownOf(state), state),
});

const [PUBLISHED_START, PUBLISHED_MAXIMUM] = PUBLISHED_LIMITS.map(quantityField) as [PlanField, PlanField];

export const LIMIT_FIELDS: readonly PlanField[] = [
  PUBLISHED_START,
  asMaximum(PUBLISHED_MAXIMUM, PUBLISHED_START, ({ fixedRecipe, safetyEnvelope }) => ({
    powder: fixedRecipe,
    limits: safetyEnvelope,
  })),
];

const aside = (
  member: 'revisionReason' | 'branchLabel' | 'templateName',
  label: string,
  placeholder?: string,
): PlanField =>
  field(
    member,
    label,
    (state) => state[member],
    (text) => enterAside(member, text),
    { placeholder, ...printedBeside() },
  );

export const REASON = aside(
  'revisionReason',
  'Reason for this revision',
  'What changed after the last range trip?',
);
export const BRANCH = aside('branchLabel', 'New branch name', 'Plan B - different powder');
export const TEMPLATE = aside('templateName', 'Template name');

const stepText = (
  stepId: string,
  member: 'name' | 'customVariable' | 'instructions',
  label: string,
  look?: Look,
): PlanField =>
  field(
    `step.${stepId}.${member}`,
    label,
    (state) => findStep(state, stepId)?.[member] ?? '',
    (text) => changeStep(stepId, () => ({ [member]: text })),
    look,
  );

export const stepFields = (stepId: string) => ({
  name: stepText(stepId, 'name', 'Step name', {
    ...needed('Enter a name for this step.'),
    ...printedBeside(stepId),
  }),
  customVariable: stepText(stepId, 'customVariable', 'Custom variable', {
    problem: (text: string, state: PlanEditorState) =>
      text.trim() || findStep(state, stepId)?.variable !== 'custom'
        ? undefined
        : 'Enter what changes from point to point.',
    ...printedBeside(stepId),
  }),
  instructions: stepText(stepId, 'instructions', 'Instructions', {
    multiline: true,
    ...printedBeside(stepId),
  }),
});

/** One run is no repeat of another. */
const repeatDoubt = (stepId: string) => ({
  doubt: (typed: string, state: PlanEditorState) =>
    Number(typed) === 1 && findStep(state, stepId)?.analysisRule.requireExactRepeat
      ? {
          message:
            'REQUIRE EXACT REPEAT needs two runs, so that one is never enough. To judge a single run, keep 1 and switch that off below. Or did you mean 2?',
          instead: '2',
        }
      : undefined,
});

export const ruleField = (stepId: string, input: RuleInput): PlanField =>
  field(
    ruleKey(stepId, input),
    input.label,
    (state) => {
      const step = findStep(state, stepId);
      return step ? ruleText(state, step, input) : '';
    },
    (text) => enterRuleNumber(stepId, input, text),
    {
      ...numeric(
        ruleKey(stepId, input),
        input.bounds
          ? `Enter a whole number from ${input.bounds[0]} to ${input.bounds[1]}.`
          : `Enter a number ${input.isShare ? 'from 0 to 1' : 'above 0'}, or leave it empty for no limit.`,
      ),
      ...(input.field === 'minimumCompatibleRuns' && repeatDoubt(stepId)),
    },
  );

const PROGRESSION_LABELS: readonly [field: ProgressionField, label: string, isCount?: true][] = [
  ['start', 'Start'],
  ['end', 'End (inclusive)'],
  ['increment', 'Increment'],
  ['count', 'Number of points', true],
  ['shots', 'Shots per point', true],
];

export const progressionFields = ({
  id: stepId,
  ...step
}: Pick<DevelopmentStep, 'id' | 'variable'>): PlanField[] =>
  PROGRESSION_LABELS.map(([name, label, isCount]) =>
    field(
      `step.${stepId}.progression.${name}`,
      label,
      (state) => {
        const step = findStep(state, stepId);
        return step ? progressionOf(state, step)[name] : '';
      },
      (text) => enterProgression(stepId, name, text),
      { keyboard: 'decimal', isStep: name === 'increment', ...(isCount ? {} : unitOf(step)) },
    ),
  );

const pointInput = (
  stepId: string,
  pointId: string,
  name: keyof PointControls,
  label: string,
  look?: Look,
): PlanField =>
  field(
    pointKey(pointId, name),
    label,
    (state) => {
      const point = findStep(state, stepId)?.testPoints.find(({ id }) => id === pointId);
      return point ? pointControls(state, point)[name] : '';
    },
    (text) => enterPoint(stepId, pointId, name, text),
    look,
  );

export const pointTextKey = (pointId: string, member: PointText): string => `point.${pointId}.${member}`;

const pointText = (stepId: string, pointId: string, member: PointText, label: string): PlanField =>
  field(
    pointTextKey(pointId, member),
    label,
    (state) => findStep(state, stepId)?.testPoints.find(({ id }) => id === pointId)?.[member] ?? '',
    (text) => enterPointText(stepId, pointId, member, text),
  );

/** Whoever writes a powder's name beneath PRIMER sees that something else was to be chosen. */
const COMPONENTS: Partial<Record<DevelopmentVariable, string>> = {
  powder: 'Powder',
  primer: 'Primer',
  brass: 'Brass',
};

/** `place` counts from 1: the fields of a hundred points must not sound alike. */
export function pointFields(step: Pick<DevelopmentStep, 'id' | 'variable'>, pointId: string, place: number) {
  const named = (label: string) => ({ fullName: `Point ${place}, ${label}` });
  const { id: stepId } = step;
  return {
    label: {
      ...pointText(stepId, pointId, 'label', 'Printed label'),
      ...named('printed label'),
      doubt: (_: string, state: PlanEditorState) => pointNameDoubt(state, pointId, 'label'),
    },
    value: {
      ...pointInput(stepId, pointId, 'value', COMPONENTS[step.variable] ?? 'Value', {
        ...named('value'),
        doubt: (_: string, state: PlanEditorState) =>
          pointNameDoubt(state, pointId, 'value') ??
          lengthDoubt(state, stepId, pointId) ??
          (step.variable === 'powder_charge_grains' ? leastDoubt(state, stepId, pointId) : undefined),
        ...(mustBeNumber(step) && numeric(pointKey(pointId, 'value'))),
        ...unitOf(step),
      }),
      ...(step.variable === 'jump_thousandths_in' && {
        enter: (text: string) =>
          text === IN_MM ? enterUnit(stepId, text) : enterPoint(stepId, pointId, 'value', text),
      }),
    },
    unit: pointInput(stepId, pointId, 'unit', 'Unit', named('unit')),
    shots: pointInput(stepId, pointId, 'shots', 'Shots', {
      ...named('shots'),
      ...numeric(pointKey(pointId, 'shots'), `Enter a whole number from 1 to ${MOST_SHOTS}.`),
      keyboard: 'digits',
    }),
    notes: {
      ...pointText(stepId, pointId, 'notes', 'Point notes'),
      ...named('notes'),
      ...printedBeside(pointId),
    },
  };
}

/** How much of which powder the rounds of a point get beside what the step varies, and the limits of another one. */
export function powderFields(
  { id: stepId, variable }: Pick<DevelopmentStep, 'id' | 'variable'>,
  pointId: string,
  place: number,
): { powder: readonly PlanField[]; limits: readonly PlanField[] } {
  const weight = (member: PowderMember, label: string): PlanField => ({
    ...field(
      powderKey(pointId, member),
      label,
      (state) => pointPowderText(state, stepId, pointId, member),
      (text) => enterPointPowder(stepId, pointId, member, text),
      { ...numeric(powderKey(pointId, member)), fullName: `Point ${place}, ${label}` },
    ),
    read: readTypedNumber,
    ...weighed,
  });
  const name = pointText(stepId, pointId, 'powderName', 'Powder, if another');
  const start = weight('publishedStartCharge', 'Published start (gr)');
  const charge = weight('charge', 'Powder charge (gr)');
  return {
    powder: [
      {
        ...charge,
        doubt: (grains: number, state: PlanEditorState) =>
          charge.doubt?.(grains, state) ?? leastDoubt(state, stepId, pointId),
      },
      ...(variable === 'powder'
        ? []
        : [
            {
              ...name,
              fullName: `Point ${place}, powder`,
              doubt: (powder: string, state: PlanEditorState) =>
                comparedAsPowder(state, pointId, powder) ?? name.doubt?.(powder, state),
            },
          ]),
    ],
    limits: [
      start,
      asMaximum(weight('publishedMaxCharge', 'Published maximum (gr)'), start, (state) =>
        publishedAt(state, stepId, pointId),
      ),
    ],
  };
}
