/*
 * Turns the printable area of a target sheet into markup, with one drawing function per target
 * mode looked up through a single table at the end. Each function takes its aims from the shared
 * aim-point helpers, lays frames, grids and numbers around them, and joins the resulting strings
 * in drawing order. Lengths are in millimetres and y grows downwards, so whatever sits higher on
 * the paper has the smaller y. Nothing is kept between calls. The printed sentences repeat several
 * measures as plain words, so a changed size needs its wording changed too.
 */
import { clickRadians } from '../../ballistics/angles';
import { gridLines } from '../../paper/grid-lines';
import { element } from '../../paper/markup';
import { line, openPath, type Point, rectangle, text } from '../../paper/shapes';
import { fixedText, roundTo } from '../../shared/numbers';
import { BOX_MM, ELEVATION_MM, trackingAim, trajectoryAim, zeroBulls } from './aim-points';
import type { PrintableTargetGeometry } from './geometry';
import type { PrintableTargetMode } from './printable-target';
import { boldBull, renderBull } from './sheet-marks';

type Content = PrintableTargetGeometry['content'];

const note = (content: string, at: Point) => text(content, at, { look: 'note', anchor: 'middle' });

/** What to do with the sheet at the range, line by line. */
const steps = (lines: readonly string[], [x, y]: Point) =>
  lines.map((line, index) => text(line, [x, y + index * 5], { look: 'step', anchor: 'middle' })).join('');

/**
 * Also the spacing of the elevation numbers, which keeps each of them on a grid line. The note on
 * the tracking sheet names 10 mm in words.
 */
const GRID_MM = 10;

/** A frame with a line every 10 mm from where the shooter aims, every fifth one stronger. */
const grid = (left: number, top: number, width: number, height: number, aim: Point): string =>
  rectangle([left, top], width, height, 'frame') +
  gridLines({ left, top, width, height }, aim, GRID_MM, 'minor', 'major');

/**
 * The note counts five aims in words, so it holds only while zeroBulls returns five. It stands 5
 * mm below the content area, not inside it.
 */
const zeroGroup = (content: Content): string =>
  zeroBulls(content)
    .map(({ x, y, label }) => boldBull(x, y, label))
    .join('') + note('Five independent aim points • outer ring 28 mm', [content.centerX, content.bottom + 5]);

/** What most turrets click. */
const CLICKS = [
  { name: '0.1 mrad', clickUnit: 'mil', clickValue: 0.1 },
  { name: '0.05 mrad', clickUnit: 'mil', clickValue: 0.05 },
  { name: '1/4 MOA', clickUnit: 'moa', clickValue: 0.25 },
] as const;

/**
 * The example scales with the distance: 50 mm expected gives 48.5 mm measured for the same 97 %.
 */
const trackingOf = (expectedMm: number): string =>
  `Tracking in percent: 100 × measured ÷ expected. ${fixedText(0.97 * expectedMm, 1)} mm in place of ${fixedText(expectedMm, 1)} mm are 97 %.`;

/** How far clicks take the group: whoever takes 100 yards for 100 m would find every scope 9 % short. */
function clicksAt(distanceM: number): string[] {
  // Small angle in radians times the distance in millimetres: 0.1 mrad at 100 m is 0.0001 ×
  // 100,000 = 10 mm. The distance has to be above 0, or the division below has no finite result;
  // boxSteps sends 0 and undefined to the general lines instead.
  const clicks = CLICKS.map((click) => ({ ...click, mm: clickRadians(click) * distanceM * 1000 }));
  // A quarter MOA moves about 7.27 mm at 100 m, and 100 ÷ 7.27 = 13.75 gives 14 clicks. Beyond
  // 2000 m a click of 0.1 mrad exceeds 200 mm and would round to 0, hence the minimum of 1.
  const nearest = clicks.map(({ name, mm }) => `${Math.max(1, Math.round(BOX_MM / mm))} of ${name}`);
  const moved = clicks.map(({ name, mm }) => `${fixedText(10 * mm, 1)} mm with ${name}`);
  return [
    `At ${roundTo(distanceM, 1)} m, these clicks come nearest to 100 mm: ${nearest.join(', ')}.`,
    `10 clicks move the group there by ${moved.join(', ')}.`,
    trackingOf(10 * clicks[0]!.mm),
  ];
}

/** Where nobody has said the distance. */
const CLICKS_ANYWHERE = [
  'At 100 m, 100 mm are 1 mrad: 10 clicks of 0.1 mrad, 20 of 0.05, or 14 of 1/4 MOA (102 mm).',
  'At 50 m it takes twice as many clicks, at 200 m half as many. At 100 yards, 10 of 0.1 mrad are 91 mm.',
  trackingOf(100),
];

/** A rifle that is zeroed elsewhere hits beside the aim, and at some distances beside the paper. */
const DIAL_FIRST = 'First dial the clicks that TallowVane calculated for your distance';

/** Always one aim: the turret takes the group around the box. */
const boxSteps = (distanceM?: number): string[] => [
  `${DIAL_FIRST}. Always aim at 1.`,
  'Shoot, dial on from there to the next number, and shoot again:',
  '2: 50 mm RIGHT  •  3: 100 mm UP  •  4: 100 mm LEFT  •  5: 100 mm DOWN and 50 mm RIGHT',
  ...(distanceM ? clicksAt(distanceM) : CLICKS_ANYWHERE),
  'For a scope that tracks 97 %, enter a click of 0.097 in place of 0.1 in the rifle, under MANUAL SCOPE.',
];

function scopeTracking(content: Content, distanceM?: number): string {
  const { centerX: x, centerY: y } = content;
  const aim = trackingAim(content);
  const [left, top, right, bottom] = [x - BOX_MM / 2, y - BOX_MM / 2, x + BOX_MM / 2, y + BOX_MM / 2];
  // Starts and ends at the aim, in the order of the dialled steps: 50 right, 100 up, 100 left,
  // then 100 down and 50 right. The lower left corner is only passed through, so it gets no bull,
  // and the aim carries both the first and the last number.
  const round: Point[] = [
    [x, bottom],
    [right, bottom],
    [right, top],
    [left, top],
    [left, bottom],
    [x, bottom],
  ];
  return (
    grid(left, top, BOX_MM, BOX_MM, [x, bottom]) +
    openPath(round, 'tracking') +
    boldBull(aim.x, aim.y, aim.label, 9) +
    renderBull(right, bottom, '2', 6) +
    renderBull(right, top, '3', 6) +
    renderBull(left, top, '4', 6) +
    note('100 × 100 mm physical tracking box • 10 mm grid', [x, top - 8]) +
    steps(boxSteps(distanceM), [x, bottom + 23])
  );
}

/** Less paper below the aim lets many a low shot go beside it. */
const ENOUGH_BELOW_MM = 90;

/**
 * The aim lies 55 mm below the centre, so the warning appears when the content reaches less than
 * 145 mm below its centre. Exactly 90 mm below the aim still counts as enough.
 */
const trajectorySteps = (belowMm: number): string[] => [
  `${DIAL_FIRST}, then hold on the point of aim.`,
  ...(belowMm < ENOUGH_BELOW_MM
    ? [
        'The scale shows how far above it the shots hit. There is little paper below it:',
        'fix the sheet on a larger card, so that a low shot leaves its hole, too.',
      ]
    : ['The scale shows how far above it the shots hit.']),
];

/** Lead the eye to an aim mark that is small at its distance. */
const arms = ([left, right]: Point, [x, y]: Point, radius: number) =>
  line([left, y], [x - radius - 4, y], 'arm') + line([x + radius + 4, y], [right, y], 'arm');

function trajectoryValidation(content: Content): string {
  const { centerX: x, centerY: y, bottom } = content;
  const [left, top] = [x - BOX_MM / 2, y - ELEVATION_MM / 2];
  const { y: aimY, label } = trajectoryAim(content);
  // Fourteen numbers from 0 at the aim to 130, which falls on the top edge of the frame because
  // the aim sits 20 mm above the bottom of its 150 mm. Another frame height or aim offset needs
  // another count.
  const elevations = Array.from({ length: 14 }, (_, index) => index * GRID_MM).map((mm) =>
    text(String(mm), [left - 3, aimY - mm + 1], { look: 'elevation', anchor: 'end' }),
  );
  return (
    grid(left, top, BOX_MM, ELEVATION_MM, [x, aimY]) +
    line([x, top], [x, top + ELEVATION_MM], 'mark') +
    elevations.join('') +
    arms([left, left + BOX_MM], [x, aimY], 10) +
    boldBull(x, aimY, label, 10) +
    element(
      'g',
      { class: 'mark' },
      line([x, aimY - 18], [x, top + 10]),
      openPath([
        [x - 4, top + 17],
        [x, top + 10],
        [x + 4, top + 17],
      ]),
    ) +
    note('Elevation reference in millimetres above point of aim', [x, top - 8]) +
    text('ELEVATION (mm)', [left - 10, top + 65], { look: 'elevation', anchor: 'middle', upwards: true }) +
    steps(trajectorySteps(bottom - aimY), [x, top + ELEVATION_MM + 7])
  );
}

interface ModeSheet {
  title: string;
  instruction: string;
  artwork(content: Content, distanceM?: number): string;
}

/**
 * The record type demands an entry for every mode, so a new mode does not compile without its
 * sheet. Only the tracking sheet uses the distance; the other two functions leave that argument
 * out.
 */
export const MODE_SHEETS: Record<PrintableTargetMode, ModeSheet> = {
  'zero-group': {
    title: 'ZERO / GROUP TARGET',
    instruction: 'Confirm zero and record group centre / spread',
    artwork: zeroGroup,
  },
  'scope-tracking': {
    title: 'SCOPE TRACKING / BOX TEST',
    instruction: 'Use one aim point; dial the marked 100 mm box sequence',
    artwork: scopeTracking,
  },
  'trajectory-validation': {
    title: 'TRAJECTORY VALIDATION TARGET',
    instruction: 'Hold the reference aim point; compare predicted and actual elevation',
    artwork: trajectoryValidation,
  },
};
