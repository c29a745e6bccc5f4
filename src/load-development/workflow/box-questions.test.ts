/*
 * Checks what is asked before boxes count as loaded: whether a typed lot is really another powder,
 * and whether a typed number of rounds is really a charge. The tests build a small plan together
 * with what is known from elsewhere, put boxes at its test points and read the question that comes
 * back. Answers are handed back through the snapshot, which is how a question once answered stays
 * away.
 */
import { expect, test } from 'vitest';
import { anotherPowderQuestion } from '../../records/charges/names/powder-question';
import { roundCharges } from '../model/plans/round-charge';
import { charge, createReadyPlan, ladder, projectile, rifle } from '../model/testing/plan-fixture';
import { boxesQuestion, type LoadedBox, withCharges } from './box-questions';

/** A plan for 41, 41.5 and 42 gr of Kestrel. Of Harrier, a load from elsewhere says that 41.2 gr is the most. */
function createPlace(steps = [ladder(['41', '41.5', '42'])]) {
  const { profile, plan, revision: ready } = createReadyPlan(steps);
  const revision = { ...ready, fixedRecipe: { ...ready.fixedRecipe, brass: 'Lapua' } };
  // Rifle, cartridge and bullet come from the same fixtures as the plan, so that the powder is
  // what sets this load apart.
  const said = {
    ...{ planId: 'friend', plan: 'Friend', loadId: 'theirs', rifleId: rifle.id, cartridge: rifle.calibre },
    ...{ bullet: projectile.model, bulletWeightGrains: projectile.weightGrains },
    ...{ powder: 'Harrier', mostGrains: 41.2 },
  };
  const elsewhere = [said, { ...said, powder: 'M2208', mostGrains: 39 }];
  const powdersInUse = ['Kestrel N 150', 'Osprey', 'Norrfors 204', 'Burk 3'];
  const snapshot = { profiles: [profile], plans: [plan], revisions: [revision], elsewhere, powdersInUse };
  return { plan, revision, snapshot, step: revision.steps[0]! };
}

/**
 * Counts from 0: 0 is the 41 gr point, 1 the one with 41.5 gr. Without intendedRounds the count is
 * never taken for a charge, so the tests of lots see only questions about lots.
 */
const boxAt = ({ step }: ReturnType<typeof createPlace>, at: number) => ({
  testPointId: step.testPoints[at]!.id,
  confirmations: [],
});

const boxQuestion = (
  place: Parameters<typeof boxesQuestion>[0],
  box: Parameters<typeof boxesQuestion>[1][0]['box'],
  loaded: Omit<LoadedBox, 'box'>,
) => boxesQuestion(place, [{ box, ...loaded }])?.question ?? null;

// The first two rows differ only in the charge: 41.5 gr is above the 41.2 gr known for Harrier, so
// the limit is told, while 41 gr is below it and only the name is asked about.
test.each([
  ['Harrier', 1, 'with that no more than 41.2 gr is published: do not load or fire 41.5 gr'],
  ['Harrier', 0, '“Harrier” reads like another powder'],
  ['varget', 0, '“varget” reads like another powder'],
  ['Osprey', 0, '“Osprey” reads like another powder'],
  ['Kestrel N 160', 0, '“Kestrel N 160” reads like another powder'],
  ['204', 0, '“204” reads like another powder'],
  ['Burk 3', 0, '“Burk 3” reads like another powder'],
  // Nobody here has heard of it yet.
  ['Brimley 7', 0, '“Brimley 7” reads like another powder'],
  ['Lot: Brimley 7', 0, '“Lot: Brimley 7” reads like another powder'],
  ['June 2024', 0, undefined],
  ['Batch 12', 0, undefined],
  ['Dezember 24', 0, undefined],
  ['nummer 12', 0, undefined],
  ['sealed, from Pete', 0, undefined],
  ['SF-2390', 0, undefined],
  ['150', 0, undefined],
  ['204-17', 0, undefined],
  ['Kestrel lot 12', 0, undefined],
  ['4512', 0, undefined],
  ['B', 0, undefined],
  ['N150 lot B', 0, undefined],
])('“%s” as a powder lot is asked about where it is another powder', (lot, at, told) => {
  const place = createPlace();
  const question = boxQuestion(place, boxAt(place, at), { rounds: 5, lot });
  // Where nothing is to be told, there is no question at all, and both sides are undefined.
  expect(question?.message).toEqual(told && expect.stringContaining(told));
  if (told) expect(question?.title).toBe(`Is “${lot}” a lot of Kestrel N 150?`);
});

test('a lot is asked about that is another maker’s powder with the same number', () => {
  const place = createPlace();
  const { elsewhere } = place.snapshot;
  // Already answered: these two are different powders, though both names end in 150. So the lower
  // limit of 40.4 gr counts against the 41 gr in the box.
  const answers = [anotherPowderQuestion('Brindle 150', ['Kestrel N 150'])];
  const snapshot = {
    ...place.snapshot,
    answers,
    elsewhere: [...elsewhere, { ...elsewhere[0]!, powder: 'Brindle 150', mostGrains: 40.4 }],
  };
  const known = { ...place, snapshot };
  const asked = boxQuestion(known, boxAt(place, 0), { rounds: 5, lot: 'Brindle 150 lot 12' });
  expect(asked?.message).toContain('no more than 40.4 gr is published: do not load or fire 41 gr');
});

test('the number of a lot is asked about where plans know it only of another powder', () => {
  const place = createPlace();
  const { revision, snapshot } = place;
  const recipe = { ...revision.fixedRecipe, powderName: 'Harrier', powderLot: '88' };
  // A second revision that used lot 88 of Harrier. The number alone then leads to Harrier’s 41.2
  // gr, which the 41.5 gr at point 1 exceeds; 89 stands in no plan and raises nothing.
  const other = { ...revision, id: 'other', fixedRecipe: recipe };
  const known = { ...place, snapshot: { ...snapshot, revisions: [revision, other] } };
  const asked = (lot: string) => boxQuestion(known, boxAt(place, 1), { rounds: 5, lot })?.message;
  expect(asked('lot 88')).toContain('no more than 41.2 gr is published');
  expect(asked('89')).toBeUndefined();
});

test('a powder’s name as a lot is asked about once, and each box by itself', () => {
  const place = createPlace();
  const noted = { box: boxAt(place, 0), rounds: 5, lot: 'Varget' };
  const { question, answers } = boxesQuestion(place, [noted])!;
  expect(question.message).toContain('“Varget” reads like another powder');
  const answered = { ...place, snapshot: { ...place.snapshot, answers } };
  expect(boxesQuestion(answered, [noted])).toBeNull();
});

// Asked only if the number is within a fifth of the charge and more than twice the planned rounds.
// 45 is about 10% above 41 and more than 6, so it is asked about; 5 and 100 are too far from 41.
// With 40 planned, 41 matches the charge but stays below 80. A box with 0 rounds is left out
// beforehand.
test.each([
  [3, 45, true],
  [3, 41, true],
  [3, 5, false],
  [3, 0, false],
  [3, 100, false],
  [40, 41, false],
])(
  'of %i planned rounds of 41 gr, %i are typed: whether that is a charge is asked: %s',
  (intendedRounds, rounds, isAsked) => {
    const place = createPlace();
    const question = boxQuestion(place, { ...boxAt(place, 0), intendedRounds }, { rounds });
    expect(question?.title).toBe(isAsked ? `Are there ${rounds} rounds in this box?` : undefined);
  },
);

test('several powders are told with their points, and never as one charge', () => {
  const step = ladder(['Kestrel N 150', 'Harrier', 'Harrier'], { variable: 'powder' });
  const testPoints = step.testPoints.map((point, i) => ({
    ...point,
    powder: {
      name: String(point.value),
      charge: charge(['42.1', '41', '41.8'][i]!),
      publishedStartCharge: null,
      publishedMaxCharge: charge('43'),
    },
  }));
  const place = createPlace([{ ...step, testPoints }]);
  const rounds = roundCharges(place.revision, place.step);
  // Points are told from 1 on, and the two Harrier charges are drawn together into one range.
  const each = '42.1 gr Kestrel N 150 at point 1, 41 gr to 41.8 gr Harrier at points 2 and 3';
  expect(withCharges('ALL LOADED', rounds)).toBe(`ALL LOADED: ${each.toUpperCase()}`);
  // Without the first point only one powder is left, so the points are dropped and the range is
  // said of each round.
  expect(withCharges('ALL LOADED', rounds.slice(1))).toBe(
    'ALL LOADED: 41 GR TO 41.8 GR HARRIER IN EACH ROUND',
  );
  // More than one box raises a question, so they are joined under one title that tells what all of
  // them hold. A single question would have kept its own title.
  const boxes = [0, 1, 2].map((at) => ({ box: boxAt(place, at), rounds: 5, lot: 'Osprey' }));
  expect(boxesQuestion(place, boxes)?.question.title).toBe(`Is it ${each}?`);
});
