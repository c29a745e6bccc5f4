/*
 * Runs the permanent deletion of single items against a sample workspace: a plan is made for an
 * item in Trash, then carried out with that plan's own token. The cases look at the document that
 * comes out, at the names and round details that outlive a deleted record, at the plan's contents,
 * and at the messages of refused plans. The last group changes the document between planning and
 * deleting, to show which changes make a reviewed plan stale and which do not.
 */
import { describe, expect, test } from 'vitest';
import { profileVersion } from '../../calibration/testing/ledger-fixture';
import type { PersonalItemKind } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { normalizePersonalItemData } from '../../document/normalize';
import { baselineOf, editForm, untouched } from '../edit/edit-form';
import { withEntries } from '../edit/update-item';
import { ANNA, LATER, own, trashed, workspace } from '../testing/workspace';
import { buildPersonalItemCabinet } from '../view-model';
import {
  type DeletionOptions,
  type PermanentDeletionPlan,
  permanentlyDeletePersonalItem,
  planPermanentPersonalItemDeletion,
} from './deletion';

/**
 * Revision 3 and LATER come back in the tombstone that the first test expects, so both travel from
 * these options through the plan.
 */
const OPTIONS: DeletionOptions = { ...ANNA, revision: 3, deletedAt: LATER };

const planFor = (document: LocalData, kind: PersonalItemKind, options = OPTIONS) =>
  planPermanentPersonalItemDeletion(document, own(kind), options);

/**
 * Neither revision nor time is passed here, because the deletion takes both from the plan.
 */
const carriedOut = (document: LocalData, plan: PermanentDeletionPlan) =>
  permanentlyDeletePersonalItem(document, plan, { ...ANNA, confirmedPlanToken: plan.token });

test('a deleted rifle is gone for good, and only the rifle', () => {
  const document = trashed(workspace(), 'rifle');
  const { data } = carriedOut(document, planFor(document, 'rifle'));
  expect(data).toMatchObject({ rifles: [], updatedAt: LATER, pendingSync: true, activeRifleId: '' });
  expect(data.personalItemTombstones).toMatchObject([{ kind: 'rifle', deletedAt: LATER, revision: 3 }]);
  // Compared by identity: lists that the deletion has no reason to touch stay the very same
  // arrays, through normalizing too.
  expect(data.loads).toBe(document.loads);
  expect(data.calibration).toBe(document.calibration);

  // Stands for a copy that still lists the rifle while the tombstone is already known. Normalizing
  // has to drop the rifle again, or a merge with older data would undo the deletion.
  const olderCopy = { ...data, rifles: document.rifles };
  expect(normalizePersonalItemData(olderCopy, ANNA).rifles).toEqual([]);
});

test('what belonged to a deleted record goes on saying to which', () => {
  const document = trashed(workspace(), 'load');
  const { data } = carriedOut(document, planFor(document, 'load'));
  // The name that the deleted load leaves behind. The setting and the batch both have to show it,
  // although the load itself can no longer be looked up.
  const gone = 'Match load · 6.5 Creedmoor (deleted)';
  const [setting] = buildPersonalItemCabinet(data, { kinds: ['equipmentSetting'] });
  expect(setting?.items[0]?.detail).toBe(`${gone} · Press · 3.5`);
  const batch = editForm(data, own('reloadBatch'), baselineOf(data, own('reloadBatch')));
  expect(batch?.context?.value).toBe(gone);

  // Its value can still be corrected, and another phone that is sent all this says the same.
  const form = untouched(baselineOf(data, own('equipmentSetting')));
  const draft = { ...form.draft, value: '4' };
  const edited = withEntries(data, own('equipmentSetting'), { ...form, draft });
  // The trip through JSON leaves only what can be sent, so the link to the deleted load has to
  // survive as plain data and not through a shared object.
  const received = normalizePersonalItemData(JSON.parse(JSON.stringify(edited)), ANNA);
  expect(received.equipmentSettings[0]).toMatchObject({ value: '4', loadId: 'load' });
});

test('rounds of a deleted load go on saying what is in them', () => {
  const made = { powder: 'Harrier', bullet: 'Fielding Match', bulletWeightGrains: 140 };
  const { loads, ...others } = workspace();
  // Only the loads are given powder, bullet and weight here. The batch can show them afterwards
  // because the deletion writes them onto it before the load is out of reach.
  const document = trashed({ ...others, loads: loads.map((load) => ({ ...load, ...made })) }, 'load');
  const { data } = carriedOut(document, planFor(document, 'load'));
  expect(data.reloadBatches).toMatchObject([made]);
});

test('tells what is linked, what the history says, and which files there are', () => {
  const { calibration } = workspace();
  // Names the rifle and the load, which makes this version an audit reference of the rifle: the
  // plan lists it as preserved and does not delete it.
  const version = profileVersion('version-1', { rifleId: 'rifle', loadId: 'load' });
  const document = trashed(
    workspace({
      calibration: { ...calibration, profileVersions: [version] },
      reloadBatches: [{ id: 'reloadBatch', lot: 'Lot 1', photoUri: 'file:///files/1.jpg' }],
    }),
    'rifle',
    'dopeRecord',
    'reloadBatch',
  );
  expect(planFor(document, 'rifle')).toMatchObject({
    targetLabel: 'Match rifle',
    preservedAuditReferences: ['profile:version-1'],
  });
  expect(planFor(document, 'rifle').dependencies).toHaveLength(4);
  expect(planFor(document, 'dopeRecord')).toMatchObject({
    targetLabel: '600 m DOPE',
    preservedAuditReferences: ['legacy-evidence:legacy-dope-dopeRecord'],
  });
  // The photo is eligible because its address lies under this root; the plan only names the file
  // and deletes nothing.
  const options = { ...OPTIONS, appPrivateRoots: ['file:///files/'] };
  expect(planFor(document, 'reloadBatch', options).attachments).toMatchObject([
    { uri: 'file:///files/1.jpg', status: 'eligible_after_filesystem_revalidation' },
  ]);
});

describe('refuses to plan', () => {
  // Each row holds its name, the kind to delete, the options that differ from the usual ones, and
  // the message expected.
  test.each<[string, PersonalItemKind, Partial<DeletionOptions>, string]>([
    [
      'an unknown order',
      'rifle',
      { revision: 0 },
      'Permanent deletion requires a positive monotonic revision.',
    ],
    ['no account', 'rifle', { accountId: ' ' }, 'A verified account id is required for permanent deletion.'],
    [
      "another's record",
      'rifle',
      { accountId: 'ben' },
      'The personal-item state belongs to another account.',
    ],
    ['an item in use', 'load', {}, 'DELETE PERMANENTLY is available only for an item already in Trash.'],
    ['no time', 'rifle', { deletedAt: 'today' }, 'Permanent deletion time must be an ISO date/time.'],
    ["another's photo review", 'reloadPhotoDraft', {}, 'The photo-review record belongs to another account.'],
  ])('with %s', (_, kind, options, message) => {
    const { settings, reloadPhotoDrafts } = workspace();
    // Differs from the alias below in its capital letter, and the alias ends in a blank. Both must
    // still count as the same account, or the rows about Trash and the photo review would already
    // stop at the document's owner.
    const document = workspace({
      settings: { ...settings, ownerUserId: 'Anna@example.com' },
      reloadPhotoDrafts: reloadPhotoDrafts.map((draft) => ({ ...draft, ownerUserId: 'ben' })),
    });
    // The row for ben gets no alias, so that nothing ties him to the document's owner.
    const account = { accountAliases: options.accountId === 'ben' ? [] : ['anna@example.com '] };
    // The load is left out of Trash on purpose: that is what the row with an item in use runs
    // into.
    const inTrash = trashed(document, 'rifle', 'reloadPhotoDraft');
    // The row's options are spread last and win over the usual ones, as with the blank account id
    // or revision 0.
    expect(() => planFor(inTrash, kind, { ...OPTIONS, ...account, ...options })).toThrow(message);
  });
});

describe('what was reviewed is what is deleted', () => {
  // One document and one plan serve the whole group. Each case spreads its change into a new
  // document and leaves the shared one as it is.
  const document = trashed(workspace(), 'rifle');
  const plan = planFor(document, 'rifle');

  test.each<[string, Partial<LocalData>]>([
    ['the item', { rifles: document.rifles.map((rifle) => ({ ...rifle, notes: 'New barrel' })) }],
    ['a linked record', { loads: document.loads.map((load) => ({ ...load, name: 'Hunting load' })) }],
    ['the calibration history', { dopeRecords: [...document.dopeRecords, { id: 'dope-2' }] }],
  ])('refused after a change of %s', (_, change) => {
    // The token handed over is the right one for the old plan, so the refusal comes from working
    // the plan out again and finding it different.
    expect(() => carriedOut({ ...document, ...change }, plan)).toThrow(
      'The item, dependencies or attachment plan changed after review. Review permanent deletion again.',
    );
  });

  test('a change that has nothing to do with it is no hindrance', () => {
    // A load's name counts as part of what was reviewed, as the table above shows, but its notes
    // do not. The document's own updatedAt does not count either.
    const loads = document.loads.map((load) => ({ ...load, notes: 'Warm day' }));
    expect(carriedOut({ ...document, loads, updatedAt: LATER }, plan).data.rifles).toEqual([]);
    // The bare prefix without a digest is not enough; the token has to match as a whole.
    expect(() =>
      permanentlyDeletePersonalItem(document, plan, { ...ANNA, confirmedPlanToken: 'permanent-delete-' }),
    ).toThrow('Permanent deletion requires the exact second-confirmation plan token.');
  });

  test('a DOPE record without any time is no hindrance either', () => {
    // The record has a distance but no time of its own. If normalizing filled the gap with
    // something that differs from one run to the next, the fingerprint of the calibration history
    // would change and the plan would be refused.
    const timeless = { ...document, dopeRecords: [{ id: 'dope-2', distanceM: 300 }] };
    const stored = normalizePersonalItemData(JSON.parse(JSON.stringify(timeless)));
    const reviewed = planFor(stored, 'rifle');
    // Normalized a second time under another updatedAt, which must not find its way into the
    // timeless record.
    const later = normalizePersonalItemData({ ...stored, updatedAt: '2026-06-01T00:00:00.000Z' });
    expect(carriedOut(later, reviewed).data.rifles).toEqual([]);
  });
});
