/*
 * Has two phones of one account change the same cabinet and checks what each of them shows
 * afterwards. twoPhones gives both the same stored record, and unplug and plugIn cut a phone off
 * from the server and reconnect it. The tests set the order in which edits arrive: one phone is
 * waited for with isInStep before the other fetches. They cover edits in turn, edits at the same
 * time, a deletion, and conflicts within one batch and one load.
 */
import type { BrowserContext, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import {
  comeToFront,
  newPhone,
  openApp,
  openTab,
  photograph,
  press,
  signIn,
  startServer,
  storeRecord,
} from './harness';

/**
 * All entries carry the same time of change, so none starts out newer than another. The tests'
 * expectations start from these names and numbers, such as Lot 7 with 50 rounds.
 */
const RECORD = {
  reloadingEquipment: [
    { id: 'press', name: 'Press', category: 'Press', updatedAt: '2026-05-01T06:00:00.000Z' },
    { id: 'scale', name: 'Scale', category: 'Scale', updatedAt: '2026-05-01T06:00:00.000Z' },
  ],
  loads: [
    {
      id: 'load',
      rifleId: 'rifle',
      name: 'Load',
      powder: 'S365',
      powderChargeGrains: 41.5,
      muzzleVelocityFps: 2700,
      updatedAt: '2026-05-01T06:00:00.000Z',
    },
  ],
  activeRifleId: 'rifle',
  reloadBatches: [
    {
      id: 'batch',
      loadId: 'load',
      loadedAt: '2026-05-01',
      lot: 'Lot 7',
      rounds: 50,
      powderChargeGrains: 41,
      updatedAt: '2026-05-01T06:00:00.000Z',
    },
  ],
  rifles: [{ id: 'rifle', name: 'Long range', updatedAt: '2026-05-01T06:00:00.000Z' }],
};

/** Two phones of one shooter, with the same record on both. */
async function twoPhones(viewport?: { width: number; height: number }) {
  const { address } = await startServer();
  await storeRecord(address, RECORD);
  // Two browser contexts share no storage, so the phones can only learn of each other's changes
  // through the server.
  const phones = [await newPhone(viewport), await newPhone(viewport)] as const;
  const pages = [await openApp(address, phones[0]), await openApp(address, phones[1])] as const;
  for (const page of pages) {
    await signIn(page);
    await openTab(page, 'MY WORKSPACE');
  }
  // Only requests below /api fail; the app's own files still load. plugIn has to name the same
  // pattern, because unroute removes the handlers registered under it.
  const unplug = (phone: BrowserContext) => phone.route(`${address}/api/**`, (route) => route.abort());
  const plugIn = (phone: BrowserContext) => phone.unroute(`${address}/api/**`);
  return { phones, pages, unplug, plugIn };
}

async function rename(page: Page, from: string, to: string) {
  await press(page, `Show details for ${from}`);
  await press(page, `Edit ${from}`);
  await page.getByLabel('Equipment name, required').fill(to);
  await press(page, 'Save item changes');
  // The label with the new name shows that the edit has reached the list, with the item's details
  // still open.
  await page.getByLabel(`Hide details for ${to}`).waitFor();
}

/** What the header's mark says: everything here is on the server too. */
const isInStep = (page: Page) => page.getByLabel(/Cabinet no local edits queued/).waitFor();

async function syncNow(page: Page) {
  await openTab(page, 'SETTINGS');
  // The button has a longer name while changes are queued, and both are accepted. Afterwards the
  // workspace is opened again, because the steps that follow look for its list.
  await page.getByRole('button', { name: /^SYNC (QUEUED CHANGES )?NOW$/ }).click();
  await page.getByRole('button', { name: 'OK', exact: true }).click();
  await openTab(page, 'MY WORKSPACE');
}

/**
 * The name becomes part of a pattern, so brackets in it must be escaped by the caller. The end is
 * anchored: Lot 7 doesn't match its copy, Lot 7 (other version). Whether the details are shown or
 * hidden makes no difference.
 */
const isListed = (page: Page, name: string) =>
  page
    .getByLabel(new RegExp(`details for ${name}$`))
    .first()
    .waitFor();

test('what one phone changes appears on the other, in turn', async () => {
  const {
    pages: [first, second],
  } = await twoPhones();
  await rename(first, 'Press', 'Bench press');
  // The change must have reached the server before the second phone asks for it, or that sync
  // would find nothing new.
  await isInStep(first);
  await syncNow(second);
  await isListed(second, 'Bench press');
  await rename(second, 'Scale', 'Beam scale');
  await isInStep(second);
  await syncNow(first);
  await isListed(first, 'Beam scale');
});

test('edits made at the same time, one of them offline, both stay', async () => {
  const {
    phones,
    pages: [first, second],
    unplug,
    plugIn,
  } = await twoPhones();
  // The first phone is cut off before it edits, so its change waits there while the other one
  // reaches the server.
  await unplug(phones[0]);
  await rename(first, 'Press', 'Bench press');
  await rename(second, 'Scale', 'Beam scale');
  await isInStep(second);
  await plugIn(phones[0]);
  await syncNow(first);
  await isInStep(first);
  // The second phone was in step before the first one's edit arrived, so it has to sync again to
  // get it.
  await syncNow(second);
  for (const page of [first, second]) {
    await isListed(page, 'Bench press');
    await isListed(page, 'Beam scale');
  }
});

test('a record deleted for good on one phone does not come back from the other', async () => {
  const {
    pages: [first, second],
  } = await twoPhones();
  await press(first, 'Show details for Press');
  await press(first, 'Move Press to Trash');
  await press(first, 'Move to Trash');
  await first.getByRole('button', { name: 'Show trash items, 1 items' }).click();
  await press(first, 'Permanently delete Press');
  await press(first, 'CONTINUE');
  await press(first, 'DELETE PERMANENTLY');
  await first.getByRole('button', { name: /^Show active items/ }).click();
  // The second phone still holds Press when it sends an edit of another item. That is the moment
  // at which an old copy could bring the deleted record back.
  await rename(second, 'Scale', 'Beam scale');
  await isInStep(second);
  await syncNow(first);
  await syncNow(second);
  await photograph(second, 'after-deletion');
  for (const page of [first, second]) {
    await isListed(page, 'Beam scale');
    // isListed has waited for the list before this count, so 0 doesn't merely mean that the page
    // was still empty. The pattern minds upper and lower case and the end of the name.
    expect(await page.getByLabel(/details for Press$/).count()).toBe(0);
  }
});

test('a batch changed on two phones is kept twice, and the settings say what to do', async () => {
  const {
    phones,
    pages: [first, second],
    unplug,
    plugIn,
  } = await twoPhones();
  async function countRounds(page: Page, rounds: string) {
    await press(page, 'Show details for Lot 7');
    await press(page, 'Edit Lot 7');
    await page.getByLabel('Rounds', { exact: true }).fill(rounds);
    await press(page, 'Save item changes');
    await page.getByLabel('Hide details for Lot 7').waitFor();
  }
  // Both phones change the same field of the same batch, from 50 to 49 and to 48. The 48 reaches
  // the server first, so it is the first phone that meets the conflict when it syncs, and the copy
  // is looked for there.
  await unplug(phones[0]);
  await countRounds(first, '49');
  await countRounds(second, '48');
  await isInStep(second);
  await plugIn(phones[0]);
  await syncNow(first);
  await isListed(first, 'Lot 7 \\(other version\\)');
  await openTab(first, 'SETTINGS');
  await first.getByText('“Lot 7” was changed on two phones').last().scrollIntoViewIfNeeded();
  await photograph(first, 'changed-on-two-phones');
});

test.each([
  [412, 915],
  [360, 640],
])(
  'one load changed on two phones keeps what was typed on either, on a screen of %i × %i',
  async (width, height) => {
    const {
      phones,
      pages: [first, second],
      unplug,
      plugIn,
    } = await twoPhones({ width, height });
    // Both forms are open before anything changes, so what arrives later has to find its way into
    // a form in use.
    for (const page of [first, second]) {
      await page.getByRole('tab', { name: 'Loads' }).click();
      await press(page, 'EDIT');
    }
    const charge = (page: Page) => page.getByLabel('Charge', { exact: true });
    const notes = (page: Page) => page.getByLabel('Notes', { exact: true });
    async function save(page: Page) {
      await press(page, 'SAVE CHANGES');
      await page.getByText(/^Load saved on this device/).waitFor();
    }

    await unplug(phones[0]);
    // One phone changes the charge and the other the notes. Different fields of one load don't
    // conflict, so both values have to survive.
    await charge(first).fill('41.8');
    await save(first);
    await notes(second).fill('Shot in the rain');
    await save(second);
    await isInStep(second);

    // Something else is being typed when the other phone's note arrives in the open form.
    const primer = first.getByLabel('Primer', { exact: true });
    await primer.fill('Large 210');
    await plugIn(phones[0]);
    // No sync is pressed here: coming back to the app is what has to fetch the note.
    await comeToFront(first);
    await expect.poll(() => notes(first).inputValue()).toBe('Shot in the rain');
    // The primer isn't saved yet. Taking in the note must fill its own field and leave this one
    // alone.
    expect(await primer.inputValue()).toBe('Large 210');
    await photograph(first, `load-joined-${width}`);
    await first.getByLabel('Load name').fill('Match load');
    await press(first, 'SAVE CHANGES');
    // A new name may as well mean the next load.
    await press(first, 'CHANGE IT');
    await isInStep(first);
    await syncNow(second);
    // Whoever comes back by a tab finds the form of a new load.
    await press(second, 'EDIT');
    await expect.poll(() => charge(second).inputValue()).toBe('41.8');
    expect(await notes(second).inputValue()).toBe('Shot in the rain');

    // Of two charges only the lower one can stand, and whoever entered the other reads of it.
    await unplug(phones[0]);
    // Now both change the same field. The first phone's 41.7 stays offline while 41.9 reaches the
    // server, so the lower charge has to win although it arrives later.
    await charge(first).fill('41.7');
    await press(first, 'SAVE CHANGES');
    await charge(second).fill('41.9');
    await press(second, 'SAVE CHANGES');
    await isInStep(second);
    await plugIn(phones[0]);
    await comeToFront(first);
    await isInStep(first);
    // The second phone learns of the replaced charge only now, after the first one is in step.
    await comeToFront(second);
    const told = second.getByText('Charge: 41.7 gr stands now, not 41.9 gr.');
    await told.waitFor();
    await photograph(second, `charge-replaced-${width}`);
    // The notice has to outlast a reload and goes only when it is confirmed as read. Detached
    // means removed from the page, not just out of sight.
    await second.reload();
    await told.waitFor();
    await press(second, 'I HAVE READ THIS');
    await told.waitFor({ state: 'detached' });
  },
);
