/*
 * Feeds small tables to the CSV analysis and checks which column, unit and shots it settles on,
 * and the figures and refusals that follow. Expected velocities are whole feet per second,
 * whatever unit the table is in.
 */
import { expect, test } from 'vitest';
import { analyseChronographCsv } from './velocity-csv';

const table = (...lines: string[]) => analyseChronographCsv(lines.join('\r\n'));

// 800 m/s is 2624.67 fps, hence 2625. The row of 1050 shows that a unit in the header outweighs
// the size of the numbers, which alone would mean metres per second.
test.each([
  ['semicolons and decimal commas', ['Shot;Velocity', '1;2700,4', '2;2702,6'], [2700, 2703]],
  ['thousands separators', ['Shot,Speed (fps)', '1,"2,700.4"', '2,"2,702.0"'], [2700, 2702]],
  ['metres per second by name', ['#\tSpeed (m/s)', '1\t800'], [2625]],
  ['metres per second by size', ['#,Speed', '1,800', '2,801'], [2625, 2628]],
  ['a slow round in feet per second', ['#,Speed (fps)', '1,1050', '2,1052'], [1050, 1052]],
  ['no header that says velocity', ['#,Reading', '1,2700', '2,2702'], [2700, 2702]],
])('reads %s', (_, lines, velocities) => {
  expect(table(...lines).rawVelocitiesFps).toEqual(velocities);
});

// The yards row: 100 yd is 91.44 m, and 0.000171 × 91.44 / ln(820 / 780) = 0.0156 / 0.0500, about
// 0.313. The last header has a number but no unit of distance after it, so nothing is estimated.
test.each([
  ['fps', 'V0 fps;V100m fps', [2700, 2530], 0.263],
  ['subsonic fps', 'V0 fps;V100m fps', [1050, 1000], 0.35],
  ['yards', 'V0 (m/s);V100yd (m/s)', [820, 780], 0.313],
  ['no distance', 'V0 fps;Velocity 2 fps', [2700, 2530], null],
])('estimates the drag from %s', (_, header, velocities, estimatedBcG7) => {
  expect(table(header, velocities.join(';')).estimatedBcG7).toBe(estimatedBcG7);
});

// Around the mean of 2702 the squares add up to 4 + 1 + 1 + 4 = 10; divided by 3 rounds, the root
// is 1.83. With 2900 among them, all three figures would be far off.
test('summarises what it read', () => {
  expect(table('V0 fps', '2700', '2701', '2703', '2704', '2900')).toMatchObject({
    acceptedVelocitiesFps: [2700, 2701, 2703, 2704],
    rejectedVelocitiesFps: [2900],
    meanFps: 2702,
    standardDeviationFps: 1.8,
    extremeSpreadFps: 4,
    report: [
      'Read 5 shot velocities.',
      'Accepted 4 and ignored 1 statistical outlier(s).',
      'Mean 2702 fps, SD 1.8 fps, ES 4 fps.',
      'No reliable downrange velocity columns were found; retain the published G7 BC until field DOPE supports truing.',
    ],
  });
});

// Each row gets one step further: no rows, then no column of numbers, then a number that is no
// plausible velocity.
test.each([
  [['Speed'], 'No shot rows were found in this file.'],
  [['Name', 'Sam'], 'A velocity column could not be identified.'],
  [['Speed fps', '12'], 'No plausible shot velocities remained after validation.'],
])('refuses %j', (lines, message) => {
  expect(() => table(...lines)).toThrow(message);
});

// The third shot lies between the other two, so only its mark can have rejected it.
test('columns beside the velocities name their unit, and the shots that don’t count', () => {
  // Without the column, 1505 would be feet.
  const { acceptedVelocitiesFps, rejectedVelocitiesFps } = analyseChronographCsv(
    ['Shot,Speed,Units,Excluded', '1,1500,m/s,', '2,1510,m/s,', '3,1505,m/s,yes'].join('\n'),
  );
  expect([acceptedVelocitiesFps, rejectedVelocitiesFps]).toEqual([[4921, 4954], [4938]]);
});
