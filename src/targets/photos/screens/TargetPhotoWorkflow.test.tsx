import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { appendMeasuredObservation } from '../../../calibration/shots/observation';
import { createShooter } from '../../../calibration/testing/outing';
import { createCore } from '../../../core/core';
import { CoreContext, useDocument } from '../../../core/core-context';
import { createDefaultData } from '../../../document/defaults';
import { accountLocalDataKey } from '../../../document/storage/document-storage';
import { scratchDatabases } from '../../../testing/scratch-databases';
import { testPlatform } from '../../../testing/test-platform';
import { photoOf, review, workspaceWith } from '../testing/photographed-sheet';
import { TargetPhotoWorkflow } from './TargetPhotoWorkflow';

function Page() {
  return (
    <TargetPhotoWorkflow
      appendDopeObservation={appendMeasuredObservation}
      document={useDocument((document) => document)}
      selectedShot={undefined}
    />
  );
}

const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })));
const type = (label: string, text: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value: text } });

test('without its photo a review goes on with what was measured on the paper', async () => {
  const device = testPlatform({ databases: scratchDatabases(), http: async () => new Response() });
  const core = createCore(device.platform);
  const shooter = createShooter();
  const photo = photoOf(shooter.fire(300));
  const document = {
    ...createDefaultData(),
    calibration: shooter.ledger,
    targetPhotoWorkspace: workspaceWith({ originals: [photo], drafts: [review()] }),
  };
  core.documents.open({ document, recordKey: accountLocalDataKey('anna'), accountId: 'anna' });
  render(
    <CoreContext value={core}>
      <Page />
    </CoreContext>,
  );
  await screen.findByText(/This photo is not on this phone/);
  expect(screen.queryByLabelText('Target photo annotation surface')).toBeNull();
  expect(screen.getByRole('button', { name: 'MOVE SHOT 1' })).toHaveProperty('ariaDisabled', 'true');

  type('Centre +RIGHT / −LEFT mm', '4');
  await press('CONFIRM MANUAL MEASUREMENT');
  type('Centre +HIGH / −LOW mm', '-2,5');
  await press('CONFIRM MANUAL MEASUREMENT');
  expect(device.shown.map(({ title }) => title)).toEqual([
    'Complete group centre',
    'Photo review not changed',
  ]);
  type('Centre +HIGH / −LOW mm', '-2.5');
  await press('CONFIRM MANUAL MEASUREMENT');
  screen.getByText('1 SHOTS · MANUAL PHYSICAL');
  screen.getByText('Centre: 2.50 mm LOW · 4.00 mm RIGHT');

  await press('FINALIZE RECORD ONLY');
  screen.getByText('Immutable photo evidence saved as RECORD ONLY.');
  screen.getByText(`${photo.target.targetId} · RECORD ONLY`);
});
