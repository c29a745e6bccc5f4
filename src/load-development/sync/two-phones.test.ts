import { expect, test } from 'vitest';
import type { FixedRecipe } from '../model/records/plan-types';
import { type OwnerPhone, openOwnerPair, UNNOTICED } from './testing/owner-pair';

const PATIENTLY = 30_000;

type Entries = Parameters<Awaited<ReturnType<typeof openOwnerPair>>['here']['type']>;

const both: Entries = [{ '0.groupSizeMm': '12', '0.notes': 'Calm', '0.actualShotsFired': '6' }];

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
    name: 'another value of the same group',
    here: [{ '1.groupSizeMm': '13' }],
    there: [{ '1.meanRadiusMm': '4' }],
    point: {},
  },
])(
  'whoever corrects $name on two phones is asked nothing',
  async ({ here, there, point }) => {
    const pair = await openOwnerPair();
    await pair.here.type(...both);
    expect(await pair.settle()).toEqual(UNNOTICED);
    await pair.here.type(...here);
    await pair.there.type(...there);
    expect(await pair.settle()).toEqual(UNNOTICED);
    expect(pair.there.records().runs[0]!.results[0]).toMatchObject(point);
  },
  PATIENTLY,
);

test(
  'what was done here for good stays, though another phone had it and took it back',
  async () => {
    const pair = await openOwnerPair();
    const entered: Record<string, string>[] = [
      { status: 'at_range' },
      { status: 'planned' },
      { notes: 'Gusts' },
    ];
    for (const texts of entered) {
      await pair.here.type(texts);
    }
    await pair.here.synchronise('keep_local');
    await pair.there.type({ status: 'at_range' });
    expect(await pair.settle()).toEqual(UNNOTICED);
    expect(pair.here.records().runs[0]).toMatchObject({ status: 'at_range', notes: 'Gusts' });
  },
  PATIENTLY,
);

test(
  'both may hide the same plan',
  async () => {
    const pair = await openOwnerPair();
    for (const phone of [pair.here, pair.there]) await phone.does.hidePlan(phone.openPlan().plan);
    expect(await pair.settle()).toEqual(UNNOTICED);
  },
  PATIENTLY,
);

/** Saves the plan that often, each time with more of the recipe. */
async function revise({ openPlan, does }: OwnerPhone, ...saves: Partial<FixedRecipe>[]): Promise<void> {
  for (const members of saves) {
    const { fixedRecipe } = openPlan().revision;
    await does.commitRevision(
      { fixedRecipe: { ...fixedRecipe, ...members } },
      `Saved ${Object.keys(members)}`,
    );
  }
}

const [brass, lot] = [{ brass: 'Once fired' }, { powderLot: '7' }];

test.each<{ name: string; here: Partial<FixedRecipe>[]; there: Partial<FixedRecipe>[] }>([
  { name: 'at once', here: [{ ...brass, ...lot }], there: [{ ...brass, ...lot }] },
  { name: 'step by step here', here: [brass, lot], there: [{ ...brass, ...lot }] },
  { name: 'step by step there', here: [{ ...brass, ...lot }], there: [brass, lot] },
])(
  'whoever makes the same change of a plan on two phones, $name, is asked nothing',
  async (edits) => {
    const { here, there, settle } = await openOwnerPair();
    await revise(here, ...edits.here);
    await revise(there, ...edits.there);
    await there.does.changePlanStatus('active');
    await here.synchronise('keep_local');
    await there.synchronise('keep_local');
    // Without having heard of the other one.
    await revise(here, { primerLot: '12' });
    expect(await settle()).toEqual(UNNOTICED);
    expect(there.openPlan()).toMatchObject({
      plan: { status: 'active' },
      revision: { fixedRecipe: { ...brass, ...lot, primerLot: '12' } },
    });
  },
  PATIENTLY,
);
