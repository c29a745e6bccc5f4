import { expect, test } from 'vitest';
import type { LocalData } from '../../document/local-data';
import type { DialogRequest } from '../../platform/dialogs';
import { loadSaving } from '../../records/forms/load-saving';
import { editReloadBatchRow } from '../../reloading/batch/edit-flat-values';
import { settleRounds } from '../../reloading/book/settle-rounds';
import { household, MINUTE } from './testing/household';
import { FAIR, OFFLINE } from './testing/weather';

const PARTS = { bullet: 'Grouse Partition', bulletWeightGrains: 165, powder: 'Kestrel N 150', primer: 'BR2' };
const LOAD = { name: 'Hunting', rifleId: 'r', cartridge: '.308 Win', ...PARTS, powderChargeGrains: 44 };

/** Corrects the load, and says that only its record was wrong. */
function correct(document: LocalData): LocalData {
  const [load] = document.loads;
  const form = { ...loadSaving.formOf(load!), weight: '180', charge: '42' };
  const now = { ...load!, bulletWeightGrains: 180, powderChargeGrains: 42 };
  let after = document;
  const show = ({ buttons }: DialogRequest) => buttons!.at(-1)!.onPress!();
  settleRounds({ show }, document, now, (settled) => {
    after = loadSaving.change(form, load!.id, () => true)(settled(document));
  });
  return after;
}

test.each(['a', 'b'] as const)(
  'what was corrected in a box on one phone meets what the other has noted of it: %s online first',
  async (first) => {
    const { world, buy } = household();
    const phones = { a: buy('a'), b: buy('b') };
    const { a, b } = phones;
    a.put('rifle', 'r', { name: 'Ridge', caliber: LOAD.cartridge });
    a.put('load', 'l', LOAD);
    a.put('reloadBatch', 'box', {
      ...{ loadId: 'l', lot: 'Box 7', loadedAt: '2026-01-10', rounds: 60 },
      ...{ ...PARTS, powderChargeGrains: 44 },
    });
    await world.pass(3000);
    await b.sync();
    for (const { phone } of [a, b]) phone.weather = OFFLINE;
    a.edit(correct);
    await world.pass(MINUTE);
    b.edit((document) => ({
      ...document,
      reloadBatches: document.reloadBatches.map(
        (box) => editReloadBatchRow({ ...box }, { notes: 'Left' }, b.app.nowIso()) as typeof box,
      ),
    }));
    phones[first].phone.weather = FAIR;
    await phones[first].sync();
    for (const { phone } of [a, b]) phone.weather = FAIR;
    await world.pass(MINUTE);
    for (const one of [a, b, a]) await one.sync();
    for (const one of [a, b]) {
      const corrected = { bulletWeightGrains: 180, powderChargeGrains: 42 };
      expect(one.find('load', 'l')).toMatchObject(corrected);
      expect(one.document().reloadBatches).toMatchObject([{ ...corrected, notes: 'Left' }]);
    }
  },
);
