/*
 * Checks the way from review steps to a judged group, then to finished evidence and to the
 * calibration input. The steps are reduced to a draft, which is either judged directly or
 * finalised first, so the same fixtures serve both. The expected numbers follow from holes and aim
 * points placed in millimetres on the sheet. The table of blockers also fixes their order, and the
 * last test follows a measurement through a chain of corrections.
 */
import { expect, test } from 'vitest';
import type { ReviewStep } from '../review/reduce';
import {
  CORNER_STEPS,
  conditions,
  evidenceOf,
  holes,
  mm,
  photoOf,
  REVIEW_STEPS,
  review,
} from '../testing/photographed-sheet';
import { standingOf, targetPhotoEvidenceToDopeObservation } from './dope-observation';
import { buildTargetPhotoReviewViewModel } from './view-model';

const judge = (steps?: readonly ReviewStep[], shot = conditions) =>
  buildTargetPhotoReviewViewModel(photoOf(), review(steps), shot);

/**
 * The vertical bar stays at 100 mm, so a test that uses this step changes the horizontal scale
 * alone.
 */
const scale = (measuredHorizontalMm: number): ReviewStep => ({
  type: 'confirm_print_scale',
  measuredHorizontalMm,
  measuredVerticalMm: 100,
});
const aim: ReviewStep = { type: 'confirm_aim_point', pixel: mm(105, 148.5) };
const turned = (rotationDeg: 0 | 90 | 180 | 270, mirrored = false): ReviewStep => ({
  type: 'confirm_orientation',
  rotationDeg,
  mirrored,
});
/**
 * The given fields are spread last and win over the defaults of five shots and no extreme spread.
 * The cast is needed because the argument is typed as a mere object.
 */
const measured = (measurement: object) =>
  ({
    type: 'set_manual_group',
    measurement: { shotCount: 5, extremeSpreadMm: null, ...measurement },
  }) as ReviewStep;

test('one shot 5 mm high and right at 100 m takes less than a click each way', () => {
  const { group, eligibility } = judge();
  // 5 mm at 100 m is atan(5 / 100000), a hair under 0.00005 rad, which makes 0.05 mil or 0.171887
  // MOA.
  const angle = { radians: 0.0000499999999583, moa: 0.171887, mil: 0.05 };
  expect(group).toMatchObject({ source: 'confirmed_markers', shotCount: 1 });
  expect(group!.centre!.horizontalRightMm).toBeCloseTo(5, 9);
  expect(group!.centre!.verticalAngle.radians).toBeCloseTo(angle.radians, 15);
  expect(group!.centre!.verticalAngle.moa).toBeCloseTo(angle.moa, 6);
  // The clicks are negative because the correction goes against the offset: 0.171887 MOA at a
  // quarter MOA per click is 0.68755 clicks down, rounded to one.
  expect(group!.centre!.correctionClicks.vertical).toBeCloseTo(-0.68755, 5);
  expect(group!.centre!.correctionClicks).toMatchObject({ roundedHorizontal: -1, roundedVertical: -1 });
  // A single shot has a size of zero, not a missing one. What denies it precision evidence is the
  // count of shots.
  expect(group!.size).toMatchObject({ extremeSpreadMm: 0, meanRadiusMm: 0 });
  expect(eligibility).toMatchObject({ calibrationEligible: true, precisionEvidence: false, blockers: [] });
});

test('a group is measured between its holes and from its centre, by the paper’s own scale', () => {
  // The holes lie 5 mm left and right of the aim point. A bar of 101 mm instead of 100 stretches
  // that to 5.05 mm each, so the spread is 10.1 mm, the mean radius 5.05 mm and the centre stays
  // at 0. The deviation of 1 mm is still within tolerance.
  const { group, eligibility } = judge([
    turned(0),
    ...CORNER_STEPS,
    scale(101),
    aim,
    ...holes([100, 148.5], [110, 148.5]),
  ]);
  expect(group!.centre!.horizontalRightMm).toBeCloseTo(0, 9);
  expect(group!.centre!.correctionClicks.roundedHorizontal).toBe(0);
  expect(group!.size!.extremeSpreadMm).toBeCloseTo(10.1, 9);
  expect(group!.size!.meanRadiusMm).toBeCloseTo(5.05, 9);
  expect(eligibility).toMatchObject({ calibrationEligible: true, precisionEvidence: true });
});

const all = REVIEW_STEPS;
/**
 * Leaves out every step of one type, to show what the review lacks without it.
 */
const without = (type: ReviewStep['type']) => all.filter((step) => step.type !== type);
/** The corners named by where they stand on the photo, of a sheet that is turned by a half. */
const byPlace = CORNER_STEPS.map((step, i) => ({
  ...step,
  pixel: (CORNER_STEPS[(i + 2) % 4] as { pixel: object }).pixel,
})) as ReviewStep[];

// Steps added after the complete review replace what it had confirmed, while holes are added to
// those already marked. A bar of 10 mm is no usable scale at all and so leaves no centre, whereas
// 101.5 mm still measures the group and is merely out of tolerance. Many rows end with
// group_centre_missing because without orientation, geometry, scale or aim point nothing can be
// measured.
test.each<[string, readonly ReviewStep[], string[]]>([
  [
    'nothing',
    [],
    ['orientation_unconfirmed', 'fiducials_incomplete', 'print_scale_unconfirmed', 'group_centre_missing'],
  ],
  ['no orientation', without('confirm_orientation'), ['orientation_unconfirmed', 'group_centre_missing']],
  ['no aim point', without('confirm_aim_point'), ['aim_point_unconfirmed', 'group_centre_missing']],
  [
    'a bar that was measured in centimetres',
    [...all, scale(10)],
    ['print_scale_unconfirmed', 'group_centre_missing'],
  ],
  ['a sheet printed too large', [...all, scale(101.5)], ['horizontal_print_scale_out_of_tolerance']],
  [
    'a hole beside the photo',
    [...all, ...holes([210.1, 10])],
    ['fiducial_geometry_invalid', 'group_centre_missing'],
  ],
  ['a hole on the photo’s edge', [...all, ...holes([210, 297])], []],
  ['a mirror that was denied', [...all, turned(0, true)], ['orientation_mismatch', 'group_centre_missing']],
  [
    'a sheet that stands otherwise than confirmed',
    [...all, turned(90)],
    ['orientation_mismatch', 'group_centre_missing'],
  ],
  [
    'corners named as on an upright photo of a sheet on its head',
    [...all, turned(180)],
    ['orientation_mismatch', 'group_centre_missing'],
  ],
  ['a sheet on its head with its corners by their marks', [...all, ...byPlace, turned(180)], []],
  [
    'corners confirmed crosswise',
    [
      ...all,
      { ...CORNER_STEPS[0], pixel: mm(9, 288) } as ReviewStep,
      { ...CORNER_STEPS[3], pixel: mm(9, 9) } as ReviewStep,
    ],
    ['fiducial_geometry_invalid', 'group_centre_missing'],
  ],
  [
    'a centre measured on the paper without an orientation',
    [measured({ centre: { horizontalRightMm: 1, verticalHighMm: 1 }, meanRadiusMm: null })],
    ['orientation_unconfirmed', 'fiducials_incomplete', 'print_scale_unconfirmed', 'group_centre_missing'],
  ],
])('with %s the photo is held back by %j', (_, steps, blockers) => {
  const { eligibility } = judge(steps);
  // The comparison is exact, so an additional blocker or another order fails the test as well.
  expect(eligibility.blockers).toEqual(blockers);
  expect(eligibility.calibrationEligible).toBe(blockers.length === 0);
});

test('what was measured on the paper counts before the photo, which adds the rest', () => {
  // The marked hole lies 5 mm above the aim point and the added one 5 mm below it, which gives a
  // centre height of 0 and a spread of 10 mm. The shot count and mean radius come from the paper.
  const { group } = judge([...all, ...holes([105, 160]), measured({ meanRadiusMm: 7 })]);
  expect(group).toMatchObject({ source: 'manual_physical', shotCount: 5, size: { meanRadiusMm: 7 } });
  expect(group!.centre!.verticalHighMm).toBeCloseTo(0, 9);
  expect(group!.size!.extremeSpreadMm).toBeCloseTo(10, 9);
});

// The messages are matched as substrings, so the second row gives just the part that names the
// limit.
test.each([
  [{ ...conditions, distanceM: 0 }, 'Target distance must be positive.'],
  [
    { ...conditions, clickSettings: { clickUnit: 'mil', clickValue: 0.1, scopeTrackingScale: 2.5 } },
    'no greater than 2',
  ],
])('a shot with %j can’t be judged', (shot, message) => {
  expect(() => judge(all, shot)).toThrow(message);
});

test('a photo with blockers is kept as a record, never as a calibration', () => {
  // Without the print scale the marks can't be measured, so the centre is missing too and the
  // message names both blockers.
  const draft = review(without('confirm_print_scale'));
  expect(() => evidenceOf(photoOf(), { draft })).toThrow(
    'Photo is record-only; calibration is blocked by: print_scale_unconfirmed, group_centre_missing.',
  );
  // The same draft passes as a plain record. No confidence is given here, so the result also shows
  // the default of "medium".
  const record = evidenceOf(photoOf(), { draft, evidenceUse: 'record_only' });
  expect(record).toMatchObject({ confidence: 'medium', eligibility: { calibrationEligible: false } });
  const handOver = {
    evidence: record,
    observationId: 'o',
    shotEventId: 'shot-1',
    observedAt: record.finalizedAt,
  };
  // The record can be finalised but not handed over; the second check stands in the conversion
  // itself.
  expect(() => targetPhotoEvidenceToDopeObservation(handOver)).toThrow('Only eligible calibration-candidate');
});

test('a low group is handed over as low', () => {
  // The fixture's own hole is left out, so the group consists of this one hole, 3 mm below the aim
  // point and level with it sideways. The sideways offset of zero is reported as RIGHT.
  const evidence = evidenceOf(photoOf(), {
    draft: review([...without('add_shot_marker'), ...holes([100, 158])]),
  });
  const input = { evidence, observationId: 'o', shotEventId: 'shot-1', observedAt: evidence.finalizedAt };
  const { evidence: impact, group } = targetPhotoEvidenceToDopeObservation(input);
  expect(impact).toMatchObject({
    vertical: { direction: 'LOW', unit: 'mm' },
    horizontal: { direction: 'RIGHT' },
  });
  expect(impact.vertical.magnitude).toBeCloseTo(3, 9);
  expect(group.centre.verticalMm).toBeCloseTo(-3, 9);

  const [shotId = ''] = evidence.shotEventIds;
  // The height of 3 mm instead of -3 is far beyond the read-back tolerance, so a result with this
  // centre doesn't count as the photo's measurement.
  const another = { centre: { ...group.centre, verticalMm: 3 } };
  const result = { id: 'first', supersedesObservationId: null, shotEventId: shotId, group };
  const correction = { ...result, id: 'second', supersedesObservationId: 'first', group: another };
  expect(standingOf(evidence, shotId, [result])).toBe('result');
  expect(standingOf(evidence, shotId, [{ ...result, group: another }])).toBe('other');
  expect(standingOf(evidence, shotId, [result, correction])).toBe('corrected');
  // The third result has the measured centre again and nothing supersedes it, so the photo's
  // measurement stands once more although the first result was corrected.
  expect(
    standingOf(evidence, shotId, [
      result,
      correction,
      { ...result, id: 'third', supersedesObservationId: 'second' },
    ]),
  ).toBe('result');
});
