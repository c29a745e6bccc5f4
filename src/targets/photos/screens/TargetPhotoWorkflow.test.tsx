import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { withMeasuredResult } from '../../../calibration/shots/save-result';
import { createShooter } from '../../../calibration/testing/outing';
import { useDocument } from '../../../core/core-context';
import { renderIn } from '../../../testing/render-in';
import { signedInApp } from '../../../testing/signed-in-app';
import type { FiducialCorner } from '../../calibration/geometry';
import type { ReviewStep } from '../review/reduce';
import { createTargetPhotos } from '../target-photos';
import {
  CORNER_STEPS,
  mm,
  photoOf,
  REVIEW_STEPS,
  review,
  workspaceWith,
} from '../testing/photographed-sheet';
import { TargetPhotoWorkflow, type TargetPhotoWorkflowProps } from './TargetPhotoWorkflow';

function Page({ selectedShot }: Partial<TargetPhotoWorkflowProps>) {
  return (
    <TargetPhotoWorkflow
      takeResult={withMeasuredResult}
      document={useDocument((document) => document)}
      selectedShot={selectedShot}
    />
  );
}

const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })));
const type = (label: string, text: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value: text } });

test('without its photo a review goes on with what was measured on the paper', async () => {
  const shooter = createShooter();
  const photo = photoOf(shooter.fire(300));
  const { core, shown, answer } = signedInApp({
    calibration: shooter.ledger,
    targetPhotoWorkspace: workspaceWith({ originals: [photo], drafts: [review()] }),
  });
  renderIn(core, <Page />);
  await screen.findByText(/This photo is not on this phone/);
  expect(screen.queryByLabelText('Target photo annotation surface')).toBeNull();
  expect(screen.getByRole('button', { name: 'MOVE SHOT 1' })).toHaveProperty('ariaDisabled', 'true');

  type('Centre +RIGHT / −LEFT mm', '4');
  await press('CONFIRM MANUAL MEASUREMENT');
  type('Centre +HIGH / −LOW mm', '-2 5');
  await press('CONFIRM MANUAL MEASUREMENT');
  expect(shown.map(({ title }) => title)).toEqual(['Complete group centre', 'Photo review not changed']);
  type('Centre +HIGH / −LOW mm', '-2,5');
  await press('CONFIRM MANUAL MEASUREMENT');
  screen.getByText('1 SHOTS · MANUAL PHYSICAL');
  screen.getByText('Centre: 2.50 mm LOW · 4.00 mm RIGHT');

  // The marks say 5 mm, so a point was lost.
  type('Centre +RIGHT / −LEFT mm', '51');
  await press('CONFIRM MANUAL MEASUREMENT');
  await act(async () => answer('CHANGE IT'));
  screen.getByText('Centre: 2.50 mm LOW · 4.00 mm RIGHT');

  await press('FINALIZE RECORD ONLY');
  screen.getByText('Immutable photo evidence saved as RECORD ONLY.');
  screen.getByText(`${photo.target.targetId} · RECORD ONLY`);
  screen.getByText('Centre: 2.50 mm LOW · 4.00 mm RIGHT');
});

test('a hole that was marked twice is asked about, and corrected later without marking all anew', async () => {
  const shooter = createShooter();
  const photo = photoOf(shooter.fire(300));
  const twice = review([...REVIEW_STEPS, { type: 'add_shot_marker', id: 'hole-2', pixel: mm(111, 144) }]);
  const { core, answer } = signedInApp({
    calibration: shooter.ledger,
    targetPhotoWorkspace: workspaceWith({ originals: [photo], drafts: [twice] }),
  });
  renderIn(core, <Page />);
  await press('FINALIZE RECORD ONLY');
  await act(async () => answer('LOOK AGAIN'));
  expect(core.documents.latest().targetPhotoWorkspace.evidenceRecords).toEqual([]);
  await press('FINALIZE RECORD ONLY');
  await act(async () => answer('YES, COUNT BOTH'));
  screen.getByText(/its shot still waits for a result/);

  await press('REVIEW ORIGINAL AGAIN');
  await press('TAKE OVER THE EARLIER MARKS');
  await act(async () =>
    core.subject(createTargetPhotos).review({ type: 'remove_shot_marker', id: 'hole-2' }),
  );
  screen.getByText('1 SHOTS · CONFIRMED MARKERS');
  await press('FINALIZE CALIBRATION CANDIDATE');
  expect(core.documents.latest().calibration.dopeObservations).toMatchObject([{ group: { shotCount: 1 } }]);
  expect(screen.queryByText(/still waits for a result/)).toBeNull();
});

test('marks on the corners of the paper measure nothing', async () => {
  const shooter = createShooter();
  const photo = photoOf(shooter.fire(300));
  const corners = { 'top-left': mm(0, 0), 'top-right': mm(210, 0), 'bottom-left': mm(0, 297) };
  const beside = Object.entries({ ...corners, 'bottom-right': mm(210, 297) }).map(
    ([corner, pixel]): ReviewStep => ({ type: 'set_fiducial', corner: corner as FiducialCorner, pixel }),
  );
  const { core, platform, answer } = signedInApp({
    calibration: shooter.ledger,
    targetPhotoWorkspace: workspaceWith({
      originals: [photo],
      drafts: [review([...REVIEW_STEPS, ...beside])],
    }),
  });
  platform.codeScanner.findCode = async () => mm(186, 22);
  renderIn(core, <Page />);
  await screen.findByText(/CORNER MARKS ARE BESIDE THE PRINTED SIGNS/);
  expect(screen.queryByText(/^Correction/)).toBeNull();
  expect(screen.getByRole('button', { name: 'FINALIZE CALIBRATION CANDIDATE' })).toHaveProperty(
    'ariaDisabled',
    'true',
  );
  await press('FINALIZE RECORD ONLY');
  await act(async () => answer('LOOK AGAIN'));
  expect(core.documents.latest().targetPhotoWorkspace.evidenceRecords).toEqual([]);

  for (const step of CORNER_STEPS) act(() => core.subject(createTargetPhotos).review(step));
  screen.getByText('CALIBRATION-CANDIDATE GEOMETRY PASSED');
});

test('a shot that was fired at none of our sheets asks for no photo', () => {
  const shooter = createShooter();
  const { core } = signedInApp({ calibration: shooter.ledger });
  renderIn(core, <Page selectedShot={shooter.fire(300, 'QNT-444444444444')} />);
  screen.getByText(/^FIRED WITHOUT A SHEET: 300 m/);
  screen.getByText(/Enter its result by hand under Pending results/);
  expect(screen.queryByRole('button', { name: 'CHOOSE PHOTO' })).toBeNull();
});
