import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { root } from '../scripts/tools.mjs';
import {
  newPhone,
  openApp,
  openTab,
  photograph,
  pickFiles,
  press,
  receiveFile,
  signIn,
  startServer,
  storeRecord,
  takePicture,
} from './harness';
import { RECORD, writePlan } from './written-plan';

const sample = (name: string, called: string) => ({
  name: called,
  mimeType: '',
  buffer: readFileSync(join(root, 'samples', name)),
});

/** The same picture in more bytes than the server takes. */
const tooLarge = (photo: Awaited<ReturnType<typeof takePicture>>) => ({
  ...photo,
  buffer: Buffer.concat([photo.buffer, Buffer.alloc(8 * 1024 * 1024)]),
});

test('whoever comes home from the range brings a file, a photo and a sheet to the run', async () => {
  const { address } = await startServer();
  await storeRecord(address, RECORD);
  const phone = await newPhone({ width: 360, height: 640 });
  const page = await openApp(address, phone);
  await signIn(page);
  await writePlan(page, 1);
  await press(page, 'CREATE LINKED RUN + QR TARGETS');
  const printing = page.waitForRequest(/\/local\/print$/);
  await receiveFile(page, 'SHARE TARGET PDF');
  const [, code = ''] = /qr-payload="([^"]+)"/.exec((await printing).postDataJSON().html) ?? [];
  await page.getByRole('button', { name: /^4. Results/ }).click();
  await page.getByLabel('Show results and evidence').click();
  await phone.setOffline(true);

  await press(page, 'Show MANUAL RECORDS & COMMENTS');
  await page.getByLabel('Overall comments').fill('Wind from the left');
  await press(page, 'SAVE MANUAL RECORD');
  await page.getByText(/^Manual record saved on this device/).waitFor();
  await photograph(page, 'range-sheet');
  const { bytes } = await receiveFile(page, 'EXPORT SAVED CSV');
  expect(bytes.toString()).toContain('"Wind from the left"');

  await press(page, 'Show OPTIONAL TARGET PHOTO');
  await page.getByLabel('Scan or paste printed target QR').fill(code);
  await pickFiles(page, 'Choose target photo to save on this device', await takePicture(page, 'IMG 1.JPEG'));
  await page.getByText(/^Photo saved on this device/).waitFor();
  await press(page, 'Show OPTIONAL MANUAL PHOTO');
  await page.getByRole('button', { name: /^(?!Show).* - run 1$/ }).click();
  await press(page, '41 gr');
  await pickFiles(
    page,
    'Choose manual target photo to save on this device',
    tooLarge(await takePicture(page)),
  );
  await page.getByText(/^Manual photo saved on this device.* entered into analysis\.$/).waitFor();
  await page
    .getByRole('button', { name: /^Open saved photo .* unlinked/ })
    .first()
    .click();
  await photograph(page, 'range-photo-whole');
  await press(page, 'CLOSE PHOTO');

  await press(page, 'Show SUPPORTING ATTACHMENTS · RECORDKEEPING ONLY');
  await pickFiles(page, 'Choose supporting PDF or image attachments', await takePicture(page, 'log.jpg'));
  await page.getByText(/^1 saved\./).waitFor();

  await press(page, 'EXPORT / INTAKE');
  await pickFiles(page, 'CHOOSE COMPLETED RANGE RECORD', sample('shotview-session.csv', 'session.csv'));
  await page.getByLabel('Row 1, Group size mm').fill('12.5');
  await photograph(page, 'range-file');
  await press(page, 'APPROVE / KEEP CORRECTION');
  await press(page, 'APPLY REVIEWED ROWS TO RUN');
  await page.getByText(/^Applied 1 reviewed row\./).waitFor();

  await pickFiles(page, 'CHOOSE COMPLETED RANGE RECORD', await takePicture(page, 'target.jpg', ''));
  await press(page, '41 gr');
  await press(page, 'ADD MANUAL RESULT ROW');
  await page.locator('[aria-label="Row 1, Velocities fps"]:focus').waitFor();
  await page.keyboard.type('2700 2710.5');
  await photograph(page, 'range-photo');
  await press(page, 'APPROVE / KEEP CORRECTION');
  await press(page, 'APPLY REVIEWED ROWS TO RUN');
  await page.getByText('1 of 1 rows in this run').nth(1).waitFor();

  await phone.setOffline(false);
  await page.reload();
  await openTab(page, 'LOAD DEVELOPMENT');
  await press(page, '← BACK');
  await page.getByText(/^N 10 · .* · 12\.5\smm$/).waitFor();
  await page.getByText('2 kept with this run').waitFor();
  await page.getByText('1 kept with this run').waitFor();
  await page.getByText('1 saved', { exact: true }).waitFor();
  await photograph(page, 'range-run', 1400);
});
