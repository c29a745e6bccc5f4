import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test, vi } from 'vitest';
import { root } from '../scripts/tools.mjs';
import { exampleLoad, exampleRifle } from '../src/ballistics/testing/firing-solution-examples';
import { newPhone, openApp, photograph, press, signIn, startServer, storeRecord } from './harness';

/** This machine may have no microphone: a steady tone stands in for it. */
function humIntoMicrophone() {
  navigator.mediaDevices.getUserMedia = async () => {
    const context = new AudioContext();
    const microphone = context.createMediaStreamDestination();
    const tone = context.createOscillator();
    tone.connect(microphone);
    tone.start();
    return microphone.stream;
  };
}

const LONG_ENOUGH_MS = 900;

async function say(page: Page) {
  await page.getByRole('button', { name: /^VOICE/ }).click();
  await page.getByText(/ s · Mic -?\d/).waitFor();
  await page.waitForTimeout(LONG_ENOUGH_MS);
  await press(page, 'STOP + SEND');
}

test('a command is recorded, heard by the server, and answered with its clicks', async () => {
  vi.stubEnv('TALLOWVANE_TRANSCRIPTS', join(root, 'local-server/voice/transcripts.txt'));
  onTestFinished(() => void vi.unstubAllEnvs());
  const { address } = await startServer();
  const active = { activeRifleId: exampleRifle.id, activeLoadId: exampleLoad.id };
  await storeRecord(address, { rifles: [exampleRifle], loads: [exampleLoad], ...active });
  const phone = await newPhone();
  await phone.addInitScript(humIntoMicrophone);
  const page = await openApp(address, phone);
  await signIn(page);

  await say(page);
  await page.getByText('650 M FIRING SOLUTION').waitFor();
  await photograph(page, 'voice');

  vi.stubEnv('TALLOWVANE_TRANSCRIPTS', '');
  await say(page);
  const refusal = page.getByText(/This server has no speech recognition/);
  expect(await refusal.first().textContent()).toContain('TALLOWVANE_TRANSCRIPTS');
});
