/*
 * Runs plans with suspicious numbers or names through the field checks and compares the questions
 * that come back. Most tests build a plan with the fixture helpers, open it with `editingStateOf`,
 * collect the fields from `measuredFields` and pass each field with its loaded text to
 * `judgeField`. What comes back may carry a message, a replacement in `instead`, or an `answer`
 * whose `enters` text can be entered again. Some tests enter such a text through the field and
 * look at the steps of the resulting state. The fixture's published maximum of 42.5 gr is the bar
 * for many of the charges below.
 */
import { expect, test } from 'vitest';
import { type FieldProblem, judgeField } from '../../ui/form/fields';
import { withRecipeCharge } from '../model/plans/recipe-charge';
import type { DevelopmentTestPoint, FixedRecipe } from '../model/records/plan-types';
import { charge, createReadyPlan, ladder, quantity } from '../model/testing/plan-fixture';
import { developmentQuantityLabel } from '../model/values/quantity';
import { editingStateOf } from './editing-state';
import { CHARGE, SOURCE } from './fields';
import type { PlanField } from './plan-field';
import { chooseChargePlace } from './powder-places';
import { applyProgression } from './progression';
import { pointFields, progressionFields } from './step-fields';
import { measuredFields } from './way-through-fields';

/**
 * Two points that compare powders by name; `withPowder` reuses this step and gives the second
 * point charges of its own.
 */
const powders = ladder(['N 150', 'N 140'], { variable: 'powder' });
/**
 * Gives the second point its own N 140 data. Unless `typed` says otherwise, the charge is 43 gr
 * and the maximum 44 gr, a sound pair, so a question in a test comes from what was overridden.
 */
const withPowder = (typed: Record<string, string>) => {
  const limits = { charge: '43', publishedMaxCharge: '44', ...typed };
  const [own, { value, ...other }] = powders.testPoints as [
    (typeof powders.testPoints)[0],
    (typeof powders.testPoints)[0],
  ];
  // Turns the texts into quantities. A member that was not named, such as the published start,
  // keeps the null it gets below.
  const entered = Object.fromEntries(Object.entries(limits).map(([member, text]) => [member, charge(text)]));
  const powder = {
    name: 'N 140',
    charge: null,
    publishedStartCharge: null,
    publishedMaxCharge: null,
    ...entered,
  };
  return { ...powders, testPoints: [own, { ...other, value, powder }] };
};

test.each([
  ['nothing', {}, []],
  ['a charge', { charge: '2.8' }, ['Point 2, Powder charge (gr)', '43.21']],
  ['more than is published', { charge: '2.95' }, ['Point 2, Powder charge (gr)', 'IT IS 45.53 GR']],
  ['a published start', { publishedStartCharge: '2.6' }, ['Point 2, Published start (gr)', '40.12']],
  ['a published maximum', { publishedMaxCharge: '2.7' }, ['Point 2, Published maximum (gr)', '41.67']],
  ['a subsonic load', { charge: '11' }, []],
])('before a plan is saved, whoever typed grams is asked: %s', (_, typed, expected) => {
  const { plan, revision } = createReadyPlan([withPowder(typed)]);
  const state = editingStateOf(plan, revision);
  const found = measuredFields(state).flatMap((field) => {
    const problem = judgeField(field, field.load(state), state, false);
    // The name and the offer go into one flat list, so a second question from another field would
    // lengthen the list and fail the comparison.
    return problem ? [field.fullName, problem.instead ?? problem.answer?.label] : [];
  });
  expect(found).toEqual(expected);
});

// Here the published limits are in grams as well as the points, so no sound limit is left to
// compare with, and calibre and bullet weight have to give the scale. 2.9 g is 44.75 gr and 4.4 g
// is 67.9 gr. The .300 Blackout row is the counterpart: 9.2 and 10.4 are believable there as
// grains and must stay unasked.
test.each([
  ['.308 Winchester', 168, ['2.9', '3.3'], ['44.75', '50.93']],
  ['.300 Winchester Magnum', 190, ['4.4', '4.66'], ['67.9', '71.91']],
  // Nobody here knows its case.
  ['.300 Thunder', 190, ['4.4', '4.66'], ['67.9', '71.91']],
  ['.300 Blackout', 220, ['9.2', '10.4'], []],
])(
  'a %s plan of which all was typed in grams is asked about, too',
  (calibre, weightGrains, typed, expected) => {
    const [start, most] = typed as [string, string];
    const limits = { publishedStartCharge: charge(start), publishedMaxCharge: charge(most) };
    const { profile, plan, revision } = createReadyPlan([ladder([start, most])]);
    const state = editingStateOf(plan, {
      ...revision,
      safetyEnvelope: { ...revision.safetyEnvelope, ...limits },
    });
    const { rifle, projectile } = profile;
    // Calibre and bullet weight go in through the third argument of `judgeField`; the texts are
    // still loaded from the unchanged state.
    const of = { rifle: { ...rifle, calibre }, projectile: { ...projectile, weightGrains } };
    const meant = measuredFields(state).flatMap(
      (field) => judgeField(field, field.load(state), { ...state, profile: of }, false)?.instead ?? [],
    );
    // The same charges stand in the limits and in the points, so one replacement can be offered by
    // several fields. The set folds these together and keeps the order of first appearance.
    expect([...new Set(meant)]).toEqual(expected);
  },
);

// 432 has lost its decimal point and is offered as 43.2. For 254 no replacement is expected, but
// `mayStand` is. The charges in `rest` are sound, and a wrong maximum next to them must not raise
// questions about them.
test.each([
  ['432', ['39', '41'], '43.2', false],
  ['254', ['23', '24'], undefined, true],
])(
  'a published maximum of %s gr is a slip, and makes no charge beside it doubtful',
  (typed, rest, instead, mayStand) => {
    const { profile, plan, revision } = createReadyPlan([ladder(rest)]);
    const limits = { publishedStartCharge: charge(rest[0]!), publishedMaxCharge: charge(typed) };
    const safetyEnvelope = { ...revision.safetyEnvelope, ...limits };
    const of = { ...profile, rifle: { ...profile.rifle, calibre: '.308 Winchester' } };
    const state = { ...editingStateOf(plan, { ...revision, safetyEnvelope }), profile: of };
    const found = measuredFields(state).flatMap(
      (field) => judgeField(field, field.load(state), state, false) ?? [],
    );
    // A list with exactly one entry: a question at a point or at the published start would fail
    // here.
    expect(found).toEqual([expect.objectContaining({ key: 'safety.publishedMaxCharge', instead, mayStand })]);
  },
);

// Free text is searched for charges too. In “N 150 44.5” the number of the powder's name is passed
// over and 44.5 is found even without a unit, while “box 44” and “5 rounds” are no charges.
test.each([
  ['a point’s notes', { notes: 'Use 44 gr here' }, {}, '44 gr'],
  ['a step’s name', {}, { name: 'Ladder to 44 gr' }, '44 gr'],
  ['its instructions', {}, { instructions: 'N 150 44.5, then cool down' }, '44.5'],
  ['none of these', { notes: 'Cold barrel, box 44' }, { instructions: '5 rounds each' }, null],
])('before a ladder is saved, its owner is asked about more powder in %s', (_, point, step, charge) => {
  const written = ladder(['41', '41.5']);
  // The notes go to the second point alone; the name or the instructions go to the step as a
  // whole.
  const testPoints = written.testPoints.map((each, i) => (i === 1 ? { ...each, ...point } : each));
  const { plan, revision } = createReadyPlan([{ ...written, ...step, testPoints }]);
  const state = editingStateOf(plan, revision);
  const found = measuredFields(state).flatMap(
    (field) => judgeField(field, field.load(state), state, false) ?? [],
  );
  const asked = `“${charge}” is written here, and 42.5 gr is the most that is published. Is it right?`;
  expect(found.map(({ message }) => message)).toEqual(charge ? [asked] : []);
});

// A number behind a page mark is a page, in each of the spellings listed. A unit outweighs the
// mark: “s. 44 gr” is asked about although “s. 44” is not.
test.each([
  ...['s. 44', 'S. 44', 'p. 44', 'pg 44', 'side 44', 'pp. 43-44'].map((page) => [page, null]),
  ['p. 12, 44 gr', '44 gr'],
  ['s. 44 gr', '44 gr'],
])('of the source “Kestrel Handbook 2024, %s”, its owner is asked about %s', (page, charge) => {
  const { plan, revision } = createReadyPlan();
  const asked = SOURCE.doubt?.(`Kestrel Handbook 2024, ${page}`, editingStateOf(plan, revision));
  // Takes the quoted text out of the message; when there is no question, the result is null, as in
  // the rows of plain pages.
  expect(asked?.message.match(/“(.+)”/)?.[1] ?? null).toBe(charge);
});

// The plan's own maximum is 42.5 gr and the step says 41.6 gr for the same powder. The question
// belongs at the higher of the two, because the lower one holds. The charge of 41.5 gr stays below
// both, so it adds no question of its own.
test('of two maxima for one powder, the higher one is marked, and says where the lower one stands', () => {
  const { plan, revision } = createReadyPlan([
    { ...withPowder({ publishedMaxCharge: '41.6', charge: '41.5' }), name: 'Powders' },
  ]);
  // With the maker emptied, the recipe's powder reads “N 140”, just like the name that
  // `withPowder` gives the point; the two maxima are then about one powder.
  const fixedRecipe = { ...revision.fixedRecipe, powderManufacturer: '', powderName: 'N 140' };
  const state = editingStateOf(plan, { ...revision, fixedRecipe });
  const found = measuredFields(state).flatMap((field) => {
    const problem = judgeField(field, field.load(state), state, false);
    return problem ? [[field.key, problem.message]] : [];
  });
  const told = '41.6 gr is the maximum for N 140 in “Powders”, and the lower one holds. Is 42.5 gr right?';
  expect(found).toEqual([['safety.publishedMaxCharge', told]]);
});

// 2.55 g is 39.3525138 gr, which is how such a long number gets into a plan. A message has to show
// it as 39.35.
test('a charge that was weighed in grams is told without the digits that nobody can weigh', () => {
  const { plan, revision } = createReadyPlan([ladder(['39.35251380000065'])]);
  const asked = CHARGE.doubt?.(2.6, editingStateOf(plan, revision))?.message;
  const more = CHARGE.doubt?.(40, editingStateOf(plan, revision))?.message;
  // No number in either message may have three digits behind its point.
  expect([asked, more].join()).not.toMatch(/\d\.\d{3}/);
  expect(more).toContain('the highest is 39.35 gr');
});

// The title and the lots are judged differently: in a title 44 gr is measured against the
// published maximum, while in a powder lot a charge is out of place in itself. The last row holds
// what must pass: 140 gr, a bullet's weight, and a lot that merely contains 44. “N150” without its
// space still counts as the plan's own powder.
test.each<[string, { title?: string; powderLot?: string; projectileLot?: string }, string[]]>([
  ['its title', { title: 'Ladder to 44 gr' }, ['“44 gr” is written here, and 42.5 gr is the most']],
  ['another powder in it', { title: 'Kestrel N 135' }, ['“N 135” is written here, and this plan is for']],
  ['its own powder', { title: 'N150, summer' }, []],
  ['a lot', { powderLot: '44.0 gr' }, ['“44.0 gr” reads like a powder charge']],
  ['another powder as its lot', { powderLot: 'Kestrel 160' }, ['“Kestrel 160” reads like another powder']],
  ['neither', { title: 'Summer 2031, 140 gr', powderLot: '7 of 44', projectileLot: '140 gr' }, []],
])(
  'before a plan is saved, its owner is asked about a charge or powder in %s',
  (_, { title, ...lots }, expected) => {
    const { plan, revision } = createReadyPlan();
    // The lots belong to the recipe but the title to the revision, so they are put in at two
    // levels.
    const written = { ...revision, fixedRecipe: { ...revision.fixedRecipe, ...lots } };
    const state = editingStateOf(plan, { ...written, title: title ?? revision.title });
    const found = measuredFields(state).flatMap(
      (field) => judgeField(field, field.load(state), state, false) ?? [],
    );
    expect(found.map(({ message }) => message)).toEqual(
      expected.map((text) => expect.stringContaining(text)),
    );
  },
);

// The points test 41 gr of N 150 and 42 gr of N 140. A recipe of 41.8 gr is above the first but
// below the second and passes; 42.4 gr is above both and is asked about, though still under the
// published 42.5 gr.
test.each([
  ['41.8', undefined],
  ['42.4', '42.4 gr is more than any charge that this plan tests; the highest is 42 gr. Is it right?'],
])('a recipe of %s gr is compared with the charges of all powders that a plan compares', (grains, asked) => {
  const { plan, revision } = createReadyPlan([withPowder({ charge: '42' })]);
  const [own, other] = revision.steps[0]!.testPoints as [DevelopmentTestPoint, DevelopmentTestPoint];
  // The first point borrows the powder data of the second, limits included, and changes just the
  // name and the charge.
  const withOwn = { ...own, powder: { ...other.powder!, name: 'N 150', charge: charge('41') } };
  const steps = [{ ...revision.steps[0]!, testPoints: [withOwn, other] }];
  // Goes through `withRecipeCharge` because `editingStateOf` reads the charge back with its
  // counterpart, `recipeCharge`, to fill the text of the field.
  const fixedRecipe = withRecipeCharge(revision.fixedRecipe, charge(grains));
  const state = editingStateOf(plan, { ...revision, steps, fixedRecipe });
  expect(judgeField(CHARGE, CHARGE.load(state), state, false)?.message).toBe(asked);
});

// 15 gr is just as far below 42 gr as 14.5 gr is, yet one question at the lowest point has to do
// for both.
test('a ladder whose lowest charge is far below the others is asked about there, once', () => {
  const { plan, revision } = createReadyPlan([ladder(['14.5', '15', '42'])]);
  const state = editingStateOf(plan, revision);
  const found = measuredFields(state).flatMap((field) => {
    const problem = judgeField(field, field.load(state), state, false);
    return problem ? [[field.key, problem.message]] : [];
  });
  const told = expect.stringContaining('14.5 gr is far less than the 42 gr that this plan tests');
  expect(found).toEqual([['point.point-1.value', told]]);
});

test.each([
  [
    'of all points only the one that no case holds',
    ['609.58', '40', '40.5'],
    '.308 Winchester',
    { 'point.point-1.value': '39.5' },
  ],
  [
    'the same in a case that nobody here knows',
    ['609.58', '40'],
    '.300 Thunder',
    { 'point.point-1.value': '39.5' },
  ],
  [
    'grams that are more than is published, with nothing in their place',
    ['2.9', '41'],
    '.300 Thunder',
    { 'point.point-1.value': undefined },
  ],
  [
    'a charge that was swapped, with nothing above the maximum',
    ['34.5', '46'],
    '.300 Thunder',
    { 'point.point-1.value': undefined },
  ],
])('where one charge of a ladder is a slip, its owner is asked about %s', (_, charges, calibre, expected) => {
  const { profile, plan, revision } = createReadyPlan([ladder(charges)]);
  // The profile is part of the state here, so loading and judging see the same calibre.
  const state = {
    ...editingStateOf(plan, revision),
    profile: { ...profile, rifle: { ...profile.rifle, calibre } },
  };
  const found = measuredFields(state).flatMap((field) => {
    const problem = judgeField(field, field.load(state), state, false);
    return problem ? [[field.key, problem.instead]] : [];
  });
  expect(Object.fromEntries(found)).toEqual(expected);
});

// Follows one slip through both places where it can be made: the values of the points, and the
// fields for start and step from which the points are filled.
test('a ladder that was typed in grams, or by too wide a step, is asked about before and after it fills the points', () => {
  const typed = ladder(['2.5', '2.6', '2.7']);
  const { plan, revision } = createReadyPlan([typed]);
  const state = editingStateOf(plan, revision);
  // Judges the given fields in order; a text at the same index replaces what the field would load,
  // so a text can be tried without entering it.
  const asked = (fields: readonly PlanField[], texts: readonly string[] = []) =>
    fields.flatMap((field, i) => judgeField(field, texts[i] ?? field.load(state), state, false) ?? []);
  const values = measuredFields(state).filter(({ key }) => key.endsWith('.value'));
  const [doubt, ...more] = asked(values);
  // The first point asks and the others stay silent. `toMatchObject` also compares the length of
  // arrays, so the empty one allows no further question.
  expect([doubt, more]).toMatchObject([{ message: expect.stringMatching(/ Grams\?$/) }, []]);
  // One answer is for all: whoever has weighed one of them in grams has weighed the others so.
  const weighed = values.find(({ key }) => key === doubt!.key)!.enter(doubt!.answer!.enters)(state);
  // Entering the answer at one point converts the whole ladder: 2.5, 2.6 and 2.7 g become 38.58,
  // 40.12 and 41.67 gr.
  expect(weighed.steps[0]!.testPoints.map(({ value }) => value)).toEqual(['38.58', '40.12', '41.67']);
  const [start, , increment] = progressionFields(typed) as [PlanField, PlanField, PlanField];
  expect(asked([start], ['2.5'])).toMatchObject([{ instead: '38.58' }]);
  // Against a sound ladder around 40 gr, a step of 2.5 is too wide and 0.25 is offered. 0.3 and 1
  // pass, and so does −0.5, a ladder that goes down.
  const sound = editingStateOf(plan, createReadyPlan([ladder(['40', '40.3'])]).revision);
  const instead = (text: string) => judgeField(increment, text, sound, false)?.instead;
  expect(['2.5', '0.3', '-0.5', '1'].map(instead)).toEqual(['0.25', undefined, undefined, undefined]);
});

// In the first row the start is typed as 2.6 and then corrected to 40.12, which shows that its
// owner thinks in grams. So an end of 2.8 is read as grams, and a step of 0.05 g as 0.77 gr. In
// the second row 40.12 was typed at once, and the same end and step raise no such offer.
test.each([
  ['grams', ['2.6', '40.12'], ['2.8 g', '0.77'], ['40.12', '40.89', '41.66', '42.43', '43.2']],
  ['grains', ['40.12'], [undefined, undefined], null],
])(
  'the end and the step of a ladder that begins in %s are asked about, or not',
  (_, starts, meant, charges) => {
    const typed = ladder(['']);
    // 2.8 g is 43.21 gr, so the maximum is raised to 43.5 to make room for the ladder's end.
    const { plan, revision } = createReadyPlan([typed], { publishedMaxCharge: charge('43.5') });
    const [start, end, increment] = progressionFields(typed) as [PlanField, PlanField, PlanField];
    // Enters the texts one after the other into the growing state; the order matters, since the
    // correction has to follow the slip.
    const begun = starts.reduce((state, text) => start.enter(text)(state), editingStateOf(plan, revision));
    const state = increment.enter('0.05')(end.enter('2.8')(begun));
    const asked = [end, increment].map(
      (field) => judgeField(field, field.load(state), state, false)?.instead,
    );
    expect(asked).toEqual(meant);
    if (!charges) return;
    // Both offers are entered before the points are filled. From 40.12 in steps of 0.77 the fifth
    // charge is 43.2; a sixth would be 43.97, beyond the end of 43.21.
    const filled = applyProgression(typed.id)(increment.enter(asked[1]!)(end.enter(asked[0]!)(state)));
    expect(filled.steps[0]!.testPoints.map(({ value }) => value)).toEqual(charges);
  },
);

// After 0.01 g was turned into 0.15 gr, the start's history still speaks of grams. Without a
// memory of the step's own correction, 0.15 would be taken for grams and converted a second time.
test('a step in grams that was turned into grains is not taken for grams once more', () => {
  const step = ladder(['']);
  const { plan, revision } = createReadyPlan([step]);
  const [start, , increment] = progressionFields(step) as [PlanField, PlanField, PlanField];
  const begun = start.enter('67.9')(start.enter('4.4')(editingStateOf(plan, revision)));
  const state = increment.enter('0.15')(increment.enter('0.01')(begun));
  expect(judgeField(increment, increment.load(state), state, false)).toBeUndefined();
  // Another one is asked about again.
  const changed = increment.enter('0.02')(state);
  // A new text ends that exemption: 0.02 g is about 0.31 gr, and 0.3 is offered.
  expect(judgeField(increment, '0.02', changed, false)?.instead).toBe('0.3');
});

/**
 * A length in mm for the seating tests; CBTO is the default, and `coal_mm` has to be asked for.
 */
const inMm = (typed: string, variable: 'coal_mm' | 'cbto_mm' = 'cbto_mm') => quantity(typed, 'mm', variable);
/**
 * The 2 mm are a CBTO of 58 mm less the lands contact of 56 mm that the test below sets.
 */
const JAMMED = 'These bullets are pressed 2 mm into the rifling';
/**
 * The 4.92 mm are 55.4 less 50.48, the distance of the slip from the first point of its ladder.
 */
const DEEP = 'These bullets are seated 4.92 mm deeper than the others of this test. Too deep in its case,';

// The limits are a magazine of 73 mm and lands at 56 mm. A COAL of 74 is therefore 1 mm too long,
// and a CBTO of 58 is 2 mm, or 79 thou, past the lands. 56.4 is past them too, but by just 0.4 mm,
// which passes as a jam that is meant. The last ladder goes down by about 1.02 mm, or 40 thou,
// each time and must not look like a slip.
test.each<[string, Partial<FixedRecipe>, string[], string[]]>([
  ['no jump beside the lands', { cbto: inMm('55.5') }, ['55.5'], []],
  ['a bullet in the lands', { cbto: inMm('58') }, ['55.5'], [`CBTO (mm): ${JAMMED}`]],
  [
    'a jump besides',
    { cbto: inMm('58'), jump: quantity('20', 'thou', 'jump_thousandths_in') },
    [],
    [`CBTO (mm): ${JAMMED}`, 'Jump (thou): A CBTO of 58 mm is 79 thou beyond the lands at 56 mm.'],
  ],
  ['more than the magazine takes', { coal: inMm('74', 'coal_mm') }, [], ['COAL (mm): These rounds are 1 mm']],
  [
    'a CBTO beyond the tip',
    { coal: inMm('71', 'coal_mm'), cbto: inMm('75') },
    [],
    ['CBTO (mm): 75 mm is no shorter than the whole round, whose COAL is 71 mm.'],
  ],
  ['a ladder into the lands', {}, ['55', '57', '58'], [`Point 3, value: ${JAMMED}`]],
  ['a ladder to a jam that is meant', {}, ['55', '56.4'], []],
  ['a ladder with a slip', {}, ['55.4', '50.48', '55.56', '55.64'], [`Point 2, value: ${DEEP}`]],
  ['one by 40 thou, as many test', {}, ['55.7', '54.68', '53.67', '52.65'], []],
])(
  'before a plan is saved, rounds that are too long or short are asked about: %s',
  (_, lengths, depths, expected) => {
    const { plan, revision } = createReadyPlan([ladder(depths, { variable: 'cbto_mm' })]);
    const limits = { magazineMaxCoal: inMm('73', 'coal_mm'), landsContactCbto: inMm('56') };
    // The lengths of a row come last, so they win over the recipe of the fixture.
    const fixedRecipe = { ...revision.fixedRecipe, ...limits, ...lengths };
    const state = editingStateOf(plan, { ...revision, fixedRecipe });
    const found = measuredFields(state).flatMap((field) => {
      const problem = judgeField(field, field.load(state), state, false);
      // A CBTO of 79 thou too much is no way out of a jump that doesn't fit.
      expect(problem?.instead).toBeUndefined();
      return problem ? `${field.fullName ?? field.label}: ${problem.message}` : [];
    });
    expect(found).toEqual(expected.map((text) => expect.stringContaining(text)));
  },
);

// 40.5, 41 and 41.5 thou would be possible jumps, but they read like charges. The answer has to
// change the variable of the step and the unit of its points together, or the numbers would be
// shown under the wrong unit.
test('charges that were typed where jumps are asked for become a ladder of charges', () => {
  const step = ladder(['40.5', '41', '41.5'], { variable: 'jump_thousandths_in' });
  const testPoints = step.testPoints.map((point) => ({
    ...point,
    quantity: quantity(point.quantity!.enteredText, 'thou', 'jump_thousandths_in'),
  }));
  const { plan, revision } = createReadyPlan([{ ...step, testPoints }]);
  const state = editingStateOf(plan, revision);
  // Takes the first question and keeps its field, because the answer has to be entered through the
  // field that asked.
  const [asked] = measuredFields(state).flatMap((field) => {
    const problem = judgeField(field, field.load(state), state, false);
    return problem ? [{ field, problem }] : [];
  });
  expect(asked!.problem.message).toBe('These jumps read like the powder charges of a ladder. Are they?');
  const [charged] = asked!.field.enter(asked!.problem.answer!.enters)(state).steps;
  expect(charged!.variable).toBe('powder_charge_grains');
  expect(charged!.testPoints.map((point) => developmentQuantityLabel(point.quantity))).toEqual([
    '40.5 gr',
    '41 gr',
    '41.5 gr',
  ]);
});

// The ladder has a first point of 1 in the same unit, and the difference counts: 0.5 and 1.5 thou
// both lie 0.5 thou from it and are asked about, while 0 lies a whole thou away and passes. In mm
// it is the size that counts, so 20 mm is impossible and 0.5 mm is not.
test.each<[typed: string, unit: string, asked?: string]>([
  ['71.1', 'mm', 'would jump 71.1 mm to the rifling'],
  ['20', 'mm', 'would jump 20 mm to the rifling'],
  ['0.5', 'mm'],
  ['20', 'thou'],
  ['0', 'thou'],
  ['0.5', 'thou', 'Nobody seats bullets by 0.5 thou'],
  ['1.5', 'thou', 'Nobody seats bullets by 0.5 thou'],
])('a step is asked about a jump only where no bullet has it: %s %s', (typed, unit, expected) => {
  const step = ladder(['1', typed], { variable: 'jump_thousandths_in' });
  const testPoints = step.testPoints.map((point) => ({
    ...point,
    quantity: quantity(point.quantity!.enteredText, unit, 'jump_thousandths_in'),
  }));
  const { plan, revision } = createReadyPlan([{ ...step, testPoints }]);
  const state = editingStateOf(plan, revision);
  const asked = measuredFields(state).flatMap(
    (field) => judgeField(field, field.load(state), state, false) ?? [],
  );
  expect(asked.map(({ message }) => message)).toEqual(expected ? [expect.stringContaining(expected)] : []);
  // Just the rows in thou that raise a question go on to try its answer.
  if (unit !== 'thou' || !expected) return;
  const [{ key, answer }] = asked as [FieldProblem];
  // The answer changes the unit and leaves the numbers: 0.5 thou becomes 0.5 mm and is not
  // converted. The first point follows along and becomes 1 mm.
  const inMm = measuredFields(state)
    .find((field) => field.key === key)!
    .enter(answer!.enters)(state);
  expect(inMm.steps[0]!.testPoints.map(({ quantity: jump }) => developmentQuantityLabel(jump))).toEqual([
    '1 mm',
    `${typed} mm`,
  ]);
  // No typed text may be left over as not applied, or the editor would count as pending because of
  // it.
  expect(inMm.unappliedInputKeys).toEqual([]);
});

// 56.11 less 55.60 is 0.51 mm, which is 20 thou. A jump of 20 agrees with that, and 40 contradicts
// it.
test.each([
  ['20', []],
  ['40', ['A CBTO of 55.60 mm is 20 thou from the lands at 56.11 mm. Is the jump 40 thou?']],
])('a recipe’s jump of %s thou is held to its CBTO and the lands contact', (typed, expected) => {
  const { plan, revision } = createReadyPlan();
  const fixedRecipe = {
    ...revision.fixedRecipe,
    cbto: quantity('55.60', 'mm', 'cbto_mm'),
    jump: quantity(typed, 'thou', 'jump_thousandths_in'),
    landsContactCbto: quantity('56.11', 'mm', 'cbto_mm'),
  };
  const state = editingStateOf(plan, { ...revision, fixedRecipe });
  const found = measuredFields(state).flatMap(
    (field) => judgeField(field, field.load(state), state, false) ?? [],
  );
  expect(found.map(({ message }) => message)).toEqual(expected);
});

// A label is compared with the charge of its own point, not with the maximum: 42.3 gr would be
// allowed but is still not 41.5 gr. A decimal comma is read like a point, so “41,5 grains” counts
// as the same charge.
test.each<[string, string, string | null]>([
  ['another charge, though less than is published', '42,3 gr', '42,3 gr'],
  ['one with no unit', '42.0', '42.0'],
  ['a smaller one', 'Cold barrel, 41 gr', '41 gr'],
  ['its own', '41,5 grains', null],
  ['no charge', 'Box 7, 140 gr bullet', null],
])('a point of 41.5 gr is asked about a label that names %s', (_, label, other) => {
  const written = ladder(['41', '41.5']);
  const ofPowders = withPowder({ charge: '41.5' });
  // The charge stands in the point's value in one step and in the point's `powder` in the other;
  // the label has to be checked in both.
  for (const step of [written, ofPowders]) {
    const testPoints = step.testPoints.map((each, i) => (i === 1 ? { ...each, label } : each));
    const { plan, revision } = createReadyPlan([{ ...step, testPoints }]);
    const state = editingStateOf(plan, revision);
    const found = measuredFields(state).flatMap(
      (field) => judgeField(field, field.load(state), state, false)?.message ?? [],
    );
    const asked = `“${other}” is written here, and these rounds have 41.5 gr.`;
    expect(found).toEqual(other ? [expect.stringContaining(asked)] : []);
  }
});

// 48 gr is 1.17 times the start of 41 gr and 54 gr is 1.32 times, hence 17 % and 32 %. At 45 gr
// the distance is about 10 %, and nothing is asked.
test.each([
  ['45', []],
  ['48', ['48 gr is 17 % above the published start of 41 gr']],
  ['54', ['54 gr is 32 % above the published start of 41 gr']],
])('a published maximum of %s gr is held to its start, also that of another powder', (maximum, expected) => {
  const limits = { publishedStartCharge: charge('41'), publishedMaxCharge: charge(maximum) };
  const ofPowder = withPowder({ charge: '41', publishedStartCharge: '41', publishedMaxCharge: maximum });
  // The same pair of limits is tried in the plan's safety envelope and then in the powder data of
  // a single point.
  for (const [step, envelope] of [
    [ladder(['41']), limits],
    [ofPowder, {}],
  ] as const) {
    const { plan, revision } = createReadyPlan([step]);
    const state = editingStateOf(plan, {
      ...revision,
      safetyEnvelope: { ...revision.safetyEnvelope, ...envelope },
    });
    // The state that is judged against is a parameter, so that the same fields can be judged with
    // and without an earlier plan.
    const foundIn = (seen: object) =>
      measuredFields(state).flatMap(
        (field) => judgeField(field, field.load(state), seen, false)?.message ?? [],
      );
    expect(foundIn(state)).toEqual(expected.map((text) => expect.stringContaining(text)));
    // An earlier plan says it, too.
    expect(foundIn({ ...state, limitsBefore: [limits] })).toEqual([]);
  }
});

// 4.28 with its point one place further right is 42.8, which is above the start of 38 gr again.
test('a published maximum below its start has lost its point', () => {
  const { plan, revision } = createReadyPlan([ladder(['41'])]);
  const limits = { publishedStartCharge: charge('38'), publishedMaxCharge: charge('4.28') };
  const state = editingStateOf(plan, {
    ...revision,
    safetyEnvelope: { ...revision.safetyEnvelope, ...limits },
  });
  const asked = measuredFields(state).flatMap(
    (field) => judgeField(field, field.load(state), state, false) ?? [],
  );
  const message = '4.28 gr is less than the published start of 38 gr. Is the point in its place?';
  // Other questions may stand beside this one, so the list is searched for it and not compared as
  // a whole.
  expect(asked).toContainEqual(expect.objectContaining({ message, instead: '42.8' }));
});

// An exact repeat takes at least two runs, so a minimum of one contradicts it and 2 is offered.
// Without the repeat, or with two runs already, the rule agrees with itself.
test.each([
  [1, true, 1],
  [1, false, 0],
  [2, true, 0],
])('a rule that needs %s run and a repeat (%s) is asked about %s time', (runs, requireExactRepeat, times) => {
  const step = ladder(['41']);
  const rule = {
    strategy: 'group_precision_threshold',
    minimumCompatibleRuns: runs,
    requireExactRepeat,
  } as const;
  const { plan, revision } = createReadyPlan([{ ...step, analysisRule: { ...step.analysisRule, ...rule } }]);
  const state = editingStateOf(plan, revision);
  const found = measuredFields(state).flatMap(
    (field) => judgeField(field, field.load(state), state, false)?.instead ?? [],
  );
  expect(found).toEqual(Array(times).fill('2'));
});

test('what was only called a powder by mistake, and another powder’s name, are asked about', () => {
  const step = ladder(['Harrier'], { variable: 'powder' });
  const { plan, revision } = createReadyPlan([step]);
  const named = chooseChargePlace(step.id, 'points')(editingStateOf(plan, revision));
  // Changes the values after the charge place was chosen, while the rounds keep Harrier as their
  // powder. So “N 150” is another powder than the one loaded, and “Calm” is no powder name at all.
  const askedOf = (value: string) => {
    const testPoints = named.steps[0]!.testPoints.map((point) => ({ ...point, value }));
    const state = { ...named, steps: [{ ...named.steps[0]!, testPoints }] };
    return measuredFields(state).flatMap(
      (field) => judgeField(field, field.load(state), state, false)?.message ?? [],
    );
  };
  expect(askedOf('Harrier')).toContain('“Harrier” is what this point compares. Is it a powder?');
  expect(askedOf('Calm')).toEqual([]);
  expect(askedOf('N 150')).toEqual([
    expect.stringMatching(/^“.*N 150” is written here, and these rounds have Harrier\./),
  ]);
});

// Choosing `values` and then `points` must lead back to what was typed. “42.0 / 71.0” holds two
// numbers and would be the first to suffer if the way back rebuilt the texts from numbers.
test('that a step’s values are its charges can be taken back', () => {
  const { testPoints, ...varied } = ladder(['42.0 / 71.0', '42.6'], {
    variable: 'custom',
    customVariable: 'Both',
  });
  // Puts the unit `count` on the point and on its quantity alike; a point without a quantity keeps
  // null.
  const counted = (point: DevelopmentTestPoint) => ({
    ...point,
    unit: 'count',
    quantity: point.quantity && { ...point.quantity, unit: 'count' },
  });
  const step = { ...varied, testPoints: testPoints.map(counted) };
  const { plan, revision } = createReadyPlan([step]);
  const before = editingStateOf(plan, revision);
  const asCharges = chooseChargePlace(step.id, 'values')(before);
  expect(asCharges.steps[0]).toMatchObject({ variable: 'powder_charge_grains' });
  const [back] = chooseChargePlace(step.id, 'points')(asCharges).steps;
  expect(back).toMatchObject({ variable: 'custom', hasOwnCharges: true });
  // Just these three members have to survive the round trip; the step itself comes back with
  // `hasOwnCharges` set.
  const told = ({ value, unit, quantity }: DevelopmentTestPoint) => [value, unit, quantity];
  expect(back!.testPoints.map(told)).toEqual(before.steps[0]!.testPoints.map(told));
});

// Both names begin with the same maker; the word they share must not make one point look as if it
// named the powder of the other.
test('a step that compares powders of one maker asks nothing about their names', () => {
  const step = ladder(['Kestrel N 140', 'Kestrel N 150'], { variable: 'powder' });
  const { plan, revision } = createReadyPlan([step]);
  const state = editingStateOf(plan, revision);
  const found = measuredFields(state).flatMap(
    (field) => judgeField(field, field.load(state), state, false)?.message ?? [],
  );
  expect(found).toEqual([]);
});

// An old powder's name is replaced in whatever case it was typed, and the text around it stays,
// comma included. There is no offer when the name already holds the new powder, holds no powder,
// or when the powder is still the one named.
test.each([
  ['Kestrel spring', 'Harrier', 'Harrier spring'],
  ['kestrel, spring', 'Harrier', 'Harrier, spring'],
  ['Kestrel or Harrier', 'Harrier', null],
  ['Spring', 'Harrier', null],
  ['Kestrel spring', 'Kestrel', null],
])(
  'a plan and a step called “%s” that now have %s are offered the name “%s”',
  (name, powderName, offered) => {
    const { plan, revision } = createReadyPlan([ladder(['41', '41.5'], { name })]);
    const fixedRecipe = { ...revision.fixedRecipe, powderManufacturer: '', powderName };
    const state = editingStateOf(plan, { ...revision, title: name, fixedRecipe });
    // `everPlanned` is what makes “Kestrel” known as a powder that was used before, as the recipe
    // now holds just the new name.
    const seen = { ...state, everPlanned: ['Kestrel', powderName] };
    const found = measuredFields(state).flatMap(
      (field) => judgeField(field, field.load(state), seen, false) ?? [],
    );
    // Two offers, one for the title of the plan and one for the name of its step, since both were
    // given the same text.
    expect(found.map(({ instead }) => instead)).toEqual(offered ? [offered, offered] : []);
  },
);

test.each([
  ['jump_thousandths_in', ['0.5', '0.9'], 'ALL IN MM', ['0.5 mm', '0.9 mm']],
  ['powder_charge_grains', ['2.7', '2.8'], 'ALL IN GRAMS', ['41.67 gr', '43.21 gr']],
] as const)('one answer says of a whole ladder what it is, and no letter typed there does: %s', (...row) => {
  const [variable, typed, answer, expected] = row;
  const step = ladder([...typed], { variable });
  const { plan, revision } = createReadyPlan([step]);
  const state = editingStateOf(plan, revision);
  const { value } = pointFields(step, 'point-1', 1);
  expect(judgeField(value, value.load(state), state, false)?.answer?.label).toBe(answer);
  // Enters a text at the first point and reads the whole ladder, to show what the entry did to the
  // points beside it.
  const toldIn = (text: string) => {
    const [first] = value.enter(text)(state).steps;
    return first!.testPoints.map((point) => `${point.value} ${point.unit}`);
  };
  expect(toldIn(answer)).toEqual(expected);
  // A bare “g” or “mm” typed at the first point is not the answer: the second point has to stay as
  // it is when the first one's own number is entered again.
  for (const letters of ['g', 'mm']) expect(toldIn(letters)[1]).toBe(toldIn(typed[0])[1]);
});
