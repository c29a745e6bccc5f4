import { readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { exampleRifle } from '../src/ballistics/firing-solution-examples';
import { newPhone, openApp, openTab, photograph, press, signIn, startServer, storeRecord } from './harness';
import { RECORD, writePlan } from './written-plan';

test('a workspace leaves one phone as a file, and comes whole into another one', async () => {
  const { address } = await startServer();
  await storeRecord(address, RECORD);
  const first = await openApp(address, await newPhone());
  await signIn(first);
  await writePlan(first, 4);
  await press(first, 'EXPORTS');
  const shared = async (button: string, answer: string) => {
    const download = first.waitForEvent('download');
    await press(first, button);
    await first.getByText(answer).waitFor();
    return (await download).path();
  };
  await shared('SHARE PLAN PDF', 'Share plan PDF completed.');
  const path = await shared('SHARE PORTABLE .QUENLOAD.ZIP', 'Share portable archive completed.');
  await photograph(first, 'archive-shared');

  const second = await openApp(address, await newPhone());
  await signIn(second);
  await openTab(second, 'LOAD DEVELOPMENT');
  // Somebody who began there, too, before the file came.
  await press(second, `${exampleRifle.name} · ${exampleRifle.caliber}`);
  await press(second, 'User recorded 140 gr match 140 gr');
  await press(second, 'START THIS WORKSPACE');
  await press(second, 'CHANGE SCOPE');
  await press(second, 'Show BRING IN A WORKSPACE');
  const pick = async (buffer: Buffer) => {
    const chooser = second.waitForEvent('filechooser');
    await press(second, 'VALIDATE / DRY-RUN RESTORE');
    await (await chooser).setFiles({ name: 'ladder.quenload.zip', mimeType: 'application/zip', buffer });
  };
  const archive = await readFile(path);
  await pick(archive.subarray(0, -300));
  await second.getByText(/could not be reopened/).waitFor();
  await pick(archive);
  await second.getByText(/Archive validated without writing: .* and 1 retained files/).waitFor();
  await photograph(second, 'archive-review');
  await press(second, 'CONFIRM ATOMIC RESTORE');
  await press(second, 'OPEN CURRENT PLAN');
  expect(await second.getByLabel('Plan title').inputValue()).toBe('Summer ladder');
  await press(second, 'EXPORTS');
  await pick(archive);
  await second.getByText(/Archive is already present/).waitFor();
});
