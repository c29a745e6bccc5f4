import { type Stored, textOf } from '../../../shared/stored-values';
import { normalizedStep } from '../../model/plans/steps';
import type { DevelopmentStep } from '../../model/records/plan-types';
import { NAME_LENGTH, NOTES_LENGTH } from '../../model/values/field-rules';
import { stableDevelopmentUuid } from '../../model/values/ids';
import { CANONICAL_UUID_PATTERN, optionalText, positiveInteger, record, text, uuid } from '../field-checks';
import { analysisRuleOf, firingOrderOf, stepKindOf, variableOf } from './vocabulary';

const NOT_FREE = 'Canonical Android template claimed to be recipe-free but retained point values or notes.';

/** A step as phones send it. A template tells nobody's recipe. */
function ownStep(sent: Stored): DevelopmentStep {
  const step = normalizedStep(sent as unknown as DevelopmentStep);
  const isFree = step.testPoints.every(({ value, quantity, notes }) => value === null && !quantity && !notes);
  if (isFree) return step;
  throw new Error(NOT_FREE);
}

/** The factor that the step changes, else the first. */
function chosenFactor(sent: readonly unknown[], testId: string) {
  const factors = sent.map((factor, i) => record(factor, `Canonical template factor ${i + 1}`));
  const changed = factors.filter(({ role }) => role === 'changed');
  const { id, name } = changed[0] ?? factors[0] ?? {};
  const label = textOf(name);
  const variable = changed.length === 1 ? variableOf(textOf(id) || label, label) : 'custom';
  return {
    factorDefinitionId: CANONICAL_UUID_PATTERN.test(textOf(id))
      ? textOf(id).toLowerCase()
      : stableDevelopmentUuid(`owner-template-factor|${testId}`),
    variable,
    customVariable: variable === 'custom' ? label || 'Configuration' : null,
  };
}

/** A step of a template that was made in the browser. */
function webStep(sent: Stored): DevelopmentStep {
  const id = uuid(sent.id, 'Canonical web template step ID');
  const testDefinitionVersionId = uuid(sent.testDefinitionVersionId, 'Canonical web template definition ID');
  const { factors, points } = sent;
  if (!Array.isArray(factors) || !Array.isArray(points)) {
    throw new Error('Canonical web template step factors or points are malformed.');
  }
  const factor = chosenFactor(factors, testDefinitionVersionId);
  const shotsPlanned = positiveInteger(sent.sampleCount, 'Canonical template sample count');
  return normalizedStep({
    id,
    testDefinitionVersionId,
    ...factor,
    order: positiveInteger(sent.order, 'Canonical template step order', true),
    name: text(sent.name, 'Canonical web template step name', NAME_LENGTH),
    kind: stepKindOf(sent.method),
    firingOrder: firingOrderOf(sent.firingOrder),
    testPoints: points.map((each, i) => {
      const point = record(each, `Canonical template point ${i + 1}`);
      return {
        id: uuid(point.id, 'Canonical template point ID'),
        order: positiveInteger(point.order, 'Canonical template point order', true),
        label: `Point ${i + 1}`,
        value: null,
        quantity: null,
        unit: null,
        shotsPlanned,
        notes: '',
      };
    }),
    chronographExpected: sent.chronograph === 'required',
    targetExpected: true,
    optional: false,
    instructions: optionalText(sent.instructions, 'Canonical template instructions', NOTES_LENGTH),
    analysisRule: analysisRuleOf(sent.candidateRule),
  });
}

/** The steps of a template, whoever made it. */
export function restoreTemplateSteps({ steps }: Stored): DevelopmentStep[] {
  if (!Array.isArray(steps)) throw new Error('Canonical workflow template structure has no steps.');
  return steps
    .map((each, i) => {
      const sent = record(each, `Canonical template step ${i + 1}`);
      return typeof sent.kind === 'string' && Array.isArray(sent.testPoints) ? ownStep(sent) : webStep(sent);
    })
    .sort((a, b) => a.order - b.order);
}
