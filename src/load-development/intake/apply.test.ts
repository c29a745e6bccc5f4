/*
 * Checks how measurements from files, photos and typing enter a run. Proposed rows become a
 * controlled intake bound to one run, each row is approved, corrected or rejected, and applying
 * the intake adds the accepted ones to the results of their test points. Intakes and runs are
 * never changed in place: each step returns a new one, and applying returns the very same run when
 * there is nothing to add, which the tests check by identity. Further tests follow the shots
 * afterwards, when they are taken back, moved, merged from two phones or met again in another
 * file.
 */
import { expect, test } from 'vitest';
import { createDevelopmentTargetPack } from '../documents/targets/pack';
import { standingCaptures } from '../model/analysis/captures';
import { withAllObservations } from '../model/evidence/run-versions';
import { runWithout } from '../model/evidence/taken-back';
import type { ControlledIntake, RowReview } from '../model/records/intake-types';
import { updateDevelopmentPointResult } from '../model/runs/runs';
import { createReadyPlan, createRun } from '../model/testing/plan-fixture';
import { typedShot } from '../model/testing/shot-fixture';
import { withMovedShots } from '../run-editor/moved-shots';
import { applyReviewedDevelopmentIntake } from './apply';
import { createDevelopmentControlledIntake, type ProposedRow, quarantineItem } from './controlled-intake';
import { intakeFieldKey, rowSizeDoubt } from './fields';
import {
  appendManualDevelopmentIntakeRow,
  moveIntakeRow,
  reviewDevelopmentIntakeRow,
  runWithShots,
} from './review';

/**
 * The plan and the run are shared, so each test has to work on what the functions return. A second
 * createRun of this plan serves as a foreign run.
 */
const plan = createReadyPlan();
const run = createRun(plan);
const source = {
  sourceUri: 'file:///picked',
  sourceFileName: 'session.csv',
  source: 'chronograph_file',
} as const;

const intakeOf = (...proposedRows: ProposedRow[]) =>
  createDevelopmentControlledIntake({ run, ...source, proposedRows });

/**
 * Each call returns a new intake, so the result is handed on from row to row. Starting from the
 * first intake every time would keep only the last decision.
 */
const reviewed = (intake: ControlledIntake, review: RowReview = 'approved') =>
  intake.rows.reduce((each, { id }) => reviewDevelopmentIntakeRow(each, id, review), intake);

/**
 * Velocities are given as text, the way a file holds them, and are parsed when the intake is made.
 */
const velocities = (velocitiesFps: string, testPointId = 'point-1'): ProposedRow => ({
  testPointId,
  velocitiesFps,
});

test('a proposal says what it could not read, and belongs to the run', () => {
  const [row] = intakeOf({
    testPointId: 'point-1',
    groupSizeMm: 'abc',
    groupSizeMoa: '',
    confidence: 1.4,
  }).rows;
  // The raw text is kept beside the parsed value, so 'abc' can still be read although its proposal
  // is null. An empty field becomes null without a warning, and a confidence of 1.4 is cut to 1.
  expect(row).toMatchObject({
    raw: { groupSizeMm: 'abc', groupSizeMoa: null },
    proposed: { groupSizeMm: null, groupSizeMoa: null, velocitiesFps: [], notes: '' },
    confidence: 1,
    review: 'unreviewed',
    warnings: ['Group size in millimetres could not be parsed.'],
  });
  // An unknown test point is refused as soon as the intake is made, before anyone could approve
  // the row.
  expect(() => intakeOf(velocities('2700', 'point-9'))).toThrow(
    'Controlled intake row cannot map outside the frozen run.',
  );
});

test('approved rows enter the run beside what it holds, and none of them twice', () => {
  // The point already holds five shots, a group size and a note, to show that a row adds to them
  // and replaces none.
  const before = updateDevelopmentPointResult(run, 'point-1', {
    shots: [1, 2, 3, 4, 5].map((number) => typedShot(number, 2690)),
    actualShotsFired: 5,
    groupSizeMm: 14,
    notes: 'Wind from the left',
  });
  const intake = reviewed(
    intakeOf(
      { ...velocities('2700 2710 2720'), notes: 'Session 4' },
      { ...velocities('2730'), groupSizeMoa: '0,5' },
    ),
  );
  const applied = applyReviewedDevelopmentIntake(before, intake);
  const [point] = applied.results;
  // Five shots are there and the rows bring 3 + 1, which makes 9. The typed 14 mm stays because no
  // row gives that size, and '0,5' is read as 0.5.
  expect(point).toMatchObject({
    actualShotsFired: 9,
    groupSizeMm: 14,
    groupSizeMoa: 0.5,
    notes: 'Wind from the left\nSession 4',
  });
  // Shot numbers start again at 1 for each row, so a number alone doesn't identify a shot within a
  // test point.
  expect(point?.shots.slice(5).map((shot) => [shot.shotNumber, shot.velocityFps])).toEqual([
    [1, 2700],
    [2, 2710],
    [3, 2720],
    [1, 2730],
  ]);
  expect(point?.captures).toHaveLength(2);

  // What is corrected after that is half too late: the run's own exclusions are the way.
  const corrected = intake.rows.reduce(
    (each, { id }) =>
      reviewDevelopmentIntakeRow(each, id, 'corrected', { velocitiesFps: [2600, 2610, 2620, 2630] }),
    intake,
  );
  // The rows are known as applied even though one velocity became four and the others changed.
  // Otherwise correcting them late would add the same shots a second time.
  expect(applyReviewedDevelopmentIntake(applied, corrected)).toBe(applied);
});

test('rows whose shots were all taken back can enter the run at the right test point', () => {
  const intake = reviewed(intakeOf(velocities('2700 2710')));
  const applied = applyReviewedDevelopmentIntake(run, intake);
  const takenBack = new Set(applied.results.flatMap(({ shots }) => shots.map(({ id }) => id)));
  const [row] = intake.rows;
  const right = reviewed(moveIntakeRow(intake, row!.id, 'point-2'));
  // Without being told which shots were taken back, applying sees only that the row was used
  // before and leaves the run as it is.
  expect(applyReviewedDevelopmentIntake(applied, right)).toBe(applied);
  const anew = applyReviewedDevelopmentIntake(applied, right, { takenBack });
  // The first two shots remain in the run and are left out only here. The new ones must have ids
  // of their own, or the same set would remove them too.
  const standing = runWithout(anew, takenBack);
  const shots = standing.results.map((result) => result.shots.map(({ velocityFps }) => velocityFps));
  expect(shots.slice(0, 2)).toEqual([[], [2700, 2710]]);
  // The row may enter again only once: its new shots are not in the set, so they count as
  // standing.
  expect(applyReviewedDevelopmentIntake(anew, right, { takenBack })).toBe(anew);
});

test('the group of a row goes with all of its shots, and stays where only some of them leave', () => {
  const row = { ...velocities('2700 2710'), groupSizeMm: '9' };
  const applied = applyReviewedDevelopmentIntake(run, reviewed(intakeOf(row)));
  const { shots } = applied.results[0]!;
  const groups = (moved: typeof run) => moved.results.slice(0, 2).map(({ groupSizeMm }) => groupSizeMm);
  // Only the second shot moves. The 9 mm was measured over both, so it stays behind and says
  // nothing about the other point.
  expect(groups(withMovedShots(applied, shots.slice(1), 'point-2', new Set()))).toEqual([9, null]);
  const moved = withMovedShots(applied, shots, 'point-2', new Set());
  expect(groups(moved)).toEqual([null, 9]);
  // The captures have to tell the same as the results: the last standing one of the old point no
  // longer has the size, and that of the new point has it.
  expect(
    moved.results.slice(0, 2).map((point) => standingCaptures(point.captures, point).at(-1)),
  ).toMatchObject([{ groupSizeMm: null }, { groupSizeMm: 9 }]);
  // With null the shots go to no test point at all, and the group goes with them.
  expect(groups(withMovedShots(applied, shots, null, new Set()))).toEqual([null, null]);
});

test('what was not accepted stays out', () => {
  const intake = intakeOf(velocities('2700'));
  // Rows that nobody has decided on are treated like rejected ones: neither gets in, and the run
  // comes back as the same object.
  expect(applyReviewedDevelopmentIntake(run, intake)).toBe(run);
  expect(applyReviewedDevelopmentIntake(run, reviewed(intake, 'rejected'))).toBe(run);
});

// Zero, a negative and an impossibly high velocity are refused, and the message lists each bad
// value of the row. Its start names the test point by label, so the owner can find the row.
test.each([
  [velocities('2700 0'), '41 gr: Not a muzzle velocity in fps: 0. Correct this row or reject it.'],
  [velocities('-2700 28000'), 'Not a muzzle velocity in fps: -2700, 28000.'],
  [{ testPointId: 'point-1', groupSizeMm: '-3' }, 'A group size can’t be below 0.'],
])('a value that can’t be true holds all of them up: %j', (row, message) => {
  // The first row is fine and approved, yet it doesn't enter either: the whole intake is refused,
  // so that a run is never left with half a file.
  expect(() => applyReviewedDevelopmentIntake(run, reviewed(intakeOf(velocities('2700'), row)))).toThrow(
    message,
  );
});

test('what a photo shows is typed by hand, for this run only', () => {
  const quarantine = [quarantineItem('binary_review_required', null, 'target.jpg', 'A photo.')];
  // A photo gives no rows, only a quarantined item, so the intake begins as fully quarantined. The
  // first typed row makes that partial, as the photo itself stays in quarantine.
  const photo = createDevelopmentControlledIntake({ run, ...source, proposedRows: [], quarantine });
  const typed = appendManualDevelopmentIntakeRow({ intake: photo, run, testPointId: 'point-2' });
  expect([photo.proposalStatus, typed.proposalStatus]).toEqual(['quarantined', 'partially_quarantined']);
  const corrected = reviewDevelopmentIntakeRow(typed, typed.rows[0]!.id, 'corrected', { groupSizeMm: 12.5 });
  const point = applyReviewedDevelopmentIntake(run, corrected).results[1];
  // A group size without a single shot is enough for a capture.
  expect(point).toMatchObject({ groupSizeMm: 12.5, shots: [], captures: [{ groupSizeMm: 12.5 }] });

  // The run is checked twice, when a row is typed and when the intake is applied, even though both
  // runs come from one plan.
  const other = createRun(plan);
  expect(() =>
    appendManualDevelopmentIntakeRow({ intake: photo, run: other, testPointId: 'point-2' }),
  ).toThrow('Manual intake transcription cannot cross the frozen run or test point.');
  expect(() => applyReviewedDevelopmentIntake(other, corrected)).toThrow(
    'Controlled intake does not belong to this frozen run.',
  );
});

// The last number is how many shots must stand after merging. In the first case eight were typed
// for four that were fired: the order of the lines and one misread value don't double them. A
// longer line takes the place of the shorter one it continues, giving 3. Lines that share just
// 2700 and then part are both kept whole, giving 4. Two equal velocities typed as two lines remain
// two shots.
test.each<[string, [here: string[], there: string[]], number]>([
  [
    'the same lines, one misread',
    [
      ['2700 2710 2730', '2720'],
      ['2720', '2700 2710 2770'],
    ],
    4,
  ],
  ['the same lines, one phone further on', [['2700 2710'], ['2700 2710 2720']], 3],
  ['each a part of them', [['2700 2710'], ['2700 2730']], 4],
  ['two shots alike', [['2700', '2700'], ['2700']], 2],
])('a sheet that is typed on two phones counts once, and whole: %s', (_, phones, shots) => {
  // Both phones start from this one intake with the same file hash, and each then adds its own
  // rows to it.
  const sheet = createDevelopmentControlledIntake({
    ...{ run, ...source, proposedRows: [] },
    sourceSha256: 'ab'.repeat(32),
  });
  const [here, there] = phones.map((lists) => {
    const intake = lists.reduce((each, list) => {
      const next = appendManualDevelopmentIntakeRow({ intake: each, run, testPointId: 'point-1' });
      const velocitiesFps = list.split(' ').map(Number);
      // The row just appended is the last one, and it gets its velocities by being corrected, as
      // numbers and not as text.
      return reviewDevelopmentIntakeRow(next, next.rows.at(-1)!.id, 'corrected', { velocitiesFps });
    }, sheet);
    return applyReviewedDevelopmentIntake(run, intake);
  });
  expect(withAllObservations(here!, there!).results[0]!.shots).toHaveLength(shots);
  // Merging the other way round must give the same count, since either phone may be the one that
  // receives.
  expect(withAllObservations(there!, here!).results[0]!.shots).toHaveLength(shots);
});

const pack = createDevelopmentTargetPack({ ...plan, run, density: 4 });
/**
 * Two rows as scanning would give them: assignment, print instance and payload belong together,
 * and the refusals below break one of these links at a time.
 */
const [first, second] = pack.printInstances.map((instance) => ({
  testPointId: 'point-1',
  targetAssignmentId: instance.assignmentId,
  targetPrintInstanceId: instance.id,
  scannedQrPayload: instance.qrPayload,
}));

test.each([
  ['no code', [{ ...first!, scannedQrPayload: null }], 'requires its physical print-instance ID'],
  [
    'a target that nobody printed',
    [{ ...first!, targetPrintInstanceId: 'x' }],
    'was not retained before intake',
  ],
  [
    'the code of another one',
    [{ ...first!, scannedQrPayload: second!.scannedQrPayload }],
    'does not match this',
  ],
  ['the same target twice', [first!, first!], 'was already scanned'],
])('a row of a printed target is refused with %s, also when it was rejected', (_, rows, message) => {
  // Rejecting keeps the measurements of a row out, but its printed target is still checked, so
  // rejected rows can stop an intake too.
  const intake = reviewed(intakeOf(...rows), 'rejected');
  expect(() => applyReviewedDevelopmentIntake(run, intake, { targetPacks: [pack] })).toThrow(message);
});

test('rows of different printed targets are applied', () => {
  const intake = reviewed(intakeOf({ ...first!, groupSizeMm: '12' }, second!));
  const { results } = applyReviewedDevelopmentIntake(run, intake, { targetPacks: [pack] });
  // The second row brings neither a size nor shots and still leaves its own capture, so both
  // targets are on record.
  expect(results[0]).toMatchObject({ groupSizeMm: 12, captures: [{}, {}] });
});

// A file in metres per second rounds differently: 2690 fps is 819.9 m/s to one decimal, which
// turns back into 2689.96. Such small gaps still match. One list has to contain the other, so 2700
// 2720 is new although 2700 is known.
test.each([
  ['a part of them', '2700 2710', true],
  ['one more', '2690 2700 2710 2720', true],
  ['them in metres per second', '2689.96 2700.13 2709.97', true],
  ['others', '2700 2720', false],
])('shots are known again in another file that has %s, whichever run they would go to', (_, fps, isKnown) => {
  const applied = applyReviewedDevelopmentIntake(run, reviewed(intakeOf(velocities('2690 2700 2710'))));
  const [row] = intakeOf(velocities(fps, 'point-2')).rows;
  // The empty run comes first and the row names another test point, so the match must come from
  // the shots themselves.
  const runs = [createRun(plan), applied];
  expect(runWithShots({ runs, dispositions: [] }, row!)).toBe(isKnown ? applied : undefined);
});

// The owner is asked only if the same measure at the same test point would change. An equal 14, a
// size in MOA or a point without a size raises no question, and '12,4' appears in the question as
// 12.4.
test.each([
  [
    { groupSizeMm: '12,4' },
    'groupSizeMm',
    '14 mm stands at this test point already. Should 12.4 mm replace it?',
  ],
  [{ groupSizeMm: '14' }, 'groupSizeMm', undefined],
  [{ groupSizeMoa: '0.5' }, 'groupSizeMoa', undefined],
  [{ groupSizeMm: '12.4', testPointId: 'point-2' }, 'groupSizeMm', undefined],
] as const)('a size that was typed is replaced only once its owner says so: %j', (row, member, message) => {
  const typed = updateDevelopmentPointResult(run, 'point-1', { groupSizeMm: 14 });
  // The row is spread last, so the one that names point-2 overrides the default point.
  const intake = intakeOf({ testPointId: 'point-1', ...row });
  expect(rowSizeDoubt(intake, intakeFieldKey(intake.rows[0]!, member), typed)?.message).toBe(message);
});

test('of two sizes for one test point in a file, the owner chooses', () => {
  const rows = ['12', '13'].map((groupSizeMm) => ({ testPointId: 'point-1', groupSizeMm }));
  const intake = reviewed(intakeOf(...rows));
  // The run holds no size yet, so the first row raises no doubt. The second is compared with the
  // 12 mm of the row before it, as that would already stand when its turn comes.
  const doubts = intake.rows.map((row) => rowSizeDoubt(intake, intakeFieldKey(row, 'groupSizeMm'), run));
  expect(doubts.map((doubt) => doubt?.message)).toEqual([
    undefined,
    '12 mm stands at this test point already. Should 13 mm replace it?',
  ]);
});
