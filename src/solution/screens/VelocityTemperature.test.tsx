/*
 * Tests the line that asks how warm it was when a velocity was measured, together with the firing
 * context that its answers feed. Each test builds an app with its own document, draws the line in
 * it, answers through the form and then reads the context anew from the latest document. The cases
 * cover a temperature for each of two sessions, a remembered temperature in another unit, and a
 * typed velocity that becomes a measured one.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { createDefaultEnvironment } from '../../ballistics/environment/environment';
import { calculateBallistics } from '../../ballistics/firing-solution';
import { exampleLoad, exampleRifle } from '../../ballistics/testing/firing-solution-examples';
import { useDocument } from '../../core/core-context';
import type { LocalData } from '../../document/local-data';
import { nowIso } from '../../shared/times';
import { renderIn } from '../../testing/render-in';
import { signedInApp } from '../../testing/signed-in-app';
import { firingContext } from '../firing-context';
import { flightNotices } from '../flight-notices';
import { VelocityTemperature } from './VelocityTemperature';

/**
 * Calculated once and shared by the tests, which don't change it.
 */
const solution = calculateBallistics(exampleRifle, exampleLoad, {
  ...createDefaultEnvironment(),
  targetDistanceM: 900,
});

/**
 * Takes its context from the document, so the line is drawn again after each save, as it would be
 * in the app.
 */
const Line = () => (
  <VelocityTemperature context={useDocument((document) => firingContext(document))} solution={solution} />
);

test('a temperature comes back with the mean of the shots that were measured in it', () => {
  const { id: loadId } = exampleLoad;
  // A session of one shot, so its mean is that shot and the velocity of the load can match it
  // exactly.
  const measured = (id: string, meanFps: number, firedOn: string) => ({
    ...{ id, loadId, source: 'garmin', meanFps, acceptedVelocitiesFps: [meanFps], facts: { firedOn } },
    createdAt: `${firedOn}T12:00:00.000Z`,
  });
  const { core } = signedInApp({
    rifles: [exampleRifle],
    loads: [exampleLoad],
    activeRifleId: exampleRifle.id,
    activeLoadId: loadId,
    chronographSessions: [
      measured('warm', 2718, '2026-05-30'),
      measured('cold', 2676, '2026-05-05'),
    ] as unknown as LocalData['chronographSessions'],
  });
  // Stands for taking over a session's velocity at the load. The new time marks the load as
  // changed, and act lets React finish drawing before the test goes on.
  const apply = (muzzleVelocityFps: number) =>
    act(() =>
      core.documents.update((document) => ({
        ...document,
        loads: document.loads.map((load) => ({ ...load, muzzleVelocityFps, updatedAt: nowIso() })),
      })),
    );
  // A function, because a context that was kept would still describe the document before the last
  // change.
  const now = () => firingContext(core.documents.latest());
  renderIn(core, <Line />);
  // Each velocity is put in use and then given its own temperature, the cold session first.
  for (const [fps, temperatureC] of [
    [2676, '5'],
    [2718, '30'],
  ] as const) {
    apply(fps);
    fireEvent.click(screen.getByRole('button', { name: /how warm it was/ }));
    fireEvent.change(screen.getByLabelText(/^Temperature/), { target: { value: temperatureC } });
    fireEvent.click(screen.getByRole('button', { name: 'SAVE TEMPERATURE' }));
  }
  // Back to the first velocity: its 5 degrees must have been kept, so the question doesn't come
  // again.
  apply(2676);
  expect(screen.queryByText(/how warm it was/)).toBeNull();
  // For 28 degrees the nearest is the session at 30, 2 degrees away, and not the one at 5, which
  // is 23 away, although the velocity of the latter is in use.
  expect([now().velocityAtC(), now().measuredNearest(28)]).toMatchObject([
    5,
    { by: 'your session of 30 May', fps: 2718, temperatureC: 30 },
  ]);
  apply(2718);
  expect(now().velocityAtC()).toBe(30);
  // On a day between them, both tell how fast it is.
  const between = calculateBallistics(exampleRifle, now().calibratedLoad!, {
    ...solution.inputs.environment,
    temperatureC: 16,
  });
  // 16 degrees lies 11 of the 25 degrees above the cold session. Of the 42 fps between the
  // sessions that is 18.48, and 2676 + 18.48 gives the 2694 expected below.
  const notices = flightNotices(between, now(), core.documents.latest().settings, []);
  expect(notices.map(({ text }) => text).join('')).toMatch(
    /^By what was measured at 30.°C and 5.°C, .* 2694.fps/,
  );
});

test('who still knows how warm it was when the velocity was measured needn’t measure it again', () => {
  const { id: loadId, muzzleVelocityFps: meanFps } = exampleLoad;
  const { core } = signedInApp({
    rifles: [exampleRifle],
    loads: [exampleLoad],
    activeRifleId: exampleRifle.id,
    activeLoadId: loadId,
    chronographSessions: [
      { id: 's', loadId, source: 'manual', meanFps },
    ] as unknown as LocalData['chronographSessions'],
  });
  // The answer is typed in Fahrenheit, while the context is expected to hold Celsius.
  core.documents.changeSettings({ temperatureUnit: 'f' });
  renderIn(core, <Line />);
  fireEvent.click(screen.getByRole('button', { name: /how warm it was/ }));
  const save = () => fireEvent.click(screen.getByRole('button', { name: 'SAVE TEMPERATURE' }));
  // Saving with nothing typed must be refused with a message and leave the form open.
  save();
  screen.getByText(/must be a valid number/);
  fireEvent.change(screen.getByLabelText(/^Temperature/), { target: { value: '65' } });
  save();
  expect(screen.queryByText(/how warm it was/)).toBeNull();
  // 65 °F less 32, divided by 1.8, is 18.33 °C.
  expect(firingContext(core.documents.latest()).velocityAtC()).toBeCloseTo(18.33);
});

test('a velocity off a box counts as measured only once somebody says what they have measured', () => {
  const { core } = signedInApp({
    rifles: [exampleRifle],
    loads: [exampleLoad],
    activeRifleId: exampleRifle.id,
    activeLoadId: exampleLoad.id,
  });
  const now = () => firingContext(core.documents.latest());
  const type = (label: RegExp, value: string) =>
    fireEvent.change(screen.getByLabelText(label), { target: { value } });
  const save = () => fireEvent.click(screen.getByRole('button', { name: 'SAVE VELOCITY' }));
  renderIn(core, <Line />);
  fireEvent.click(screen.getByRole('button', { name: /I MEASURED IT/ }));
  type(/^Temperature/, '20');
  save();
  // A temperature alone doesn't make the velocity a measured one: it is still the figure that was
  // merely typed.
  expect(now().isVelocityOnlyTyped()).toBe(true);
  // The same slips are asked about as at the load.
  type(/^Measured velocity/, '805');
  // 805 looks like metres per second in a field for feet per second, so the form asks back. 805
  // m/s is about 2641 fps, the value typed next.
  save();
  screen.getByText(/Metres per second\?/);
  type(/^Measured velocity/, '2641');
  save();
  expect(now().calibratedLoad?.muzzleVelocityFps).toBe(2641);
  // One save settles both: the velocity counts as measured, and the temperature typed at the start
  // was kept through the refused attempts.
  expect([now().isVelocityOnlyTyped(), now().velocityAtC()]).toEqual([false, 20]);
});
