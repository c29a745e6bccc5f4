import { expect, test } from 'vitest';
import { notedOfCharge } from '../../records/charges/charge-doubts';
import { NOTHING_KNOWN } from '../../records/charges/known-charge';
import type { LoadProfile } from '../../records/record-types';
import { storedBatchFromRecord } from '../../reloading/batch/batch-row';
import { notedBefore } from '../../reloading/batch/noted-before';
import { newBatch } from '../../reloading/testing/batches';
import { household, MINUTE, type Owned } from './testing/household';
import { FAIR, OFFLINE } from './testing/weather';

const LOAD = {
  ...{ name: 'Oma 150', cartridge: '.308 Winchester', bullet: 'Fielding 150', bulletWeightGrains: 150 },
  ...{ powder: 'Rotpulver 3', powderChargeGrains: 43, muzzleVelocityFps: 2800, dragModel: 'G7', bcG7: 0.2 },
};
const SIGNS = 'heavy bolt lift, flat primers';

/** What two phones are told while they load by what both have made of one load. */
async function loadedBy(one: object, other: object, [first, second]: readonly ['a' | 'b', 'a' | 'b']) {
  const { world, buy } = household();
  const phones = { a: buy('a'), b: buy('b') };
  const { a, b } = phones;
  a.put('load', 'x', LOAD);
  await world.pass(3000);
  await b.sync();
  for (const { phone } of [a, b]) phone.weather = OFFLINE;
  phones[first].put('load', 'x', first === 'a' ? one : other);
  await world.pass(12_000);
  phones[second].put('load', 'x', second === 'a' ? one : other);
  for (const phone of [b, a, b]) {
    phone.phone.weather = FAIR;
    await phone.sync();
  }
  await world.pass(MINUTE);
  const heardAt = (grains: number) =>
    [a, b].map(({ document, find }) => {
      const { id: _, ...load } = find('load', 'x') as unknown as LoadProfile;
      const remarks = notedBefore({ ...load, powderChargeGrains: grains }, document());
      return notedOfCharge(grains, { ...NOTHING_KNOWN, remarks }).pressing.join();
    });
  return { a, b, heardAt, told: [a, b].map(({ document }) => document().overruledEdits) };
}

test.each([
  ['a', 'b'],
  ['b', 'a'],
] as const)(
  'a pressure sign stays with the charge at which it came, though another phone changes that: %s, then %s',
  async (...order) => {
    const { a, b, heardAt, told } = await loadedBy({ notes: SIGNS }, { powderChargeGrains: 45 }, order);
    const sign = `At 43 gr you noted: “${SIGNS}” (Oma 150)`;
    for (const grains of [43, 44, 45]) expect(heardAt(grains)).toEqual([sign, sign]);
    expect(heardAt(42)).toEqual(['', '']);
    const news = `“Oma 150” was changed on two phones. One noted “${SIGNS}” at 43 gr Rotpulver 3, the other one made it 45 gr Rotpulver 3.`;
    expect(told).toEqual([[news], [news]]);

    // Nor does it move with the next charge, or when somebody adds to it.
    a.put('load', 'x', { powderChargeGrains: 42 });
    a.put('load', 'x', { notes: `${SIGNS}!\nclean` });
    await a.sync();
    await b.sync();
    expect(heardAt(43)).toEqual([sign.replace(SIGNS, `${SIGNS}!`), sign.replace(SIGNS, `${SIGNS}!`)]);
    expect(heardAt(42)).toEqual(['', '']);
    expect(b.document().overruledEdits).toEqual([news]);
  },
);

test('so it does at a box', async () => {
  const { world, buy } = household();
  const [a, b] = [buy('a'), buy('b')];
  const box = newBatch({ id: 'box', loadId: 'x', lot: 'JAN-B', powderChargeGrains: 41.8, notes: '' });
  const save = (one: Owned, change: Partial<typeof box>) =>
    one.put('reloadBatch', box.id, storedBatchFromRecord({ ...box, ...change }));
  a.put('load', 'x', { ...LOAD, powderChargeGrains: 40 });
  save(a, {});
  await world.pass(3000);
  await b.sync();
  for (const { phone } of [a, b]) phone.weather = OFFLINE;
  save(a, { notes: 'ejector marks on 3' });
  await world.pass(12_000);
  save(b, { powderChargeGrains: 42.4 });
  for (const one of [b, a, b]) {
    one.phone.weather = FAIR;
    await one.sync();
  }
  for (const { document, find } of [a, b]) {
    const { id: _, ...load } = find('load', 'x') as unknown as LoadProfile;
    expect(notedBefore(load, document())).toMatchObject([{ grains: 41.8, note: 'ejector marks on 3' }]);
    expect(document().overruledEdits).toEqual([
      '“JAN-B” was changed on two phones. One noted “ejector marks on 3” at 41.8 gr, the other one made it 42.4 gr.',
    ]);
  }
});
