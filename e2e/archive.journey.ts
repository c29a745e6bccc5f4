/*
 * Carries a load development workspace from one phone to another through an exported archive. The
 * first phone writes a plan, shares it and closes, and `archive` holds the bytes in between. The
 * second phone starts a workspace of its own, then gets those bytes three times: cut short, whole,
 * and whole again once they are restored.
 */
import { expect, test } from 'vitest';
import { exampleRifle } from '../src/ballistics/testing/firing-solution-examples';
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
} from './harness';
import { RECORD, writePlan } from './written-plan';

test('a workspace leaves one phone as a file, and comes whole into another one', async () => {
  const { address, faults } = await startServer();
  await storeRecord(address, RECORD);
  // What the server keeps needs no file.
  faults.next('POST /load-development/bootstrap/cabinet', { kind: 'status', status: 503 }, 1000);
  const first = await openApp(address, await newPhone());
  await signIn(first);
  await writePlan(first, 4);
  await press(first, 'EXPORTS');
  const shared = async (button: string, answer: string) => {
    const { bytes } = await receiveFile(first, button);
    await first.getByText(answer).waitFor();
    return bytes;
  };
  await shared('SHARE PLAN PDF', 'Share plan PDF completed.');
  const archive = await shared('SHARE PORTABLE .QUENLOAD.ZIP', 'Share portable archive completed.');
  await photograph(first, 'archive-shared');
  await first.close();
  faults.clear();

  // The phone is made apart from `openApp` so that the block below is in place before the first
  // page loads. Sign-in still works, because its address does not match.
  const phone = await newPhone();
  // The server gives no workspace out: this phone has nothing but the file.
  await phone.route(/\/load-development\//, (route) => route.abort());
  const second = await openApp(address, phone);
  await signIn(second);
  await openTab(second, 'LOAD DEVELOPMENT');
  // Somebody who began there, too, before the file came.
  await press(second, `${exampleRifle.name} · ${exampleRifle.caliber}`);
  await press(second, '140 gr match');
  await press(second, 'START THIS WORKSPACE');
  await press(second, 'CHANGE SCOPE');
  await press(second, 'Show BRING IN A WORKSPACE');
  const pick = (buffer: Buffer) =>
    pickFiles(second, 'VALIDATE / DRY-RUN RESTORE', {
      name: 'ladder.quenload.zip',
      mimeType: 'application/zip',
      buffer,
    });
  // A ZIP keeps its directory at the end, so losing the last 300 bytes makes the file unreadable.
  // The app must refuse it and still take the whole file next.
  await pick(archive.subarray(0, -300));
  await second.getByText(/could not be reopened/).waitFor();
  await pick(archive);
  await second.getByText(/Archive validated without writing: .* and 1 retained files/).waitFor();
  await photograph(second, 'archive-review');
  await press(second, 'CONFIRM ATOMIC RESTORE');
  await press(second, 'OPEN CURRENT PLAN');
  // Nobody typed this title on the second phone, so it must have come out of the file.
  expect(await second.getByLabel('Plan title').inputValue()).toBe('Summer ladder');
  await press(second, 'EXPORTS');
  await pick(archive);
  await second.getByText(/Archive is already present/).waitFor();
});
