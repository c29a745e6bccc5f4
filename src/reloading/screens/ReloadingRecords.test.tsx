/*
 * Runs the reloading page inside a signed-in app and checks both what it shows and what ends up in
 * the stored document. A test opens the page through startApp, works it by labels and button names
 * as its user would, and then reads documents.latest(). What comes from another phone or screen is
 * played by documents.update while the page is open. Questions that stand in the page are answered
 * with press, those of a dialog with answer. Where something has to outlive the app, restart opens
 * it again on the same databases.
 */
import { act, fireEvent, screen, within } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { copyOf } from '../../document/join/keep-both';
import type { LocalData, StoredRecord } from '../../document/local-data';
import type { Databases } from '../../platform/database';
import { takeAlong } from '../../records/cartridges/renamed-cartridge';
import { withMaximumOfBook } from '../../records/charges/published/entered-maximum';
import type { LoadProfile } from '../../records/record-types';
import { renderIn } from '../../testing/render-in';
import { scratchDatabases } from '../../testing/scratch-databases';
import { signedInApp } from '../../testing/signed-in-app';
import { PersistentRecordPane } from '../../ui/PersistentRecordPane';
import { storedBatchFromRecord } from '../batch/batch-row';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { appendManualReloadRoundsPage, setManualReloadRoundValue } from '../batch/manual-entry';
import { persistRecordBatch } from '../batch/persist-batch';
import { batchRows, findRecordBatch, withRecordBatch } from '../batch/stored-batches';
import { updateReloadRecordCell } from '../batch/update-cells';
import { cautionsAtHand } from '../book/rounds-at-hand';
import { createReloadPhotoDraft, type ReloadPhotoDraft } from '../photo/draft';
import { UNMATCHED_FORM } from '../photo/extraction-outcome';
import { withNewDraft } from '../photo/stored-drafts';
import { createReloading } from '../reloading';
import { cellOfRound, newBatch } from '../testing/batches';
import { createReloadWorksheetTemplate } from '../worksheet/template';
import { ReloadingRecords } from './ReloadingRecords';

/**
 * One rifle and one load, both in use. The load's 41.5 gr comes back in many expectations below.
 * It names neither powder nor bullet, so tests that hold it to a published maximum have to add
 * what they need. The cast allows records with just the fields that matter here.
 */
const PAIR = {
  rifles: [{ id: 'rifle-1', name: 'Tikka', caliber: '6.5 Creedmoor' }],
  loads: [
    { id: 'load-1', rifleId: 'rifle-1', name: 'Match', cartridge: '6.5 Creedmoor', powderChargeGrains: 41.5 },
  ],
  activeRifleId: 'rifle-1',
  activeLoadId: 'load-1',
} as unknown as Partial<LocalData>;

/** The reloading page of a signed-in account, on a phone whose storage works. */
const openPage = (...batches: ReloadRecordBatch[]) => startApp(scratchDatabases(), batches);

/**
 * The databases come from the caller, so that a second app can be started on those of the first.
 * What stands in others replaces whole lists of PAIR. The batches are put in last: reloadBatches
 * given through others would be overwritten.
 */
function startApp(
  databases: Databases,
  batches: readonly ReloadRecordBatch[],
  others: Partial<LocalData> = {},
) {
  const reloadBatches = batches.map((batch) => storedBatchFromRecord(batch));
  const { core, answer, shown, setAppState } = signedInApp(
    { ...PAIR, ...others, reloadBatches },
    { databases },
  );
  // Editing, archiving and deleting for good belong to the page's caller and aren't tried here, so
  // one empty function serves for all three.
  const nothing = () => {};
  const { unmount } = renderIn(
    core,
    <ReloadingRecords onEdit={nothing} onLifecycle={nothing} onPermanentDelete={nothing} shown />,
  );
  // The two calls go to the same subject that the page uses, so open and askForNext act on it as
  // another screen of the app would.
  return {
    documents: core.documents,
    answer,
    shown,
    open: core.subject(createReloading).openBatch,
    askForNext: core.subject(createReloading).askForNextBatch,
    /** The app ends and is opened again. */
    restart(others: Partial<LocalData> = {}) {
      // The app goes to the background before its page is taken away, as on a phone. Tests that
      // restart count on what was typed being found again, though it was never saved to the
      // document.
      setAppState('background');
      unmount();
      // Just the batch “reload-1” goes along, and it must exist. Other batches stay behind, and
      // changed loads do, too, unless they are given in others. Anything else that shows up after
      // a restart must therefore come from the databases.
      const stored = findRecordBatch(core.documents.latest(), 'reload-1')!;
      return startApp(databases, [stored], others);
    },
  };
}

/**
 * Throws when there is no such button or more than one, so a call alone is already a check. The
 * name is the accessible one, which can differ from what is drawn: a button that reads “CHANGE TO
 * N150” is found by a name that begins with “Change” and holds “Powder”.
 */
const button = (name: string) => screen.getByRole('button', { name });
const isDisabled = (name: string) => button(name).getAttribute('aria-disabled') === 'true';
/**
 * The callback is async so that act also lets the promises settle that a click starts, such as
 * those of saving, before the next line looks at the page.
 */
const press = (name: string) => act(async () => void fireEvent.click(button(name)));
/**
 * Sets the whole text in one change and takes the first field of that label, which on a sheet of
 * rounds is that of its first drawn round. It doesn't leave the field: where a question comes at
 * that moment, the test has to fire blur itself.
 */
const type = (label: string, text: string) =>
  fireEvent.change(screen.getAllByLabelText(label)[0]!, { target: { value: text } });
/** A line of the table of statistics. */
const figuresOf = (name: string) =>
  within(screen.getByText('AVG').parentElement!.parentElement!)
    .getByText(name)
    .parentElement!.textContent!.slice(name.length);

// The limit itself, 50, is still fine and says nothing. With 300 the field keeps what was typed,
// and the notice names both numbers.
test('whoever asks for more forms than one file holds sees how many they get', () => {
  openPage();
  type('Number of stock copies (1-50)', '50');
  expect(screen.queryByText(/^One file holds/)).toBeNull();
  type('Number of stock copies (1-50)', '300');
  screen.getByText('One file holds 50 forms: you get 50, not 300.');
});

test('a form is put together from at least one and at most eight measurements', async () => {
  const { documents } = openPage();
  await press('Show the measurements of the form');
  // The form starts out with six measurements, as these two fill it up to 8 of 8.
  for (const name of ['Neck wall', 'Runout']) {
    type('Label', name);
    await press('ADD MEASUREMENT');
  }
  screen.getByText('MEASUREMENTS (8/8)');
  // With a label typed in, an empty one can't be the reason why the button is disabled: it has to
  // be the number of measurements.
  type('Label', 'One more');
  expect(isDisabled('ADD MEASUREMENT')).toBe(true);
  await press('Move Runout up');
  // The buttons are gathered before the first is pressed, so the loop goes through all eight,
  // though the list gets shorter at each step.
  const chosen = screen.getAllByRole('button', { name: /^Remove / });
  for (const remove of chosen) await act(async () => void fireEvent.click(remove));
  screen.getByText('Select at least one measurement before printing or creating a batch.');
  expect(isDisabled('PRINT FORM')).toBe(true);
  fireEvent.click(screen.getByRole('checkbox', { name: 'COAL (mm)' }));
  await press('BASIC BATCH');
  await press('ENTER IN APP — BASIC BATCH');
  screen.getByText('Fill in one batch');
  await press('SAVE BATCH OFFLINE');
  // Lists are compared by their length, too: this says that there is one batch and that its
  // template has the one measurement chosen last. The charge was never typed, it comes from the
  // load.
  expect(documents.latest().reloadBatches).toMatchObject([
    { powderChargeGrains: 41.5, recordV2: { template: { revision: 2, fields: [{ key: 'coal' }] } } },
  ]);
});

test('words that a form would print beside every charge are asked about first, and once', async () => {
  const { documents, answer } = openPage();
  const published = {
    planId: 'p',
    plan: 'Winter',
    rifleId: 'rifle-1',
    cartridge: '6.5 Creedmoor',
    bullet: '',
  };
  // The load's own 41.5 gr lies below these 42 gr, so it is the 45.5 gr in the worksheet's name
  // further down that raises the question.
  const publishedCharges = [{ ...published, bulletWeightGrains: 140, powder: 'N 150', mostGrains: 42 }];
  await act(async () => documents.update((document) => ({ ...document, publishedCharges })));
  await press('Show the measurements of the form');
  await press('BASIC BATCH');
  type('Worksheet name (optional)', 'All with 45.5 gr');
  // The question comes as a dialog, so it is answered through the app and not by a button of the
  // page.
  const enterAnd = async (said: string) => {
    await press('ENTER IN APP — BASIC BATCH');
    await act(async () => answer(said));
  };
  // Whoever wants to change the words stays on the form: no batch may have been begun.
  await enterAnd('CHANGE THEM');
  expect(screen.queryByText('Fill in one batch')).toBeNull();
  await enterAnd('YES, KEEP THEM');
  screen.getByText('Fill in one batch');
});

test('a batch that nobody has entered anything into leaves nothing behind; saved and closed, it is saved', async () => {
  const { documents } = openPage();
  await press('ENTER IN APP — INDIVIDUAL ROUNDS');
  await press('CLOSE');
  // Opening a new sheet must not store an empty row that somebody would have to delete again.
  expect(documents.latest().reloadBatches).toEqual([]);
  await press('ENTER IN APP — INDIVIDUAL ROUNDS');
  type('Lot / batch name', 'A');
  // What is typed lives in the editor at first. The document gets the batch only when it is saved.
  expect(documents.latest().reloadBatches).toEqual([]);
  await press('SAVE AND CLOSE');
  expect(documents.latest().reloadBatches).toHaveLength(1);
  screen.getByRole('heading', { name: 'A' });
  expect(screen.queryByText(/UNSAVED CHANGES/)).toBeNull();
});

/**
 * Adds a second load for the same rifle, with 35 gr of Kestrel against the 41.5 gr of the first,
 * which has no powder. It is copied from the first load, so there must be one, and it isn't made
 * the active one: tests that need that change activeLoadId themselves.
 */
const withAnotherLoad = ({ loads, ...document }: LocalData): LocalData => {
  const other = { ...loads[0]!, id: 'load-2', name: 'Light', powder: 'Kestrel', powderChargeGrains: 35 };
  return { ...document, loads: [...loads, other] };
};

test('a slip in a saved batch is typed back, or thrown away', async () => {
  const { documents, answer } = openPage(newBatch());
  const lot = () => (screen.getByLabelText('Lot / batch name') as HTMLInputElement).value;
  await press('EDIT IN APP');
  const before = lot();
  type('Lot / batch name', 'Slip');
  screen.getByText(/^UNSAVED CHANGES/);
  // The form compares values and doesn't count key presses: with the old text back there is
  // nothing to save and nothing to discard.
  type('Lot / batch name', before);
  screen.getByText(/^SAVED OFFLINE/);
  expect(screen.queryByRole('button', { name: 'DISCARD CHANGES' })).toBeNull();
  // What can't be read is no value, and still waits to be mended.
  type('Quantity / intended rounds', 'sixty');
  screen.getByText(/^UNSAVED CHANGES/);
  await press('DISCARD CHANGES');
  await act(async () => answer('DISCARD CHANGES'));
  screen.getByText(/^SAVED OFFLINE/);
  await press('CLOSE SAVED BATCH');
  // The whole batch is compared with a fresh one, so neither the slip nor the text typed back may
  // have left a trace in any field.
  expect(findRecordBatch(documents.latest(), 'reload-1')).toEqual(newBatch());
});

test('rounds that were typed into a saved batch wait in sight while another load is in use', async () => {
  const { documents, restart } = openPage(newBatch());
  await press('EDIT IN APP');
  type('COAL (mm)', '71.2');
  const [load] = documents.latest().loads;
  act(() =>
    documents.update((document) => ({
      ...document,
      loads: [load!, { ...load!, id: 'load-2', name: 'Other' }],
      activeLoadId: 'load-2',
    })),
  );
  // A restarted app begins with the loads of PAIR again, so the second load and the choice of it
  // have to be handed over.
  const { documents: later } = restart({ loads: documents.latest().loads, activeLoadId: 'load-2' });
  screen.getByText('Match for Tikka');
  await press('EDIT IN APP');
  await press('SAVE BATCH OFFLINE');
  // The stored batch that went along into the second app doesn't have 71.2 yet. The value can only
  // have come from what the first app kept in its databases.
  expect(cellOfRound(findRecordBatch(later.latest(), 'reload-1')!, 1).proposed).toBe(71.2);
  await press('CLOSE SAVED BATCH');
  // Once the rounds are saved and the batch is closed, nothing of the other load waits any more,
  // and its heading goes.
  expect(screen.queryByText('Match for Tikka')).toBeNull();
});

test('a batch goes to its true load with all that was entered, and its charge is judged there', async () => {
  const { documents } = openPage({ ...newBatch(), lot: 'A', powderChargeGrains: 41.5 });
  await act(async () => documents.update(withAnotherLoad));
  await press('EDIT IN APP');
  await press('CHANGE THE LOAD');
  await press('Light for Tikka');
  await press('SAVE AND CLOSE');
  const question = /^41\.5 gr is .*35 gr/;
  screen.getByText(question);
  // The new load is just a change in the editor while the charge is in question: the stored row
  // still belongs to the old one. Answering finishes the saving that was begun, without another
  // press.
  expect(documents.latest().reloadBatches).toMatchObject([{ loadId: 'load-1' }]);
  await press('Keep 41.5 as Batch powder charge (gr)');
  // The batch changes its load and takes the powder of that, while lot and charge stay as entered.
  // The load that is in use for the rest of the app must not change along with it.
  expect(documents.latest()).toMatchObject({
    activeLoadId: 'load-1',
    reloadBatches: [
      { id: 'reload-1', loadId: 'load-2', lot: 'A', powder: 'Kestrel', powderChargeGrains: 41.5 },
    ],
  });
});

test('a batch that goes to another load keeps the primer and brass of its rounds, and asks once that load is changed', async () => {
  const { documents } = openPage({ ...newBatch(), lot: 'A' });
  await act(async () => documents.update(withAnotherLoad));
  // Primer and brass are written into the row alone. Neither load has them, so wherever they turn
  // up later, they have been kept from the batch.
  await act(async () =>
    documents.update((document) => ({
      ...document,
      reloadBatches: document.reloadBatches.map((row) => ({ ...row, primer: 'CCI 250', brass: 'Norma' })),
    })),
  );
  await press('EDIT IN APP');
  await press('CHANGE THE LOAD');
  await press('Light for Tikka');
  screen.getByText(/^Loaded with Kestrel, .*CCI 250, Norma\./);
  // Nothing has happened to the load since it was chosen, so there is nothing to ask yet.
  expect(screen.queryByText(/^When you chose it/)).toBeNull();
  await act(async () =>
    documents.update((document) => ({
      ...document,
      loads: document.loads.map((load) => ({ ...load, powder: 'Harrier', powderChargeGrains: 34 })),
    })),
  );
  screen.getByText(/When you chose it, the load had Kestrel.*; by now it is Harrier/);
  await press('TAKE THE NEW');
  await press('SAVE AND CLOSE');
  // Taking the new recipe replaces what the load names, here the powder. Primer and brass, on
  // which the load is silent, must not be emptied by it.
  expect(documents.latest().reloadBatches).toMatchObject([
    { loadId: 'load-2', powder: 'Harrier', primer: 'CCI 250', brass: 'Norma' },
  ]);
});

// In each case 41.5 gr is also the charge of the first load, so the number alone doesn't show
// whether it was copied or meant. The three ways differ in who has seen or entered it by the time
// the load is changed.
test.each([
  ['was filled in and saved', 'SAVE QUICK BASIC BATCH', 'Lot / batch', 'A'],
  ['stands on the sheet, too', 'ENTER IN APP — BASIC BATCH', 'Powder charge (gr)', '41.5'],
  ['was filled in, and left so', 'ENTER IN APP — BASIC BATCH', 'Lot / batch name', 'A'],
])(
  'a charge that %s is asked about where its batch goes to a sibling with less',
  async (_, begin, field, text) => {
    const { documents } = openPage();
    await act(async () =>
      documents.update(({ loads, ...document }) => ({
        ...document,
        loads: [...loads, { ...loads[0]!, id: 'load-2', name: 'Sibling', powderChargeGrains: 41.1 }],
      })),
    );
    // The quick form has its fields at once, and its button saves and opens the sheet. The other
    // two cases must choose the layout and open the sheet before there is a field to type into.
    if (begin.startsWith('SAVE')) type(field, text);
    else await press('BASIC BATCH');
    await press(begin);
    if (!begin.startsWith('SAVE')) type(field, text);
    await press('CHANGE THE LOAD');
    await press('Sibling for Tikka');
    // A difference of 0.4 gr is enough to ask. The answer goes into the editor, and saving is a
    // step of its own here.
    screen.getByText('This load has 41.1 gr. Do these rounds have 41.5 gr?');
    await press('Change Batch powder charge (gr) to 41.1');
    await press('SAVE BATCH OFFLINE');
    expect(documents.latest().reloadBatches).toMatchObject([{ loadId: 'load-2', powderChargeGrains: 41.1 }]);
  },
);

test('a photographed sheet that goes to another load is judged by that alone', async () => {
  const template = createReloadWorksheetTemplate({
    layout: 'individual_rounds',
    builtInFieldKeys: ['case_length'],
  });
  // A case of 51 mm is longer than a 6.5 Creedmoor case may be, about 48.8 mm, and within the 51.2
  // mm of a .308 Winchester. The same value is thus an alarm for one load and none for the other,
  // even before anybody has reviewed it.
  const cell = { proposed: 51, raw: '51', confidence: 0.99, review: 'unreviewed' } as const;
  const place = { pageIndex: 1, rowIndex: 0, fieldKey: 'case_length' };
  const { documents, answer } = openPage(updateReloadRecordCell(newBatch({ template }), place, cell));
  await act(async () =>
    documents.update(({ loads, ...document }) => ({
      ...document,
      loads: [...loads, { ...loads[0]!, id: 'load-2', name: 'Short', cartridge: '.308 Winchester' }],
    })),
  );
  await press('REVIEW PHOTO VALUES');
  // Searches the text of the whole page, so an alarm is counted wherever it stands. With nothing
  // found, match gives null and not an empty list, which is what the last line relies on.
  const alarms = () => document.body.textContent!.match(/longer than the case of a [^,]+/g);
  expect(alarms()).toEqual(['longer than the case of a 6.5 Creedmoor may be']);
  await press('CHANGE THE LOAD');
  await press('Short for Tikka');
  // Until the dialog about the cartridge is answered there must be one alarm, not one for each of
  // the two cartridges.
  expect(alarms()).toHaveLength(1);
  await act(async () => answer('.308 Winchester'));
  expect(alarms()).toBeNull();
});

test('what was typed into the quick form under the wrong load comes along', async () => {
  const { documents } = openPage();
  await act(async () => documents.update(withAnotherLoad));
  type('Lot / batch', '243-1');
  await act(async () => documents.update((document) => ({ ...document, activeLoadId: 'load-2' })));
  // The 41.5 gr was not typed, but the form has shown it beside the lot, so it is told as part of
  // what was begun.
  screen.getByText('You began a batch of Match for Tikka: 243-1, 41.5 gr.');
  await press('MOVE THE BATCH OF MATCH FOR TIKKA TO LIGHT FOR TIKKA');
  expect(screen.queryByText(/^You began a batch/)).toBeNull();
  await press('SAVE QUICK BASIC BATCH');
  // The rounds may lie on the bench with what the form has said of them.
  expect(documents.latest().reloadBatches).toEqual([]);
  await press('Keep 41.5 as Powder charge');
  // The powder is that of the new load, the charge that of the old form. Such a mixture must not
  // be stored before somebody has said that 41.5 gr is meant, since Light has 35 gr.
  expect(documents.latest().reloadBatches).toMatchObject([
    { loadId: 'load-2', lot: '243-1', powder: 'Kestrel', powderChargeGrains: 41.5 },
  ]);
});

/** Two rifles for which the same powder has two maxima: yesterday's is in use. */
function openWithTwoRifles() {
  // Both loads use the same powder. The first has 42 gr with a maximum of 44.2 gr, the second 40.5
  // gr with one of 41.5 gr. So 42 gr is fine for Declan 168 and too much for Paper, and what is
  // said of a batch depends on whose rounds they are.
  const loads = [
    { name: 'Declan 168', cartridge: '.308 Winchester', bullet: 'Norrby HPBT', bulletWeightGrains: 168 },
    { name: 'Paper', cartridge: '6.5 Creedmoor', bullet: 'Vela ELR', bulletWeightGrains: 140 },
  ].map((each, i) => ({
    ...{ ...PAIR.loads![0]!, ...each, id: `load-${i + 1}`, rifleId: `rifle-${i + 1}` },
    ...{ powder: 'Kestrel 40', powderChargeGrains: [42, 40.5][i]! },
  }));
  const rifles = ['Sauer 100', 'Creed'].map((name, i) => ({
    ...{ ...PAIR.rifles![0]!, id: `rifle-${i + 1}`, name, caliber: loads[i]!.cartridge },
  }));
  const opened = startApp(scratchDatabases(), [], { rifles, loads });
  // withMaximumOfBook returns a function from document to document, so the two are applied from
  // the inside out, each adding its maximum to what it is given.
  opened.documents.update((document) =>
    withMaximumOfBook(loads[1]!, 41.5)(withMaximumOfBook(loads[0]!, 44.2)(document)),
  );
  return opened;
}

test.each([
  ['Lot / batch', 'Creed 13 Jan'],
  ['Measurements and notes', '140 ELR for the Creedmoor'],
])('rounds that are named after another rifle under “%s” are held to its maximum', async (field, words) => {
  const { documents } = openWithTwoRifles();
  // In the first case the next line writes over this lot. In the second it stays, and the words
  // that name the other rifle stand in the notes alone.
  type('Lot / batch', '13 Jan');
  type(field, words);
  await press('SAVE QUICK BASIC BATCH');
  screen.getByText(/reads like rounds of Paper for Creed, and they are kept with Declan 168 for Sauer 100/);
  await press('PAPER FOR CREED');
  await press('SAVE QUICK BASIC BATCH');
  // The 42 gr was taken over from Declan 168. Moving the rounds to Paper isn't enough to save
  // them, as they are then judged by its 41.5 gr.
  screen.getByText(/42 gr exceeds the published maximum of 41\.5 gr/);
  expect(documents.latest().reloadBatches).toEqual([]);
});

// The same check from two ways in: the quick form, which is there from the start, and the sheet,
// which has to be opened first. They differ in the label of the lot and in the save button.
test.each([
  [async () => {}, 'Lot / batch', 'SAVE QUICK BASIC BATCH'],
  [() => press('ENTER IN APP — INDIVIDUAL ROUNDS'), 'Lot / batch name', 'SAVE BATCH OFFLINE'],
])('rounds with the bullet that their name tells are held to its maximum', async (begin, field, save) => {
  const { documents } = openPage();
  const [load] = documents.latest().loads;
  // With 120 gr bullets up to 44 gr is published, with 140 gr ones up to 41 gr. The load's 41.5 gr
  // lies between, so it becomes too much only through the bullet that the batch's name tells.
  const made = { ...load!, powder: 'Kestrel 40', bullet: 'Vela SP', bulletWeightGrains: 120 };
  const heavier = { ...made, bullet: 'Norrby HPBT', bulletWeightGrains: 140 };
  await act(async () =>
    documents.update((document) =>
      withMaximumOfBook(heavier, 41)(withMaximumOfBook(made, 44)({ ...document, loads: [made] })),
    ),
  );
  await begin();
  type(field, '140 Norrby HPBT, Sat');
  await press(save);
  screen.getByText(/with that no more than 41 gr is published/);
  await press('IT IS 140 GR NORRBY HPBT');
  screen.getByText(/41.5 gr exceeds the published maximum of 41 gr/);
  expect(documents.latest().reloadBatches).toEqual([]);
  // The quick form and the sheet name their charge differently, so just the beginning of the
  // button's name is compared.
  const keep = screen.getByRole('button', { name: /^Keep 41.5 as/ });
  await act(async () => void fireEvent.click(keep));
  expect(documents.latest().reloadBatches).toMatchObject([
    { bullet: 'Norrby HPBT', bulletWeightGrains: 140, powderChargeGrains: 41.5 },
  ]);
});

test('what is typed while it is asked whose rounds they are goes along', async () => {
  const { documents } = openWithTwoRifles();
  type('Lot / batch', 'Creed 13 Jan');
  await press('SAVE QUICK BASIC BATCH');
  type('Rounds', '50');
  // 41 gr is within the 41.5 gr published for Paper, but it isn't the 40.5 gr of that load. One
  // question about it is left, and it is answered below.
  type('Powder charge', '41');
  await press('PAPER FOR CREED');
  await press('SAVE QUICK BASIC BATCH');
  await press('Keep 41 as Powder charge');
  // The 50 rounds were typed while the question stood open, after the first press on save. Had the
  // answer worked on the form as it was at that press, they would be missing.
  expect(documents.latest().reloadBatches).toMatchObject([{ loadId: 'load-2', rounds: 50 }]);
});

test('rounds that are of their load whatever they are called ask that once', async () => {
  const { documents } = openWithTwoRifles();
  type('Lot / batch', 'Creed 13 Jan');
  type('Measurements and notes', 'shot beside the Creed');
  await press('SAVE QUICK BASIC BATCH');
  await press('DECLAN 168 FOR SAUER 100');
  // Lot and notes both name the other rifle, yet one answer settles both. It also finishes the
  // saving, unlike moving the batch, after which save has to be pressed again.
  expect(documents.latest().reloadBatches).toMatchObject([{ loadId: 'load-1', lot: 'Creed 13 Jan' }]);
});

test('a sheet that is filled in under the load of yesterday asks the same', async () => {
  const { documents } = openWithTwoRifles();
  await press('ENTER IN APP — INDIVIDUAL ROUNDS');
  type('Lot / batch name', 'Creed 13 Jan');
  await press('SAVE BATCH OFFLINE');
  // The sheet holds the saving back just as the quick form does, until it is clear to which load
  // the rounds belong.
  expect(documents.latest().reloadBatches).toEqual([]);
  await press('PAPER FOR CREED');
  screen.getByText('Load: Paper for Creed');
});

// One maximum lies above the load's 41.5 gr and one below. An empty charge has to lead to the same
// question in both cases, and not to a silent 41.5 gr.
test.each([50, 41])(
  'whoever empties the charge of a quick batch is asked, where %d gr is the most that is published',
  async (mostGrains) => {
    const { documents } = openPage();
    const load = { ...documents.latest().loads[0]!, bullet: 'Hawk Match', bulletWeightGrains: 140 };
    await act(async () =>
      documents.update((document) => withMaximumOfBook(load, mostGrains)({ ...document, loads: [load] })),
    );
    type('Lot / batch', 'Old tin');
    type('Powder charge', '');
    await press('SAVE QUICK BASIC BATCH');
    screen.getByText('This load has 41.5 gr. Do these rounds hold that, too?');
    expect(documents.latest().reloadBatches).toEqual([]);
    await press('NOBODY KNOWS WHAT THEY HOLD');
    // The row says outright that the charge is unknown, so that a missing number can't be mistaken
    // for the load's.
    expect(documents.latest().reloadBatches).toMatchObject([{ lot: 'Old tin', isChargeUnknown: true }]);
  },
);

// The last value is how many cautions name this batch afterwards. With 41.5 gr in all rounds there
// is none, as 41.8 gr is the most. With 42 gr in all or some, or with an unknown charge, there is
// one.
test.each([
  ['THE CHARGE IS 41.5 GR', { powderChargeGrains: 41.5 }, 0],
  ['THEY HOLD 42 GR', { powderChargeGrains: 42 }, 1],
  ['SOME HOLD 42 GR', { powderChargeGrains: 41.5, grainsOfSome: 42 }, 1],
  ['NOBODY KNOWS WHAT THEY HOLD', { powderChargeGrains: 41.5, grainsOfSome: 'not known' }, 1],
])(
  'a batch whose notes may mean too much by now takes each true answer: %s',
  async (answer, held, isWarnedOf) => {
    // The charge of 41.5 gr and the “0.5 more” of the notes make 42 gr, which is above the 41.8 gr
    // entered below. The batch is stored before that maximum exists, so the question comes up by
    // itself, without anybody editing the batch.
    const { documents } = openPage(newBatch({ powderChargeGrains: 41.5, notes: 'two got 0.5 more' }));
    const [load] = documents.latest().loads;
    const made = { ...load!, powder: 'N 140', bullet: 'Hawk Match', bulletWeightGrains: 140 };
    await act(async () =>
      documents.update((document) => withMaximumOfBook(made, 41.8)({ ...document, loads: [made] })),
    );
    screen.getByText(/“0.5 more” is written here, which may mean 42 gr, and 41.8 gr is the most/);
    await press(answer);
    expect(documents.latest().reloadBatches).toMatchObject([held]);
    expect(screen.queryByText(/“0.5 more” is written here/)).toBeNull();
    // Cautions without a batchId aren't about a batch and are left out of the count.
    expect(cautionsAtHand(made, documents.latest()).filter(({ batchId }) => batchId)).toHaveLength(
      isWarnedOf,
    );
  },
);

test('a load whose charge stands only in its notes is warned of where its rounds are written down', async () => {
  const { documents } = openPage();
  const [load] = documents.latest().loads;
  const recipe = { powder: 'Kestrel', bullet: 'Hawk Match', bulletWeightGrains: 140 };
  // The order of the spreads matters: the recipe would name Kestrel, and the empty powder and the
  // charge of 0 after it take that back. What is left of them stands in the notes alone.
  const inNotes = { ...load!, ...recipe, powder: '', powderChargeGrains: 0, notes: 'Kestrel, 42 gr' };
  await act(async () =>
    documents.update((document) =>
      withMaximumOfBook({ ...load!, ...recipe }, 41)({ ...document, loads: [inNotes] }),
    ),
  );
  const warning = /^“42 gr” is written here, and 41 gr is the most that is published for Kestrel by now/;
  // The warning is there before anything is typed, and again beside the saved batch below: each is
  // a place where the rounds are written down.
  screen.getByText(warning);
  type('Lot / batch', 'A');
  await press('SAVE QUICK BASIC BATCH');
  screen.getByText(warning);
});

test('rounds that no case of their load holds are asked about, and move to the load that has them', async () => {
  const { documents, answer } = openPage();
  const [small, large] = ['.243 Winchester', '.300 Winchester Magnum'] as const;
  // 1.114 in are 28.30 mm. With the 51.94 mm of a .243 Winchester case that makes the 80.24 mm
  // named in the question below, so a cartridge of 84.84 mm can't be one of this load, however the
  // bullet is seated.
  const bought = { cartridge: small, powderChargeGrains: 0, bulletLengthInches: 1.114 };
  const own = {
    ...{ id: 'load-2', rifleId: 'rifle-2', name: 'My 200s' },
    ...{ cartridge: large, powder: 'H', powderChargeGrains: 74.5 },
  };
  // Both rifles and both loads are built from the single ones of PAIR, each with its own
  // cartridge, so that the second load is the one whose case can hold the charge.
  await act(async () =>
    documents.update(({ rifles: [rifle], loads: [load], ...document }) => ({
      ...document,
      rifles: [
        { ...rifle!, caliber: small },
        { ...rifle!, id: 'rifle-2', name: 'Mountain', caliber: large },
      ],
      loads: [
        { ...load!, ...bought },
        { ...load!, ...own },
      ],
    })),
  );
  type('Lot / batch', 'M-7');
  type('Powder charge', '74.5');
  type('Powder', 'Hollis 4831');
  type('COAL', '84.84');
  await press('SAVE QUICK BASIC BATCH');
  expect(documents.latest().reloadBatches).toEqual([]);
  screen.getByText(
    /^74.5.gr of powder is more than a .243 Winchester holds.*My 200s.* Is this a batch of it\?$/,
  );
  screen.getByText(
    /^84.84 mm is longer than the case of a .243 Winchester and its bullet together, 80.24 mm/,
  );
  await press('YES, OF MY 200S FOR MOUNTAIN');
  // The form says “Hollis 4831” where the load it moves to says “H”. Which of them is in the
  // rounds is asked in a dialog as part of the move.
  await act(async () => answer('Hollis 4831'));
  await press('SAVE QUICK BASIC BATCH');
  // The charge is the same number that My 200s has, and still it needs a yes once another powder
  // than its “H” was chosen.
  await press('Keep 74.5 as Powder charge');
  expect(documents.latest().reloadBatches).toMatchObject([
    { loadId: 'load-2', lot: 'M-7', powder: 'Hollis 4831', powderChargeGrains: 74.5, coalMm: 84.84 },
  ]);
});

test.each(['spring ’22', '2/24'])(
  'a box that is entered twice is asked about, also where only its month is known: %s',
  async (date) => {
    const { documents } = openPage();
    for (const _ of ['once', 'twice']) {
      type('Date loaded', date);
      type('Lot / batch', 'bx 11');
      await press('SAVE QUICK BASIC BATCH');
      // Such a date may itself be asked about. The button is looked for with queryByRole, which
      // gives null instead of throwing, so the loop goes on either way.
      const keep = screen.queryByRole('button', { name: /^Keep .* as Date loaded$/ });
      if (keep) await act(async () => void fireEvent.click(keep));
      // After the first time round a saved batch is open and has to be closed to get the empty
      // form back. After the second there is none, because the question about the double has
      // stopped the saving.
      if (screen.queryByRole('button', { name: 'CLOSE SAVED BATCH' })) await press('CLOSE SAVED BATCH');
    }
    expect(documents.latest().reloadBatches).toHaveLength(1);
    screen.getByText(/^You have a batch “bx 11” of this load and day already/);
  },
);

test('a batch that is typed off its paper twice is asked about, and a new lot is not', async () => {
  const { documents } = openPage(newBatch({ lot: 'R-7', loadedAt: '2026-05-02', powderChargeGrains: 41.5 }));
  // The stored batch has “R-7” and 2026-05-02. Another way to write the date and a small letter
  // must not hide that it is the same box.
  type('Date loaded', '2 May 2026');
  type('Lot / batch', 'r-7');
  await press('SAVE QUICK BASIC BATCH');
  expect(documents.latest().reloadBatches).toHaveLength(1);
  screen.getByText(/^You have a batch “R-7” of this load and day already/);
  screen.getByText(/Is this a second one\?$/);
  // On their boxes stands nothing else.
  const ofLoad = async (loadId: string) =>
    act(async () =>
      documents.update((document) => ({
        ...document,
        reloadBatches: document.reloadBatches.map((row) => ({ ...row, loadId })),
      })),
    );
  // With the stored batch moved to another load, the boxes would still read alike. The question
  // changes from “is it a second one” to whether the two can be told apart.
  await act(async () => documents.update(withAnotherLoad));
  await ofLoad('load-2');
  screen.getByText(/^You have a batch “R-7” of Light for Tikka from this day already.* Can you tell the two/);
  await ofLoad('load-1');
  type('Lot / batch', 'R-8');
  await press('SAVE QUICK BASIC BATCH');
  // With a lot of its own, the same day and load are no reason to ask: the batch is stored at the
  // first press.
  expect(documents.latest().reloadBatches).toHaveLength(2);
});

test('a box of that name and day with another charge is no second one: they must be told apart', async () => {
  openPage(newBatch({ lot: 'R-7', loadedAt: '2026-05-02', powderChargeGrains: 41.5 }));
  type('Date loaded', '2 May 2026');
  // One grain less than the stored 41.5 gr. That rules out that the same batch was typed in twice,
  // but two boxes with the same lot and day would still be mixed up.
  type('Powder charge', '40.5');
  type('Lot / batch', 'r-7');
  await press('SAVE QUICK BASIC BATCH');
  screen.getByText(
    /^You have a batch “R-7” of this load and day already, with .*41\.5 gr.* Can you tell the two/,
  );
});

test('a quick batch that was begun is discarded with one press, and another one brings it back', async () => {
  const { documents } = openPage();
  await act(async () => documents.update(withAnotherLoad));
  type('Lot / batch', '243-1');
  await act(async () => documents.update((document) => ({ ...document, activeLoadId: 'load-2' })));
  await press('DISCARD THE BATCH OF MATCH FOR TIKKA');
  expect(screen.queryByText(/^You began a batch/)).toBeNull();
  await press('BRING BACK THE BATCH OF MATCH FOR TIKKA');
  // The line is the same as before it was discarded, with lot and charge, so bringing it back
  // returns the typed text and doesn't begin an empty batch.
  screen.getByText('You began a batch of Match for Tikka: 243-1, 41.5 gr.');
});

test.each([
  ['the powder of its new load', 'Kestrel', 'Kestrel'],
  ['the one that it was typed for', 'Harrier', 'Harrier'],
])(
  'a typed charge that moves to a load with another powder is of %s, as its owner says',
  async (_, said, powder) => {
    const { documents, answer } = openPage();
    // The first load gets a powder of its own, Harrier. Without it there would be nothing to
    // choose between when the batch moves to Light with its Kestrel.
    await act(async () =>
      documents.update((document) => {
        const { loads, ...others } = withAnotherLoad(document);
        return {
          ...others,
          loads: loads.map((load) => (load.id === 'load-1' ? { ...load, powder: 'Harrier' } : load)),
        };
      }),
    );
    type('Lot / batch', 'Q1');
    type('Powder charge', '35.4');
    await act(async () => documents.update((document) => ({ ...document, activeLoadId: 'load-2' })));
    await press('MOVE THE BATCH OF MATCH FOR TIKKA TO LIGHT FOR TIKKA');
    await act(async () => answer(said));
    await press('SAVE QUICK BASIC BATCH');
    // As Kestrel, the 35.4 gr is compared with the 35 gr that Light has of that powder, and the
    // difference is asked about. As Harrier it is another powder than the load's, and the batch is
    // saved without that question.
    if (said === 'Kestrel') {
      expect(documents.latest().reloadBatches).toEqual([]);
      screen.getByText('This load has 35 gr. Do these rounds have 35.4 gr?');
      await press('Keep 35.4 as Powder charge');
    }
    expect(documents.latest().reloadBatches).toMatchObject([
      { loadId: 'load-2', lot: 'Q1', powder, powderChargeGrains: 35.4 },
    ]);
  },
);

test.each(['on the page', 'from elsewhere'])(
  'a quick batch that was begun waits while the next one is begun %s, also when the app ends',
  async (from) => {
    // The stored batch is there for the restart, which carries over the one with the id “reload-1”
    // and fails without it.
    const { askForNext, documents, restart } = openPage(newBatch());
    type('Lot / batch', 'First');
    type('Rounds', '50');
    if (from === 'on the page') await press('ANOTHER BATCH');
    else await act(async () => askForNext());
    expect((screen.getByLabelText('Lot / batch') as HTMLInputElement).value).toBe('');
    type('Lot / batch', 'Second');
    await press('SAVE QUICK BASIC BATCH');
    // The new batch stands before the older ones. Its 0 rounds show that the 50 of the first form
    // weren't carried over, and the empty object stands for the stored batch, whatever it holds.
    expect(documents.latest().reloadBatches).toMatchObject([{ lot: 'Second', rounds: 0 }, {}]);
    const again = restart();
    await press('SAVE QUICK BASIC BATCH');
    // The list again has two rows, since restart didn't bring “Second” along. “First” was never
    // saved to a document, so its lot and rounds must have waited in the databases.
    expect(again.documents.latest().reloadBatches).toMatchObject([{ lot: 'First', rounds: 50 }, {}]);
  },
);

test('who goes on with the quick form of another load saves a batch of that one, and solutions keep theirs', async () => {
  const { documents } = openPage();
  await act(async () => documents.update(withAnotherLoad));
  type('Lot / batch', '243-1');
  await act(async () => documents.update((document) => ({ ...document, activeLoadId: 'load-2' })));
  const lot = () => (screen.getByLabelText('Lot / batch') as HTMLInputElement).value;
  await press('GO ON WITH MATCH FOR TIKKA');
  expect(lot()).toBe('243-1');
  // Going on with the form of one load leaves another in use for solutions, and the page has to
  // say so, or its user might shoot by the wrong one.
  screen.getByText('Solutions go on with Light.');
  // Beginning a batch of the active load must set the other form aside and not empty it: the next
  // step goes back to it, and it is saved from there.
  await press('NEW BATCH OF LIGHT');
  expect(lot()).toBe('');
  await press('GO ON WITH MATCH FOR TIKKA');
  await press('SAVE QUICK BASIC BATCH');
  expect(documents.latest()).toMatchObject({
    activeLoadId: 'load-2',
    reloadBatches: [{ loadId: 'load-1', lot: '243-1', powderChargeGrains: 41.5 }],
  });
});

test.each([
  ['KEEP MINE', '60'],
  ['TAKE THE SAVED', '70'],
])('%s, said of a value that another phone has changed, too, saves the batch', async (answer, rounds) => {
  const batch = { ...newBatch(), lot: 'A' };
  const { documents } = openPage(batch);
  const stored = () => findRecordBatch(documents.latest(), batch.id)!;
  await press('EDIT IN APP');
  type('Quantity / intended rounds', '60');
  type('COAL (mm)', '71.2');
  // One second later than the batch that is open, so that this version counts as the newer one.
  // Built from its own updatedAt, it doesn't depend on the clock.
  const updatedAt = new Date(Date.parse(batch.updatedAt) + 1000).toISOString();
  // Stored past the open editor, as when it arrives from another phone. Its count of 70 meets the
  // 60 that was typed here, while the COAL value was changed on this side alone.
  await act(async () => persistRecordBatch(documents, { ...batch, intendedRoundCount: 70, updatedAt }));
  screen.getByText(/^Somebody else has changed the same value/);
  await press(answer);
  screen.getByText(/^SAVED OFFLINE/);
  // The count may be kept as a number or as the text that was typed, so it is compared as text.
  expect(`${stored().intendedRoundCount}`).toBe(rounds);
  // The question was about the count alone. The COAL value has to survive either answer.
  expect(cellOfRound(stored(), 1).proposed).toBe(71.2);
});

test.each([
  ['KEEP MINE', '60'],
  ['TAKE THE SAVED', '70'],
])('%s is the last question about a batch that two phones saved at once', async (answer, rounds) => {
  const batch = { ...newBatch(), lot: 'A', intendedRoundCount: 50 };
  const { documents, answer: say, shown } = openPage(batch);
  await press('EDIT IN APP');
  type('Lot / batch name', 'B');
  type('Quantity / intended rounds', '60');
  await press('SAVE BATCH OFFLINE');
  await act(async () => say('CHANGE IT'));
  // This is the version that this phone has saved, with lot B and 60 rounds. Below it meets one
  // that was made from the same first state, with 70 rounds and the old lot.
  const mine = documents.latest().reloadBatches[0]!;
  const updatedAt = new Date(Date.parse(mine.updatedAt!) + 1000).toISOString();
  await act(async () =>
    documents.update((current) => {
      // The other phone's version takes the batch's own row, and this phone's is added after it as
      // a copy, so that both are there and the page has to ask.
      const met = withRecordBatch(current, { ...batch, intendedRoundCount: 70, updatedAt });
      return { ...met, reloadBatches: [...met.reloadBatches, copyOf(mine, 'mark')] };
    }),
  );
  await press(answer);
  // The one dialog is that of the saving further up. Choosing a version must not bring up another.
  expect(shown).toHaveLength(1);
  screen.getByText(/^SAVED OFFLINE/);
  expect(screen.queryByText(/Two phones tell of this batch differently/)).toBeNull();
  const [saved, copy] = documents.latest().reloadBatches;
  // The lot is B whichever side wins the count, as just this phone has changed it. The copy isn't
  // left as a second batch: it goes to the trash once it is answered for.
  expect([saved, copy]).toMatchObject([{ lot: 'B' }, { lifecycle: { state: 'trashed' } }]);
  expect(`${findRecordBatch(documents.latest(), batch.id)!.intendedRoundCount}`).toBe(rounds);
});

test('the next batch that is typed over a saved one becomes its own, without what was measured of the former', async () => {
  const { documents, answer } = openPage();
  type('Lot / batch', 'First');
  type('Rounds', '50');
  type('Powder', 'Kestrel');
  type('COAL', '71.1');
  await press('SAVE QUICK BASIC BATCH');
  type('Lot / batch name', 'Second');
  type('Quantity / intended rounds', '20');
  type('Case length (mm)', '48.6');
  await press('SAVE BATCH OFFLINE');
  // The rows are sorted as text, lot first, so the expectations don't depend on the order in which
  // the document keeps them.
  const saved = () =>
    documents
      .latest()
      .reloadBatches.map(({ lot, rounds, powderChargeGrains, coalMm, caseLengthMm }) => [
        lot,
        rounds,
        powderChargeGrains,
        coalMm,
        caseLengthMm,
      ])
      .sort();
  // The sheet of “First” now holds the values for “Second”, and saving has stopped to ask. Until
  // it is answered, the stored row must keep its own numbers.
  expect(saved()).toEqual([['First', 50, 41.5, 71.1, null]]);
  await act(async () => answer('ADD A NEW ONE'));
  await act(async () => answer('THE SAME AS IN FIRST'));
  await act(async () => answer('NO, LEAVE IT EMPTY'));
  // The second batch takes over the charge, but not the COAL of 71.1 mm, which was measured on
  // rounds of the first. The case length was typed for the second and must not end up in the
  // first.
  expect(saved()).toEqual([
    ['First', 50, 41.5, 71.1, null],
    ['Second', 20, 41.5, null, 48.6],
  ]);
  type('Lot / batch name', 'Third');
  type('Quantity / intended rounds', '21');
  await press('SAVE BATCH OFFLINE');
  // The other answer to the same question: the name was just corrected, so the row of “Second” is
  // renamed and no third one is added.
  await act(async () => answer('CHANGE IT'));
  expect(documents.latest().reloadBatches.map(({ powder }) => powder)).toEqual(['Kestrel', 'Kestrel']);
  expect(saved()).toEqual([
    ['First', 50, 41.5, 71.1, null],
    ['Third', 21, 41.5, null, 48.6],
  ]);
  type('Lot / batch name', 'Fourth');
  await press('SAVE AND CLOSE');
  // Here three dialogs come one after another out of a single press on save and close. The page
  // has to wait for the last answer before it closes, and then leave nothing unsaved.
  for (const said of ['ADD A NEW ONE', 'THE SAME AS IN THIRD', 'YES, KEEP IT'])
    await act(async () => answer(said));
  screen.getByRole('heading', { name: 'Fourth' });
  expect(screen.queryByText(/^UNSAVED CHANGES/)).toBeNull();
});

test('whoever types another powder than the load has is asked once which one is in the rounds', async () => {
  const { documents } = openPage();
  const [load] = documents.latest().loads;
  await act(async () =>
    documents.update((document) => ({ ...document, loads: [{ ...load!, powder: 'N150' }] })),
  );
  type('Powder', 'N550');
  type('Powder charge', '39');
  type('Lot / batch', 'A');
  await press('SAVE QUICK BASIC BATCH');
  expect(documents.latest().reloadBatches).toEqual([]);
  screen.getByText(/^Its load has N150\./);
  // Both answers are offered, and the one that goes back to the load's powder must come first. The
  // buttons are found by their accessible names and then checked by the text they show.
  const [first] = screen.getAllByRole('button', { name: /^(Change|Keep) .*Powder/ });
  expect(first?.textContent).toBe('CHANGE TO N150');
  await press('Keep N550 as Powder');
  expect(documents.latest().reloadBatches).toMatchObject([{ powder: 'N550' }]);
});

test('whoever has said at the charge which powder it is isn’t asked at the powder, too', async () => {
  const { documents } = openPage();
  const rounds = { cartridge: '6.5 Creedmoor', bullet: 'Fielding Match', bulletWeightGrains: 140 };
  const published = {
    ...rounds,
    rifleId: 'rifle-1',
    powder: 'Harrier 42',
    planId: 'plan-1',
    plan: 'Winter',
    mostGrains: 42,
  };
  await act(async () =>
    documents.update(({ loads: [load], ...document }) => ({
      ...document,
      loads: [{ ...load!, ...rounds, powder: 'Harrier 42' }],
      publishedCharges: [published],
    })),
  );
  type('Powder', 'Osprey');
  type('Powder charge', '42.5');
  type('Lot / batch', 'A');
  await press('SAVE QUICK BASIC BATCH');
  // With the question at the charge open, the one at the powder must keep quiet. Its answer says
  // that it is another powder, which settles both, and the batch is saved.
  expect(screen.queryByText(/^Its load has/)).toBeNull();
  await press('YES, ANOTHER POWDER');
  expect(documents.latest().reloadBatches).toMatchObject([{ powder: 'Osprey' }]);
});

test('a jar’s label says nothing of what is in new rounds: their owner is asked once, and the former ones stay as they are', async () => {
  const { documents } = openPage();
  const rounds = { rifleId: 'rifle-1', cartridge: '6.5 Creedmoor', bullet: 'Match', bulletWeightGrains: 140 };
  // A plain list method gives the load its recipe. The 42 gr entered below is for this powder,
  // Norrsken 88, while Norrkrut 204 gets 39 gr.
  const [load] = documents.latest().loads.map((each) => ({ ...each, ...rounds, powder: 'Norrsken 88' }));
  await act(async () =>
    documents.update((document) =>
      [{ ...load!, powder: 'Norrkrut 204' }].reduce(
        (before, other) => withMaximumOfBook(other, 39)(before),
        withMaximumOfBook(load!, 42)({ ...document, loads: [load!] }),
      ),
    ),
  );
  async function logRounds(lot: string) {
    type('Powder', 'Red jar');
    // 41 gr lies between the two maxima of 39 and 42 gr, so whether it is too much depends wholly
    // on what is in the jar.
    type('Powder charge', '41');
    type('Lot / batch', lot);
    await press('SAVE QUICK BASIC BATCH');
  }
  const powders = () => batchRows(documents.latest()).map(({ lot, powder }) => [lot, powder]);
  await logRounds('January');
  await press('NO, IT IS NORRSKEN 88');
  // The answer says how to judge the charge. The row keeps the label as it was typed.
  expect(powders()).toEqual([['January', 'Red jar']]);
  await press('CLOSE SAVED BATCH');
  await logRounds('February');
  screen.getByText(
    /“Red jar” stands in earlier records, too\. It was Norrsken 88 then\. Which powder is in these\?/,
  );
  // The jar held something else last time. The former answer is shown but not taken over, and with
  // the new one the same 41 gr is above the maximum.
  await press('NORRKRUT 204');
  screen.getByText(/41 gr exceeds the published maximum of 39 gr/);
  await press('Keep 41 as Powder charge');
  // The rows may stand in any order. What matters is that the second answer hasn't reached back
  // into the first batch.
  expect(powders()).toEqual(
    expect.arrayContaining([
      ['January', 'Red jar'],
      ['February', 'Norrkrut 204'],
    ]),
  );
});

test('whoever loads again from a jar of which only they know what it holds says so once for each batch', async () => {
  const { documents } = openPage();
  const parts = { powder: 'Norrsken 88', bullet: 'Match', bulletWeightGrains: 140 };
  const load = { ...documents.latest().loads[0]!, ...parts };
  await act(async () =>
    documents.update((document) => withMaximumOfBook(load, 39)({ ...document, loads: [load] })),
  );
  // The first time the powder has to be told apart from the load's, whose maximum of 39 gr the 41
  // gr would exceed. After that there is an earlier batch to point to, and one press is enough,
  // but it is asked for each time.
  for (const [lot, answer] of [
    ['January', 'YES, ANOTHER POWDER'],
    ['February', 'THE SAME AS THEN'],
    ['March', 'THE SAME AS THEN'],
  ] as const) {
    type('Powder', 'Kalles burk');
    type('Powder charge', '41');
    type('Lot / batch', lot);
    await press('SAVE QUICK BASIC BATCH');
    await press(answer);
    expect(batchRows(documents.latest())).toContainEqual(
      expect.objectContaining({ lot, powder: 'Kalles burk' }),
    );
    await press('CLOSE SAVED BATCH');
  }
});

test('notes that tell of more powder in some rounds leave the others their charge, and the batch is warned of', async () => {
  const { documents } = openPage();
  const parts = { powder: 'N 140', bullet: 'Match', bulletWeightGrains: 140 };
  const load = { ...documents.latest().loads[0]!, ...parts };
  await act(async () =>
    documents.update((document) => withMaximumOfBook(load, 42.4)({ ...document, loads: [load] })),
  );
  // The field for a second charge isn't shown to everybody. It comes with the first answer that
  // needs it.
  expect(screen.queryByLabelText('Charge of some')).toBeNull();
  type('Lot / batch', 'A');
  type('Measurements and notes', 'sista 5 med 43½');
  await press('SAVE QUICK BASIC BATCH');
  // The answer fills in the second field and leaves the charge of the others alone. As 43.5 gr is
  // more than the 42.4 gr published, it then needs a confirmation of its own.
  await press('SOME HOLD 43.5 GR');
  screen.getByLabelText('Charge of some');
  await press('Keep 43.5 as Charge of some');
  const [batch] = batchRows(documents.latest());
  expect(batch).toMatchObject({ powderChargeGrains: 41.5, grainsOfSome: 43.5 });
  expect(cautionsAtHand(load, documents.latest())).toMatchObject([
    {
      line: 'More powder than the maximum is in “A”.',
      message: expect.stringContaining('“A”: up to 43.5 gr'),
    },
  ]);
  // The sheet of the saved batch goes on to say so, and asks before that ends.
  type('Charge of some rounds (gr)', '41.5');
  // The question comes when the field is left. 41.5 gr would make the two charges equal, and with
  // that the record of the stronger rounds, and the caution about them, would be gone.
  fireEvent.blur(screen.getByLabelText('Charge of some rounds (gr)'));
  await screen.findByText(/recorded with 43\.5.gr.* Were they loaded with 41\.5.gr\?/);
});

// A maximum belongs to a powder. Where the load names none, the note is still pointed out, but
// there is no button to enter it.
test.each(['N 140', ''])(
  'a maximum that is only noted is entered where that is kept, once its powder has a name: “%s”',
  async (powder) => {
    const { documents } = openPage();
    const load = { ...documents.latest().loads[0]!, powder, bullet: 'Match', bulletWeightGrains: 140 };
    await act(async () => documents.update((document) => ({ ...document, loads: [load] })));
    type('Measurements and notes', 'he says max is 42');
    // The notes are judged when they are left, and the question may take a moment, so the next
    // line waits for it.
    await act(async () => fireEvent.blur(screen.getByLabelText('Measurements and notes')));
    await screen.findByText(/“max is 42” is written here/);
    if (powder) {
      await press('ENTER THAT MAXIMUM');
      await screen.findByLabelText('Most powder');
      type('Most powder', '42');
      await press('SAVE MAXIMUM');
      expect(documents.latest().statedMaxima).toMatchObject([{ powder, mostGrains: 42 }]);
      // The words are still in the notes. The question goes because the maximum is now stored,
      // which the page learns a moment after the saving.
      await vi.waitFor(() => expect(screen.queryByText(/“max is 42” is written/)).toBeNull());
    }
    expect(screen.queryByRole('button', { name: /THAT MAXIMUM|GO TO/ })).toBeNull();
    // The 42 in the notes was a limit and must not be taken for what is in the rounds.
    expect(screen.getByLabelText('Powder charge')).toHaveProperty('value', '41.5');
  },
);

test('words that no rule understands stand beside what the rounds count as, and whoever knows better says so', async () => {
  const { documents } = openPage();
  // Compares just the beginning of the sentence, up to the charge, so what follows it is free to
  // change.
  const counted = (charge: string) =>
    screen.queryByText((text) => text.startsWith(`These rounds count as ${charge}`));
  // Beneath a name, only for as long as that is typed.
  type('Lot / batch', 'full skopa');
  expect(counted('41.5 gr')).not.toBeNull();
  fireEvent.blur(screen.getByLabelText('Lot / batch'));
  // Words in a lot are shown as not understood while they are being typed and no longer. In the
  // notes, tried next, the line stays.
  expect(counted('41.5 gr')).toBeNull();
  type('Measurements and notes', 'krukke omgeruil');
  expect(counted('41.5 gr')).not.toBeNull();
  // The line names what the form would count, so it has to follow the charge at once.
  type('Powder charge', '41.7');
  expect(counted('41.7 gr')).not.toBeNull();
  await press('THEY HOLD SOMETHING ELSE');
  await press('THAT IS RIGHT');
  await press('THEY HOLD SOMETHING ELSE');
  await press('SOME HOLD ANOTHER CHARGE');
  // That these hold less than the others was just said.
  type('Charge of some', '40.5');
  fireEvent.blur(screen.getByLabelText('Charge of some'));
  expect(screen.queryByText(/Do these rounds have/)).toBeNull();
  // With two charges the line tells the greater: 41.7 gr while some hold 40.5 gr, and 42 gr once
  // that is typed for them.
  expect(counted('up to 41.7 gr')).not.toBeNull();
  type('Charge of some', '42');
  expect(counted('up to 42 gr')).not.toBeNull();
  // Of the others, nobody has said anything then.
  type('Powder charge', '');
  // With the charge of the others emptied, “up to 42 gr” would claim to know what they hold.
  expect(counted('up to 42 gr')).toBeNull();
  type('Powder charge', '41.7');
  await press('THEY HOLD SOMETHING ELSE');
  await press('NOBODY KNOWS WHAT THEY HOLD');
  await press('SAVE QUICK BASIC BATCH');
  const [batch] = batchRows(documents.latest());
  // The last answer replaces the 42 gr of some by “not known”, while the charge that was typed
  // stays beside it.
  expect(batch).toMatchObject({ powderChargeGrains: 41.7, grainsOfSome: 'not known' });
});

test('a charge typed into the quick form stays with the load that it was typed for', async () => {
  const { documents } = openPage();
  const choose = (activeLoadId: string) =>
    act(async () => documents.update((document) => ({ ...document, activeLoadId })));
  const charge = () => (screen.getByLabelText('Powder charge') as HTMLInputElement).value;
  const [load] = documents.latest().loads;
  const light = { ...load!, id: 'load-2', name: 'Light', powderChargeGrains: 35 };
  await act(async () => documents.update((document) => ({ ...document, loads: [load!, light] })));
  // Typed with a comma. The text is kept as it stands and not turned into a number, as the last
  // line of this test shows.
  type('Powder charge', '42,1');
  await choose('load-2');
  // The field shows the charge of the load that is now in use. If the 42,1 stayed, it would be
  // saved as a charge of Light.
  expect(charge()).toBe('35');
  type('Lot / batch', 'A');
  await press('SAVE QUICK BASIC BATCH');
  expect(documents.latest().reloadBatches).toMatchObject([{ loadId: 'load-2', powderChargeGrains: 35 }]);
  await choose('load-1');
  // Neither the change of load nor the batch saved in between has emptied what waits for the first
  // load.
  expect(charge()).toBe('42,1');
});

// The name says 43.0 gr. A round of 43.1 gr passes as the same charge, one of 44.5 gr doesn't and
// is asked about.
test.each([
  // A scale is never quite the same.
  ['43.1', undefined],
  ['44.5', 'THEY HOLD 43 GR'],
])('a batch that is called “43.0” can be saved with a round of %s gr', async (weighed, answer) => {
  const { documents } = openPage();
  await press('ENTER IN APP — INDIVIDUAL ROUNDS');
  type('Lot / batch name', 'Sat 43.0');
  type('Batch powder charge (gr)', '43.0');
  // The first round gets what the name says and the second what was weighed, each in the field of
  // its own row.
  for (const [i, charge] of ['43.0', weighed].entries()) {
    fireEvent.change(screen.getAllByLabelText(/^Powder charge \(gr\)/)[i]!, { target: { value: charge } });
  }
  await press('SAVE BATCH OFFLINE');
  if (answer) await press(answer);
  // Its load has less.
  for (const keep of screen.queryAllByRole('button', { name: /^Keep / })) {
    // The load has 41.5 gr, so the charges may be asked about for that reason as well. It isn't
    // what this test is about, so they are all kept, however many there are.
    await act(async () => void fireEvent.click(keep));
  }
  expect(documents.latest().reloadBatches).toMatchObject([{ lot: 'Sat 43.0', powderChargeGrains: 43 }]);
});

test('a sheet whose load names no powder can be told which one is in its rounds', async () => {
  const { documents } = openPage();
  const made = { ...documents.latest().loads[0]!, bullet: 'Vela ELR', bulletWeightGrains: 140 };
  await act(async () =>
    documents.update((document) =>
      withMaximumOfBook({ ...made, powder: 'Torrente 40' }, 41.5)({ ...document, loads: [made] }),
    ),
  );
  await press('ENTER IN APP — INDIVIDUAL ROUNDS');
  type('Lot / batch name', 'A');
  // 42.3 gr is more than the 41.5 gr published for Torrente 40, but the load names no powder. It
  // can't be called too much until somebody says which powder it is, so that is asked first.
  fireEvent.change(screen.getAllByLabelText(/^Powder charge \(gr\)/)[0]!, { target: { value: '42.3' } });
  await press('SAVE BATCH OFFLINE');
  screen.getByText(/No powder is named for 42.3 gr. Which one is it\?/);
  await press('IT IS TORRENTE 40');
  screen.getByText(/42.3 gr exceeds the published maximum of 41.5 gr/);
});

/** Its load has got another powder and bullet since Christmas. */
function openWithNewParts() {
  const now = {
    powder: 'Osprey 60',
    bullet: 'Vela Varmint',
    bulletWeightGrains: 120,
    powderChargeGrains: 46,
  };
  const former = {
    powder: 'Kestrel 40',
    bullet: 'Vela ELR',
    bulletWeightGrains: 140,
    powderChargeGrains: 40.5,
  };
  // The former recipe was good until the first of January. A batch dated 2025-12-27 was therefore
  // loaded under it, while the load by now says something else.
  const formerRecipes = [{ ...former, until: '2026-01-01T10:00:00.000Z' }];
  const loads = PAIR.loads!.map((load) => ({ ...load, ...now, formerRecipes }));
  return startApp(scratchDatabases(), [], { loads });
}

test.each([
  ['AS IT WAS', { powder: 'Kestrel 40', bulletWeightGrains: 140, powderChargeGrains: 40.5 }],
  ['AS IT IS NOW', { powder: 'Osprey 60', bulletWeightGrains: 120, powderChargeGrains: 46 }],
])(
  'a box that is written down after its load was changed asks once what is in it: %s',
  async (says, held) => {
    const { documents } = openWithNewParts();
    type('Lot / batch', 'Xmas');
    // Without a date there is no sign that the rounds are older than the change, so the load is
    // taken as it is now.
    expect(screen.queryByText(/When these rounds were loaded/)).toBeNull();
    type('Date loaded', '2025-12-27');
    screen.getByText(
      /the load had 40.5.gr Kestrel 40, 140 gr Vela ELR; by now it is 46.gr Osprey 60, 120 gr Vela Varmint\. Which/,
    );
    await press(says);
    await press('SAVE QUICK BASIC BATCH');
    // Powder, bullet weight and charge have to come from the same recipe. A mixture of the old
    // 40.5 gr with the new powder would describe rounds that nobody loaded.
    expect(documents.latest().reloadBatches).toMatchObject([held]);
  },
);

test('a stored batch whose date turns out to be an earlier one asks the same', async () => {
  const { documents, open } = openWithNewParts();
  type('Lot / batch', 'Xmas');
  await press('SAVE QUICK BASIC BATCH');
  // The default gives an empty id if there were no batch, which keeps the types content. Opening
  // it would then fail to show the sheet that the next line types into.
  const [{ id } = { id: '' }] = batchRows(documents.latest());
  await act(async () => open(id));
  type('Date loaded', '2025-12-27');
  screen.getByText(/the load had 40\.5 gr Kestrel 40, 140 gr Vela ELR; by now/);
  await press('AS IT WAS');
  // The batch was first stored with the recipe of now. The answer changes it in the editor, and
  // this press writes it over the stored one.
  await press('SAVE BATCH OFFLINE');
  expect(documents.latest().reloadBatches).toMatchObject([
    { powder: 'Kestrel 40', bulletWeightGrains: 140, powderChargeGrains: 40.5, loadedAt: '2025-12-27' },
  ]);
});

test('what a form was begun with stays together, and its owner chooses where the load has another recipe by now', async () => {
  const { documents } = openPage();
  // Puts the given parts into each load and leaves the others as they are, as if the load had been
  // edited on another screen.
  const change = (recipe: Partial<LoadProfile>) =>
    act(async () =>
      documents.update(({ loads, ...document }) => ({
        ...document,
        loads: loads.map((load) => ({ ...load, ...recipe })),
      })),
    );
  const shown = () =>
    ['Powder charge', 'Powder'].map((label) => (screen.getByLabelText(label) as HTMLInputElement).value);
  const stored = () => documents.latest().reloadBatches[0];
  const kestrel = { powder: 'N 140', primer: 'BR2', bullet: 'Match', bulletWeightGrains: 140 };
  await change(kestrel);
  type('Lot / batch', 'A');
  type('Powder charge', '41.3');
  await change({ powder: 'R 902', powderChargeGrains: 41.2, primer: 'WLR' });
  // The form was begun with N 140 and had 41.3 gr typed into it. Had it followed the load's new
  // powder, that charge would now stand beside R 902.
  expect(shown()).toEqual(['41.3', 'N 140']);
  // There is no way to save while it is open which recipe is meant.
  expect(screen.queryByRole('button', { name: 'SAVE QUICK BASIC BATCH' })).toBeNull();
  screen.getByText(/had 41\.5 gr N 140, BR2; by now it is 41\.2 gr R 902, WLR/);
  await press('KEEP MINE');
  await press('SAVE QUICK BASIC BATCH');
  // Keeping mine keeps the whole recipe that the form was begun with, the primer included, and
  // with it the charge that was typed.
  expect(stored()).toMatchObject({ ...kestrel, powderChargeGrains: 41.3 });

  await press('CLOSE SAVED BATCH');
  type('Lot / batch', 'B');
  type('Powder charge', '41.1');
  await change({ ...kestrel, powderChargeGrains: 41.6 });
  await press('TAKE THE NEW');
  // The other answer takes the load's recipe whole, so the typed 41.1 gr gives way to the 41.6 gr
  // of the load.
  expect(shown()).toEqual(['41.6', 'N 140']);
  await press('SAVE QUICK BASIC BATCH');
  expect(stored()).toMatchObject({ ...kestrel, lot: 'B', powderChargeGrains: 41.6 });
});

test('whoever has typed what the rounds hold isn’t asked which charge of their load it is', async () => {
  const { documents } = openPage();
  type('Lot / batch', 'A');
  type('Powder charge', '41.3');
  await act(async () =>
    documents.update(({ loads, ...document }) => ({
      ...document,
      loads: loads.map((load) => ({ ...load, powderChargeGrains: 41.2 })),
    })),
  );
  await press('SAVE QUICK BASIC BATCH');
  expect(documents.latest().reloadBatches).toMatchObject([{ powderChargeGrains: 41.3 }]);
});

test('a batch that was begun before its rifle’s cartridge was put right is held to what is published for that', async () => {
  const { documents } = openPage();
  const isAsked = () => screen.queryByText(/^42 gr exceeds the published maximum of 41\.5 gr/) !== null;
  // The maximum was entered for another rifle. It reaches this one through the cartridge alone, so
  // it counts or doesn't according to what the rifle is said to be chambered for.
  const published = { planId: 'p', plan: 'Winter', rifleId: 'another', cartridge: '6.5 Creedmoor' };
  const ofPowder = { bullet: '', bulletWeightGrains: 140, powder: 'Harrier', mostGrains: 41.5 };
  // Changes the rifle's cartridge and lets takeAlong carry over what else goes by the old one. The
  // rifles are written last, so that the new caliber holds whatever came before.
  const callIt = (caliber: string) =>
    act(async () =>
      documents.update((document) => ({
        ...takeAlong({ id: 'rifle-1', caliber }, () => true)(document),
        rifles: document.rifles.map((rifle) => ({ ...rifle, caliber })),
      })),
    );
  await act(async () =>
    documents.update((document) => ({
      ...document,
      loads: document.loads.map((load) => ({ ...load, powder: 'Harrier' })),
      publishedCharges: [{ ...published, ...ofPowder }],
    })),
  );
  await callIt('Elgpatron');
  type('Powder charge', '42');
  fireEvent.blur(screen.getByLabelText('Powder charge'));
  // Nothing is published for a cartridge of that name, so 42 gr has nothing to be compared with.
  expect(isAsked()).toBe(false);
  await callIt('6.5 Creedmoor');
  // Nothing was typed or left since. The change of the cartridge alone has to bring up the
  // question, though perhaps not in the same moment.
  await vi.waitFor(() => expect(isAsked()).toBe(true));
});

test('a batch asks which charge is in it once its load was corrected elsewhere', async () => {
  const { documents } = openPage();
  type('Lot / batch', 'A');
  await press('SAVE QUICK BASIC BATCH');
  await press('CLOSE SAVED BATCH');
  await act(async () =>
    documents.update(({ loads, ...document }) => ({
      ...document,
      loads: loads.map((load) => ({ ...load, powderChargeGrains: 40.5 })),
    })),
  );
  screen.getByText(/their load said 41\.5 gr\. By now it says 40\.5 gr\./);
  // The name of this button holds a no-break space between number and unit, which a plain space
  // wouldn't match. Pressing it writes the charge to the stored batch without opening the sheet.
  await press('40.5\u00a0gr');
  expect(documents.latest().reloadBatches[0]).toMatchObject({ powderChargeGrains: 40.5 });
  expect(screen.queryByText(/their load said/)).toBeNull();
});

test('a batch with a bullet of its own says so, also while it asks about its primer', async () => {
  const { documents } = openPage();
  // Used twice. Before there is a batch it just changes the loads, so the batch is saved with BR2.
  // After that it gives the loads another primer and the stored row a bullet of its own in one
  // step.
  const withPrimer = (primer: string) => (document: LocalData) => ({
    ...document,
    loads: document.loads.map((load) => ({
      ...load,
      bullet: 'Grouse Partition',
      bulletWeightGrains: 140,
      primer,
    })),
    reloadBatches: document.reloadBatches.map((row) => ({
      ...row,
      bullet: 'Osprey',
      bulletWeightGrains: 90,
    })),
  });
  await act(async () => documents.update(withPrimer('BR2')));
  type('Lot / batch', 'A');
  await press('SAVE QUICK BASIC BATCH');
  await press('CLOSE SAVED BATCH');
  await act(async () => documents.update(withPrimer('Norvik 450')));
  screen.getByText(/their load said BR2\. By now it says Norvik 450\./);
  // The question about the primer speaks of the load, so beside it the page must still say that
  // these rounds have another bullet than the load.
  screen.getByText(/were loaded with 90 gr Osprey/);
});

test('a batch with another powder than its load’s is asked about its charge, and remembers the powder', async () => {
  const { documents } = openPage();
  await act(async () =>
    documents.update(({ loads, ...document }) => ({
      ...document,
      loads: loads.map((load) => ({ ...load, powder: 'N 150' })),
    })),
  );
  expect((screen.getByLabelText('Powder') as HTMLInputElement).value).toBe('N 150');
  type('Lot / batch', 'A');
  type('Powder', 'N 140');
  await press('SAVE QUICK BASIC BATCH');
  // The number hasn't changed, but its meaning has: 41.5 gr belonged to N 150 and would now
  // silently be a charge of N 140.
  screen.getByText('41.5 gr was the charge of N 150. Is it right for this powder?');
  await press('Keep 41.5 as Powder charge');
  expect(documents.latest().reloadBatches).toMatchObject([{ powder: 'N 140' }]);
});

test('rounds of a load that a similar powder’s maximum hasn’t been compared with are asked about', async () => {
  const { documents } = openPage();
  const plan = { planId: 'plan-1', plan: 'Winter', rifleId: 'rifle-1', cartridge: '', bullet: '' };
  // The load has 41.5 gr of one powder, the plan gives 40 gr as the most for another one. The
  // doubt is whether that limit holds here, too.
  await act(async () =>
    documents.update((document) => ({
      ...document,
      loads: document.loads.map((load) => ({ ...load, powder: 'Norma 203B' })),
      publishedCharges: [{ ...plan, powder: 'Alliant Reloder 15', bulletWeightGrains: 140, mostGrains: 40 }],
    })),
  );
  // Whoever reads the load's charge here may load by it, and save the batch later.
  const doubt = /^The plan “Winter” gives 40 gr as the most for Alliant Reloder 15/;
  screen.getByText(doubt);
  type('Powder charge', '39');
  // 39 gr is within the limit of either powder, so there is nothing to warn of. With 41.5 gr typed
  // again the doubt comes back, and then it also stops the saving.
  expect(screen.queryByText(doubt)).toBeNull();
  type('Powder charge', '41.5');
  type('Lot / batch', 'A');
  await press('SAVE QUICK BASIC BATCH');
  screen.getByText(doubt);
  expect(documents.latest().reloadBatches).toEqual([]);
});

test('whoever fills in rounds says which powder is in them, and is held to that', async () => {
  const { documents } = openPage();
  const plan = { planId: 'plan-1', plan: 'Winter', rifleId: 'rifle-1', cartridge: '', bullet: '' };
  // The load's own 39.9 gr lies within the 40 gr published for Harrier, so the load gives no cause
  // to ask what “Oma” is. The 40.4 gr typed into the sheet does.
  await act(async () =>
    documents.update((document) => ({
      ...document,
      loads: document.loads.map((load) => ({ ...load, powder: 'Oma', powderChargeGrains: 39.9 })),
      publishedCharges: [{ ...plan, powder: 'Harrier', bulletWeightGrains: 140, mostGrains: 40 }],
    })),
  );
  await press('ENTER IN APP — INDIVIDUAL ROUNDS');
  type('Batch powder charge (gr)', '40.4');
  await press('SAVE BATCH OFFLINE');
  screen.getByText(/Is “Oma” another powder than “Harrier”\?$/);
  await press('NO, IT IS HARRIER');
  // The answer makes the limit of Harrier count for these rounds. It doesn't let them be saved:
  // the charge is then judged by it.
  screen.getByText(/^40\.4 gr exceeds the published maximum of 40 gr/);
  expect(documents.latest().reloadBatches).toEqual([]);
});

test('what was noted of as much powder stands at a new batch, follows its charge, and asks nothing', async () => {
  const { documents } = openPage();
  // The remark belongs to exactly 41.5 gr, the load's charge. The maximum of 44 gr is well above
  // that, so no question can get into the way of the saving.
  const remarks = [{ grains: 41.5, note: 'Pr. flat, b. stiff' }];
  const plan = { planId: 'p', plan: 'Winter', rifleId: 'rifle-1', cartridge: '6.5 Creedmoor', bullet: '' };
  const said = { ...plan, bulletWeightGrains: 140, powder: 'Harrier', mostGrains: 44, remarks };
  await act(async () =>
    documents.update((document) => ({
      ...document,
      loads: document.loads.map((load) => ({ ...load, powder: 'Harrier' })),
      publishedCharges: [said],
    })),
  );
  const noted = () => screen.queryByText('At 41.5 gr you noted: “Pr. flat, b. stiff”');
  expect(noted()).toBeTruthy();
  type('Powder charge', '41.2');
  expect(noted()).toBeNull();
  await press('ENTER IN APP — INDIVIDUAL ROUNDS');
  // The sheet begins with the load's 41.5 gr and not with the 41.2 gr of the quick form, so the
  // remark is back.
  expect(noted()).toBeTruthy();
  await press('SAVE BATCH OFFLINE');
  expect(documents.latest().reloadBatches).toHaveLength(1);
});

test('what was written of an earlier box stands at the next one with as much powder, before that is saved', async () => {
  openPage();
  type('Lot / batch', 'bx 7');
  type('Measurements and notes', 'prim. flat, bolt sticky!');
  await press('SAVE QUICK BASIC BATCH');
  await press('CLOSE SAVED BATCH');
  // Here the remark comes from the notes of a saved batch and not from a plan, so its lot is named
  // behind it. The empty form begins with the load's 41.5 gr again, the same charge as that box.
  const noted = () => screen.queryByText('At 41.5 gr you noted: “prim. flat, bolt sticky!” (bx 7)');
  expect(noted()).toBeTruthy();
  type('Powder charge', '41');
  expect(noted()).toBeNull();
});

test('a batch that is begun with more than is published by now says so beside the charge, and asks once', async () => {
  const { documents } = openPage();
  // Can be called again with another number: it writes the list anew, so there is one maximum at a
  // time.
  const publish = (mostGrains: number) =>
    act(async () =>
      documents.update((document) => ({
        ...document,
        loads: document.loads.map((load) => ({ ...load, powder: 'Harrier' })),
        publishedCharges: [
          { planId: 'p', plan: 'Winter', rifleId: 'rifle-1', cartridge: '6.5 Creedmoor', bullet: '' },
        ].map((plan) => ({ ...plan, bulletWeightGrains: 140, powder: 'Harrier', mostGrains })),
      })),
    );
  await publish(41);
  await press('ENTER IN APP — INDIVIDUAL ROUNDS');
  const question = /^41\.5 gr exceeds the published maximum of 41 gr/;
  // The sheet took its 41.5 gr from the load, and nobody has typed it. The question has to stand
  // there from the beginning and not wait for a change.
  screen.getByText(question);
  await press('SAVE BATCH OFFLINE');
  expect(documents.latest().reloadBatches).toEqual([]);
  await press('Keep 41.5 as Batch powder charge (gr)');
  expect(documents.latest().reloadBatches).toHaveLength(1);
  expect(screen.queryByRole('button', { name: /^Keep/ })).toBeNull();
  screen.getByText('Above the published maximum of 41 gr.');
  // The charge was confirmed against 41 gr. With a lower maximum the notice changes its number,
  // but the test asks for no new answer.
  await publish(40);
  screen.getByText('Above the published maximum of 40 gr.');
});

test('a charge is held at once to what other powder its rounds get, before anybody saves the batch', async () => {
  const { documents } = openPage({ ...newBatch(), lot: 'A', powderChargeGrains: 38.4 });
  const published = { planId: 'p', plan: 'Winter', rifleId: 'rifle-1', cartridge: '6.5 Creedmoor' };
  const ofBullet = { ...published, bullet: '', bulletWeightGrains: 140 };
  const match = { bulletWeightGrains: 140, powder: 'H4350', powderChargeGrains: 38.5 };
  // Gives both loads the same powder and always enters both maxima, 39 gr for H4350 and 37.6 gr
  // for Varget. The loads' 38.5 gr lies between them, so changing the powder alone makes it too
  // much.
  const change = (powder: string) => (document: LocalData) => ({
    ...document,
    loads: ['load-1', 'load-2'].map((id) => ({ ...document.loads[0]!, ...match, powder, id, name: id })),
    publishedCharges: [
      { ...ofBullet, powder: 'H4350', mostGrains: 39 },
      { ...ofBullet, powder: 'Varget', mostGrains: 37.6 },
    ],
  });
  const tooMuch = () => screen.queryAllByText(/gr exceeds the published maximum of 37\.6 gr/);
  await act(async () => documents.update(change('H4350')));
  type('Powder charge', '38.5');
  fireEvent.blur(screen.getByLabelText('Powder charge'));
  // 38.5 gr is within the 39 gr for H4350. Leaving the field has it judged, and there is nothing
  // to say.
  expect(tooMuch()).toEqual([]);
  type('Powder', 'Varget');
  fireEvent.blur(screen.getByLabelText('Powder'));
  // The charge wasn't touched again. A new powder has to make the form judge the charge that
  // already stands there, and to say so in one place.
  expect(tooMuch()).toHaveLength(1);

  await press('EDIT IN APP');
  await press('CHANGE THE LOAD');
  await press('load-2 for Tikka');
  expect(tooMuch()).toEqual([]);
  // The same again for an open sheet, where the powder changes in its load. It counts for the
  // rounds as soon as the new recipe is taken, without a press on save.
  await act(async () => documents.update(change('Varget')));
  await press('TAKE THE NEW');
  expect(tooMuch()).toHaveLength(1);
});

test('rounds are typed in, counted at once, and saved when all of them can be read', async () => {
  const { documents } = openPage(newBatch());
  await press('EDIT IN APP');
  type('COAL (mm)', '71,2');
  // The figures follow each other without a gap: 1 value, an average of 71.2, no deviation from a
  // single value, a spread of 0, and 71.2 as both the least and the greatest. The comma was read
  // as a decimal point.
  expect(figuresOf('COAL')).toBe('171.2-071.271.2');
  // The second character is the letter l. Such text is no number, and one field of that kind keeps
  // the whole sheet from being saved.
  type('COAL (mm)', '7l');
  expect(isDisabled('SAVE BATCH OFFLINE')).toBe(true);
  screen.getByText(/Enter a valid number in each highlighted field before saving this batch\.\s+Round/);
  type('COAL (mm)', '71.3');
  await press('ADD ANOTHER 12 ROUNDS');
  screen.getByText('ROUND 24');
  await press('SAVE AND CLOSE');
  screen.getByText('COAL 71.3 | CBTO - | bump - mm');
  // The second sheet of twelve is empty and still stored, as it was asked for.
  expect(findRecordBatch(documents.latest(), 'reload-1')!.pages).toHaveLength(2);
});

test('an open batch tells that another phone has put it away', async () => {
  const { documents } = openPage(newBatch());
  await press('EDIT IN APP');
  expect(screen.queryByText(/^This batch is/)).toBeNull();
  const trashedAt = '2026-05-02T06:00:00.000Z';
  // The other phone has just set trashedAt on the row. The page must notice that in a batch that
  // is already open.
  const put = (row: StoredRecord) => ({ ...row, trashedAt });
  await act(async () =>
    documents.update((current) => ({ ...current, reloadBatches: current.reloadBatches.map(put) })),
  );
  screen.getByText(/^This batch is in Trash, with all that you save here/);
});

test('a doubtful value is asked about until it is answered, also after the app’s end', async () => {
  // Round 5 has an odd 7.14 that was stored long before. It must not be asked about when other
  // rounds are typed in.
  const old = setManualReloadRoundValue(newBatch(), { pageIndex: 1, rowIndex: 4, fieldKey: 'coal' }, '7.14');
  const first = openPage(old);
  await press('EDIT IN APP');
  // Three rounds near 71 and a fourth of 7.130, which has slipped by a factor of ten. The last one
  // is the value in question.
  ['71.2', '71.3', '71.2', '7.130'].forEach((text, round) => {
    fireEvent.change(screen.getAllByLabelText('COAL (mm)')[round]!, { target: { value: text } });
  });
  const second = first.restart();
  await press('EDIT IN APP');
  await press('SAVE BATCH OFFLINE');
  expect(screen.getAllByText(/far from the usual/)).toHaveLength(1);
  // One doubtful value holds back the whole batch: the three clear ones aren't stored either, and
  // the stored batch is still the old one.
  expect(findRecordBatch(second.documents.latest(), 'reload-1')).toEqual(old);

  await press('Keep 7.130 as COAL (mm)');
  const third = second.restart();
  // The answer itself has saved the batch. If it hadn't, the batch handed to the third app would
  // lack the fourth round's value. Its text was “7.130”, and it is kept as the number 7.13.
  expect(cellOfRound(findRecordBatch(third.documents.latest(), 'reload-1')!, 4).proposed).toBe(7.13);
});

test('a reference that tells of more powder than is published is asked about, also when it was never left', async () => {
  const { documents } = openPage(newBatch());
  const plan = { planId: 'plan-1', plan: 'Winter', rifleId: 'rifle-1', cartridge: '', bullet: '' };
  act(() =>
    documents.update((document) => ({
      ...document,
      loads: document.loads.map((load) => ({ ...load, powder: 'N 150' })),
      publishedCharges: [{ ...plan, powder: 'N 150', bulletWeightGrains: 140, mostGrains: 42 }],
    })),
  );
  await press('EDIT IN APP');
  // The field isn't left before save is pressed. Saving has to judge the text itself, as 43 gr is
  // above the 42 gr published for N 150.
  type('Round reference (optional)', '43 gr');
  await press('SAVE BATCH OFFLINE');
  screen.getByText(/^“43 gr” is written here/);
  expect(findRecordBatch(documents.latest(), 'reload-1')).toEqual(newBatch());
});

test('doubtful values are judged one by one, the clear ones of a sheet together', async () => {
  // Puts a value into one round as if it had been read from a photo, with how sure the reading
  // was. The calls are nested below, each taking the batch that the one before returns.
  const read = (batch: ReloadRecordBatch, rowIndex: number, value: number, confidence: number) =>
    updateReloadRecordCell(
      batch,
      { pageIndex: 1, rowIndex, fieldKey: 'coal' },
      { raw: `${value}`, proposed: value, confidence },
    );
  const { documents } = openPage(read(read(read(newBatch(), 0, 71.2, 0.96), 1, 71.8, 0.58), 2, 71.4, 0.93));
  await press('REVIEW PHOTO VALUES');
  screen.getByText('58% confidence');
  // The reading of round 3 is sure enough to count as clear. A percentage stands just beside those
  // that need a look, here the 58% of round 2.
  expect(screen.queryByText('93% confidence')).toBeNull();
  // No values, and a dash for each of the five other figures: what was read doesn't count before
  // somebody approves it.
  expect(figuresOf('COAL (mm)')).toBe('0-----');
  await press('APPROVE 2 CLEAR VALUES');
  // Read as 2 values, average 71.3, deviation 0.1414, spread 0.2, least 71.2, greatest 71.4. The
  // deviation is that of a sample: 0.2 divided by the square root of 2. The doubtful 71.8 isn't in
  // it.
  expect(figuresOf('COAL (mm)')).toBe('271.30.14140.271.271.4');

  // A question must not close with its value.
  type('Value to use for COAL, round 2', '713');
  await press('CORRECT, COAL, round 2');
  // 713 is far off, so the correction is asked about. Once it is kept it counts as the third
  // value, however odd, and it can still be corrected afterwards.
  await press('Keep 713 as Value to use for COAL, round 2');
  expect(figuresOf('COAL (mm)')).toMatch(/^3/);
  type('Value to use for COAL, round 2', '71.3');
  await press('CORRECT, COAL, round 2');
  screen.getByText('Round 2 · COAL (mm): 71.3');
  // An approved value is folded into one line. Pressing that opens it again, so that it can still
  // be rejected.
  await press('COAL, round 3: 71.4, Approved');
  await press('REJECT, COAL, round 3');
  await press('Remark, round 1: nothing, Needs review');
  // Nothing was read for the remark, so there is nothing that could be approved.
  expect(isDisabled('APPROVE, Remark, round 1')).toBe(true);
  await press('SAVE REVIEW OFFLINE');
  // The batch gets the average of what counts: 71.2 of round 1 and the corrected 71.3 of round 2
  // make 71.25. The rejected 71.4 is left out.
  expect(documents.latest().reloadBatches).toMatchObject([{ coalMm: 71.25 }]);
});

test('a charge that is too much is rejected only as misread; otherwise it is what the round holds', async () => {
  const template = createReloadWorksheetTemplate({
    layout: 'individual_rounds',
    builtInFieldKeys: ['powder_charge'],
  });
  // Three rounds with the same 41.5 gr and a low confidence, in a batch of 37 gr. With the 38 gr
  // entered below as the most, each of them is either a misreading or a round with too much
  // powder.
  const read = [0, 1, 2].reduce(
    (batch, rowIndex) =>
      updateReloadRecordCell(
        batch,
        { pageIndex: 1, rowIndex, fieldKey: 'powder_charge' },
        { raw: '41.5', proposed: 41.5, confidence: 0.6 },
      ),
    newBatch({ template, powderChargeGrains: 37 }),
  );
  const { documents, answer } = openPage(read);
  const parts = { powder: 'Heron 60', bullet: 'Match', bulletWeightGrains: 140, powderChargeGrains: 37 };
  const load = { ...documents.latest().loads[0]!, ...parts };
  act(() => documents.update((document) => withMaximumOfBook(load, 38)({ ...document, loads: [load] })));
  await press('REVIEW PHOTO VALUES');
  const reviews = () =>
    findRecordBatch(documents.latest(), 'reload-1')!
      .pages[0]!.rows.slice(0, 3)
      .flatMap(({ cells }) => cells.map(({ review }) => review));
  await press('REJECT, Powder charge, round 1');
  // Rejecting would hide a charge that is really in the round. With this answer the value is
  // approved, although REJECT was pressed.
  await act(async () => answer('IT HOLDS 41.5 GR'));
  await press('REJECT, Powder charge, round 2');
  await act(async () => answer('IT WAS MISREAD'));
  // The same number was misread there, too.
  await press('REJECT, Powder charge, round 3');
  await press('SAVE REVIEW OFFLINE');
  expect(reviews()).toEqual(['approved', 'rejected', 'rejected']);
  // The round that does hold 41.5 gr must still be warned of after the review. The two misread
  // ones no longer count.
  expect(cautionsAtHand(load, documents.latest())).toMatchObject([
    { message: expect.stringContaining('41.5 gr') },
  ]);
});

test('a long batch opens where its work goes on; "next" leads from there to every round', async () => {
  let batch = newBatch();
  for (let page = 2; page <= 4; page += 1) batch = appendManualReloadRoundsPage(batch);
  // Four sheets make 48 rounds. The one value is in the fifth row of the second sheet, which is
  // round 17, so the work goes on in rounds 13 to 24.
  const { documents } = openPage(
    setManualReloadRoundValue(batch, { pageIndex: 2, rowIndex: 4, fieldKey: 'coal' }, '71.2'),
  );
  await press('EDIT IN APP');
  const coals = () => screen.getAllByLabelText('COAL (mm)');
  // Of the 48 rounds just twelve are drawn, those of the sheet where the work goes on.
  expect(coals()).toHaveLength(12);
  const last = screen.getAllByLabelText('Remark')[11]!;
  // Reaching the last field of round 24 is enough to have the next sheet drawn, before any key is
  // pressed.
  act(() => last.focus());
  // Drawn by now: what is typed right after the key must not land in the round before.
  screen.getByText('ROUND 25');
  fireEvent.keyDown(last, { key: 'Enter' });
  // Index 12 is the thirteenth field drawn, which is the COAL of round 25, as the sheet before it
  // has twelve.
  expect(document.activeElement).toBe(coals()[12]);
  await press('Hide ROUNDS 25–36');
  fireEvent.keyDown(last, { key: 'Enter' });
  // The next sheet was hidden again, so this time it has to be opened before its field can take
  // the focus. That needs a moment, so it is waited for.
  await vi.waitFor(() => expect(document.activeElement).toBe(coals()[12]));

  await press('ADD ANOTHER 12 ROUNDS');
  screen.getByText('ROUND 60');
  await press('SAVE BATCH OFFLINE');
  // Sheets that were never opened or drawn are saved along with the others: four from the
  // beginning and the one added, up to round 60.
  expect(findRecordBatch(documents.latest(), 'reload-1')!.pages).toHaveLength(5);
});

// Two ways in which a reading is of no use: it failed, or it came through without a known form. In
// both the user must be able to pick another picture.
test.each([
  ['that failed to be read', { status: 'failed' }],
  ['whose code names no form', { status: 'review', warnings: [UNMATCHED_FORM] }],
])('beside a photo %s, a better one can be chosen', async (_, reading) => {
  const { documents } = openPage();
  const photo = { id: 'photo', ownerUserId: 'anna', loadId: 'load-1', localImageUri: 'file:///photo.jpg' };
  act(() =>
    documents.update((document) =>
      withNewDraft(document, { ...createReloadPhotoDraft(photo), ...reading } as ReloadPhotoDraft),
    ),
  );
  await screen.findByText(/Reloading photo retained|Form identification required/);
  screen.getByRole('button', { name: 'CHOOSE' });
});

test('a photo to be reviewed hides the quick form, but none in which a batch was begun', async () => {
  const { documents } = openPage();
  const photo = { id: 'photo', ownerUserId: 'anna', loadId: 'load-1', localImageUri: 'file:///photo.jpg' };
  const photographed = { ...createReloadPhotoDraft(photo), status: 'review' } as ReloadPhotoDraft;
  const isThere = () => screen.queryByLabelText('Lot / batch') !== null;
  type('Lot / batch', 'Begun');
  await act(async () => documents.update((document) => withNewDraft(document, photographed)));
  // The photo asks for the page's attention, but hiding the form now would take away what was
  // begun in it.
  expect(isThere()).toBe(true);
  await press('SAVE QUICK BASIC BATCH');
  await press('CLOSE SAVED BATCH');
  // Now that the batch is saved the form is empty, and the photo that still waits takes its place.
  expect(isThere()).toBe(false);
});

test('a quick batch that was begun is there also while no load is in use', async () => {
  const { documents } = openPage();
  type('Lot / batch', 'Begun');
  await act(async () =>
    documents.update((document) => ({ ...document, activeRifleId: '', activeLoadId: '' })),
  );
  await press('GO ON WITH MATCH FOR TIKKA');
  await press('SAVE QUICK BASIC BATCH');
  // With no load in use, going on also makes the load of the form the active one. Where another
  // load is in use, that one stays.
  expect(documents.latest()).toMatchObject({
    activeLoadId: 'load-1',
    reloadBatches: [{ lot: 'Begun', loadId: 'load-1' }],
  });
});

test('the worksheet of an archived load can still be opened', async () => {
  const { documents } = openPage(newBatch({ lot: 'Lot 7' }));
  // The load is archived and no longer in use. Its batches then have a section of their own, under
  // the load's name.
  act(() =>
    documents.update((document) => ({
      ...document,
      activeLoadId: '',
      loads: document.loads.map((load) => ({
        ...load,
        lifecycle: { ...load.lifecycle!, state: 'archived', archivedAt: load.updatedAt },
      })),
    })),
  );
  screen.getByText('Batches of archived loads');
  screen.getByText('Match');
  // An archived load isn't shot any more, so the batch offers no photo of a target. Its sheet can
  // still be opened, changed and saved.
  expect(screen.queryByRole('button', { name: 'PHOTO TARGET' })).toBeNull();
  await press('EDIT IN APP');
  type('Lot / batch name', 'Lot 7, fired 3 times');
  await press('SAVE BATCH OFFLINE');
  expect(findRecordBatch(documents.latest(), 'reload-1')?.lot).toBe('Lot 7, fired 3 times');
});

test('what was typed into a batch that was deleted for good is saved as a new one', async () => {
  const { documents } = openPage(newBatch({ lot: 'Lot 7' }));
  const loadedWith = (name: string) => (record: StoredRecord) => ({ ...record, powder: name });
  // The load and the batch get different powders, so that it shows later from which of them the
  // new batch took its own.
  act(() =>
    documents.update((document) => ({
      ...document,
      loads: document.loads.map((load) => ({ ...load, powder: 'R 902' })),
      reloadBatches: document.reloadBatches.map(loadedWith('N 140')),
    })),
  );
  await press('EDIT IN APP');
  type('COAL (mm)', '71.2');
  // The row vanishes while its sheet is open with an unsaved value. Nothing can be saved over it
  // any more, so the sheet offers to make a new one.
  act(() => documents.update((document) => ({ ...document, reloadBatches: [] })));
  await press('SAVE AS A NEW BATCH');
  const [row] = documents.latest().reloadBatches;
  // The id is a new one: with the old one the batch could be mistaken for the row that was
  // deleted.
  expect(row!.id).not.toBe('reload-1');
  // The powder is that of the lost row and not the load's R 902. It must have been remembered with
  // the open sheet, as the document no longer had it at the time of saving.
  expect(row!.powder).toBe('N 140');
  const saved = findRecordBatch(documents.latest(), row!.id)!;
  expect(saved.lot).toBe('Lot 7');
  expect(cellOfRound(saved, 1).proposed).toBe(71.2);
  expect(isDisabled('BATCH SAVED OFFLINE')).toBe(true);
});

test('a batch with a notice can be deleted for good while the page is hidden, which is drawn again', () => {
  // Set up by hand and not through startApp, as the page has to stand in a pane that can hide it
  // and be drawn again. The batch has 43 gr where 40 gr is the most, which gives it its notice.
  const { core } = signedInApp({
    ...PAIR,
    publishedCharges: [
      {
        planId: 'p',
        plan: 'Winter',
        rifleId: 'rifle-1',
        cartridge: '6.5 Creedmoor',
        bullet: '',
        bulletWeightGrains: 140,
        powder: 'N 150',
        mostGrains: 40,
      },
    ],
    reloadBatches: [
      {
        ...storedBatchFromRecord(newBatch({ powderChargeGrains: 43 })),
        powder: 'N 150',
        bulletWeightGrains: 140,
      },
    ],
  } as unknown as Partial<LocalData>);
  const nothing = () => {};
  // Both the pane and the page are told whether they are in sight.
  const page = (active: boolean) => (
    <PersistentRecordPane
      active={active}
      renderContent={() => (
        <ReloadingRecords onEdit={nothing} onLifecycle={nothing} onPermanentDelete={nothing} shown={active} />
      )}
    />
  );
  const { rerender } = renderIn(core, page(true));
  // Makes sure that the notice is there at first. Without this the last line would hold even if it
  // had never been drawn.
  button('NO ROUNDS LEFT');
  rerender(page(false));
  act(() => core.documents.update((document) => ({ ...document, reloadBatches: [] })));
  // Drawn while hidden and with the batch gone: the notice must cope with a batch that it no
  // longer finds. Shown again, the page must not bring back what it had drawn before.
  rerender(page(false));
  rerender(page(true));
  expect(screen.queryByRole('button', { name: 'NO ROUNDS LEFT' })).toBeNull();
});

test('a batch that was asked for opens where no load is in use', async () => {
  const { documents, open } = openPage(newBatch());
  act(() => documents.update((current) => ({ ...current, activeLoadId: '' })));
  // Without a load in use the page has nothing to fill in and asks for one. Opening a batch by its
  // id has to get past that, since the batch knows its own load.
  screen.getByText('Select a load profile');
  act(() => open('reload-1'));
  screen.getByText('DIRECT ENTRY');
});
