/*
 * Drives MY WORKSPACE through the real app on a fresh server for each test. The first test takes
 * one item through archive, trash and final deletion while a setting linked to it must survive.
 * The second leaves a form half filled and comes back to it, and the third measures buttons on a
 * narrow screen with doubled text. Many checks are hidden in the clicks: a button is found by a
 * name that contains a count, so a wrong count ends the test.
 */
import { expect, test } from 'vitest';
import {
  enlargeText,
  newPhone,
  openApp,
  openTab,
  photograph,
  press,
  signIn,
  startServer,
  storeRecord,
} from './harness';

test('a record is made, changed, put away, brought back and deleted for good, and what is linked to it stays', async () => {
  const { address } = await startServer();
  const page = await openApp(address);
  await signIn(page);
  // The name carries the expected count, so the click also waits until the list has reached it.
  // Without `exact`, part of the name is enough.
  const show = (records: string) => page.getByRole('button', { name: records }).click();
  // `count()` answers at once and does not wait, so call it only after `show` has found the list
  // in its expected state.
  const isListed = (record: string) => page.getByLabel(`Show details for ${record}`).count();

  await openTab(page, 'MY WORKSPACE');
  await press(page, 'add equipment');
  await page.getByRole('radio', { name: 'Equipment type: Press' }).click();
  await page.getByLabel('Name', { exact: true }).fill('Press');
  await press(page, 'ADD EQUIPMENT');
  // Ties the setting to the press. This is the one linked record that the archive question counts
  // further down.
  await page.getByRole('radio', { name: 'Equipment: Press' }).click();
  await page.getByLabel('Setting name').fill('Die position');
  await page.getByLabel('Value', { exact: true }).fill('3.5');
  await press(page, 'SAVE STANDARD SETTING');
  await page.getByRole('tab', { name: 'Show My Workspace' }).click();

  await press(page, 'Show details for Press');
  await press(page, 'Edit Press');
  await page.getByLabel('Equipment name, required').fill('Bench press');
  await press(page, 'Save item changes');
  await press(page, 'Archive Bench press');
  await page.getByText('1 linked record(s) will remain intact').waitFor();
  // `press` matches the whole name, so this is the button that confirms and not "Archive Bench
  // press".
  await press(page, 'Archive');
  await show('Show archived items, 1 items');
  await press(page, 'Restore Bench press');
  // Two items: the press that came back and its die position.
  await show('Show active items, 2 items');
  await photograph(page, 'cabinet');
  await press(page, 'Move Bench press to Trash');
  await press(page, 'Move to Trash');
  await show('Show trash items, 1 items');
  await press(page, 'Permanently delete Bench press');
  await press(page, 'CONTINUE');
  await press(page, 'DELETE PERMANENTLY');
  await show('Show trash items, 0 items');

  // A reload empties the page's memory, so what is listed afterwards was really kept.
  await page.reload();
  await openTab(page, 'MY WORKSPACE');
  await show('Show active items, 1 items');
  expect([await isListed('Bench press'), await isListed('Die position')]).toEqual([0, 1]);
});

test('a half-filled form waits while the user looks elsewhere', async () => {
  const { address } = await startServer();
  const page = await openApp(address);
  await signIn(page);
  await openTab(page, 'MY WORKSPACE');
  await press(page, 'add part');
  // A locator looks its element up anew at each use, so the same one still works after the form
  // has left the screen and returned.
  const name = page.getByLabel('Part name');
  await name.fill('Half a part');
  await page.getByRole('tab', { name: 'Show Equipment' }).click();
  await openTab(page, 'SETTINGS');
  await press(page, 'SYNC NOW');
  await press(page, 'OK');
  await openTab(page, 'MY WORKSPACE');
  await page.getByRole('tab', { name: 'Show Parts' }).click();
  expect(await name.inputValue()).toBe('Half a part');
});

test('no button is wider than its place on a narrow phone with the largest text', async () => {
  const { address } = await startServer();
  await storeRecord(address, { rifles: [{ id: 'rifle', name: 'Tarnwick', caliber: '6.5 mm' }] });
  const phone = await newPhone({ width: 360, height: 640 });
  // This must come before `openApp`, since it only affects pages loaded later. With 2, a 14px font
  // is drawn at 28px.
  await enlargeText(phone, 2);
  const page = await openApp(address, phone);
  await signIn(page);
  // Gives the texts of the offending buttons, so a failure names them. It does not wait, which is
  // why some text of the opened view is awaited before each call.
  const tooWide = () =>
    page.getByRole('button').evaluateAll((buttons) =>
      buttons
        .filter((button) => {
          // Compares right edges, with one pixel allowed for rounding: in a parent that ends at
          // 340, a button ending at 341 passes and one at 342 is reported.
          const [own, place] = [button, button.parentElement!].map((part) => part.getBoundingClientRect());
          return own!.right > place!.right + 1;
        })
        .map(({ textContent }) => textContent),
    );
  await openTab(page, 'MY WORKSPACE');
  await press(page, 'Show details for Tarnwick');
  await page.getByText('DELETE (MOVE TO TRASH)').waitFor();
  expect(await tooWide()).toEqual([]);
  await page.getByRole('tab', { name: 'Show Rifles' }).tap();
  await press(page, 'EDIT');
  await page.getByText('CREATE ANOTHER RIFLE').waitFor();
  expect(await tooWide()).toEqual([]);
  await photograph(page, 'largest-text');
});
