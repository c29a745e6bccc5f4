import { expect, test } from 'vitest';
import type { PersonalItemKind } from '../../document/items/kinds';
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
  ['load', LOAD, { bcG7: 0.26 }, { muzzleVelocityFps: 2765, powderChargeGrains: 42.3 }],
  ['load', LOAD, { muzzleVelocityFps: 2765, powderChargeGrains: 42.3 }, { muzzleVelocityFps: 2754 }],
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
    await world.pass(12_000);
    b.put(kind, 'x', later);
    const order = first === 'earlier' ? [a, b] : [b, a];
    for (const one of [...order, ...order]) {
      one.phone.weather = FAIR;
      await one.sync();
    }
    await world.pass(MINUTE);
    for (const one of [a, b]) expect(one.find(kind, 'x')).toMatchObject({ ...known, ...later });
  }
});

test('a velocity that another phone measures later brings back no charge that was lowered meanwhile', async () => {
  const { world, buy } = household();
  const [a, b] = [buy('a'), buy('b')];
  a.put('load', 'x', LOAD);
  await world.pass(3000);
  await b.sync();
  b.phone.weather = OFFLINE;
  const lowered = { powderChargeGrains: 41.5, muzzleVelocityFps: 2712 };
  a.put('load', 'x', lowered);
  await world.pass(MINUTE);
  b.put('load', 'x', { muzzleVelocityFps: 2754 });
  b.phone.weather = FAIR;
  for (const one of [b, a]) await one.sync();
  for (const one of [a, b]) expect(one.find('load', 'x')).toMatchObject(lowered);
});
