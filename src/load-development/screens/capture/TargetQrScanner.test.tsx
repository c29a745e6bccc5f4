/*
 * Checks the QR scanner on a test platform whose camera and photos are replaced by small fakes.
 * What the scanner reports is gathered in one list, scans and closing alike, so that a test can
 * compare both what was told and in which order. The tests cover the live camera with its
 * permission, reading from a photo, and a result that comes too late.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { createCore } from '../../../core/core';
import { CoreContext } from '../../../core/core-context';
import type { CodeScanner, LiveScannerProps } from '../../../platform/code-scanner';
import type { Platform } from '../../../platform/platform';
import { scratchDatabases } from '../../../testing/scratch-databases';
import { testPlatform } from '../../../testing/test-platform';
import { LdButton } from '../../../ui/strong/LdButton';
import { TargetQrScanner } from './TargetQrScanner';

/**
 * Each test replaces only the members that it is about; the rest comes from the test platform. The
 * scanner is put in last, so what is passed as phone can't push it out.
 */
function openScanner(codeScanner: Partial<CodeScanner>, phone: Partial<Platform> = {}) {
  const device = testPlatform({ databases: scratchDatabases(), http: async () => new Response() });
  const scanner = { ...device.platform.codeScanner, ...codeScanner };
  const platform = { ...device.platform, ...phone, codeScanner: scanner };
  const read: string[] = [];
  const { unmount: close } = render(
    <CoreContext value={createCore(platform)}>
      <TargetQrScanner onClose={() => read.push('closed')} onScan={(text) => read.push(text)} />
    </CoreContext>,
  );
  return { ...device, read, close };
}

/**
 * Waits until the button is there, as some appear only after a promise has settled, and lets the
 * updates that follow the click finish.
 */
async function press(name: string) {
  const button = await screen.findByRole('button', { name });
  await act(async () => void fireEvent.click(button));
}

/** A camera that sees what is pressed. */
const Live = ({ onCode, onFailed }: LiveScannerProps) => (
  <>
    <LdButton label="LD1|A" onPress={() => onCode(' LD1|A ')} />
    <LdButton label="LD1|B" onPress={() => onCode('LD1|B')} />
    <LdButton label="Break" onPress={onFailed} />
  </>
);

test('the camera starts once it is allowed, and the first code counts', async () => {
  // Refused for good, so the button must lead to the phone's settings rather than ask again. The
  // variable is replaced later, and the fake reads it anew at each check.
  let permission = { granted: false, canAskAgain: false };
  const settings: string[] = [];
  const openAppSettings = async () => void settings.push('opened');
  const { read, setAppState } = openScanner(
    { Live, permission: async () => permission },
    { links: { open: openAppSettings, openAppSettings } },
  );
  await press('OPEN CAMERA PERMISSION SETTINGS');
  await expect.poll(() => settings).toEqual(['opened']);
  // The live view isn't mounted before permission is granted, and opening the settings alone
  // doesn't change that.
  expect(screen.queryByRole('button', { name: 'Break' })).toBeNull();
  permission = { granted: true, canAskAgain: true };
  // Coming back to the app is what makes the scanner check again.
  await act(async () => setAppState('active'));

  await press('Break');
  screen.getByText(/^The camera could not start/);
  // The view is still there after its failure, so codes can still arrive. Three are seen, but only
  // the first is passed on, with its spaces untouched.
  for (const code of ['LD1|A', 'LD1|A', 'LD1|B']) await press(code);
  await press('CANCEL SCAN');
  expect(read).toEqual([' LD1|A ', 'closed']);
});

const photo = { uri: 'file:///picked.jpg', width: 9, height: 9, fileName: null, mediaType: null };
const photos = { pick: async () => photo, recover: async () => false, show: async () => null };

test('without a live camera a photo is read, and one without a code, or with several, says so', async () => {
  // One answer for each photo, taken from the front: none, several, then exactly one.
  const codes = [[], ['LD1|A', 'LD1|B'], ['LD1|A']];
  const { read } = openScanner({ readCodes: async () => codes.shift()! }, { photos });
  await press('CHOOSE A PHOTO');
  await screen.findByText(/^No QR code was found/);
  await press('CHOOSE A PHOTO');
  await screen.findByText(/^This photo shows the codes of several targets/);
  // Neither failed photo may use up the single scan, or the third one would lead nowhere.
  expect(read).toEqual([]);
  await press('PHOTOGRAPH THE QR');
  await expect.poll(() => read).toEqual(['LD1|A']);
});

test('a code that is found after the scan was cancelled leads nowhere', async () => {
  let find: ((codes: string[]) => void) | undefined;
  // Keeps the reading open until the test itself resolves it, so that the scanner can be closed in
  // between.
  const readCodes = () => new Promise<string[]>((resolve) => (find = resolve));
  const { read, close } = openScanner({ readCodes }, { photos });
  await press('CHOOSE A PHOTO');
  // Closing any earlier could end the test before the reading has begun, and it would then prove
  // nothing.
  await expect.poll(() => find).toBeDefined();
  close();
  await act(async () => find!(['LD1|A']));
  expect(read).toEqual([]);
});
