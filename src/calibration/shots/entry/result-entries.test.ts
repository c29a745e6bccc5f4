/*
 * Checks which entered results are questioned, and what is proposed instead. Nearly every case
 * goes through one helper, which lays a few typed texts over a complete measured result, builds
 * the form blocks from it and runs the doubt of a single field. The tables then compare the
 * doubt's message, its replacement text or its choice of readings. One table goes through
 * fieldProblem instead, since it is about entries that are refused and not merely asked about.
 */
import { expect, test } from 'vitest';
import { clickRadians } from '../../../ballistics/angles';
import type { SolvedShot } from '../../../ballistics/missing-at-zero';
import { getTargetPageSpec } from '../../../targets/page-specs';
import { type FormField, fieldProblem, fieldsIn } from '../../../ui/form/fields';
import { MEASURED } from '../../testing/measured-entries';
import { createShooter } from '../../testing/outing';
import type { SeenShot } from './result-doubts';
import { entryBlocks, type ResultEntries } from './result-entries';

/**
 * The wanted field has to be among those that the inspection state and method show; a hidden one
 * isn't found, and reading its doubt throws. So cases about the turrets also enter the method
 * 'dialled'.
 */
function doubtAt(wanted: keyof ResultEntries, entered: Partial<ResultEntries>, shot: SeenShot = {}) {
  const entries = { ...MEASURED, ...entered };
  const lines = entryBlocks(entries).flatMap((block) => block.lines);
  const field = fieldsIn(lines).find(({ key }) => key === wanted) as FormField<string, number | null>;
  // The doubt gets the value as the field reads it from its text, and beside it all entries with
  // the shot laid over them.
  return field.doubt?.(field.read(`${entries[wanted]}`), { ...entries, ...shot } as never);
}

// An impact of +8 cm is 80 mm, so a centre of +76 mm is 4 mm off and within SAME_PLACE_MM. A
// centre of +8 repeats the number in the other unit; that question comes first, before the one
// about two different places.
test.each<[entered: Partial<ResultEntries>, doubt: RegExp | undefined]>([
  [{ impactVertical: '+8', centreVertical: '+80' }, undefined],
  [{ impactVertical: '+8', centreVertical: '+76' }, undefined],
  [{ impactVertical: '+8', centreVertical: '+8' }, /^8 mm\? The impact above is 8 cm\.$/],
  [
    { impactVertical: '+8', centreVertical: '-80' },
    /^The impact above is 8 cm HIGH, and the group’s centre is/,
  ],
  [{ impactVertical: '0', centreVertical: '+30' }, /^The impact above is 0, and the group’s centre/],
  [{ inspectionState: 'dead_centre', impactVertical: '+8', centreVertical: '0' }, undefined],
  [{ inspectionState: 'dead_centre', centreVertical: '-50' }, /^DEAD CENTRE is chosen above/],
  [{ method: 'dialled', elevationChange: '+2', centreVertical: '-50' }, undefined],
  [{ method: 'dialled', elevationChange: '+2', centreVertical: '+50' }, /turned UP, .* group that is HIGH/],
])('a group’s centre beside another impact is asked about: %o', (entered, doubt) => {
  const told = doubtAt('centreVertical', entered)?.message;
  if (doubt) expect(told).toMatch(doubt);
  else expect(told).toBeUndefined();
});

const FIRED = { elevationClicks: 79, windClicks: 0, clickUnit: 'moa', clickValue: 0.25 } as const;

// A4 is 21 by 29.7 cm, so 25 cm sideways or 35 cm down can't be on the sheet, and a tenth is
// proposed. A small final dial may be what was turned: 79 + 5 = 84. At 0.25 a click, 20 minutes
// are 80 clicks and 1.25 are 5.
test.each<[key: keyof ResultEntries, typed: string, meant: string | undefined]>([
  ['impactVertical', '-3.5', undefined],
  ['impactVertical', '-35', '-3.5'],
  ['impactHorizontal', '+25', '+2.5'],
  ['finalElevationDial', '+84', undefined],
  ['finalElevationDial', '+5', '+84'],
  ['finalElevationDial', '-4', '+75'],
  // What the turret reads, in minutes.
  ['finalElevationDial', '+20', '+80'],
  ['finalElevationDial', '+20,25', '+81'],
  ['elevationChange', '+1.25', '+5'],
  ['elevationChange', '+12.5', undefined],
  ['finalWindDial', '+5', undefined],
])('after 79 UP at an A4 sheet, %s %s may mean %s', (key, typed, meant) => {
  const method = key.startsWith('impact') ? 'measured' : 'dialled';
  const shot = { fired: FIRED, paper: getTargetPageSpec('a4') };
  expect(doubtAt(key, { method, [key]: typed }, shot)?.instead).toBe(meant);
});

// Turned by 5 clicks, the turret stands at 44 + 5 = 49; reading 5 mil, it stands at 5 / 0.1 = 50.
// With both plausible there is no single replacement, and the two are offered as readings.
test('a small final dial on a turret of tenths may be the clicks that it was turned, or what it reads', () => {
  const fired = { ...FIRED, elevationClicks: 44, clickUnit: 'mil', clickValue: 0.1 } as const;
  const doubt = doubtAt('finalElevationDial', { method: 'dialled', finalElevationDial: '+5' }, { fired });
  expect(doubt?.instead).toBeUndefined();
  expect(doubt?.message).toMatch(/Is it 49 UP or 50 UP in all\?$/);
  expect(doubt?.readings?.map(({ enters }) => enters)).toEqual(['+49', '+50']);
});

// Here the final dial is taken for the clicks turned: 7 + 2 = 9, and 0 leaves it at 7. In the last
// row 7 - 5 = 2 agrees with the final dial, so nothing is asked.
test.each<[typed: string, meant: string | undefined, turned?: string]>([
  ['+2', '+9'],
  ['+3', '+10'],
  ['0', '+7'],
  ['+5', undefined],
  ['+9', undefined],
  // Who has entered how far it was turned has said which it is.
  ['+2', undefined, '-5'],
])(
  'a first result at 200 m that was fired with 7 UP: a final %s may mean %s',
  (typed, meant, turned = '') => {
    const fired = { ...FIRED, elevationClicks: 7, clickUnit: 'mil', clickValue: 0.1 } as const;
    const entered = { method: 'dialled', finalElevationDial: typed, elevationChange: turned } as const;
    expect(doubtAt('finalElevationDial', entered, { fired })?.instead).toBe(meant);
  },
);

test('a little wind that was noted as the turret reads is asked about, too', () => {
  const fired = { ...FIRED, windClicks: 8 };
  // 8 clicks of 0.25 are 2 minutes, so +2 may be the unchanged dial as the turret shows it.
  const meant = ['+2', '+3', '+8'].map(
    (finalWindDial) => doubtAt('finalWindDial', { method: 'dialled', finalWindDial }, { fired })?.instead,
  );
  expect(meant).toEqual(['+8', undefined, undefined]);
});

// +5 can be a wrong side, 5 LEFT, or clicks turned back from 7 LEFT, which leaves 2 LEFT. That row
// has a question but no replacement, which is why the message is checked as well.
test.each<[typed: string, meant: string | undefined, question?: RegExp]>([
  ['-9', undefined],
  ['+7', '-7', /fired with 7 LEFT, and 7 RIGHT is far from that\. Is it 7 LEFT in all\?$/],
  ['+5', undefined, /Is it 5 LEFT or 2 LEFT in all\?$/],
  ['+1', undefined],
])('after 7 LEFT on a turret of tenths, a final %s may mean %s', (finalWindDial, meant, question) => {
  const fired = { ...FIRED, windClicks: -7, clickUnit: 'mil', clickValue: 0.1 } as const;
  const doubt = doubtAt('finalWindDial', { method: 'dialled', finalWindDial }, { fired });
  expect(doubt?.instead).toBe(meant);
  if (question) expect(doubt?.message).toMatch(question);
  else expect(doubt).toBeUndefined();
});

// A change on either turret is enough to leave the final elevation blank. Where both change and
// final dial are entered, they must agree with the dial fired with: 79 + 1 = 80.
test.each<[entered: Partial<ResultEntries>, problem: RegExp | undefined]>([
  [{}, /^Enter what the turrets read/],
  [{ windChange: '-1' }, undefined],
  [{ elevationChange: '+1', finalElevationDial: '+80' }, undefined],
  [{ elevationChange: '+1', finalElevationDial: '+81' }, /Turned 1 UP from there, it reads 80 UP, not 81 UP/],
])('of the turrets, %o is enough: %s', (entered, problem) => {
  const entries = { ...MEASURED, method: 'dialled', ...entered } as const;
  const field = fieldsIn(entryBlocks(entries).flatMap(({ lines }) => lines)).find(
    ({ key }) => key === 'finalElevationDial',
  )!;
  const told = fieldProblem(field, entries.finalElevationDial, { ...entries, fired: FIRED });
  if (problem) expect(told).toMatch(problem);
  else expect(told).toBeUndefined();
});

test.each<[typed: string, whereZeroed: string | undefined, elsewhere: string | undefined]>([
  ['-9', '-0.9', undefined],
  ['-60', '-6', '-6'],
])('%s cm at 100 m is farther from a load that hits at the zero than from a new one', (typed, ...meant) => {
  const fired = { ...FIRED, elevationClicks: 0 };
  const solved = {
    distanceM: 100,
    elevationRadSigned: 0,
    levelWindRad: 0,
    windageRadSigned: 0,
  } as SolvedShot;
  // The order false, true matches the last two columns of the table: first a load that hits at the
  // zero, then one that may miss it.
  const told = [false, true].map(
    (mayMissZero) =>
      doubtAt('impactVertical', { impactVertical: typed }, { fired, solved, mayMissZero })?.instead,
  );
  expect(told).toEqual(meant);
});

// What counts is the angle: 60 cm is 6 mrad at 100 m and 2 at 300 m, but only about 0.7 at 900 m.
// In the last row 30 clicks were left undialled, 7.5 minutes or some 65 cm at 300 m, so 60 cm low
// is expected.
test.each<[distanceM: number, typed: string, dialled: number, meant: string | undefined]>([
  [300, '-60', 30, '-6'],
  [100, '-60', 0, '-6'],
  [100, '-8', 0, undefined],
  [900, '-60', 90, undefined],
  // Nobody had dialled: it went as low as the solution would have it.
  [300, '-60', 0, undefined],
])('at %i m, %s cm with %i clicks may mean %s', (distanceM, impactVertical, elevationClicks, meant) => {
  const fired = { ...FIRED, elevationClicks };
  // A distance added to the table needs its clicks here too, or the solved angle becomes NaN.
  const solvedClicks = { 100: 0, 300: 30, 900: 90 }[distanceM]!;
  const elevationRadSigned = solvedClicks * clickRadians(FIRED);
  const solved = { distanceM, elevationRadSigned, levelWindRad: 0, windageRadSigned: 0 } as SolvedShot;
  expect(doubtAt('impactVertical', { impactVertical }, { fired, solved })?.instead).toBe(meant);
});

test.each<[shotCount: string, meant: string | undefined]>([
  ['3', undefined],
  ['5', '35'],
])('%s shots within 3.5 mm at 100 m may mean %s mm', (shotCount, meant) => {
  // The distance travels among the entries, because the helper hands all of them to the doubt. 35
  // mm is the same number typed in centimetres.
  const entered = { shotCount, extremeSpread: '3.5', distanceM: 100 };
  expect(doubtAt('extremeSpread', entered)?.instead).toBe(meant);
});

test('nobody who has measured a group on its sheet is asked whether they read its centre in the reticle', () => {
  // The impact of 0.25 cm is 2.5 mm, which is too fine for a reticle at 300 m but not for a ruler
  // on the sheet; an entered spread shows that the sheet was measured.
  const { solution: solved } = createShooter().calculate(300);
  const asked = (entered: Partial<ResultEntries>) =>
    doubtAt('impactVertical', { impactVertical: '+0.25', ...entered }, { fired: FIRED, solved })?.message;
  expect(asked({})).toMatch(/less than anybody sees at 300 m/);
  expect(asked({ extremeSpread: '58' })).toBeUndefined();
});
