import { expect, test } from 'vitest';
import { at, mm, PROPOSAL, review } from '../testing/photographed-sheet';
import { type ReviewStep, reduceTargetPhotoReview } from './reduce';

const pixel = mm(50, 60);
const hole = (id: string): ReviewStep => ({ type: 'add_shot_marker', id, pixel });
const proposal = { ...PROPOSAL, shotMarkers: [{ id: 'hole', pixel, confidence: 1 }] };

test('a corner that is tapped again takes the new place, as the last one', () => {
  const tap = (corner: 'top-left' | 'top-right', x: number): ReviewStep => ({
    type: 'set_fiducial',
    corner,
    pixel: mm(x, 9),
  });
  const { fiducials } = review([tap('top-left', 9), tap('top-right', 201), tap('top-left', 10)]);
  expect(fiducials).toMatchObject([{ corner: 'top-right' }, { corner: 'top-left', pixel: mm(10, 9) }]);
});

test('a moved hole keeps its number, one that is added again comes last', () => {
  const draft = review([
    hole('a'),
    hole('b'),
    { type: 'move_shot_marker', id: 'a', pixel: mm(1, 2) },
    hole('c'),
    { type: 'remove_shot_marker', id: 'b' },
    hole('b'),
  ]);
  expect(draft.confirmedShotMarkers.map(({ id }) => id)).toEqual(['a', 'c', 'b']);
  expect(draft.confirmedShotMarkers[0]).toMatchObject({ pixel: mm(1, 2), confirmedAt: at(4) });
  expect(draft.updatedAt).toBe(at(7));
});

test.each<[string, ReviewStep, object]>([
  ['the print scale its tolerance', scale(99, 101), { printScale: { toleranceMm: 1 } }],
  [
    'an orientation no mirror',
    { type: 'confirm_orientation', rotationDeg: 90 },
    { orientation: { mirrored: false } },
  ],
  [
    'a measured group its place',
    { type: 'set_manual_group', measurement: { shotCount: 5, extremeSpreadMm: 0, meanRadiusMm: null } },
    { manualGroupMeasurement: { centre: null, extremeSpreadMm: 0, method: 'manual_physical' } },
  ],
])('gives %s where none was entered', (_, step, expected) => {
  expect(review([step])).toMatchObject(expected);
});

function scale(measuredHorizontalMm: number, measuredVerticalMm: number, toleranceMm?: number): ReviewStep {
  return { type: 'confirm_print_scale', measuredHorizontalMm, measuredVerticalMm, toleranceMm };
}

const group = (measurement: object) => ({ type: 'set_manual_group', measurement }) as ReviewStep;
const seen = (change: object) =>
  ({ type: 'add_ai_proposal', proposal: { ...proposal, ...change } }) as ReviewStep;

test.each<[ReviewStep, string]>([
  [
    { type: 'confirm_orientation', rotationDeg: 45 as never },
    'Photo rotation must be 0, 90, 180 or 270 degrees.',
  ],
  [
    { type: 'set_fiducial', corner: 'top-left', pixel: { x: -1, y: 0 } },
    'top-left fiducial coordinates cannot be negative.',
  ],
  [{ type: 'set_fiducial', corner: 'middle' as never, pixel }, 'Target fiducial corner is not supported.'],
  [scale(0, 100), 'Measured print scales must be positive.'],
  [scale(Number.NaN, 100), 'Measured horizontal print scale must be a number.'],
  [scale(100, 100, 10.1), 'Print-scale tolerance must be greater than 0 and no more than 10 mm.'],
  [hole('known'), 'Confirmed shot marker known already exists.'],
  [{ type: 'move_shot_marker', id: 'gone', pixel: mm(-1, 0) }, 'Confirmed shot marker gone was not found.'],
  [group({ shotCount: 2.5, extremeSpreadMm: 3, meanRadiusMm: null }), 'must be a positive integer'],
  [
    group({ shotCount: 3, extremeSpreadMm: null, meanRadiusMm: null }),
    'needs a centre or a physical group-size',
  ],
  [group({ shotCount: 3, extremeSpreadMm: -1, meanRadiusMm: null }), 'cannot be negative'],
  [seen({ id: 'known', method: 'guess' }), 'AI proposal known already exists.'],
  [seen({ method: 'guess' }), 'AI proposal method is not supported.'],
  [
    seen({ shotMarkers: [...proposal.shotMarkers, ...proposal.shotMarkers] }),
    'AI proposal repeats shot marker hole.',
  ],
  [seen({ shotMarkers: [{ id: 'hole', pixel }] }), 'AI shot confidence must be a number.'],
  [{ type: 'guess' } as never, 'Unsupported target-photo action: guess'],
])('refuses %j', (step, message) => {
  const draft = review([hole('known'), seen({ id: 'known' })]);
  expect(() => reduceTargetPhotoReview(draft, { ...step, at: at(9) })).toThrow(message);
  expect(() => reduceTargetPhotoReview(draft, { ...step, at: 'noon' })).toThrow(
    'Target-photo review action time',
  );
});
