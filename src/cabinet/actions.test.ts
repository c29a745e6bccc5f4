/*
 * Drives the cabinet's actions against ports held in plain variables: an in-memory document, an
 * account that can change and a storage that can refuse. Each dialog is recorded in `shown` and
 * answered at once from `answers`, so a test lines up its answers, acts, and then reads the
 * titles, the saved document and the status lines. The answer is given inside `show`, but the
 * action goes on only in a later microtask. A test that doesn't await the action can therefore
 * change the document or the account in between, as another phone would.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { PersonalItemRef } from '../document/items/kinds';
import type { LocalData } from '../document/local-data';
import { accountLocalDataKey } from '../document/storage/stored-keys';
import type { DialogRequest } from '../platform/dialogs';
import { type CabinetPorts, createCabinetActions } from './actions';
import { notToFireAmong } from './charge-limits';
import type { DeletePrivateFile } from './deletion/attachments';
import { own, trashed, workspace } from './testing/workspace';

/**
 * It lies under the one folder in `appPrivateRoots`, and the deletion test expects that folder to
 * be handed on along with it.
 */
const PHOTO = 'file:///files/1.jpg';

/**
 * What the ports take for the saved record. Tests replace it to play a change from another phone,
 * and `commit` replaces it when the storage works.
 */
let document: LocalData;
/**
 * Both the verified account and the key of the open record follow from it, so one assignment signs
 * out (null) or opens another account.
 */
let accountId: string | null;
/**
 * When false, `commit` still works out the change but keeps the old document and returns false.
 */
let storageWorks: boolean;
/** The titles of the dialogs shown, and the label of the button that is pressed on each; none closes it. */
let shown: DialogRequest[];
/**
 * Taken from the front, one for each dialog, so a label that fits no button is used up as well.
 */
let answers: string[];
let status: string[];
let changed: PersonalItemRef[];
const deletePrivateFile = vi.fn<DeletePrivateFile>();

const ports: CabinetPorts = {
  documents: {
    latest: () => document,
    // The change runs before `storageWorks` is looked at, so one that throws does so whether or
    // not the phone could save.
    commit(change) {
      const next = change(document);
      if (storageWorks) document = next;
      return storageWorks;
    },
    recordKey: () => accountId && accountLocalDataKey(accountId),
  },
  verifiedAccountId: () => accountId,
  signInEmail: () => ' Anna@example.com',
  // The first deletion in a document without tombstones is therefore numbered 8.
  serverRevision: () => 7,
  dialogs: {
    show(request) {
      shown.push(request);
      const answer = answers.shift();
      // With no answer left, `answer` is undefined, which equals no label, and the dialog is
      // dismissed.
      const button = request.buttons?.find(({ label }) => label === answer);
      if (button) button.onPress?.();
      else request.onDismiss?.();
    },
  },
  appPrivateRoots: ['file:///files/'],
  deletePrivateFile,
  report: (text) => void status.push(text),
  itemsChanged: (refs) => void changed.push(...refs),
};
const actions = createCabinetActions(ports);
/**
 * A function, since `shown` is a new array in each test and has to be read at the time of the
 * check.
 */
const titles = () => shown.map(({ title }) => title);

beforeEach(() => {
  document = workspace({ reloadBatches: [{ id: 'reloadBatch', lot: 'Lot 1', photoUri: PHOTO }] });
  accountId = 'anna';
  storageWorks = true;
  [shown, answers, status, changed] = [[], [], [], []];
  // The reset also drops an implementation that an earlier test has set, such as the one that
  // rejects.
  deletePrivateFile.mockReset().mockResolvedValue({ status: 'deleted' });
});

// No answers are lined up, so each of the three calls shows its first question, is dismissed there
// and leaves the document as it was for the next. Only the batch carries `unseen`, hence the
// notice for all of Trash and for the batch, but not for the `dopeRecord`.
test('who deletes for good reads what another phone changed in it meanwhile', async () => {
  document = trashed(document, 'reloadBatch', 'dopeRecord');
  const [batch] = document.reloadBatches;
  const lifecycle = { ...batch!.lifecycle!, unseen: '2026-05-03T00:00:00.000Z' };
  document = { ...document, reloadBatches: [{ ...batch!, lifecycle }] };
  await actions.confirmEmptyTrash();
  await actions.confirmPermanentDeletion(own('reloadBatch'));
  await actions.confirmPermanentDeletion(own('dopeRecord'));
  const told = /Another phone changed this .*: Lot 1\.\n\n/;
  expect(shown.map(({ message }) => told.test(message ?? ''))).toEqual([true, true, false]);
});

test('who deletes for good reads which maxima end with that', async () => {
  const [load] = document.loads;
  const published = {
    ...{ planId: 'friend', plan: 'Friend', rifleId: 'theirs', cartridge: '6.5 Creedmoor', powder: 'N 150' },
    ...{ bullet: 'Match', bulletWeightGrains: 140, mostGrains: 41.2 },
  };
  // Returns what the question for one load and the one for all of Trash say about maxima, in that
  // order; undefined stands for a question without that sentence.
  const told = async (loads: object[]) => {
    document = trashed(workspace({ loads }), 'load');
    shown = [];
    await actions.confirmPermanentDeletion(own('load'));
    await actions.confirmEmptyTrash();
    return shown.map(({ message }) => /no charge is compared with (.*)\. If/.exec(message ?? '')?.[1]);
  };
  const brought = { ...load, publishedCharge: published };
  const ofLoad = '41.2 gr for N 150 by the plan “Friend” that came with a load';
  expect(await told([brought])).toEqual([ofLoad, ofLoad]);
  // The second load brings the same charge, so the maximum of 41.2 gr still holds without the
  // first, and neither question speaks of it.
  expect(await told([brought, { ...brought, id: 'other' }])).toEqual([undefined, undefined]);
});

// With a maximum of 41 gr, agreeing to the question about 42 gr says that the rounds are gone, and
// no warning about them is left. For 40 gr nothing was asked, so once the maximum falls to 39 gr
// they are warned of even in Trash, and the permanent deletion has to ask.
test('who puts rounds above their maximum into Trash says that they are gone; of others nobody has said so', async () => {
  const [load] = document.loads;
  const rounds = { powder: 'Harrier', bullet: 'Match', bulletWeightGrains: 140, cartridge: '6.5 Creedmoor' };
  const published = { ...rounds, planId: 'p', plan: 'Ladder', rifleId: load!.rifleId, mostGrains: 41 };
  const isToldOf = () => notToFireAmong(document, [own('reloadBatch')]).length > 0;
  const trash = async (powderChargeGrains: number, isAmongOthers: boolean) => {
    // Taken from a fresh workspace each time, so that no mark of the round before, such as being
    // in Trash or spent, is carried over.
    const batch = { ...workspace().reloadBatches[0]!, ...rounds, loadId: load!.id, powderChargeGrains };
    document = { ...document, publishedCharges: [published], reloadBatches: [batch] };
    answers = [isAmongOthers ? 'MOVE SELECTED TO TRASH' : 'Move to Trash'];
    if (isAmongOthers) await actions.confirmBulkLifecycle([own('reloadBatch')], 'trash');
    else actions.applyLifecycleChange(own('reloadBatch'), 'trash');
    // `applyLifecycleChange` returns without waiting for the answer, so this gives its review a
    // turn to go on before the caller looks at the document.
    await Promise.resolve();
    return shown.at(-1)!.message;
  };
  for (const isAmongOthers of [false, true]) {
    expect(await trash(42, isAmongOthers)).toMatch(/fired or taken apart\?.*: 42 gr exceeds .* of 41 gr/s);
    expect(isToldOf()).toBe(false);
    expect(await trash(40, isAmongOthers)).not.toContain('taken apart');
    document = { ...document, publishedCharges: [{ ...published, mostGrains: 39 }] };
    expect(isToldOf()).toBe(true);
    await actions.confirmPermanentDeletion(own('reloadBatch'));
    expect(shown.at(-1)!.message).toMatch(/Are all rounds of .* fired or taken apart\?/);
  }
});

test.each<[string, () => unknown]>([
  ['to Trash alone', () => actions.applyLifecycleChange(own('chronographSession'), 'trash')],
  [
    'with others',
    () => actions.confirmBulkLifecycle([own('dopeRecord'), own('chronographSession')], 'trash'),
  ],
  ['for good', () => actions.confirmPermanentDeletion(own('chronographSession'))],
  ['with all of Trash', () => actions.confirmEmptyTrash()],
])('who puts a session away %s reads where its velocities go on to count', async (way, putAway) => {
  // Builds the workspace anew and returns the message of the last question. No answers are lined
  // up, so nothing is put away and the cases don't affect each other.
  const told = async (firedGrains: number[], changes = {}) => {
    document = workspace();
    const [session] = document.chronographSessions;
    const [load] = document.loads;
    const chronographSessions = [{ ...session!, firedGrains }];
    document = { ...document, chronographSessions, loads: [{ ...load!, ...changes }] };
    // The last two ways deal only with what is already in Trash; the first two start from a
    // session that isn't.
    if (/for good|all of Trash/.test(way)) document = trashed(document, 'chronographSession');
    await putAway();
    return shown.at(-1)!.message;
  };
  expect(await told([41, 41.5])).toContain('LOAD DEVELOPMENT stay there');
  expect(await told([])).not.toMatch(/LOAD DEVELOPMENT|applied/);
  // The load's 2712 fps is the very value noted as taken from this session, so the message says
  // that it stays in the load after the session goes.
  const taken = { fps: 2712, sessionId: 'chronographSession' };
  const inLoad = { muzzleVelocityFps: 2712, velocityOfShots: taken };
  expect(await told([], inLoad)).toContain('What was applied of it stays in Match load.');
});

describe('one item', () => {
  // The two calls follow each other without a wait. The first takes 'Cancel' and the second 'Move
  // to Trash', both planned on the unchanged rifle. `changed` then holds one reference, so the
  // cancelled call has told nobody.
  test('is put away once the user agrees', async () => {
    answers = ['Cancel', 'Move to Trash'];
    actions.applyLifecycleChange(own('rifle'), 'trash');
    actions.applyLifecycleChange(own('rifle'), 'trash');
    await vi.waitFor(() => expect(document.rifles[0]?.trashedAt).toBeTruthy());
    expect(changed).toEqual([own('rifle')]);
    expect(shown[1]?.message).toBe(
      'Match rifle\n\n4 linked record(s) will remain intact and will not be deleted.\n\nThis item is active; the active selection will be cleared.',
    );
  });

  // Neither change needs a confirmation, so each is saved before its call returns and the test has
  // nothing to wait for.
  test('is archived or restored at once when nothing hangs on it', () => {
    actions.applyLifecycleChange(own('dopeRecord'), 'archive');
    expect(document.dopeRecords[0]?.archivedAt).toBeTruthy();
    actions.applyLifecycleChange(own('dopeRecord'), 'restore');
    expect(document.dopeRecords[0]?.archivedAt).toBeNull();
    expect(shown).toEqual([]);
    expect(status).toEqual([
      expect.stringMatching(/is archived now\.$/),
      expect.stringMatching(/is restored\.$/),
    ]);
    // Planning comes before any dialog, so its error is thrown to the caller at once and isn't a
    // rejected promise.
    expect(() => actions.applyLifecycleChange({ kind: 'load', id: 'lost' }, 'trash')).toThrow('not found');
  });

  test('is deleted for good after two questions, its file after it', async () => {
    document = trashed(document, 'reloadBatch');
    // Checks the order from inside: by the time the file goes, the record must be gone from the
    // saved document. If this expectation failed, `cleanUp` would catch the error, and it would
    // show as a different status line below.
    deletePrivateFile.mockImplementation(async () => {
      expect(document.reloadBatches).toEqual([]);
      return { status: 'deleted' };
    });
    answers = ['CONTINUE', 'DELETE PERMANENTLY'];
    await actions.confirmPermanentDeletion(own('reloadBatch'));
    // The server stands at 7 and there is no tombstone yet, so the deletion gets 1 + 7 = 8.
    expect(document.personalItemTombstones).toMatchObject([{ kind: 'reloadBatch', revision: 8 }]);
    expect(deletePrivateFile.mock.calls).toEqual([[PHOTO, 'file:///files/']]);
    expect(status).toEqual([
      'Item permanently deleted. Immutable history remains available. 1 app-private attachment file(s) deleted; 0 already absent; 0 blocked/reference-held file(s) left untouched.',
    ]);
  });

  test('stays deleted when its file can’t be', async () => {
    document = trashed(document, 'reloadBatch');
    // The save has already gone through when the file is refused, so the action shows the trouble
    // and doesn't bring the record back.
    deletePrivateFile.mockRejectedValue(new Error('Refused.'));
    answers = ['CONTINUE', 'DELETE PERMANENTLY'];
    await actions.confirmPermanentDeletion(own('reloadBatch'));
    expect(shown.at(-1)).toMatchObject({
      title: 'Attachment cleanup stopped',
      message: 'Live item deleted, but attachment cleanup stopped safely: Refused.',
    });
    expect(document.reloadBatches).toEqual([]);
  });
});

describe('whoever agrees to what another phone has changed meanwhile is asked again, with what goes along by now', () => {
  // Gives the rifle a fifth linked record, where the first question has counted four.
  const addLoad = () => {
    const [load] = document.loads;
    document = { ...document, loads: [...document.loads, { ...load!, id: 'new', name: 'Ladder' }] };
  };
  // Changes only the lot, which the question names, so what was agreed to is no longer what would
  // be deleted.
  const rename = () => {
    const reloadBatches = document.reloadBatches.map((batch) => ({ ...batch, lot: 'Lot 2' }));
    document = { ...document, reloadBatches };
  };

  // Each row holds a name, the action, the answers that agree to all its questions, the change
  // from elsewhere, what the repeated question must say, and a value that is truthy only once the
  // action is done.
  test.each<[string, () => unknown, string[], () => void, RegExp, () => unknown]>([
    [
      'one item',
      () => actions.applyLifecycleChange(own('rifle'), 'archive'),
      ['Archive'],
      addLoad,
      /^New since you were asked: Ladder\..*5 linked record/s,
      () => document.rifles[0]!.archivedAt,
    ],
    [
      'a selection',
      () => actions.confirmBulkLifecycle([own('rifle')], 'trash'),
      ['MOVE SELECTED TO TRASH'],
      addLoad,
      /^Something of this has changed.* 5 linked record/s,
      () => document.rifles[0]!.trashedAt,
    ],
    [
      'a deletion',
      () => actions.confirmPermanentDeletion(own('reloadBatch')),
      ['CONTINUE', 'DELETE PERMANENTLY'],
      rename,
      /^Something of this has changed.*Lot 2/s,
      () => document.personalItemTombstones?.length,
    ],
    [
      'Empty Trash',
      () => actions.confirmEmptyTrash(),
      ['CONTINUE', 'EMPTY TRASH (1)'],
      rename,
      /^Something of this has changed.*Lot 2/s,
      () => document.personalItemTombstones?.length,
    ],
  ])('%s', async (_, act, agrees, changeElsewhere, again, isDone) => {
    document = trashed(document, 'reloadBatch');
    answers = [...agrees];
    // Not awaited: the first question is shown and answered within this call, but the action goes
    // on only later. The change on the next line thus falls after the plan was made and before it
    // is applied.
    act();
    changeElsewhere();
    // Counts the questions of the first round and the first one of the second. The answers are
    // used up by then, so the repeated question is dismissed and nothing may have been done.
    await vi.waitFor(() => expect(shown).toHaveLength(agrees.length + 1));
    expect(shown.at(-1)!.message).toMatch(again);
    expect(isDone()).toBeFalsy();

    // This time the plan is made from the changed document, which then stays as it is, so the same
    // answers carry it through.
    answers = [...agrees];
    act();
    await vi.waitFor(() => expect(isDone()).toBeTruthy());
  });

  test('unless nothing is left to ask', async () => {
    const archive = () => {
      answers = ['Archive'];
      actions.applyLifecycleChange(own('rifle'), 'archive');
    };
    archive();
    // The rifle vanishes after the agreement, so no new plan can be made. The user gets a notice
    // in place of a question, with the name from the old plan.
    document = { ...document, rifles: [] };
    await vi.waitFor(() => expect(titles()).toEqual(['Archive item?', 'Nothing to do any more']));
    expect(shown[1]!.message).toContain('“Match rifle”');
  });
});

test('a selection goes to Trash and comes back', async () => {
  const refs = [own('rifle'), own('load')];
  answers = ['MOVE SELECTED TO TRASH', 'RESTORE SELECTED'];
  expect(await actions.confirmBulkLifecycle(refs, 'trash')).toBe(true);
  expect(document).toMatchObject({ activeRifleId: '', activeLoadId: '' });
  expect(shown[0]).toMatchObject({
    title: 'Move 2 selected record(s) to Trash?',
    message:
      '• Match load\n• Match rifle\n\nExact selection: 2. 7 linked record reference(s) remain intact; nothing cascades. 2 active selection field(s) will be cleared.',
  });
  // The same references serve again, because both records are in Trash now.
  expect(await actions.confirmBulkLifecycle(refs, 'restore')).toBe(true);
  expect(document.rifles[0]?.trashedAt).toBeNull();
  expect(status).toEqual([
    '2 record(s) saved in Trash. Linked history remains intact.',
    '2 record(s) restored in one confirmed local save.',
  ]);
});

test('Empty Trash deletes the records and no file', async () => {
  document = trashed(document, 'reloadBatch', 'dopeRecord');
  answers = ['CONTINUE', 'EMPTY TRASH (2)'];
  expect(await actions.confirmEmptyTrash()).toBe(true);
  expect(titles()).toEqual(['Review Empty Trash (2)', 'EMPTY TRASH PERMANENTLY (2)?']);
  // The first record gets 1 + 7 = 8 and the second the next number, so the two deletions of one
  // save don't share a revision.
  expect(document.personalItemTombstones?.map(({ revision }) => revision)).toEqual([8, 9]);
  // The batch's photo isn't handed to the port; it is the one file counted as blocked in the
  // status line.
  expect(deletePrivateFile).not.toHaveBeenCalled();
  expect(status[0]).toContain('0 app-private attachment file(s) deleted; 0 already absent; 1 blocked');
});

describe('nothing happens', () => {
  // The keys are the first column of the table below. All three need the batch to be in Trash.
  const runs = {
    selection: () => actions.confirmBulkLifecycle([own('reloadBatch')], 'restore'),
    Trash: () => actions.confirmEmptyTrash(),
    deletion: () => actions.confirmPermanentDeletion(own('reloadBatch')),
  };
  const signOut = () => {
    accountId = null;
  };
  // A fresh workspace has the batch outside Trash, so each of the three plans has to be refused.
  const takeOutOfTrash = () => {
    document = workspace();
  };

  test.each<[keyof typeof runs, string, () => void, string[]]>([
    ['selection', 'without an account', signOut, ['Sign-in required']],
    ['Trash', 'without an account', signOut, ['Sign-in required']],
    ['deletion', 'without an account', signOut, ['Sign-in required']],
    ['selection', 'when the user closes the question', () => {}, ['Restore 1 selected record(s)?']],
    [
      'Trash',
      'when the user closes the second question',
      () => answers.push('CONTINUE'),
      ['Review Empty Trash (1)', 'EMPTY TRASH PERMANENTLY (1)?'],
    ],
    [
      'deletion',
      'when the user cancels',
      () => answers.push('CONTINUE', 'Cancel'),
      ['Review permanent deletion', 'DELETE PERMANENTLY?'],
    ],
    ['Trash', 'when it is empty', takeOutOfTrash, ['Empty Trash unavailable']],
    ['selection', 'when it isn’t in Trash', takeOutOfTrash, ['Selection unavailable']],
    ['deletion', 'when it isn’t in Trash', takeOutOfTrash, ['Permanent deletion unavailable']],
  ])('to the %s %s', async (run, _, prepare, expected) => {
    document = trashed(document, 'reloadBatch');
    prepare();
    // Taken after `prepare`, so that only what the action itself does to the document counts.
    const before = document;
    // The deletion resolves to undefined and the other two to false.
    expect(await runs[run]()).toBeFalsy();
    // The same object, not merely an equal one: nothing was committed.
    expect(document).toBe(before);
    expect(titles()).toEqual(expected);
    expect([status, changed]).toEqual([[], []]);
  });

  test('when another account was opened meanwhile, or the storage fails', async () => {
    document = trashed(document, 'reloadBatch');
    const before = document;
    answers = ['RESTORE SELECTED'];
    // The question is answered within this call. The account then changes before the action goes
    // on, and the check after the last question stops it.
    const waiting = runs.selection();
    accountId = 'ben';
    expect(await waiting).toBe(false);
    expect(titles().at(-1)).toBe('Account changed');

    accountId = 'anna';
    storageWorks = false;
    answers = ['CONTINUE', 'DELETE PERMANENTLY'];
    // Both questions are agreed to and only the save fails. The file must stay, because the record
    // that refers to it does.
    await runs.deletion();
    expect(document).toBe(before);
    expect(deletePrivateFile).not.toHaveBeenCalled();
  });
});
