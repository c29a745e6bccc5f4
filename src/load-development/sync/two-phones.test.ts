/*
 * Lets two phones of one owner change the same runs and plans apart from each other, then settles
 * them and looks at what was asked and what both hold. Most cases expect UNNOTICED, which means
 * that the changes fit together without a choice; different powders in one plan are the case that
 * has to raise a question. Edits made before a phone synchronises are made without knowledge of
 * the other one, so the order of typing, synchronising and settling is what each test is about.
 */
import { expect, test } from 'vitest';
import type { RevisionPatch } from '../model/plans/plans';
import type { FixedRecipe } from '../model/records/plan-types';
import { typedTwice } from '../run-editor/typed-twice';
import { type OwnerPhone, openOwnerPair, UNNOTICED } from './testing/owner-pair';

/**
 * The arguments of one call of type: first the texts by field, then, where given, the velocities
 * by the position of the test point, counted from 0.
 */
type Entries = Parameters<Awaited<ReturnType<typeof openOwnerPair>>['here']['type']>;

/**
 * The values that both phones start from in the table below. '0.' stands for the first test point.
 */
const both: Entries = [{ '0.groupSizeMm': '12', '0.notes': 'Calm', '0.actualShotsFired': '6' }];

// A row gives one call of type for each phone and what the first point must then hold. In the
// first row the group becomes 13 here while the note changes there, and both must be found
// together. An empty point matches anything, so those rows only check that nothing was asked.
test.each<{ name: string; here: Entries; there: Entries; point: object }>([
  {
    name: 'the group and the note of one point',
    here: [{ '0.groupSizeMm': '13' }],
    there: [{ '0.notes': 'Last shot called' }],
    point: { groupSizeMm: 13, notes: 'Last shot called' },
  },
  {
    name: 'a mean radius and the note of one point',
    here: [{ '0.meanRadiusMm': '4' }],
    there: [{ '0.notes': 'Last shot called' }],
    point: { groupSizeMm: 12, meanRadiusMm: 4, notes: 'Last shot called' },
  },
  {
    name: 'the shots fired at two points',
    here: [{ '0.actualShotsFired': '5' }],
    there: [{ '1.actualShotsFired': '4' }],
    point: { actualShotsFired: 5 },
  },
  {
    name: 'the shots fired, and their velocities',
    here: [{ '0.actualShotsFired': '5' }],
    there: [{}, { 0: '2700 2701 2702 2703 2704' }],
    point: { actualShotsFired: 5 },
  },
  {
    name: 'the shots fired, which were none',
    here: [{ '0.actualShotsFired': '' }],
    there: [{}],
    point: { actualShotsFired: 0 },
  },
  {
    name: 'a group that the other one has left alone',
    here: [{ '0.groupSizeMm': '13', '0.meanRadiusMm': '4' }],
    there: [{ '0.summaryAverageVelocityFps': '2700' }],
    point: { groupSizeMm: 13, meanRadiusMm: 4, summaryAverageVelocityFps: 2700 },
  },
  {
    name: 'a note, with a space behind it on one of them,',
    here: [{ notes: 'Gusts' }],
    there: [{ notes: 'Gusts ' }],
    point: {},
  },
  {
    name: 'another value of the same group',
    here: [{ '1.groupSizeMm': '13' }],
    there: [{ '1.meanRadiusMm': '4' }],
    point: {},
  },
])('whoever corrects $name on two phones is asked nothing', async ({ here, there, point }) => {
  const pair = await openOwnerPair();
  await pair.here.type(...both);
  // Settling first gives both phones the same values to correct. Without it, the later entries
  // would compete with the first ones, too.
  expect(await pair.settle()).toEqual(UNNOTICED);
  await pair.here.type(...here);
  await pair.there.type(...there);
  expect(await pair.settle()).toEqual(UNNOTICED);
  // Read on the other phone, so what was typed here must have travelled.
  expect(pair.there.records().runs[0]!.results[0]).toMatchObject(point);
});

// The status goes to at_range and back to planned here, while the other phone sets at_range on its
// own. That later at_range has to stand, and the note with it.
test('what was done here for good stays, though another phone had it and took it back', async () => {
  const pair = await openOwnerPair();
  const entered: Record<string, string>[] = [
    { status: 'at_range' },
    { status: 'planned' },
    { notes: 'Gusts' },
  ];
  // One call for each entry, so that going there and back are separate changes instead of one that
  // ends where it began.
  for (const texts of entered) {
    await pair.here.type(texts);
  }
  // Only this phone synchronises now: the other one types its status before it has heard of
  // planned.
  await pair.here.synchronise('keep_local');
  await pair.there.type({ status: 'at_range' });
  expect(await pair.settle()).toEqual(UNNOTICED);
  expect(pair.here.records().runs[0]).toMatchObject({ status: 'at_range', notes: 'Gusts' });
});

test('both may hide the same plan', async () => {
  const pair = await openOwnerPair();
  for (const phone of [pair.here, pair.there]) await phone.does.hidePlan(phone.openPlan().plan);
  expect(await pair.settle()).toEqual(UNNOTICED);
});

/**
 * Lays the given parts over the recipe of the current revision, so a patch with only brass keeps
 * the other components. The revision is read anew at each call: BRASS and then LOT ends with both.
 */
async function revise({ openPlan, does }: OwnerPhone, { fixedRecipe, ...patch }: RevisionPatch) {
  const { revision } = openPlan();
  const recipe = { ...revision.fixedRecipe, ...fixedRecipe };
  await does.commitRevision({ ...patch, fixedRecipe: recipe }, 'Changed on this phone');
}

/**
 * Two parts that don't overlap, so one revision with both and two revisions with one each end in
 * the same recipe.
 */
const [BRASS, LOT] = [{ brass: 'Once fired' }, { powderLot: '7' }];

test.each<{ name: string; here: Partial<FixedRecipe>[]; there: Partial<FixedRecipe>[] }>([
  { name: 'at once', here: [{ ...BRASS, ...LOT }], there: [{ ...BRASS, ...LOT }] },
  { name: 'step by step here', here: [BRASS, LOT], there: [{ ...BRASS, ...LOT }] },
  { name: 'step by step there', here: [{ ...BRASS, ...LOT }], there: [BRASS, LOT] },
])('whoever changes a plan in the same way on two phones, $name, is asked nothing', async (edits) => {
  const { here, there, settle } = await openOwnerPair();
  for (const fixedRecipe of edits.here) await revise(here, { fixedRecipe });
  for (const fixedRecipe of edits.there) await revise(there, { fixedRecipe });
  // A change that only the other phone makes, to show that it survives beside the equal revisions.
  await there.does.changePlanStatus('active');
  await here.synchronise('keep_local');
  await there.synchronise('keep_local');
  // Without having heard of the other one.
  await revise(here, { fixedRecipe: { primerLot: '12' } });
  expect(await settle()).toEqual(UNNOTICED);
  // The status comes from there and the primer lot from here, on top of the recipe that both have
  // written.
  expect(there.openPlan()).toMatchObject({
    plan: { status: 'active' },
    revision: { fixedRecipe: { ...BRASS, ...LOT, primerLot: '12' } },
  });
});

const [ONE, OTHER] = [{ fixedRecipe: { powderName: 'N 140' } }, { fixedRecipe: { powderName: 'N 160' } }];

// In the second row this phone goes from N 140 on to N 160 while the other one stays at N 140.
// That N 140 also occurs in this phone's past must not settle the matter.
test.each<{ name: string; here: RevisionPatch[]; there: RevisionPatch[] }>([
  { name: 'on two phones', here: [ONE], there: [OTHER] },
  { name: 'on two phones, one of which has tried both,', here: [ONE, OTHER], there: [ONE] },
])('whoever gives one plan different powders $name chooses', async ({ here, there }) => {
  const pair = await openOwnerPair();
  for (const patch of here) await revise(pair.here, patch);
  for (const patch of there) await revise(pair.there, patch);
  expect((await pair.settle()).asked).not.toEqual([]);
});

test('of two equal revisions the one that is loaded already stays current', async () => {
  const { here, there, settle } = await openOwnerPair();
  for (const phone of [here, there]) await revise(phone, { fixedRecipe: BRASS });
  const { revision } = there.openPlan();
  // The run hangs on a step of the other phone's own revision, so this one has to give up its
  // equal revision for that id.
  await there.does.createRun(revision.steps[0]!.id);
  expect(await settle()).toEqual(UNNOTICED);
  expect(here.openPlan().revision.id).toBe(revision.id);
});

test('whoever goes back to an earlier version of a plan has changed it', async () => {
  const { here, there, settle } = await openOwnerPair();
  await revise(here, { fixedRecipe: BRASS });
  await revise(here, { fixedRecipe: { brass: '' } });
  // Compared by id below: a recipe that is back at earlier words wouldn't show whether the last
  // revision has arrived.
  const { revision } = here.openPlan();
  there.openPlan();
  await there.does.changePlanStatus('active');
  expect(await settle()).toEqual(UNNOTICED);
  expect(there.openPlan()).toMatchObject({ plan: { status: 'active' }, revision: { id: revision.id } });
});

test('shots that both phones have typed are told as such, until their owner says what was fired', async () => {
  const { here, there, settle } = await openOwnerPair();
  // The first point shares 2700 and 2710 but not the third shot; the second shares its only one.
  await here.type({}, { 0: '2700 2710 2720', 1: '2740' });
  await there.type({}, { 0: '2700 2710 2725', 1: '2740' });
  await settle();
  // Gives the place, counted from 1, followed by the velocities typed again.
  const told = (phone: OwnerPhone) =>
    typedTwice(phone.openRun().run, phone.records().dispositions).map(({ place, again }) => [
      place,
      ...again.map(({ velocityFps }) => velocityFps),
    ]);
  expect([told(here), told(there)]).toEqual(
    Array(2).fill([
      [1, 2700, 2710],
      [2, 2740],
    ]),
  );
  // Only this phone decides: the first pair is taken off its point, the second stays as shots
  // really fired.
  const [first, second] = typedTwice(here.openRun().run, here.records().dispositions);
  const ids = ({ again }: typeof first & object) => again.map(({ id }) => id);
  await here.does.moveShots(ids(first!), null);
  await here.does.keepShots(ids(second!));
  await settle();
  expect([told(here), told(there)]).toEqual([[], []]);
  // Three and three shots make 6, less the 2 moved away leaves 4; both 2740s are kept, which makes
  // 2; the third point had none.
  expect(there.openRun().run.results.map(({ actualShotsFired }) => actualShotsFired)).toEqual([4, 2, 0]);
});
