/*
 * Pins down what the reader of chronograph exports accepts, what it marks as unfit for a load, and
 * what it refuses. The files are short texts written inline, so the expected figures can be worked
 * out by hand. A refusal is a thrown error with coded issues, while a doubtful file still comes
 * back with `applyMeanV0Eligible` false. Later cases turn to other devices, languages and
 * separators, where cells may have to tell what a column is.
 */
import { expect, test } from 'vitest';
import {
  GarminShotViewParseError,
  parseGarminShotViewCsv,
  parseGarminShotViewEntries,
} from './parse-shotview';
import { deviceOfRounds } from './shotview-lines';

const HEADER = '#,Speed (MPS),Δ AVG (MPS),KE (J),Power Factor (N⋅s),Time,Clean Bore,Cold Bore,Shot Notes';
/**
 * The title stands above the header and has a comma of its own, so the reader has to find its
 * table below the first line.
 */
const session = (...lines: string[]) => ({
  fileName: 'session.csv',
  text: ['"Rifle, 140gr"', HEADER, ...lines].join('\r\n'),
});
/**
 * The summary fits the rounds: their mean is 802, their spread 4, and 2.8 is √8 ≈ 2.83 rounded.
 * The row that starts with “-” has no whole number there and counts as no round.
 */
const sound = session(
  '1,800.0,-2.0,2900,7.2,10:00:01,Yes,No,',
  '2,804.0,2.0,2930,7.3,10:01:01,,,"Pulled low, left"',
  '-,,,,,,,,',
  'AVERAGE SPEED,802.0',
  'SPREAD,4.0',
  'STD DEV,2.8',
  'SESSION NOTE,"First, cold"',
);

test('reads every numbered round, and the summary apart from them', () => {
  const { rounds, statistics, summary, ...session } = parseGarminShotViewCsv(sound);
  expect(session).toMatchObject({ velocityUnit: 'mps', applyMeanV0Eligible: true, integrityIssues: [] });
  expect(rounds).toHaveLength(2);
  expect(rounds[1]).toMatchObject({
    shotNumber: 2,
    velocitySource: 804,
    velocityFps: expect.closeTo(804 / 0.3048, 9),
    deltaAverageSource: 2,
    kineticEnergy: 2930,
    kineticEnergyUnit: 'J',
    powerFactorUnit: 'N⋅s',
    time: '10:01:01',
    cleanBore: null,
    notes: 'Pulled low, left',
  });
  expect(rounds[0]).toMatchObject({ cleanBore: true, coldBore: false });
  // The deviations are −2 and 2, so their squares add up to 8: divided by n − 1 = 1 that gives √8
  // for the sample, divided by n = 2 it gives 2 for the population.
  expect(statistics).toMatchObject({
    roundCount: 2,
    meanSource: 802,
    sampleStandardDeviationSource: expect.closeTo(Math.sqrt(8), 9),
    populationStandardDeviationSource: expect.closeTo(2, 9),
    extremeSpreadFps: expect.closeTo(4 / 0.3048, 9),
  });
  expect(summary).toEqual({
    sessionNote: 'First, cold',
    averageSource: 802,
    standardDeviationSource: 2.8,
    extremeSpreadSource: 4,
  });
});

test('flags an unusual round and counts it all the same', () => {
  const speeds = [800, 801, 802, 803, 900];
  const { rounds, statistics } = parseGarminShotViewCsv(
    session(...speeds.map((speed, i) => `${i + 1},${speed}`)),
  );
  // The median is 802 m/s, and 98 m/s above it are 98 / 0.3048 ≈ 321.5 fps: the reason is told in
  // fps although the file is in metres.
  expect(rounds.map(({ statisticalReviewReasons }) => statisticalReviewReasons)).toEqual([
    [],
    [],
    [],
    [],
    ["321.5 fps from the session's median"],
  ]);
  expect(statistics.meanSource).toBe(821.2);
});

// The second file states 802 for a single round of 800, which is further off than the 0.6 allowed
// for rounding.
test.each([
  ['a round without its speed', ['1,800', '2,'], 'missing_velocity'],
  ['a round fewer than its summary', ['1,800', 'AVERAGE SPEED,802'], 'summary_mismatch'],
])('reads a file with %s, but not for a load', (_, lines, code) => {
  const imported = parseGarminShotViewCsv(session(...lines));
  expect(imported.applyMeanV0Eligible).toBe(false);
  expect(imported.integrityIssues.map((issue) => issue.code)).toEqual([code]);
});

// In the first, one cell of 800 under “V0” isn't enough: a column without a known name or unit
// needs several rounds to pass for speeds. The last repeats both a shot number and the header, and
// either would do for a refusal.
test.each([
  ['no table', { fileName: 'a.csv', text: 'Shot ID;V0\n1;800' }, 'no_shot_table'],
  ['no unit', { fileName: 'a.csv', text: '#,Speed\n1,800' }, 'unknown_unit'],
  ['no round', session('AVERAGE SPEED,800'), 'no_rounds'],
  ['a second session below', session('1,800', HEADER, '1,700'), 'several_sessions'],
])('refuses a file with %s', (_, file, code) => {
  const refusal = expect.objectContaining({
    message: expect.stringMatching(/^SHOTVIEW IMPORT BLOCKED — /),
    review: { integrityIssues: [expect.objectContaining({ code })] },
  });
  expect(() => parseGarminShotViewCsv(file)).toThrow(refusal);
});

test('a unit that stands only beside each speed is the one that the file names', () => {
  const text = ['Series,Shot,Speed,,', '1,1,2688,ft/s,', '1,2,2695,ft/s,'].join('\n');
  const imported = parseGarminShotViewCsv({ fileName: 'a.csv', text }, 'mps');
  expect([imported.velocityUnit, imported.isUnitSaid]).toEqual(['fps', undefined]);
});

test.each(['Shot #,Velocity (fps)', 'Shot Number;Speed (fps)', 'No.,FPS', 'shot,velocity fps'])(
  'knows its columns as “%s”, too',
  (header) => {
    const text = [header, '1,2700', '2,2710'].join('\n').replaceAll(',', header.includes(';') ? ';' : ',');
    expect(parseGarminShotViewCsv({ fileName: 'a.csv', text }).statistics.meanSource).toBe(2705);
  },
);

// In the first file the figures beside the last round cover the whole session, so 786.8 is taken
// and round 1 is 786.9 − 786.8 = 0.1 from it. In the second they are alike in each row, and round
// 1 gets 2568 − 2570.7 = −2.7.
test.each([
  [
    'the average of the rounds until then',
    `Shot number;Speed (m/s);Average;SD;ES;Date
1;786,9;786,9;;0,0;31.12.2026 09:20
2;788,1;787,5;0,8;1,2;31.12.2026 09:21
3;785,5;786,8;1,3;2,6;31.12.2026 09:22`,
    { averageSource: 786.8, standardDeviationSource: 1.3, extremeSpreadSource: 2.6 },
    { time: '09:20', deltaAverageSource: 0.1 },
  ],
  [
    'that of all',
    `#,Speed (ft/s),Average (ft/s),SD (ft/s),ES (ft/s),Date
1,2568,2570.7,2.5,5,01/02/2027 10:05 AM
2,2573,2570.7,2.5,5,01/02/2027 10:06 AM
3,2571,2570.7,2.5,5,01/02/2027 10:07 AM`,
    { averageSource: 2570.7, standardDeviationSource: 2.5, extremeSpreadSource: 5 },
    { time: '10:05 AM', deltaAverageSource: -2.7 },
  ],
])('reads another chronograph’s columns, with %s beside each round', (_, text, summary, first) => {
  const imported = parseGarminShotViewCsv({ fileName: 'a.csv', text });
  expect(imported).toMatchObject({ isOfOtherDevice: true, summary, applyMeanV0Eligible: true });
  expect(imported.rounds[0]).toMatchObject(first);
  expect(deviceOfRounds(imported)).toBe('');
});

// In the third header two columns name m/s. The latter ends at 844.2, within 0.6 of the speeds'
// mean of 844.25, so it passes for their average and drops out.
test.each([
  ['Schuss;Geschwindigkeit (m/s)', '1;845,5', '2;843,0', {}],
  [
    'Schuss;Energie (J);v0 (m/s);Zeit;Bemerkung',
    '1;3400;845.5;10:05;',
    '2;3390;843;10:06;flach gezogen',
    { time: '10:06', notes: 'flach gezogen' },
  ],
  ['Skoot,Spoed (m/s),Gemiddeld (m/s)', '1,845.5,845.5', '2,843,844.2', {}],
  ['#;Δ ka;Hastighet m/s;Ren pipa;Notering', '1;1,3;845,5;Ja;', '2;-1;843;;drog lågt', { cleanBore: null }],
])('knows the columns of “%s” by what stands beneath', (header, first, second, last) => {
  const text = ['Gewehr;Karoo 6,5', header, first, second, 'Mittel;844,2'].join('\n');
  const { rounds } = parseGarminShotViewCsv({ fileName: 'a.csv', text });
  expect(rounds.map(({ velocitySource }) => velocitySource)).toEqual([845.5, 843]);
  expect(rounds[1]).toMatchObject(last);
});

test('asks which of several columns holds the speeds, and takes no other table for shots', () => {
  const read = (text: string) => () => parseGarminShotViewCsv({ fileName: 'a.csv', text });
  // V0 has a mean of 844 and V10 ends at 829, too far off to be its average, so both stay
  // candidates and neither is chosen.
  expect(read('Schuss;V0 (m/s);V10 (m/s)\n1;845;830\n2;843;829')).toThrow(
    /Write “Speed” above the right one/,
  );
  expect(read('Kiste;Patronen\n1;50\n2;48')).toThrow(/no table of numbered shots/);
});

test('reads speeds with a thousands separator', () => {
  const text = '#,Speed (FPS)\n1,"2,712"\n2,"2,710.5"\nAVERAGE SPEED,"2,711.3"';
  const { rounds, applyMeanV0Eligible } = parseGarminShotViewCsv({ fileName: 'a.csv', text });
  expect(rounds.map(({ velocityFps }) => velocityFps)).toEqual([2712, 2710.5]);
  expect(applyMeanV0Eligible).toBe(true);
});

// Both names hold a word for average, but −5 beside the last round lies outside 2699 to 2721, the
// range of the speeds widened by one. Without an average, no distance from it is worked out
// either.
test.each(['Avg Diff', 'Average KE'])('a column “%s” tells no average of the speeds', (name) => {
  const text = `Shot,Speed (fps),${name},SD\n1,2700,5,14.1\n2,2720,-5,14.1`;
  const { summary, rounds } = parseGarminShotViewCsv({ fileName: 'a.csv', text });
  expect(summary).toMatchObject({ averageSource: null, standardDeviationSource: 14.1 });
  expect(rounds[0]!.deltaAverageSource).toBeNull();
});

test('finds the sessions among other files', () => {
  const other = { fileName: 'notes.txt', text: 'Windy' };
  expect(parseGarminShotViewEntries([other, sound, sound])).toHaveLength(2);
  expect(() => parseGarminShotViewEntries([other])).toThrow(GarminShotViewParseError);
});
