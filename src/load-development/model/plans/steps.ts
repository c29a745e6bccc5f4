/*
 * Brings the steps of a plan into the form that is kept, and changes their sequence. Normalizing a
 * step checks its fields and those of its test points, and throws at the first one that breaks a
 * rule. Points and steps alike are sorted by their order and then renumbered from 0, always on
 * copies, so the caller's objects stay as they were.
 */
import type { DevelopmentStep, DevelopmentTestPoint } from '../records/plan-types';
import {
  givenText,
  ID_LENGTH,
  NOTES_LENGTH,
  optionalText,
  requiredText,
  typedCount,
  UNIT_LENGTH,
} from '../values/field-rules';
import { createCanonicalDevelopmentQuantity } from '../values/quantity';
import { normalizedAnalysisRule } from './analysis-rule';

/** A checked copy of the step, as a revision keeps it. Doing it again changes nothing. */
export function normalizedStep(step: DevelopmentStep): DevelopmentStep {
  // The spread comes first so that the checked members replace the given ones. A custom variable
  // is dropped unless the step varies one.
  return {
    ...step,
    testPoints: normalizedTestPoints(step),
    id: requiredText(step.id, 'Step ID', ID_LENGTH),
    testDefinitionVersionId: requiredText(
      step.testDefinitionVersionId,
      'Test-definition version ID',
      ID_LENGTH,
    ),
    factorDefinitionId: requiredText(step.factorDefinitionId, 'Factor-definition ID', ID_LENGTH),
    name: requiredText(step.name, 'Step name'),
    customVariable: step.variable === 'custom' ? requiredText(step.customVariable, 'Custom variable') : null,
    instructions: optionalText(step.instructions, NOTES_LENGTH),
    analysisRule: normalizedAnalysisRule(step.analysisRule),
  };
}

function normalizedTestPoints({ testPoints, variable }: DevelopmentStep): DevelopmentTestPoint[] {
  const ids = new Set<string>();
  return inOrder(testPoints).map((point, order) => {
    const id = requiredText(point.id, 'Test-point ID', ID_LENGTH);
    // Compares the ID as requiredText returns it, so " point-1 " collides with "point-1".
    if (ids.has(id)) throw new Error('A development step cannot contain duplicate test-point IDs.');
    ids.add(id);
    // Text passes here, since only numbers can be NaN or infinite.
    if (typeof point.value === 'number' && !Number.isFinite(point.value)) {
      throw new Error('Test-point values must be finite.');
    }
    // The order is the place after sorting, so 5 and 9 become 0 and 1, and the fallback labels
    // count from there. The variable follows the spread of the quantity because the step decides
    // what its quantities mean.
    return {
      ...point,
      id,
      order,
      label: requiredText(point.label || `Point ${order + 1}`, 'Test-point label'),
      quantity: point.quantity ? createCanonicalDevelopmentQuantity({ ...point.quantity, variable }) : null,
      unit: givenText(point.unit, 'Test-point unit', UNIT_LENGTH),
      shotsPlanned: typedCount(point.shotsPlanned, 'Planned shot count', 200),
      notes: optionalText(point.notes, NOTES_LENGTH),
    };
  });
}

/** Swaps the step with its neighbour, -1 up or 1 down. At either end it stays where it is. */
export function moveDevelopmentStep(
  steps: readonly DevelopmentStep[],
  stepId: string,
  direction: -1 | 1,
): DevelopmentStep[] {
  const moved = inOrder(steps);
  const from = moved.findIndex(({ id }) => id === stepId);
  const step = moved[from];
  const neighbour = moved[from + direction];
  // Both must exist. For an unknown ID, from is -1 and moving down finds the first step as a
  // neighbour, so checking the neighbour alone wouldn't do.
  if (step && neighbour) {
    moved[from] = neighbour;
    moved[from + direction] = step;
  }
  // Without new numbers the next sort by order would undo the swap.
  return moved.map((each, order) => ({ ...each, order }));
}

function inOrder<Item extends { order: number }>(items: readonly Item[]): Item[] {
  // Sort works in place, hence the copy. Items of equal order keep their given sequence.
  return [...items].sort((a, b) => a.order - b.order);
}
