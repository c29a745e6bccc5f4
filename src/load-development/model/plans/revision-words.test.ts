/*
 * Checks which differences the owner is told between two revisions, in what words and in which
 * order. A base revision with one four-point ladder is compared with copies that have a few
 * members replaced, so each expected line can be traced to one change. Charges lead the list, and
 * steps are paired by id, or else by name and variable.
 */
import { expect, test } from 'vitest';
import type { DevelopmentRevision, DevelopmentTestPoint } from '../records/plan-types';
import { charge, createReadyPlan, ladder, quantity } from '../testing/plan-fixture';
import { revisionDifferences } from './revision-words';

const { revision } = createReadyPlan([ladder(['41', '41.5', '42', '42.4'])]);
const [step] = revision.steps as [DevelopmentRevision['steps'][number]];
const pointsOf = (...values: string[]) => ({ testPoints: ladder(values).testPoints });

const point = (place: number, change: Partial<DevelopmentTestPoint>) => ({
  steps: [
    { ...step, testPoints: step.testPoints.map((each, i) => (i === place ? { ...each, ...change } : each)) },
  ],
});
const inStep = (change: Partial<typeof step>) => ({ steps: [{ ...step, ...change }] });
const seating = ladder(['71.2', '71.4'], { id: 'step-2', name: 'Seating', variable: 'coal_mm' });

// Up to two moved points are told singly; four moved ones, or a ladder of another length, give one
// line with both ladders in full. "41.0" and "41,5" yield nothing because quantities are shown by
// their canonical decimal, and the step's new id is bridged by its name and variable. Expected
// lines stand in the order of the output: powder and limits, values, step details, then the rest.
test.each<[string, Partial<DevelopmentRevision>, string[]]>([
  [
    'the last charge',
    point(3, { value: '42.9', quantity: charge('42.9') }),
    ['1. Charge ladder, point 4: 42.4 gr | 42.9 gr'],
  ],
  [
    'a whole ladder',
    inStep(pointsOf('41.2', '41.7', '42.2', '42.7')),
    [
      '1. Charge ladder, test points: 41 gr · 41.5 gr · 42 gr · 42.4 gr | 41.2 gr · 41.7 gr · 42.2 gr · 42.7 gr',
    ],
  ],
  [
    'one charge more',
    inStep(pointsOf('41', '41.5', '42', '42.4', '42.9')),
    [
      '1. Charge ladder, test points: 41 gr · 41.5 gr · 42 gr · 42.4 gr | 41 gr · 41.5 gr · 42 gr · 42.4 gr · 42.9 gr',
    ],
  ],
  [
    'shots and a warning',
    point(0, { shotsPlanned: 3, notes: 'Stop at marks' }),
    [
      '1. Charge ladder, shots: 5 per point | 3 · 5 · 5 · 5',
      '1. Charge ladder, point notes: Nothing entered | Point 1: Stop at marks',
    ],
  ],
  [
    'another step',
    { steps: [step, seating] },
    [
      '2. Seating: Not in this version | 71.2 mm · 71.4 mm',
      'Workflow steps: 1. Charge ladder | 1. Charge ladder · 2. Seating',
    ],
  ],
  [
    'nothing where each phone has added the step itself, and has written a charge in its own way',
    { steps: [{ ...step, ...pointsOf('41.0', '41,5', '42', '42.4'), id: 'step-2' }] },
    [],
  ],
  [
    'a length that an old recipe gives as a number alone',
    { fixedRecipe: { ...revision.fixedRecipe, coal: null, coalMm: 71.2 } },
    ['COAL: Nothing entered | 71.2 mm'],
  ],
  [
    'the recipe and its limits',
    {
      fixedRecipe: { ...revision.fixedRecipe, powderName: 'N 140', coal: quantity('71.2', 'mm', 'coal_mm') },
      safetyEnvelope: { ...revision.safetyEnvelope, publishedMaxCharge: charge('42') },
    },
    [
      'Powder: Kestrel N 150 | Kestrel N 140',
      'Published maximum: 42.5 gr | 42 gr',
      'COAL: Nothing entered | 71.2 mm',
    ],
  ],
])('two revisions are told apart by %s', (_, change, told) => {
  const differences = revisionDifferences(revision, { ...revision, ...change });
  expect(differences.map(({ label, one, other }) => `${label}: ${one} | ${other}`)).toEqual(told);
});

test('charges are told before all else', () => {
  const later = ladder(['43'], { id: 'step-2', name: 'Fine ladder' });
  const { steps } = inStep({ instructions: 'Cool down' });
  // The changed instructions belong to the first step and the changed charge to the second. The
  // charge still comes first, because the values of all steps are listed before the details of
  // any.
  const [first] = revisionDifferences(
    { ...revision, steps: [step, later] },
    { ...revision, steps: [...steps, { ...later, ...pointsOf('43.4') }] },
  );
  expect(first).toEqual({ label: '2. Fine ladder, point 1', one: '43 gr', other: '43.4 gr' });
});

test('steps of one name that both phones have added are compared one by one', () => {
  // Ids come out as a0, a1 and b0, b1, so no step finds its partner by id, and both share one name
  // and variable.
  const added = (phone: string, last: string) => ({
    ...revision,
    steps: ['41.1', last].map((value, i) => ladder([value], { id: `${phone}${i}`, name: 'Confirm' })),
  });
  expect(revisionDifferences(added('a', '41.4'), added('b', '41.4'))).toEqual([]);
  // A matched step is taken out of the candidates, so a1 meets b1 and gives 41.4 against 41.6. If
  // b0 could be matched twice, a1 would be compared with its 41.1.
  expect(revisionDifferences(added('a', '41.4'), added('b', '41.6'))).toEqual([
    { label: '2. Confirm, point 1', one: '41.4 gr', other: '41.6 gr' },
  ]);
});
