/*
 * Checks that a plan, its shelf, another plan for the same rounds, a saved load and a batch in the
 * cabinet agree on one maximum, whatever order the figures were entered in. Each case plays a list
 * of entries, from a book or from a plan, through documents and a workbench that are linked before
 * the first entry. Then the answers of all five places are compared with the one expected number.
 */
import { expect, test } from 'vitest';
import type { Core } from '../../core/core';
import { knownCharge } from '../../records/charges/known-charge';
import { withMaximumOfBook } from '../../records/charges/published/entered-maximum';
import type { LoadProfile } from '../../records/record-types';
import { memoryDocuments } from '../../records/testing/memory-documents';
import { withRecordBatch } from '../../reloading/batch/stored-batches';
import { notToFire } from '../../reloading/editor/batch-notices';
import { newBatch } from '../../reloading/testing/batches';
import { charge } from '../model/testing/plan-fixture';
import { grainsOf } from '../model/values/quantity';
import { maximaByNow } from '../workflow/limits';
import { maximaToTell } from '../workflow/published-by-plans';
import { overruledBy } from '../workflow/published-for-plans';
import { batchesAbove } from '../workflow/shelf';
import { requirePlace } from './place';
import { planRoute } from './route/route';
import { tellWorkbench } from './tell-app';
import { tellCabinet } from './tell-cabinet';
import { phoneWithRun } from './testing/phone-with-run';

// An entry reads as its source, its grains and perhaps “counts”, which lets a plan's figure
// overrule lower ones. Without that word the lowest figure wins: 41.2 of 41.2 and 42.5.
test.each<[what: string, entered: string[], most: number]>([
  ['a book’s lower one beside a plan’s that is published, too', ['book 41.2', 'plan 42.5'], 41.2],
  ['a book’s lower one that is read later', ['plan 42.5', 'book 41.2'], 41.2],
  ['a plan’s lower one beside a book’s', ['book 42.5', 'plan 42'], 42],
  ['the higher one that counts by its owner’s word', ['book 41.2', 'plan 42.5 counts'], 42.5],
  ['a book’s that is lowered after that', ['book 41.2', 'plan 42.5 counts', 'book 41'], 41],
])('each page gives one maximum for the same rounds: %s', async (_, entered, most) => {
  const workbench = await (await phoneWithRun()).start();
  const documents = memoryDocuments();
  const core = { documents } as unknown as Core;
  tellWorkbench(core, workbench);
  tellCabinet(core, workbench);
  const first = workbench.place().revision!;
  const { fixedRecipe, steps, safetyEnvelope } = first;
  // The load below takes its rifle, cartridge, bullet and powder from here, so that it describes
  // the same rounds as the plan. Otherwise the book's figure would be for something else.
  const { rifleId, cartridge, bullet, bulletWeightGrains, powder } = maximaToTell(
    workbench.getState().snapshot,
  )[0]!;
  const load = {
    ...{ id: 'load-1', name: 'Match', rifleId, cartridge, bullet, bulletWeightGrains, powder },
    powderChargeGrains: 40,
  } as LoadProfile;
  documents.update((document) => ({ ...document, loads: [load] }));
  // 43 gr is above the highest maximum in the table, 42.5, so the batch has to be warned about in
  // every case.
  documents.update((document) => withRecordBatch(document, newBatch({ powderChargeGrains: 43 })));

  // Another plan for the same rounds, whose own maximum is as high as any.
  workbench.goTo(planRoute(first));
  const publishing = (grains: string) => ({ ...safetyEnvelope, publishedMaxCharge: charge(grains) });
  expect(await workbench.do.commitRevision({ safetyEnvelope: publishing('42.5') }, 'As high')).toBe(true);
  const other = workbench.place().revision!;
  await workbench.do.createPlan('Winter');
  // “plan 42.5 counts” becomes three parts. Without the third, answer is undefined and nothing is
  // overruled.
  for (const [where, grains = '', answer] of entered.map((each) => each.split(' '))) {
    if (where === 'book') {
      documents.update(withMaximumOfBook(load, Number(grains)));
      continue;
    }
    const asked = { powder: fixedRecipe, maximum: charge(grains)! };
    // Worked out against the page as it stands at this entry. A book's figure that comes later
    // isn't among those overruled, which is why “book 41” wins in the last case although 42.5
    // counted before.
    const overrules = answer ? overruledBy(requirePlace('plan', workbench.place()), [asked]) : [];
    const patch = { fixedRecipe, steps, safetyEnvelope: publishing(grains), overrules };
    expect(await workbench.do.commitRevision(patch, 'Entered')).toBe(true);
  }

  const inPlan = () => requirePlace('plan', workbench.place());
  const ofPlan = () => maximaByNow(inPlan()).map(({ maximum }) => grainsOf(maximum));
  const document = documents.latest();
  const onShelf = () => batchesAbove(inPlan().plan, document).map(({ line }) => line);
  // Has to be read before the route changes, since inPlan looks at whichever page is open. The
  // same two functions answer for the other plan afterwards.
  const told = { plan: ofPlan(), itsShelf: onShelf() };
  workbench.goTo(planRoute(other));
  const line = expect.stringContaining(`: 43 gr, and ${most} gr is the most by now`);
  expect({
    ...told,
    otherPlan: ofPlan(),
    otherShelf: onShelf(),
    load: knownCharge(document.loads[0]!, document.publishedCharges).published?.mostGrains,
    batch: notToFire(document.reloadBatches[0] as never, document),
  }).toEqual({
    plan: [most],
    itsShelf: [line],
    otherPlan: [most],
    otherShelf: [line],
    load: most,
    batch: expect.stringContaining(`${most} gr`),
  });
});
