/*
 * Checks the wording that a measured photo gives the shooter: how far off the group is, which
 * clicks correct it, and whether to turn the scope at all. Most tests lay a small change over one
 * made-up group and read `measuredTexts` line by line, so the order of its lines matters here. The
 * last test instead runs a review draft through `reviewResult` and compares the texts built from
 * its result.
 */
import { expect, test } from 'vitest';
import { clickRadians } from '../../ballistics/angles';
import { createDefaultEnvironment } from '../../ballistics/environment/environment';
import { calculateBallistics } from '../../ballistics/firing-solution';
import { exampleLoad, exampleRifle } from '../../ballistics/testing/firing-solution-examples';
import { dialOnTurret } from '../../calibration/shots/shot-texts';
import { createDefaultData } from '../../document/defaults';
import type { TargetPhotoGroup } from './evidence/group';
import { reviewResult } from './open-review';
import { byHandText, eligibilityTexts, measuredTexts } from './review-texts';
import type { PhotoMarks } from './sheet-places';
import { photoOf, review, shot } from './testing/photographed-sheet';

/**
 * Three shots, 10 mm left of the aim, which one click to the right corrects. The size is null, so
 * nothing tells how near together the holes lie. The cast allows fields to be left out.
 */
const GROUP = {
  source: 'marked_shots',
  shotCount: 3,
  size: null,
  centre: {
    verticalHighMm: 0,
    horizontalRightMm: -10,
    verticalAngle: { moa: 0 },
    horizontalAngle: { moa: -0.3 },
    correctionClicks: { vertical: 0, horizontal: 1, roundedVertical: 0, roundedHorizontal: 1 },
  },
} as unknown as TargetPhotoGroup;

test('a photo tells how far off it is in the unit of the scope', () => {
  const angleWith = (clickUnit: 'moa' | 'mil') => {
    const rifle = { ...shot.snapshot.rifle, clickUnit };
    const measured = { target: undefined, marks: {} as never, group: GROUP };
    const photographed = { ...shot, snapshot: { ...shot.snapshot, rifle } };
    // The second line holds the sideways angle.
    return measuredTexts({ ...measured, shot: photographed }, createDefaultData().settings).lines[1];
  };
  expect(angleWith('moa')).toMatch(/ 0\.300 MOA LEFT$/);
  // One MOA is about 0.2909 mil, so 0.3 MOA gives 0.087. The lone dot before MIL stands for
  // whichever space is printed there.
  expect(angleWith('mil')).toMatch(/ 0\.087.MIL \(0\.300 MOA\) LEFT$/);
});

test.each([
  [
    100,
    'To zero the scope with this load, turn it to 5 UP / 0 and set the turrets’ scales to 0 there. 3 RIGHT more were for that shot’s wind.',
  ],
  [300, undefined],
])(
  'a photo of a group at %i m says how to zero the scope at 100 m, without the wind: %s',
  (distanceM, text) => {
    const calculation = calculateBallistics(exampleRifle, exampleLoad, {
      ...createDefaultEnvironment(),
      targetDistanceM: distanceM,
      windSpeedKmh: 20,
      windFromClock: 3,
    });
    // Fired with 5 UP / 2 RIGHT. The group asks for 0 and 1 RIGHT more, which makes 5 UP / 3
    // RIGHT; the 3 RIGHT are put down to the wind, so the zero is at 5 UP / 0.
    const photographed = {
      ...shot,
      snapshot: { ...shot.snapshot, calculation },
      actualInitialDial: { ...shot.actualInitialDial, elevationClicks: 5, windClicks: 2 },
    };
    const measured = { target: undefined, marks: {} as never, group: GROUP, shot: photographed };
    const { lines } = measuredTexts(measured, createDefaultData().settings);
    expect(lines[3]).toBe(text);
    // At 300 m there is no advice on zeroing, so a `next` text can take the fourth line. Its
    // metres are told in the user's unit: 274.32 m is 300 yd.
    if (!text) {
      const inYards = { ...createDefaultData().settings, distanceUnit: 'yd' } as const;
      const told = measuredTexts({ ...measured, next: 'Next at 274.32 m: 13 UP.' }, inYards).lines[3];
      expect(told).toMatch(/^Next at 300\syd .*: 13 UP/);
    }
    // Beside clicks of the scale, others would contradict them.
    expect(lines[2]).toMatch(/1 click RIGHT, from the 5 UP \/ 2 RIGHT it was fired with$/);
  },
);

/** What a photo of this group at 100 m says of its correction: fired in calm air, with 0 on both scales. */
function correctionOf(group: TargetPhotoGroup, rifle = exampleRifle): readonly string[] {
  // The rifle passed in counts only through this calculation; the snapshot keeps its own rifle.
  const calculation = calculateBallistics(rifle, exampleLoad, {
    ...createDefaultEnvironment(),
    targetDistanceM: 100,
    windSpeedKmh: 0,
  });
  const photographed = {
    ...shot,
    snapshot: { ...shot.snapshot, calculation },
    actualInitialDial: { ...shot.actualInitialDial, elevationClicks: 0, windClicks: 0 },
  };
  const measured = { target: undefined, marks: {} as never, group, shot: photographed };
  // Drops the two lines on where the group is. What remains is the correction, then the advice on
  // zeroing, if there is some.
  return measuredTexts(measured, createDefaultData().settings).lines.slice(2);
}

test('whoever is to leave the scope as it is reads no other advice beside that', () => {
  // Comparing the whole list also proves that no line on zeroing follows.
  expect(correctionOf(GROUP)).toEqual([
    'Correction: 0 clicks UP · 1 click RIGHT, but leave the scope as it is: so little may be chance.',
  ]);
});

test('a group that is as high as a farther zero asks for turns nobody’s scope', () => {
  // Five clicks high at 100 m is about right for a rifle zeroed at 175 m, so that one is left
  // alone. With the example rifle's own zero, the same group leads to 5 DOWN.
  const correctionClicks = { vertical: -5, horizontal: 0, roundedVertical: -5, roundedHorizontal: 0 };
  const high = { ...GROUP, centre: { ...GROUP.centre!, correctionClicks } };
  expect(correctionOf(high, { ...exampleRifle, zeroDistanceM: 175 })).toEqual([
    expect.stringMatching(
      /^Correction: 5 clicks DOWN .*, but leave the scope as it is: for your zero distance, it must hit \d clicks high here/,
    ),
  ]);
  expect(correctionOf(high)[1]).toMatch(/turn it to 5 DOWN/);
});

test('holes that lie near together, and all below the aim, are no chance', () => {
  const correctionClicks = { vertical: 1.3, horizontal: 0, roundedVertical: 1, roundedHorizontal: 0 };
  const low = { ...GROUP, shotCount: 5, centre: { ...GROUP.centre!, correctionClicks } };
  // The same 1.3 clicks are judged twice. Without a size they may be chance; with five holes only
  // 7 mm apart at most, they are a real offset, rounded to 1 UP.
  const size = { extremeSpreadMm: 7, meanRadiusMm: 2.5, extremeSpreadAngle: null, meanRadiusAngle: null };
  expect(correctionOf(low)[0]).toMatch(/, but leave the scope as it is: so little may be chance/);
  expect(correctionOf({ ...low, size })[1]).toMatch(/^To zero the scope with this load, turn it to 1 UP/);
});

test('half a click is told as the history of the same shot tells it', () => {
  // Just over half a click, and the group's own rounded value says -1. The text must still say 0,
  // as `dialOnTurret` does for the same angle.
  const correctionClicks = { vertical: 0, horizontal: -0.5005, roundedVertical: 0, roundedHorizontal: -1 };
  const right = { ...GROUP, centre: { ...GROUP.centre!, correctionClicks } };
  const turret = { clickUnit: 'moa', clickValue: 0.25 } as const;
  // `dialOnTurret` takes angles, so the clicks are turned into radians first.
  expect(dialOnTurret(turret, 0, correctionClicks.horizontal * clickRadians(turret))).toBe('0 / 0');
  expect(correctionOf(right)).toEqual(['Correction: 0 clicks UP · 0 clicks RIGHT']);
});

test('a photo that was once measured by bars in centimetres asks for no clicks', () => {
  // A bar of 100 mm that was entered as 10 was read in centimetres.
  const textsOf = (barMm: number, source = GROUP.source) => {
    const marks = { printScale: { measuredHorizontalMm: barMm, measuredVerticalMm: barMm } } as PhotoMarks;
    const measured = { target: undefined, marks, group: { ...GROUP, source }, shot };
    return measuredTexts(measured, createDefaultData().settings).lines.join(' ');
  };
  expect(textsOf(10)).toMatch(/^Its check bars were measured in another unit/);
  expect(textsOf(10)).not.toMatch(/click/);
  // A bar of 99 mm is plausible, so clicks are told. A group measured by hand on the paper doesn't
  // depend on the bars, so even 10 does no harm there.
  for (const told of [textsOf(99), textsOf(10, 'manual_physical')]) expect(told).toContain('Correction: ');
});

test('a centre that was measured on the paper is told before the sheet’s corners are marked, and never called missing', () => {
  const centre = { horizontalRightMm: 9.4, verticalHighMm: 9.2 };
  const textsWith = (measured: typeof centre | null) => {
    const measurement = { shotCount: 5, extremeSpreadMm: 12.5, meanRadiusMm: null, centre: measured };
    // The only step in this review is the group typed in by hand: no corners are marked, so the
    // photo itself has no scale to offer.
    const draft = review([{ type: 'set_manual_group', measurement }]);
    const open = { draft, original: photoOf(), shot };
    const result = reviewResult(open);
    // Throwing shows the reason for a failure in the test's output, and narrows the type for the
    // lines below.
    if ('failure' in result) throw new Error(result.failure);
    const told = { target: undefined, marks: draft, group: result.group!, shot };
    const { lines, warning } = measuredTexts(told, createDefaultData().settings);
    const { text } = eligibilityTexts(result, null, open);
    return [lines[0], warning ?? '', text.includes('GROUP CENTRE MISSING'), byHandText(result, draft)];
  };
  // With a centre, it is told first, height before side, with no warning, and the result can be
  // entered by hand.
  expect(textsWith(centre)).toEqual([
    'Centre that you measured: 9.20 mm HIGH · 9.40 mm RIGHT',
    '',
    false,
    expect.stringContaining('ENTER RESULT'),
  ]);
  // Without a centre only the size is left, so the warning appears and the way by hand isn't
  // offered.
  expect(textsWith(null)).toEqual([
    expect.stringContaining('12.50 mm'),
    expect.stringContaining('SIZE ONLY'),
    true,
    '',
  ]);
});
