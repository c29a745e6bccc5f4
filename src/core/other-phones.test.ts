/*
 * Checks how long hearFirst waits for the registered looks: until all have settled, until the time
 * limit runs out, or not at all when offline. Timers are collected and run by hand, so no test
 * waits in real time.
 */
import { expect, test } from 'vitest';
import type { Core } from './core';
import { createOtherPhones } from './other-phones';

function openPhone(transportOnline = true) {
  const due: (() => void)[] = [];
  function after(_: number, run: () => void) {
    due.push(run);
    return () => {};
  }
  const session = { getState: () => ({ transportOnline }) };
  const phones = createOtherPhones({ session, platform: { timers: { after } } } as unknown as Core);
  const asked: string[] = [];
  const never = () => new Promise(() => {});
  phones.onHear(async () => asked.push('record'));
  function passTime() {
    for (const run of due) run();
  }
  return { ...phones, asked, never, passTime };
}

test('paper waits for all that other phones have entered, but for no weak signal', async () => {
  const { hearFirst, onHear, asked, never, passTime } = openPhone();
  // A look that fails must not end the waiting with an error, nor keep the others from being
  // asked.
  onHear(() => Promise.reject(new Error('Lost')));
  await hearFirst();
  onHear(never);
  const heard = hearFirst();
  // The look that never settles leaves the timer as the only way out; hearFirst has set it before
  // it returns its promise.
  passTime();
  await heard;
  expect(asked).toEqual(['record', 'record']);
});

test('without reception nothing is asked or waited for', async () => {
  const { hearFirst, onHear, asked, never } = openPhone(false);
  onHear(never);
  await hearFirst();
  expect(asked).toEqual([]);
});
