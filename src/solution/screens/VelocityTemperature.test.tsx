import { fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { createDefaultEnvironment } from '../../ballistics/environment/environment';
import { calculateBallistics } from '../../ballistics/firing-solution';
import { exampleLoad, exampleRifle } from '../../ballistics/testing/firing-solution-examples';
import { useDocument } from '../../core/core-context';
import type { LocalData } from '../../document/local-data';
import { renderIn } from '../../testing/render-in';
import { signedInApp } from '../../testing/signed-in-app';
import { firingContext } from '../firing-context';
import { VelocityTemperature } from './VelocityTemperature';

const solution = calculateBallistics(exampleRifle, exampleLoad, {
  ...createDefaultEnvironment(),
  targetDistanceM: 900,
});

const Line = () => (
  <VelocityTemperature context={useDocument((document) => firingContext(document))} solution={solution} />
);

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
  core.documents.changeSettings({ temperatureUnit: 'f' });
  renderIn(core, <Line />);
  fireEvent.click(screen.getByRole('button', { name: /how warm it was/ }));
  const save = () => fireEvent.click(screen.getByRole('button', { name: 'SAVE TEMPERATURE' }));
  save();
  screen.getByText(/must be a valid number/);
  fireEvent.change(screen.getByLabelText(/^Temperature/), { target: { value: '65' } });
  save();
  expect(screen.queryByText(/how warm it was/)).toBeNull();
  expect(firingContext(core.documents.latest()).velocityAtC()).toBeCloseTo(18.33);
});
