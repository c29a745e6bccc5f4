import { expect, test } from 'vitest';
import { exampleLoad, exampleRifle } from '../../ballistics/testing/firing-solution-examples';
import { tracedSessions } from '../../chronograph/testing/traced-series';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { isOfThisBarrel } from '../../records/rifle/barrel';
import { saidOfThisBarrel } from '../../records/rifle/said-since';
import { otherRecipeOf } from '../../records/rounds/former-recipes';
import { HOUR, household, MINUTE, type Owned } from './testing/household';
import { FAIR, OFFLINE } from './testing/weather';

const HAD = { powderChargeGrains: 41.5 };

/** Two phones that hold the same load, and have no reception from now on. */
async function apart() {
  const { buy, world } = household();
  const [a, b] = [buy('a'), buy('b')];
  a.put('rifle', exampleRifle.id, exampleRifle);
  a.put('load', exampleLoad.id, { ...exampleLoad, ...HAD });
  await world.pass(HOUR);
  await b.sync();
  for (const { phone } of [a, b]) phone.weather = OFFLINE;
  async function meet() {
    await world.pass(MINUTE);
    for (const { phone } of [a, b]) phone.weather = FAIR;
    for (const one of [a, b, a]) await one.sync();
  }
  return { a, b, world, meet };
}

/** Saves rounds that the chronograph has just measured. */
function measure({ app, edit }: Owned, id: string): void {
  const [session] = tracedSessions(app.documents.latest(), [exampleLoad.id], app.nowIso());
  edit((document) => ({
    ...document,
    chronographSessions: [{ ...session!, id }, ...document.chronographSessions],
  }));
}

/** Which charge the rounds of a session had, where that isn't the one of now. */
function otherCharge(one: Owned, id: string): number | undefined {
  const session = one.document().chronographSessions.find((each) => each.id === id)!;
  return otherRecipeOf(one.find('load', exampleLoad.id) as unknown as LoadProfile, session)
    ?.powderChargeGrains;
}

test.each<[how: string, charges: { a?: number; b?: number }, stands: number, ofA?: number, ofB?: number]>([
  ['only one has changed the charge', { a: 42.5 }, 42.5, undefined, 41.5],
  ['both have', { a: 42.5, b: 40.5 }, 40.5, 42.5, undefined],
])(
  'measured rounds keep the charge that their own phone knew of: %s',
  async (_, charges, stands, ofA, ofB) => {
    const { a, b, world, meet } = await apart();
    for (const [one, powderChargeGrains] of [
      [a, charges.a],
      [b, charges.b],
    ] as const) {
      await world.pass(MINUTE);
      if (powderChargeGrains) one.put('load', exampleLoad.id, { powderChargeGrains });
    }
    await world.pass(MINUTE);
    measure(a, 'of a');
    measure(b, 'of b');
    await meet();
    for (const one of [a, b]) {
      expect(one.find('load', exampleLoad.id)).toMatchObject({ powderChargeGrains: stands });
      expect([otherCharge(one, 'of a'), otherCharge(one, 'of b')]).toEqual([ofA, ofB]);
    }
  },
);

test('rounds that a phone measured which hadn’t heard of a new barrel are of the former one, until their owner says otherwise', async () => {
  const { a, b, world, meet } = await apart();
  a.put('rifle', exampleRifle.id, { barrelLengthMm: exampleRifle.barrelLengthMm - 60 });
  await world.pass(HOUR);
  measure(a, 'of a');
  measure(b, 'of b');
  await meet();
  const rifleOf = (one: Owned) => one.find('rifle', exampleRifle.id) as unknown as RifleProfile;
  const sessionOf = (one: Owned, id: string) =>
    one.document().chronographSessions.find((each) => each.id === id)!;
  // The file leaves their day open.
  const mayBeOfNow = (one: Owned) =>
    ['of a', 'of b'].map((id) => isOfThisBarrel(rifleOf(one), sessionOf(one, id)) !== false);
  expect([a, b].map(mayBeOfNow)).toEqual([
    [true, false],
    [true, false],
  ]);
  a.edit(saidOfThisBarrel(rifleOf(a), sessionOf(a, 'of b'))!);
  await a.sync();
  await b.sync();
  expect([a, b].map(mayBeOfNow)).toEqual([
    [true, true],
    [true, true],
  ]);
});
