/*
 * Empties the Trash of a sample workspace and compares the outcome with deleting the same records
 * singly. Other cases cover what counts as lying in Trash, both confirmations, and the files,
 * which are kept. The last cases follow a published maximum for a box of rounds whose load and
 * powder record are deleted together.
 */
import { expect, test } from 'vitest';
import { CABINET_PERSONAL_ITEM_KINDS } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { normalizePersonalItemData } from '../../document/normalize';
import { withMaximumOfBook } from '../../records/charges/published/entered-maximum';
import { withPartCalled } from '../../records/parts/renamed-part';
import { knownForBatch } from '../../reloading/batch/known-rounds';
import { archivePersonalItem } from '../lifecycle-plans';
import { ANNA, LATER, own, trashed, workspace } from '../testing/workspace';
import { permanentlyDeletePersonalItem, planPermanentPersonalItemDeletion } from './deletion';
import {
  applyEmptyCabinetTrash,
  type EmptyTrashPlan,
  planEmptyCabinetTrash,
  retainEmptyTrashAttachmentFiles,
} from './empty-trash';

const ACCOUNT = { ...ANNA, appPrivateRoots: ['file:///files/'] };
/**
 * Applying needs only the account and its roots, because revision and time come from the plan;
 * planning needs all of these.
 */
const OPTIONS = { ...ACCOUNT, startingRevision: 5, deletedAt: LATER };

/**
 * The changes are spread last, so a test can spoil one confirmation and leave the other correct.
 */
const carriedOut = (document: LocalData, plan: EmptyTrashPlan, changed: object = {}) =>
  applyEmptyCabinetTrash(document, plan, {
    ...ACCOUNT,
    confirmedReviewToken: plan.token,
    confirmedFinalToken: plan.finalConfirmationToken,
    ...changed,
  });

test('gives the very record that deleting one after the other gives', () => {
  // One record of every cabinet kind goes into Trash, so each kind passes through the removal at
  // least once.
  const document = trashed(workspace(), ...CABINET_PERSONAL_ITEM_KINDS);
  const plan = planEmptyCabinetTrash(document, OPTIONS);
  // Repeats by hand what the batch does: each step plans against the document left by the step
  // before, with revision 5 for the first record, 6 for the second and so on.
  const oneByOne = plan.items.reduce((data, { target }, i) => {
    const single = planPermanentPersonalItemDeletion(data, target, { ...OPTIONS, revision: 5 + i });
    // What the calibration history kept of a deleted record is written whole from then on: that digest differs.
    const { token: _, preservedAuditFingerprint: __, ...step } = single;
    // Apart from the two fields taken out above, each plan in the batch equals the single one made
    // at the same point.
    expect(plan.items[i]).toMatchObject(step);
    const confirmed = { ...ACCOUNT, confirmedPlanToken: single.token };
    return permanentlyDeletePersonalItem(data, single, confirmed).data;
  }, document);
  const { data } = carriedOut(document, plan);
  // The batch writes its tombstones together at the end, the single deletions one at a time; the
  // finished documents still have to be equal.
  expect(data).toEqual(oneByOne);
  expect(data.personalItemTombstones).toHaveLength(CABINET_PERSONAL_ITEM_KINDS.length);
  // Photo reviews are not among the cabinet kinds, so even their array stays the same object.
  expect(data.reloadPhotoDrafts).toBe(document.reloadPhotoDrafts);
});

test('takes only what lies in Trash, and nothing that changed since the review', () => {
  // The DOPE record is only archived, not trashed, and must therefore not appear among the labels.
  const document = trashed(archivePersonalItem(workspace(), own('dopeRecord')).data, 'chronographSession');
  const plan = planEmptyCabinetTrash(document, OPTIONS);
  expect(plan.labels).toEqual(['May.csv']);
  // One more record is put into Trash after the review. Both tokens still fit the old plan, but
  // the plan worked out anew contains two records.
  expect(() => carriedOut(trashed(document, 'equipmentSetting'), plan)).toThrow(
    'Trash contents or linked-record scope changed after review. Review Empty Trash again.',
  );
  expect(() => carriedOut(document, plan, { confirmedReviewToken: 'x' })).toThrow(
    'Empty Trash requires the exact reviewed scope confirmation.',
  );
  // The review token is correct here and is passed a second time as the final one, which must not
  // be accepted in its place.
  expect(() => carriedOut(document, plan, { confirmedFinalToken: plan.token })).toThrow(
    'Empty Trash requires the exact final irreversible confirmation.',
  );
});

test('a Trash without anything to delete says so', () => {
  // There is something in Trash, but of a kind that emptying does not handle, which counts the
  // same as nothing at all.
  const document = trashed(workspace(), 'reloadPhotoDraft');
  expect(() => planEmptyCabinetTrash(document, OPTIONS)).toThrow(
    'Trash contains no supported cabinet records.',
  );
});

test('keeps every file, also those that a single deletion would take', () => {
  const reloadBatches = [
    { id: 'reloadBatch', photoUri: 'file:///files/1.jpg', imageUri: 'file:///sdcard/2.jpg' },
  ];
  const document = trashed(workspace({ reloadBatches }), 'reloadBatch');
  const { attachmentCleanup } = carriedOut(document, planEmptyCabinetTrash(document, OPTIONS));
  expect(attachmentCleanup.map(({ status }) => status)).toEqual([
    'eligible_after_filesystem_revalidation',
    'blocked_outside_private_roots',
  ]);
  // Only the entry that could have been deleted changes. The one outside the roots was blocked
  // already and keeps its own status.
  expect(retainEmptyTrashAttachmentFiles(attachmentCleanup).map(({ status }) => status)).toEqual([
    'blocked_still_referenced',
    'blocked_outside_private_roots',
  ]);
});

const TOLD = {
  ...{ planId: 'plan-of-friend', plan: 'Ladder', rifleId: 'rifle', cartridge: '6.5 Creedmoor' },
  ...{ bullet: 'Larkel Match', bulletWeightGrains: 140, powder: 'Tolm 5', mostGrains: 38 },
};

// Each row brings the same maximum of 38 into the document by another way: entered for the load
// and followed by a new name for the powder, or carried by the load itself.
test.each<[maximum: string, read: (document: LocalData) => LocalData]>([
  [
    'was entered before its powder got another name',
    (document) => withPartCalled('component', 'Tolm 6')(withMaximumOfBook(document.loads[0]!, 38)(document)),
  ],
  [
    'came with the load of somebody else',
    (document) => ({
      ...document,
      loads: document.loads.map((load) => ({ ...load, publishedCharge: TOLD })),
    }),
  ],
])('a box is still held to a maximum that %s', (_, read) => {
  const { loads, components } = workspace();
  // The load has 37 grains and the box below 39, so an answer of 38 can come from neither charge,
  // only from the maximum.
  const made = { powder: 'Tolm 5', bullet: 'Larkel Match', bulletWeightGrains: 140, powderChargeGrains: 37 };
  const document = normalizePersonalItemData(
    read(
      workspace({
        loads: loads.map((load) => ({ ...load, ...made })),
        components: components.map((part) => ({ ...part, name: made.powder })),
        reloadBatches: [{ id: 'reloadBatch', loadId: 'load', ...made, powderChargeGrains: 39 }],
      }),
    ),
  );
  const heldTo = (data: LocalData) =>
    knownForBatch({ id: 'reloadBatch', loadId: 'load' }, data).published?.mostGrains;
  // Load and component go in one batch, so the maximum has to survive the loss of both records.
  const inTrash = trashed(document, 'load', 'component');
  const { data } = carriedOut(inTrash, planEmptyCabinetTrash(inTrash, OPTIONS));
  // Asked before and after, so a maximum that was missing from the start would fail here as well.
  expect([heldTo(document), heldTo(data)]).toEqual([38, 38]);
});
