import { expect, test } from 'vitest';
import { createReadyPlan, ladder } from '../model/testing/plan-fixture';
import { editingStateOf } from './editing-state';
import {
  type Edit,
  enterAside,
  enterPublishedSource,
  enterQuantity,
  enterRecipeText,
  enterTitle,
  PUBLISHED_LIMITS,
} from './inputs';
import { enterPoint } from './points';
import { enterProgression } from './progression';
import { addPoint, changeStep, chooseVariable, removePoint } from './steps';
import { typedAgain } from './typed-again';

const { plan, revision } = createReadyPlan([ladder(['41', '41.5', '42'])]);
const opened = editingStateOf(plan, revision);
const [step] = revision.steps;
const after = (...edits: Edit[]) => edits.reduce((state, edit) => edit(state), opened);
const charge = (place: number, text: string) => enterPoint(step!.id, `point-${place}`, 'value', text);
const [, maximum] = PUBLISHED_LIMITS;

test('what was typed here stands over what another phone saved, and the rest of that stays', () => {
  const typed = after(
    charge(3, '42.4'),
    charge(2, '41.'),
    enterTitle('Winter'),
    enterAside('branchLabel', 'B'),
  );
  const saved = after(
    charge(1, '40.9'),
    charge(3, '42.9'),
    addPoint(step!.id),
    enterPublishedSource('Page 9'),
  );
  const state = typedAgain(opened, typed, saved)!;
  expect(state).toMatchObject({ title: 'Winter', branchLabel: 'B', canonicalDirty: true });
  expect(state.safetyEnvelope.publishedDataReference).toBe('Page 9');
  const values = state.steps[0]!.testPoints.map(({ quantity }) => quantity?.enteredText);
  expect(values).toEqual(['40.9', '41.', '42.4', undefined]);
});

test.each<[string, typed: Edit, saved: Edit]>([
  ['a charge and another powder', charge(3, '42.4'), enterRecipeText('powderName', 'N 133')],
  ['two maximums', enterQuantity(maximum!, '43'), enterQuantity(maximum!, '41.8')],
  ['a charge and another unit', charge(3, '42.4'), enterPoint(step!.id, 'point-3', 'unit', 'g')],
  ['a charge and another variable', charge(3, '42.4'), chooseVariable(step!.id, 'coal_mm')],
  ['a charge of a point that is gone', charge(3, '42.4'), removePoint(step!.id, 'point-3')],
  ['another point', addPoint(step!.id), enterTitle('Winter')],
  ['another firing order', changeStep(step!.id, () => ({ firingOrder: 'ascending' })), enterTitle('Winter')],
  ['a ladder that isn’t applied', enterProgression(step!.id, 'start', '40'), enterTitle('Winter')],
])('the owner has to look where it is %s', (_, typed, saved) => {
  expect(typedAgain(opened, after(typed), after(saved))).toBeNull();
});
