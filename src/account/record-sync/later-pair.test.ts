/*
 * Runs two phones that change one record without knowing of each other, and checks what both hold
 * once they have synced. Values that depend on each other are taken together from one phone
 * instead of being mixed, while independent ones are joined. The scenarios follow one path: a
 * shares the record, b fetches it, both go offline and edit, then they come back in either order,
 * since the order of arrival must not decide the outcome.
 */
import { expect, test } from 'vitest';
import type { PersonalItemKind } from '../../document/items/kinds';
import { overruledText } from '../../records/join/replaced-values';
import { household, MINUTE } from './testing/household';
import { FAIR, OFFLINE } from './testing/weather';

const LOAD = {
  ...{ name: 'Match', cartridge: '.308 Winchester', bullet: 'Karoo 140', bulletWeightGrains: 140 },
  ...{ powder: 'S365', powderChargeGrains: 42, muzzleVelocityFps: 2740, muzzleVelocityTemperatureC: 15 },
  ...{ dragModel: 'G7', bcG7: 0.25 },
};
const RIFLE = {
  ...{ name: 'R', make: 'Veld', model: 'One', caliber: '6.5 Creedmoor' },
  ...{ barrelLengthMm: 600, twistInches: 8, scope: 'S', manualClickUnit: 'mil', manualClickValue: 0.1 },
};

test.each<[PersonalItemKind, known: object, earlier: object, later: object]>([
  ['load', LOAD, { muzzleVelocityFps: 2754 }, { muzzleVelocityFps: 2765, powderChargeGrains: 42.3 }],
  ['load', LOAD, { muzzleVelocityFps: 2754 }, { muzzleVelocityFps: 2765 }],
  ['load', LOAD, { muzzleVelocityFps: 2754 }, { muzzleVelocityFps: 2700, muzzleVelocityTemperatureC: 2 }],
  ['rifle', RIFLE, { manualClickValue: 0.05 }, { manualClickUnit: 'moa', manualClickValue: 0.25 }],
  ['rifle', RIFLE, { manualClickUnit: 'moa', manualClickValue: 0.25 }, { manualClickValue: 0.05 }],
  ['rifle', RIFLE, { twistInches: 7 }, { twistInches: 7.5, barrelLengthMm: 660 }],
  ['rifle', RIFLE, { model: 'Two' }, { make: 'Karoo', model: 'Three' }],
  [
    'equipmentSetting',
    { equipmentId: 'p', title: 'Die', value: '3', unit: 'turns' },
    { value: '4' },
    { value: '80', unit: 'mm' },
  ],
])('what goes together stands as it was saved last: %s', async (kind, known, earlier, later) => {
  for (const first of ['earlier', 'later']) {
    const { world, buy } = household();
    const [a, b] = [buy('a'), buy('b')];
    a.put(kind, 'x', known);
    await world.pass(3000);
    await b.sync();
    for (const { phone } of [a, b]) phone.weather = OFFLINE;
    a.put(kind, 'x', earlier);
    // The clock moves on between the edits, which makes b's the later one even when a reaches the
    // server last.
    await world.pass(12_000);
    b.put(kind, 'x', later);
    const order = first === 'earlier' ? [a, b] : [b, a];
    // Each phone syncs twice: the first to come back finds nothing of the other's until that one
    // has sent its edit.
    for (const one of [...order, ...order]) {
      one.phone.weather = FAIR;
      await one.sync();
    }
    await world.pass(MINUTE);
    for (const one of [a, b]) expect(one.find(kind, 'x')).toMatchObject({ ...known, ...later });
  }
});

const VELOCITY = { muzzleVelocityFps: 2754 };
const NEAR = { powderChargeGrains: 42.3 };
/**
 * Two grains above the 42 of LOAD, against 0.3 for NEAR: a velocity entered for the old charge
 * isn't kept beside it.
 */
const FAR = { powderChargeGrains: 44 };
const WITH_ITS_OWN = { ...NEAR, muzzleVelocityFps: 2765 };

/** Where something gives way, both phones tell its value; where both may stand, they ask whether they fit. */
test.each<[what: string, one: object, other: object, stands: object, told?: string]>([
  [
    'a velocity and a charge near its own',
    VELOCITY,
    NEAR,
    { ...VELOCITY, ...NEAR },
    'Is 2754\u00a0fps right for 42.3\u00a0gr?',
  ],
  ['a velocity and another charge', VELOCITY, FAR, FAR, 'now, not 2754\u00a0fps.'],
  ['a velocity and a charge with its own', VELOCITY, WITH_ITS_OWN, WITH_ITS_OWN, 'now, not 2754\u00a0fps.'],
  ['a velocity and a G7', VELOCITY, { bcG7: 0.26 }, { ...VELOCITY, bcG7: 0.26 }],
  ['a G7 and a charge', { bcG7: 0.26 }, FAR, { ...FAR, bcG7: 0.26 }],
  [
    'a G7 and another bullet',
    { bcG7: 0.26 },
    { bullet: 'Veld 150' },
    { bullet: 'Veld 150' },
    'now, not 0.26.',
  ],
])('of two phones’ corrections, %s, none is lost without a word', async (_, one, other, stands, tells) => {
  // Either edit may be the earlier one and either phone the first to sync: four runs for each row,
  // with one expected result.
  for (const [earlier, later] of [
    [one, other],
    [other, one],
  ])
    for (const first of ['earlier', 'later']) {
      const { world, buy } = household();
      const [a, b] = [buy('a'), buy('b')];
      a.put('load', 'x', LOAD);
      await world.pass(3000);
      await b.sync();
      for (const { phone } of [a, b]) phone.weather = OFFLINE;
      a.put('load', 'x', earlier!);
      await world.pass(MINUTE);
      b.put('load', 'x', later!);
      const order = first === 'earlier' ? [a, b] : [b, a];
      for (const phone of [...order, ...order]) {
        phone.phone.weather = FAIR;
        await phone.sync();
      }
      for (const { find, document } of [a, b]) {
        // What gave way falls back to LOAD: with 2754 fps against 44 gr, both phones hold 44 gr
        // and the 2740 fps from before.
        expect(find('load', 'x')).toMatchObject({ ...LOAD, ...stands });
        const told = document().overruledEdits.map((edit) => overruledText(document(), edit));
        expect(told).toEqual(tells ? [expect.stringContaining(tells)] : []);
      }
    }
});

/** Taking an applied value back, or applying it again, says what the record has said before. */
test.each<[what: string, before: object, applied: object, earlier: object, later: object, stands?: object]>([
  [
    'velocity',
    { muzzleVelocityFps: 2725 },
    { muzzleVelocityFps: 2699.1 },
    VELOCITY,
    { muzzleVelocityFps: 2725 },
  ],
  ['G7', { bcG7: 0.25 }, { bcG7: 0.255 }, { bcG7: 0.26 }, { bcG7: 0.25 }],
  ['charge', { powderChargeGrains: 42 }, NEAR, { powderChargeGrains: 42.6 }, { powderChargeGrains: 42 }],
  [
    'G7 beside a velocity',
    { bcG7: 0.25 },
    { bcG7: 0.255 },
    { bcG7: 0.25 },
    VELOCITY,
    { ...VELOCITY, bcG7: 0.25 },
  ],
])('a former %s that comes back later is a change like any other', async (...test) => {
  // Without a sixth entry in the row, the later edit is what must stand.
  const [, before, applied, earlier, later, stands = later] = test;
  for (const first of ['earlier', 'later']) {
    const { world, buy } = household();
    const [a, b] = [buy('a'), buy('b')];
    a.put('load', 'x', { ...LOAD, ...before });
    await world.pass(3000);
    await b.sync();
    // Both phones have to hold the applied value before they part, so that b's edit returns to an
    // older one. For the velocity that is 2725, then 2699.1, then 2754 on a against 2725 on b, and
    // 2725 must win although the record held it before.
    a.put('load', 'x', applied);
    await world.pass(3000);
    await b.sync();
    for (const { phone } of [a, b]) phone.weather = OFFLINE;
    a.put('load', 'x', earlier);
    await world.pass(12_000);
    b.put('load', 'x', later);
    const order = first === 'earlier' ? [a, b] : [b, a];
    for (const one of [...order, ...order]) {
      one.phone.weather = FAIR;
      await one.sync();
    }
    for (const { find } of [a, b]) expect(find('load', 'x')).toMatchObject(stands);
  }
});
