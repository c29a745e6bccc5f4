/*
 * Builds the input fields for a step, its analysis rule, its progression and its points with their
 * powder. Each field pairs a reader, which derives the shown text from the current state, with an
 * `enter` that turns typed text into an edit. Steps and points are held by id and looked up anew
 * at each call. Doubts are judged from that state too, and one that offers an answer sends the
 * answer's words back through `enter`, where the point fields catch them before they could be
 * stored as a value.
 */
import { isNear } from '../../records/charges/numbers/charge-words';
import { withTypedUnit } from '../../ui/form/chosen-units';
import type { Doubt } from '../../ui/form/fields';
import { readTypedNumber } from '../../ui/form/typed-number';
import { limitsOfPowder, publishedIn } from '../model/plans/plan-powders';
import { isNamed } from '../model/plans/powder';
import { oddestRound } from '../model/plans/round-lengths';
import type { DevelopmentStep } from '../model/records/plan-types';
import { type DevelopmentVariable, grainsOf } from '../model/values/quantity';
import type { PlanEditorState, PointControls } from '../store/plan-commits/plan-editor-draft';
import { askedOfAll, enterAllInGrams, IN_GRAMS } from './all-in-grams';
import { endInGrams, limitsOfRecipe, oddCharge, plannedDoubt, stepDoubt, stepInGrams } from './charge-doubts';
import {
  asMaximum,
  field,
  type Look,
  needed,
  numeric,
  type PlanField,
  printedBeside,
  weighed,
  weighedOf,
} from './plan-field';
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
  chooseChargePlace,
  enterPointPowder,
  type PowderMember,
  pointPowderText,
  powderKey,
  publishedAt,
} from './powder-places';
import { enterProgression, enterUnit, type ProgressionField, progressionOf } from './progression';
import { enterRuleNumber, type RuleInput, ruleKey, ruleText } from './rule-inputs';
import { changeStep, findStep } from './steps';
import { comparedAsPowder, pointNameDoubt, stepNameDoubt } from './written-doubts';

/** Charges are planned in grains, also where a field is called "Value": grams may be typed there, too. */
const unitOf = ({ variable }: Pick<DevelopmentStep, 'variable'>): Pick<Look, 'unit'> =>
  variable === 'powder_charge_grains' ? { unit: 'gr' } : {};

/** Why the rounds of a point look too long or too short. */
function lengthDoubt(state: PlanEditorState, stepId: string, pointId: string): Doubt | undefined {
  const step = findStep(state, stepId);
  const oddest = step && oddestRound(state, step);
  // Only the oddest point of the step carries the doubt, so the question isn't repeated at its
  // neighbours. A step that is gone, or one without an oddest round, ends here as well, since
  // undefined equals no id.
  if (oddest?.pointId !== pointId) return undefined;
  const { doubt, isFine } = oddest;
  // A doubt has room for one answer, so charges are asked about before millimetres. Where `isFine`
  // is false, neither is offered and the doubt goes out as it came.
  if (isFine && step && mayBeLadder(state, step))
    return {
      message: 'These jumps read like the powder charges of a ladder. Are they?',
      answer: { label: ARE_CHARGES, enters: ARE_CHARGES },
    };
  return isFine ? { ...doubt, answer: { label: IN_MM, enters: IN_MM } } : doubt;
}

/** The same of jumps: see `IN_GRAMS`. */
const IN_MM = 'ALL IN MM';

/** Somebody has taken the template for seating depths, and typed their charges there. */
const ARE_CHARGES = 'THEY ARE CHARGES';

/**
 * Compares the bare numbers and leaves the unit of the jumps aside: jumps typed as 38, 39 and 40
 * beside a maximum of 40 gr are held against 40 as they stand. One number that isn't near is
 * enough to say no. Points without a quantity are passed over, and without a published maximum
 * there is nothing to compare with.
 */
const mayBeLadder = (state: PlanEditorState, { testPoints }: DevelopmentStep): boolean => {
  const { publishedMaxCharge: maximum } = limitsOfRecipe(state);
  return (
    !!maximum &&
    testPoints.every(({ quantity }) => !quantity || isNear(Number(quantity.enteredText), grainsOf(maximum)))
  );
};

/** Why the charge of a point, be it its value or beside that, looks like a slip. What may be meant in its place is judged, too. */
function oddDoubt(
  grains: number | null,
  state: PlanEditorState,
  stepId: string,
  pointId: string,
): Doubt | undefined {
  const step = findStep(state, stepId);
  // `oddCharge` names one charge for the whole step. Both the value of a point and the charge
  // beside it ask here, so the id alone wouldn't tell which field is meant: the grains must match,
  // too.
  const odd = step && oddCharge(state, step);
  return step && odd?.pointId === pointId && odd.grains === grains
    ? askedOfAll(odd.doubt, state, step, odd)
    : undefined;
}

/**
 * Reads as empty when the step is gone or the member is null. The edit goes through `changeStep`,
 * which alters no step if the id is unknown.
 */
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
    doubt: (name: string, state: PlanEditorState) => stepNameDoubt(name, state, stepId),
  }),
  customVariable: stepText(stepId, 'customVariable', 'Custom variable', {
    // Blanks count as empty, but only while the step varies something custom. For other variables
    // `chooseVariable` sets this member to null, and that is no mistake.
    problem: (text: string, state: PlanEditorState) =>
      text.trim() || findStep(state, stepId)?.variable !== 'custom'
        ? undefined
        : 'Enter what changes from point to point.',
    ...printedBeside(stepId),
  }),
  instructions: stepText(stepId, 'instructions', 'Instructions', {
    multiline: true,
    isNote: true,
    ...printedBeside(stepId),
  }),
});

/** One run is no repeat of another. */
const repeatDoubt = (stepId: string) => ({
  // The rule is read from the state each time, so switching the exact repeat off withdraws the
  // doubt though the 1 stays as typed.
  doubt: (typed: string, state: PlanEditorState) =>
    Number(typed) === 1 && findStep(state, stepId)?.analysisRule.requireExactRepeat
      ? {
          message:
            'REQUIRE EXACT REPEAT needs two runs, so that one is never enough. To judge a single run, keep 1 and switch that off below. Or did you mean 2?',
          instead: '2',
        }
      : undefined,
});

/**
 * The input decides how its problem is worded: bounds of 2 and 10 give "a whole number from 2 to
 * 10", a share gives "from 0 to 1", and the rest must be above 0 or empty.
 */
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
      // Groups are measured there, and so is what the rule allows of them.
      isOnTarget: true,
      ...(input.field === 'minimumCompatibleRuns' && repeatDoubt(stepId)),
    },
  );

/**
 * The fields come out in this order. Those marked as counts get neither a unit nor a doubt, even
 * in a ladder of charges.
 */
const PROGRESSION_LABELS: readonly [field: ProgressionField, label: string, isCount?: true][] = [
  ['start', 'Start'],
  ['end', 'End (inclusive)'],
  ['increment', 'Increment'],
  ['count', 'Number of points', true],
  ['shots', 'Shots per point', true],
];

/** What looks like a slip in a ladder of charges, before it is in all points. */
const ladderDoubt =
  (stepId: string, name: ProgressionField) =>
  (typed: string, state: PlanEditorState): Doubt | undefined => {
    const step = findStep(state, stepId);
    // Text that can't be read counts as 0 here, and so does an unreadable start below.
    const grains = readTypedNumber(typed) ?? 0;
    // The start is judged by the limits of the recipe alone, so it needs no step. The end and the
    // increment are judged beside the start.
    if (name === 'start') return plannedDoubt(grains, state, limitsOfRecipe(state));
    if (!step) return undefined;
    const { start, ofGrams } = progressionOf(state, step);
    const first = readTypedNumber(start) ?? 0;
    // Only the end and the increment come this far, as counts are given no doubt.
    const inGrams = name === 'end' ? endInGrams : stepInGrams;
    // Grams are suspected only if `ofGrams` is there and none of its texts reads as the typed
    // number. With "2.5" among them, a typed 2.5 isn't asked about, while 2.6 still is. For an
    // increment, `stepDoubt` has the first word.
    const mayBeGrams = ofGrams?.every((text) => readTypedNumber(text) !== grains);
    return (
      (name === 'increment' ? stepDoubt(grains, first) : undefined) ??
      (mayBeGrams ? inGrams(grains, first, state) : undefined)
    );
  };

export const progressionFields = ({
  id: stepId,
  ...step
}: Pick<DevelopmentStep, 'id' | 'variable'>): PlanField[] =>
  PROGRESSION_LABELS.map(([name, label, isCount]) => {
    // Present for powder charges only, and it decides more than the unit shown: without it a field
    // gets no ladder doubt, and the end isn't wrapped for typed units.
    const { unit } = isCount ? {} : unitOf(step);
    const ofLadder = field(
      `step.${stepId}.progression.${name}`,
      label,
      (state) => {
        const step = findStep(state, stepId);
        return step ? progressionOf(state, step)[name] : '';
      },
      (text) => enterProgression(stepId, name, text),
      {
        keyboard: 'decimal',
        isStep: name === 'increment',
        unit,
        ...(unit && { doubt: ladderDoubt(stepId, name) }),
      },
    );
    return name === 'end' && unit ? withTypedUnit(ofLadder, unit) : ofLadder;
  });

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

/**
 * The id must stay between the first two dots: `withSteps` splits keys there to drop the texts of
 * points that are gone.
 */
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
  // The variable is the one the step had when these fields were built, so a step that changes it
  // needs new fields. The state, in contrast, is read at each call.
  const { id: stepId } = step;
  return {
    label: {
      ...pointText(stepId, pointId, 'label', 'Printed label'),
      ...named('printed label'),
      ...printedBeside(pointId),
      doubt: (_: string, state: PlanEditorState) => pointNameDoubt(state, pointId, 'label'),
    },
    value: {
      ...pointInput(stepId, pointId, 'value', COMPONENTS[step.variable] ?? 'Value', {
        ...named('value'),
        // The first doubt found wins: the name, then the length of the rounds, then the charge.
        // The last is asked only where the values are charges, as other numbers aren't grains.
        doubt: (typed: string, state: PlanEditorState) =>
          pointNameDoubt(state, pointId, 'value') ??
          lengthDoubt(state, stepId, pointId) ??
          (step.variable === 'powder_charge_grains'
            ? oddDoubt(readTypedNumber(typed), state, stepId, pointId)
            : undefined),
        ...(mustBeNumber(step) && numeric(pointKey(pointId, 'value'))),
        ...unitOf(step),
      }),
      ...(step.variable === 'jump_thousandths_in' && {
        enter(text: string) {
          // Works from the inside out: the charges are first placed in the values, and the unit is
          // set to grains on the state that results.
          if (text === ARE_CHARGES)
            return (state: PlanEditorState) =>
              enterUnit(stepId, 'gr')(chooseChargePlace(stepId, 'values')(state));
          return text === IN_MM ? enterUnit(stepId, 'mm') : enterPoint(stepId, pointId, 'value', text);
        },
      }),
      ...(step.variable === 'powder_charge_grains' && {
        enter: (text: string) =>
          text === IN_GRAMS ? enterAllInGrams(stepId, pointId) : enterPoint(stepId, pointId, 'value', text),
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
      isNote: true,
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
  // Limits are looked up when a weight is judged. A powder named for this point brings its own;
  // otherwise those of the fixed recipe hold. Naming another powder therefore changes what its
  // start and charge are measured by.
  const ofPowder = weighedOf((state) => {
    const { powder } = publishedAt(state, stepId, pointId);
    return limitsOfPowder(publishedIn(state), isNamed(powder) ? powder : state.fixedRecipe);
  });
  // `read` makes a number of the text, which is why the doubts of these fields take grains where
  // those of `pointFields` take text. `judged` is spread last, so its members win over those of
  // the plain field.
  const weight = (member: PowderMember, label: string, judged: typeof ofPowder): PlanField => ({
    ...field(
      powderKey(pointId, member),
      label,
      (state) => pointPowderText(state, stepId, pointId, member),
      (text) => enterPointPowder(stepId, pointId, member, text),
      { ...numeric(powderKey(pointId, member)), fullName: `Point ${place}, ${label}` },
    ),
    read: readTypedNumber,
    ...judged,
  });
  // Left out below where the step varies the powder itself, since the value of the point names it
  // there.
  const name = pointText(stepId, pointId, 'powderName', 'Powder, if another');
  // Used twice: as a field of its own, and as the start that the maximum is tied to.
  const start = weight('publishedStartCharge', 'Published start (gr)', ofPowder);
  const charge = weight('charge', 'Powder charge (gr)', ofPowder);
  return {
    powder: [
      {
        ...charge,
        // The odd charge of a step may be the one beside the value, so this field has to know the
        // answer in grams as well.
        enter: (text: string) =>
          text === IN_GRAMS
            ? enterAllInGrams(stepId, pointId)
            : enterPointPowder(stepId, pointId, 'charge', text),
        // The limits of the powder come first; the odd charge of the step is asked about only if
        // they raise nothing.
        doubt: (grains: number, state: PlanEditorState) =>
          ofPowder.doubt(grains, state) ?? oddDoubt(grains, state, stepId, pointId),
      },
      ...(variable === 'powder'
        ? []
        : [
            {
              ...name,
              fullName: `Point ${place}, powder`,
              // This replaces the doubt that the field may have brought along, so that one is
              // called by hand once the comparison of powders finds nothing.
              doubt: (powder: string, state: PlanEditorState) =>
                comparedAsPowder(state, pointId, powder) ?? name.doubt?.(powder, state),
            },
          ]),
    ],
    limits: [
      start,
      asMaximum(weight('publishedMaxCharge', 'Published maximum (gr)', weighed), start, (state) =>
        publishedAt(state, stepId, pointId),
      ),
    ],
  };
}
