import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import type { Unmeasured } from '../../../ballistics/environment/provenance';
import { withMeasuredResult } from '../../../calibration/shots/entry/save-result';
import { createShooter } from '../../../calibration/testing/outing';
import { useDocument } from '../../../core/core-context';
import type { LocalData } from '../../../document/local-data';
import { renderIn } from '../../../testing/render-in';
import { signedInApp } from '../../../testing/signed-in-app';
import type { FiducialCorner } from '../../calibration/geometry';
import type { PrintableTargetMode } from '../../calibration/printable-target';
import { createTargets } from '../../targets';
import type { PixelPoint } from '../homography';
import { withPrintedTargets } from '../printed-targets';
import type { ReviewStep } from '../review/reduce';
import { createTargetPhotos } from '../target-photos';
import {
  AIM,
  CODE,
  CORNER_STEPS,
  holes,
  mm,
  photoOf,
  REVIEW_STEPS,
  review,
  workspaceWith,
} from '../testing/photographed-sheet';
import { TargetPhotoWorkflow, type TargetPhotoWorkflowProps } from './TargetPhotoWorkflow';

const RESULTS = { take: withMeasuredResult };

function Page({ selectedShot }: Partial<TargetPhotoWorkflowProps>) {
  return (
    <TargetPhotoWorkflow
      document={useDocument((document) => document)}
      results={RESULTS}
      selectedShot={selectedShot}
    />
  );
}

const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })));
const type = (label: string, text: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value: text } });

/** The review of a shot at 300 m, of which this much is done. */
function openReview(
  steps: readonly ReviewStep[],
  mode?: PrintableTargetMode,
  {
    distanceM = 300,
    unmeasured,
    codePlace,
  }: { distanceM?: number; unmeasured?: Unmeasured; codePlace?: PixelPoint } = {},
) {
  const shooter = createShooter({ unmeasured });
  const photo = photoOf(shooter.fire(distanceM), undefined, mode, undefined, codePlace);
  const device = signedInApp({
    calibration: shooter.ledger,
    targetPhotoWorkspace: workspaceWith({ originals: [photo], drafts: [review(steps)] }),
  });
  device.platform.codeScanner.findCodes = async () => [{ text: photo.target.qrPayload, middle: CODE }];
  const evidence = () => device.core.documents.latest().targetPhotoWorkspace.evidenceRecords;
  return { ...device, photo, evidence, open: () => act(async () => void renderIn(device.core, <Page />)) };
}

test('without its photo a review goes on with what was measured on the paper', async () => {
  const { photo, open, shown, answer, evidence } = openReview(REVIEW_STEPS);
  await open();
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
  // What was confirmed before doesn't count any more, and what is typed doesn't count yet.
  screen.getByText('1 SHOTS · CONFIRMED MARKERS');
  await press('FINALIZE CALIBRATION CANDIDATE');
  await act(async () => answer('LOOK AGAIN'));
  expect(evidence()).toEqual([]);
  type('Centre +RIGHT / −LEFT mm', '4');
  await press('CONFIRM MANUAL MEASUREMENT');
  screen.getByText('Centre: 2.50 mm LOW · 4.00 mm RIGHT');

  await press('FINALIZE RECORD ONLY');
  screen.getByText('Immutable photo evidence saved as RECORD ONLY. Its shot still has no result.');
  screen.getByText(`${photo.target.targetId} · RECORD ONLY`);
  screen.getByText('Centre: 2.50 mm LOW · 4.00 mm RIGHT');
});

test('check bars that were measured in centimetres measure nothing until their owner has said so', async () => {
  const { open, shown } = openReview(REVIEW_STEPS.filter(({ type }) => type !== 'confirm_print_scale'));
  await open();
  const leave = (label: string) => act(async () => void fireEvent.blur(screen.getByLabelText(label)));
  type('Horizontal bar', '10');
  await leave('Horizontal bar');
  type('Vertical bar', '9.9 cm');
  await leave('Vertical bar');
  await press('CONFIRM H + V SCALE');
  screen.getByText('10 mm is shorter than any printer makes a 100 mm bar. Centimetres?');
  expect(screen.queryByText(/^✓ 10 mm/)).toBeNull();
  screen.getByText(/PRINT SCALE UNCONFIRMED/);

  await press('Change Horizontal bar to 100');
  await press('CONFIRM H + V SCALE');
  screen.getByText('✓ 100 mm horizontal, 99 mm vertical.');
  screen.getByText('Centre: 4.95 mm HIGH · 5.00 mm RIGHT');
  expect(shown).toEqual([]);
});

test('what is changed once it was confirmed counts only when it is confirmed again', async () => {
  const { open } = openReview(REVIEW_STEPS);
  await open();
  screen.getByText('✓ 100 mm horizontal, 100 mm vertical.');
  type('Horizontal bar', '97');
  expect(screen.queryByText(/^✓ \d+ mm/)).toBeNull();
  screen.getByText(/PRINT SCALE UNCONFIRMED/);
  type('Vertical bar', '98');
  await press('CONFIRM H + V SCALE');
  screen.getByText('✓ 97 mm horizontal, 98 mm vertical.');

  const choose = (name: string) => fireEvent.click(screen.getByRole('radio', { name }));
  choose('Rotation: 0°');
  screen.getByText('✓ TOP points up, not mirrored.');
  choose('Rotation: 90°');
  expect(screen.queryByText(/^✓ TOP/)).toBeNull();
  screen.getByText(/ORIENTATION UNCONFIRMED/);
});

test('a sheet that the printer shrank is so for each of its groups', async () => {
  const { open } = openReview([
    ...REVIEW_STEPS,
    { type: 'confirm_print_scale', measuredHorizontalMm: 97, measuredVerticalMm: 96 },
  ]);
  await open();
  await press('FINALIZE RECORD ONLY');
  await press('REVIEW ORIGINAL AGAIN');
  expect(screen.getByLabelText('Horizontal bar')).toHaveProperty('value', '97');
  expect(screen.getByLabelText('Vertical bar')).toHaveProperty('value', '96');
});

test('whoever chose yards measures the paper in inches, too, and changes no size by choosing metres', async () => {
  const { core, open, shown } = openReview(REVIEW_STEPS);
  const choose = (distanceUnit: 'm' | 'yd') => act(() => core.documents.changeSettings({ distanceUnit }));
  choose('yd');
  await open();
  type('Centre +RIGHT / −LEFT in', '0.2');
  choose('m');
  type('Centre +HIGH / −LOW mm', '-5');
  choose('yd');
  expect(screen.getByLabelText('Centre +RIGHT / −LEFT in')).toHaveProperty('value', '0.2');
  await press('CONFIRM MANUAL MEASUREMENT');
  expect(shown).toEqual([]);
  screen.getByText(/5\.00 mm.* LOW · .*5\.08 mm.* RIGHT$/);
});

test('a hole that was marked twice is asked about, and corrected later without marking all anew', async () => {
  const { core, open, evidence, answer } = openReview([
    ...REVIEW_STEPS,
    { type: 'add_shot_marker', id: 'hole-2', pixel: mm(106, 150.5) },
  ]);
  await open();
  await press('FINALIZE RECORD ONLY');
  await act(async () => answer('LOOK AGAIN'));
  expect(evidence()).toEqual([]);
  await press('FINALIZE RECORD ONLY');
  await act(async () => answer('YES, COUNT BOTH'));
  screen.getByText(/^Kept as a record, as you chose/);

  await press('REVIEW ORIGINAL AGAIN');
  await press('TAKE OVER THE EARLIER MARKS');
  await act(async () =>
    core.subject(createTargetPhotos).review({ type: 'remove_shot_marker', id: 'hole-2' }),
  );
  screen.getByText('1 SHOTS · CONFIRMED MARKERS');
  await press('FINALIZE CALIBRATION CANDIDATE');
  expect(core.documents.latest().calibration.dopeObservations).toMatchObject([{ group: { shotCount: 1 } }]);
  expect(screen.queryByText(/^Kept as a record/)).toBeNull();
});

test('a group beside the aim at the zero tells nothing of the scope before the shooter has said how the wind was', async () => {
  const { core, open, answer } = openReview(
    [...REVIEW_STEPS, { type: 'move_shot_marker', id: 'hole-1', pixel: mm(70, 155) }],
    undefined,
    { distanceM: 100, unmeasured: { examples: ['windSpeedKmh'], outdated: [] } },
  );
  await open();
  screen.getByText(/^Sideways, the wind may have done it/);
  await press('FINALIZE CALIBRATION CANDIDATE');
  expect(core.documents.latest().calibration.dopeObservations).toEqual([]);
  await act(async () => answer('NO, IT WAS CALM'));
  expect(core.documents.latest().calibration.dopeObservations).toMatchObject([{ wasCalm: true }]);
});

test('what saves the result that a RECORD ONLY shot waits for stands first, until there is one', async () => {
  const { core, open } = openReview(REVIEW_STEPS);
  const asRecord = (document: LocalData): LocalData => {
    const { calibration } = document;
    const shotEvents = calibration.shotEvents.map((shot) => ({
      ...shot,
      evidenceRole: 'record_only' as const,
    }));
    return { ...document, calibration: { ...calibration, shotEvents } };
  };
  act(() => core.documents.update(asRecord));
  await open();
  const ways = () =>
    screen.getAllByRole('button', { name: /^FINALIZE/ }).map(({ textContent }) => textContent);
  await screen.findByText(/^Saves this group as the result of the shot/);
  expect(ways()[0]).toBe('FINALIZE CALIBRATION CANDIDATE');
  await press('FINALIZE CALIBRATION CANDIDATE');
  expect(core.documents.latest().calibration.dopeObservations).toHaveLength(1);

  await press('REVIEW ORIGINAL AGAIN');
  await press('TAKE OVER THE EARLIER MARKS');
  expect(ways()[0]).toBe('FINALIZE RECORD ONLY');
});

type Corners = Readonly<Record<FiducialCorner, PixelPoint>>;
const PAPER_CORNERS: Corners = {
  ...{ 'top-left': mm(0, 0), 'top-right': mm(210, 0) },
  ...{ 'bottom-left': mm(0, 297), 'bottom-right': mm(210, 297) },
};
const UPSIDE_DOWN: Corners = {
  ...{ 'top-left': mm(201, 288), 'top-right': mm(9, 288) },
  ...{ 'bottom-left': mm(201, 9), 'bottom-right': mm(9, 9) },
};
const marked = (corners: Corners, rotationDeg: 0 | 180 = 0, aim = AIM): ReviewStep[] => [
  { type: 'confirm_orientation', rotationDeg },
  { type: 'confirm_aim_point', pixel: aim },
  ...Object.entries(corners).map(
    ([corner, pixel]): ReviewStep => ({ type: 'set_fiducial', corner: corner as FiducialCorner, pixel }),
  ),
];

test.each([
  ['on the corners of the paper', marked(PAPER_CORNERS), CORNER_STEPS, CODE, /BESIDE THE PRINTED SIGNS/],
  [
    'as if the sheet weren’t upside down',
    CORNER_STEPS,
    marked(UPSIDE_DOWN, 180, mm(210 - 100, 297 - 155)),
    mm(210 - 186, 297 - 22),
    /ON EACH OTHER’S SIGNS/,
  ],
])('corner marks %s measure nothing', async (_, wrong, right, codePlace, told) => {
  const { core, open, evidence, answer } = openReview([...REVIEW_STEPS, ...wrong], undefined, { codePlace });
  const mark = (steps: readonly ReviewStep[]) =>
    act(() => steps.forEach((step) => void core.subject(createTargetPhotos).review(step)));
  await open();
  await screen.findByText(told);
  expect(screen.queryByText(/^Correction/)).toBeNull();
  expect(screen.getByRole('button', { name: 'FINALIZE CALIBRATION CANDIDATE' })).toHaveProperty(
    'ariaDisabled',
    'true',
  );
  await press('FINALIZE RECORD ONLY');
  await act(async () => answer('LOOK AGAIN'));
  expect(evidence()).toEqual([]);

  mark(right);
  screen.getByText('CALIBRATION-CANDIDATE GEOMETRY PASSED');

  // Nor do they once they were kept as a record.
  mark([{ type: 'confirm_orientation', rotationDeg: 0 }, ...wrong]);
  await press('FINALIZE RECORD ONLY');
  await act(async () => answer('SAVE IT ANYWAY'));
  expect(evidence()).toHaveLength(1);
  screen.getByText(/^Its corner marks aren’t on the right printed signs/);
  expect(screen.queryByText(/^Correction/)).toBeNull();
  expect(screen.queryByRole('button', { name: 'GIVE THE SHOT THIS RESULT' })).toBeNull();
});

test('where the code can’t be found, the user says whether the corner marks are right', async () => {
  const { platform, open, evidence, answer } = openReview(REVIEW_STEPS);
  platform.codeScanner.findCodes = async () => [];
  await open();
  screen.getByText(/can’t check the four corner marks/);
  await press('FINALIZE CALIBRATION CANDIDATE');
  await act(async () => answer('LOOK AGAIN'));
  expect(evidence()).toEqual([]);
  await press('FINALIZE CALIBRATION CANDIDATE');
  await act(async () => answer('YES, ON THE SIGNS'));
  expect(evidence()).toHaveLength(1);
});

test('where one phone has found the code, another one without the photo asks nobody to look', async () => {
  const shooter = createShooter();
  const shot = shooter.fire(300);
  const { core, platform } = signedInApp({ calibration: shooter.ledger });
  core
    .subject(createTargets)
    .inUse.setState({ targetId: shot.targetId, mode: 'zero-group', paperSize: 'a4' });
  const uri = 'file:///cache/target.jpg';
  await platform.files.writeBytes(uri, new Uint8Array([255, 216, 255]));
  const picked = { uri, width: 2100, height: 2970, fileName: '', mediaType: 'image/jpeg' };
  platform.photos.pick = async () => picked;
  const { qrPayload } = photoOf(shot).target;
  platform.codeScanner.findCodes = async () => [{ text: qrPayload, middle: CODE }];
  const photos = core.subject(createTargetPhotos);
  await photos.capture('library', shot);
  await photos.resolveQr('');
  for (const step of REVIEW_STEPS) photos.review(step);
  photos.finalize('record_only', 'medium', withMeasuredResult);

  const { calibration, targetPhotoWorkspace } = JSON.parse(JSON.stringify(core.documents.latest()));
  const other = signedInApp({ calibration, targetPhotoWorkspace });
  other.platform.codeScanner.findCodes = () => Promise.reject(new Error('No such file.'));
  await act(async () => void renderIn(other.core, <Page selectedShot={shot} />));
  // Nobody is asked again what was answered before.
  await press('GIVE THE SHOT THIS RESULT');
  expect(other.shown).toEqual([]);
  expect(other.core.documents.latest().calibration.dopeObservations).toHaveLength(1);
});

const withoutHoles = REVIEW_STEPS.filter(({ type }) => type !== 'add_shot_marker');

test.each([
  [
    'two bulls',
    [
      [101, 148],
      [106, 150],
      [52, 87],
      [47, 85],
    ],
    /^SHOT 3 and SHOT 4 lie nearer to GROUP 1 .* remove them/,
  ],
  ['another bull', [[52, 87]], /^SHOT 1 lies nearer to GROUP 1 .* put AIM on it/],
] as const)('holes at %s are no group of the marked aim without a question', async (_, places, message) => {
  const { open, evidence, shown, answer } = openReview([...withoutHoles, ...holes(...places)]);
  await open();
  await press('FINALIZE CALIBRATION CANDIDATE');
  expect(shown).toMatchObject([{ message: expect.stringMatching(message) }]);
  expect(evidence()).toEqual([]);
  await act(async () => answer('YES, AT MY AIM ONLY'));
  expect(evidence()).toHaveLength(1);
});

test('a tracking sheet tells how far the turret moves, and corrects no zero', async () => {
  // The zero is 4 mm low and 30 mm right of the aim, and the turret moves 2 % too far.
  const box = [
    [130, 209],
    [181, 209],
    [181, 107],
    [79, 107],
    [130.4, 209.2],
  ] as const;
  const { open, shown } = openReview(
    [...withoutHoles, { type: 'confirm_aim_point', pixel: mm(100, 205) }, ...holes(...box)],
    'scope-tracking',
  );
  await open();
  screen.getByText(/^From the lower holes up to 3 and 4: 102\.1 mm, as far as 4\.7 clicks/);
  screen.getByText(/^From 3 across to 4: 102\.0 mm/);
  await press('FINALIZE CALIBRATION CANDIDATE');
  expect(shown).toEqual([]);
  screen.getByText(/^From 3 across to 4: 102\.0 mm/);
  screen.getByText(/No correction follows/);
  expect(screen.queryByText(/^Correction/)).toBeNull();
});

/** Chooses a photo of a fired shot, on which this code is read. */
async function choosePhoto(codeOf: (shot: { id: string; targetId: string }) => string) {
  const shooter = createShooter();
  const shot = shooter.fire(300);
  const { core, platform } = signedInApp({ calibration: shooter.ledger });
  core.subject(createTargets).inUse.setState({ targetId: shot.targetId });
  const uri = 'file:///cache/target.jpg';
  await platform.files.writeBytes(uri, new Uint8Array([255, 216, 255]));
  platform.photos.pick = async () => ({
    uri,
    width: 2100,
    height: 2970,
    fileName: '',
    mediaType: 'image/jpeg',
  });
  platform.codeScanner.findCodes = async () => [{ text: codeOf(shot), middle: null }];
  renderIn(core, <Page selectedShot={shot} />);
  await press('CHOOSE PHOTO');
  return core;
}

test('a photo with the code of the shot’s own sheet is measured at once', async () => {
  await choosePhoto((shot) => photoOf(shot).target.qrPayload);
  await screen.findByText(/· 300 m review$/);
  expect(screen.queryByRole('button', { name: 'RESOLVE QR' })).toBeNull();
});

test('the photo of a load development target says that it isn’t measured, and leads to where its group is entered', async () => {
  const core = await choosePhoto(() => 'LD1|0A1B2C3|4D5');
  await screen.findByText(/^This target was printed by load development/);
  expect(screen.queryByText(/RESOLVE QR finds its sheet/)).toBeNull();
  await press('GO THERE');
  expect(core.navigation.getState().tab).toBe('development');
});

test('a shot that was fired at none of our sheets asks for no photo before one was printed', () => {
  const shooter = createShooter();
  const { core } = signedInApp({ calibration: shooter.ledger });
  renderIn(core, <Page selectedShot={shooter.fire(300, 'QNT-444444444444')} />);
  screen.getByText(/^FIRED WITHOUT A SHEET: 300 m/);
  screen.getByText(/Enter its result by hand under Pending results/);
  expect(screen.queryByRole('button', { name: 'CHOOSE PHOTO' })).toBeNull();
  act(() => core.documents.update((document) => withPrintedTargets(document, [photoOf().target])));
  screen.getByRole('button', { name: 'CHOOSE PHOTO' });
});
