import { expect, test } from 'vitest';
import type { LocalData } from '../../document/local-data';
import { componentSaving } from '../../records/forms/component-form';
import { overruledText } from '../../records/join/replaced-values';
import { settleLoads } from '../../records/rifle/settle-loads';
import { createReloadRecordBatch } from '../../reloading/batch/create-batch';
import { withRecordBatch } from '../../reloading/batch/stored-batches';
import { household, MINUTE, type Owned } from './testing/household';
import { FAIR, OFFLINE } from './testing/weather';

const LOAD = {
  ...{ name: 'Winter', rifleId: 'r', cartridge: '6,5 Kudu', bullet: 'Karoo match', bulletWeightGrains: 155 },
  ...{ powder: 'Harrier 335', powderChargeGrains: 46, muzzleVelocityFps: 2940 },
  ...{ primer: 'Large', brass: 'Fielding', notes: '' },
};
const BATCH = {
  ...{ loadId: 'l', lot: 'B1', powder: LOAD.powder, bullet: LOAD.bullet, primer: LOAD.primer },
  ...{ bulletWeightGrains: 155, powderChargeGrains: 46, rounds: 20 },
};
const RENAMED = {
  bullet: 'Karoo Match 155',
  powder: 'Harrier H335',
  primer: 'Large Rifle',
  brass: 'Fielding Palma',
};
type Part = keyof typeof RENAMED;

const renamePart =
  (part: Part, name = RENAMED[part]) =>
  (document: LocalData): LocalData => {
    const form = componentSaving.formOf(document.components.find(({ id }) => id === part)!);
    return componentSaving.change({ ...form, name }, part, () => true)(document);
  };

/** Corrects the caliber, and says that it is the same one. */
function renameCartridge(document: LocalData): LocalData {
  const rifle = { ...document.rifles[0]!, caliber: '6.5 Kudu Long', updatedAt: new Date().toISOString() };
  let after = document;
  const dialogs = {
    show: ({ buttons }: { buttons?: { label: string; onPress?: () => void }[] }) =>
      buttons!.at(-1)!.onPress!(),
  };
  settleLoads(dialogs as never, document, rifle, (settled) => {
    const { loads, rifles } = settled(document);
    after = { ...document, loads, rifles: rifles.map((each) => ({ ...each, caliber: rifle.caliber })) };
  });
  return after;
}

/** Two phones without reception, which hold the same load and batch. */
async function parted() {
  const { world, buy } = household();
  const [a, b] = [buy('a'), buy('b')];
  a.put('rifle', 'r', { name: 'Rooi', caliber: LOAD.cartridge });
  for (const part of Object.keys(RENAMED) as Part[]) {
    a.put('component', part, {
      categoryCode: part === 'bullet' ? 'projectile' : part,
      name: LOAD[part],
      values: [],
    });
  }
  a.put('load', 'l', LOAD);
  a.put('reloadBatch', 'box', BATCH);
  await world.pass(3000);
  await b.sync();
  for (const { phone } of [a, b]) phone.weather = OFFLINE;
  return {
    ...{ world, a, b },
    async meet(first: Owned) {
      first.phone.weather = FAIR;
      await first.sync();
      for (const { phone } of [a, b]) phone.weather = FAIR;
      await world.pass(MINUTE);
      for (const one of [a, b, a]) await one.sync();
    },
  };
}

const told = ({ document }: Owned) =>
  document().overruledEdits.map((edit) => overruledText(document(), edit));

const TYPED = { powderChargeGrains: 46.4, muzzleVelocityFps: 2968 };
const WAYS = [...(Object.keys(RENAMED) as Part[]), 'cartridge' as const].flatMap((what) =>
  (['typed', 'renamed'] as const).flatMap((later) =>
    (['a', 'b'] as const).map((first) => [what, later, first] as const),
  ),
);

test.each(WAYS)(
  'a new name for the %s takes no place of what was typed on the other phone: %s later, %s online first',
  async (what, later, first) => {
    const { world, meet, ...phones } = await parted();
    const { a, b } = phones;
    const edits = [
      () => b.put('load', 'l', TYPED),
      () => a.edit(what === 'cartridge' ? renameCartridge : renamePart(what)),
    ];
    if (later === 'typed') edits.reverse();
    for (const edit of edits) {
      edit();
      await world.pass(MINUTE);
    }
    await meet(phones[first]);
    const name = what === 'cartridge' ? '6.5 Kudu Long' : RENAMED[what];
    for (const one of [a, b]) {
      expect(one.find('load', 'l')).toMatchObject({ ...LOAD, ...TYPED, [what]: name });
      expect(told(one)).toEqual([]);
    }
  },
);

test.each(['a', 'b'] as const)(
  'neither does it in a batch, of which no copy is made: %s online first',
  async (first) => {
    const { world, meet, ...phones } = await parted();
    const { a, b } = phones;
    b.put('reloadBatch', 'box', { powderChargeGrains: 46.4 });
    await world.pass(MINUTE);
    a.edit(renamePart('powder'));
    await world.pass(MINUTE);
    b.edit(renamePart('primer'));
    await meet(phones[first]);
    for (const one of [a, b]) {
      expect(one.document().reloadBatches).toMatchObject([
        { ...BATCH, powder: RENAMED.powder, primer: RENAMED.primer, powderChargeGrains: 46.4 },
      ]);
      expect(one.find('load', 'l')).toMatchObject({ powder: RENAMED.powder, primer: RENAMED.primer });
    }
  },
);

test('of two typed charges the lower one stands, whichever phone has renamed the powder', async () => {
  const { world, a, b, meet } = await parted();
  a.put('load', 'l', { powderChargeGrains: 45 });
  await world.pass(MINUTE);
  b.put('load', 'l', { powderChargeGrains: 46.4 });
  await world.pass(MINUTE);
  b.edit(renamePart('powder'));
  await meet(a);
  for (const one of [a, b]) {
    expect(one.find('load', 'l')).toMatchObject({ powder: RENAMED.powder, powderChargeGrains: 45 });
  }
  expect(told(b).join()).toContain('Charge: 45\u00a0gr stands now, not 46.4\u00a0gr.');
  expect(told(b).join()).not.toContain('Powder');
});

test('another name that a part got since stands, also where both phones have renamed it', async () => {
  const { world, a, b, meet } = await parted();
  a.edit(renamePart('powder'));
  a.edit(renamePart('powder', LOAD.powder));
  b.put('load', 'l', TYPED);
  await world.pass(MINUTE);
  b.edit(renamePart('powder', 'Harrier H 335'));
  await meet(a);
  for (const one of [a, b]) {
    expect(one.find('component', 'powder')).toMatchObject({ name: 'Harrier H 335' });
    expect(one.find('load', 'l')).toMatchObject({ ...TYPED, powder: 'Harrier H 335' });
  }
});

test('what the other phone has made of a part meanwhile goes by its new name, too', async () => {
  const { world, a, b, meet } = await parted();
  a.edit(renamePart('powder'));
  await world.pass(MINUTE);
  const componentAttachments = [{ role: 'powder', componentId: 'powder', attachedAt: '' }];
  b.put('load', 'next', { ...LOAD, name: 'Next', componentAttachments });
  const batch = { id: 'next box', loadId: 'l', loadedAt: '2026-01-10', lot: 'B2', notes: '' };
  b.edit((document) =>
    withRecordBatch(
      document,
      createReloadRecordBatch({ ...batch, intendedRoundCount: 20, powderChargeGrains: 46 }),
    ),
  );
  await meet(a);
  for (const one of [a, b]) {
    expect(one.find('load', 'next')).toMatchObject({ powder: RENAMED.powder });
    expect(one.find('reloadBatch', 'next box')).toMatchObject({ powder: RENAMED.powder });
  }
});
