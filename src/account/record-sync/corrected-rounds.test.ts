import { expect, test } from 'vitest';
import type { LocalData } from '../../document/local-data';
import type { DialogRequest } from '../../platform/dialogs';
import { loadSaving } from '../../records/forms/load-saving';
import type { LoadProfile } from '../../records/record-types';
import { createReloadRecordBatch } from '../../reloading/batch/create-batch';
import { editReloadBatchRow } from '../../reloading/batch/edit-flat-values';
import { withCompared } from '../../reloading/batch/load-since';
import { batchRows, withRecordBatch } from '../../reloading/batch/stored-batches';
import { settleRounds } from '../../reloading/book/settle-rounds';
import { batchNotice } from '../../reloading/editor/batch-notices';
import { household, MINUTE } from './testing/household';
import { FAIR, OFFLINE } from './testing/weather';

const PARTS = { bullet: 'Grouse Partition', bulletWeightGrains: 165, powder: 'Kestrel N 150', primer: 'BR2' };
const LOAD = { name: 'Hunting', rifleId: 'r', cartridge: '.308 Win', ...PARTS, powderChargeGrains: 44 };

/** Changes the load; where it is asked about, only its record was wrong. */
function correct(
  document: LocalData,
  answer = 'ONLY THE RECORD WAS WRONG',
  changes: Partial<LoadProfile> = { bulletWeightGrains: 180, powderChargeGrains: 42 },
): LocalData {
  const [load] = document.loads;
  const now = { ...load!, ...changes };
  const form = loadSaving.formOf(now);
  let after = document;
  const show = ({ buttons }: DialogRequest) => buttons!.find(({ label }) => label === answer)!.onPress!();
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
    a.edit((document) => correct(document));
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

const logged = (id: string) => (document: LocalData) => {
  const batch = { id, loadId: 'l', loadedAt: '2026-01-10', lot: id, intendedRoundCount: 60, notes: '' };
  const { powderChargeGrains } = document.loads[0]!;
  return withRecordBatch(document, createReloadRecordBatch({ ...batch, powderChargeGrains }));
};

const noticesOf = (document: LocalData) =>
  Object.fromEntries(batchRows(document).map((row) => [row.id, batchNotice(row, document)]));

test.each([
  ['powder', 'Kestrel N 150'],
  ['bullet', 'Grouse Partition'],
] as const)(
  'rounds that were logged without reception ask about a lot only where it was mistyped: %s',
  async (part, name) => {
    const [lot, otherLot] = [`${name} lot 1187`, `${name} lot 1178`];
    for (const [answer, notice] of [
      ['IT WAS CHANGED', ''],
      ['ONLY THE RECORD WAS WRONG', expect.stringMatching(`said .*${lot}. By now it says .*${otherLot}`)],
    ]) {
      const { world, buy } = household();
      const [a, b] = [buy('a'), buy('b')];
      a.put('rifle', 'r', { name: 'Ridge', caliber: LOAD.cartridge });
      a.put('load', 'l', { ...LOAD, [part]: lot });
      a.edit(logged('known'));
      await world.pass(3000);
      await b.sync();
      b.phone.weather = OFFLINE;
      a.edit((document) => correct(document, answer, { [part]: otherLot }));
      await world.pass(MINUTE);
      b.edit(logged('after'));
      b.phone.weather = FAIR;
      await world.pass(MINUTE);
      for (const one of [a, b, a]) await one.sync();
      for (const one of [a, b]) expect(noticesOf(one.document())).toEqual({ known: '', after: notice });
    }
  },
);

test.each([
  ['IT WAS CHANGED', 44],
  ['ONLY THE RECORD WAS WRONG', 42],
])('rounds that were logged without reception ask which recipe is in them: %s', async (answer, charge) => {
  const { world, buy } = household();
  const [a, b] = [buy('a'), buy('b')];
  a.put('rifle', 'r', { name: 'Ridge', caliber: LOAD.cartridge });
  a.put('load', 'l', LOAD);
  a.edit(logged('known'));
  await world.pass(3000);
  await b.sync();
  b.phone.weather = OFFLINE;
  b.edit(logged('before'));
  await world.pass(MINUTE);
  a.edit((document) => correct(document, answer));
  await world.pass(MINUTE);
  b.edit(logged('after'));
  b.phone.weather = FAIR;
  await world.pass(MINUTE);
  for (const one of [a, b, a]) await one.sync();

  const asked = expect.stringMatching(
    /their load said 44\u00a0gr, 165 gr Grouse Partition\. By now it says 42\u00a0gr, 180 gr/,
  );
  for (const one of [a, b]) {
    expect(noticesOf(one.document())).toEqual({ known: '', before: asked, after: asked });
    expect(one.find('reloadBatch', 'known')).toMatchObject({ powderChargeGrains: charge });
  }

  // Both phones may answer before they hear of each other, and nobody has contradicted anybody.
  for (const one of [a, b]) {
    one.edit((document) => withCompared(document, 'before', true));
    one.edit((document) => withCompared(document, 'after', false));
    await world.pass(MINUTE);
  }
  for (const one of [a, b, a]) await one.sync();
  for (const one of [a, b]) {
    expect(noticesOf(one.document())).toEqual({ known: '', before: '', after: '' });
    expect(one.find('reloadBatch', 'before')).toMatchObject({
      powderChargeGrains: 42,
      bulletWeightGrains: 180,
    });
    expect(one.find('reloadBatch', 'after')).toMatchObject({
      powderChargeGrains: 44,
      bulletWeightGrains: 165,
    });
  }
});
