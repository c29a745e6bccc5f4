/*
 * Runs small made-up Reports and Tracks through the parser and checks the joined import:
 * velocities by distance, units, round matching, warnings and the manifest. One shared Track with
 * awkward rows serves several tests. Expected velocities are worked out by hand in the assertions,
 * so they don't lean on the code under test.
 */
import { expect, test } from 'vitest';
import { reportFile, trackFile } from '../testing/labradar-exports';
import { holdsSeveralSeries, isCompleteLabradarImport, parseLabradarEntries } from './parse-labradar';

/**
 * Holds a row without a distance and one at 10 m with velocity 0; both must survive as raw rows
 * yet give no velocity at a distance.
 */
const track = trackFile(1, [
  [0.01, 8, 2700],
  [0.02, null, 2690],
  [0.025, 10, 0],
  [0.03, 20, 2680],
  [0.05, 40, 2640],
]);

test('joins every Track to its round and reads the velocity at each distance', () => {
  // The Track is given before its Report on purpose: joining mustn't depend on the order of the
  // files.
  const imported = parseLabradarEntries([
    track,
    reportFile(
      [
        [2712, 2700, 2680, 2600, null],
        [null, null, null, null, null],
      ],
      { columns: 'V0 V10 V20 V50 V60' },
    ),
  ]);
  // The second round has no V0, so the minimum and the maximum both come from the first.
  expect(imported).toMatchObject({
    reportShotCount: 2,
    reportFileCount: 1,
    trackFileCount: 1,
    joinedTrackCount: 1,
    unmatchedTrackCount: 0,
    distanceColumnsM: [0, 10, 20, 50, 60],
    statistics: { minimumV0Fps: 2712, maximumV0Fps: 2712 },
    warnings: ['Round 0001:0002 has no muzzle velocity.'],
  });
  const [measured, silent] = imported.shots;
  // Each distance takes a different way. At 10 m the zero reading is passed over and the value
  // lies 2/12 of the way from 2700 at 8 m to 2680 at 20 m, so 2700 - 20/6, although the Report
  // says 2700. The Track ends at 40 m, so 50 m falls back to the Report, and at 60 m neither has
  // anything.
  expect(measured!.distanceVelocities).toEqual([
    at(0, 2712, 'report_v0'),
    { ...at(10, 2700 - 20 / 6, 'trace_interpolated'), lowerTraceDistanceM: 8, upperTraceDistanceM: 20 },
    at(20, 2680, 'trace_exact'),
    at(50, 2600, 'report_distance'),
    at(60, null, 'unavailable'),
  ]);
  expect(silent).toMatchObject({ v0Fps: null, trackFileName: null, trace: [] });
  expect(silent!.distanceVelocities).toContainEqual(at(0, null, 'unavailable'));
  expect(imported.rawTraceRows.map(({ distanceM }) => distanceM)).toEqual([8, null, 10, 20, 40]);
  // 60 m is missing because no round has a velocity there; a distance without values gets no
  // statistic.
  expect(imported.distanceStatistics.map(({ distanceM, count }) => [distanceM, count])).toEqual([
    [0, 1],
    [10, 1],
    [20, 1],
    [50, 1],
  ]);
  // Five distances, but the unavailable one at 60 m makes no point.
  expect(imported.velocityGraph.roundSeries[0]!.points).toHaveLength(4);
});

/**
 * Velocities are compared to nine decimals, since interpolation and unit conversion leave rounding
 * noise. The bounds default to null; the interpolated case overrides them.
 */
const at = (distanceM: number, velocityFps: number | null, provenance: string) => ({
  distanceM,
  velocityFps: velocityFps === null ? null : expect.closeTo(velocityFps, 9),
  provenance,
  lowerTraceDistanceM: null,
  upperTraceDistanceM: null,
});

// The decimal comma is read as well: "800,5" is 800.5 m/s, divided by 0.3048 to give fps. The 50
// yards become 45.72 m.
test('reads units where the file names them', () => {
  const { shots, distanceColumnsM } = parseLabradarEntries([
    reportFile([['800,5', 790]], {
      columns: 'V0 V50',
      units: [
        ['Units velocity', 'm/s'],
        ['Units distances', 'yards'],
      ],
    }),
  ]);
  expect(shots[0]!.v0Fps).toBeCloseTo(800.5 / 0.3048, 9);
  expect(distanceColumnsM).toEqual([0, 45.72]);
  expect(shots[0]!.distanceVelocities![1]).toEqual(at(45.72, 790 / 0.3048, 'report_distance'));
});

test('finds the distance of a Report in a Track that names its yards above the table', () => {
  const units: [string, string][] = [['Units distances', 'yards']];
  const inYards = {
    fileName: 'Track 1.csv',
    text: 'Series No;0001\nShot ID;0001\nUnits distances;yards\nTime;Distance;Velocity\n0.1;58;2600',
  };
  const { shots } = parseLabradarEntries([reportFile([[2712, 2600]], { columns: 'V0 V58', units }), inYards]);
  // 58 yards are 53.0352 m. `trace_exact` shows that both files arrive at the very same number; a
  // tiny difference would make it something else.
  expect(shots[0]!.distanceVelocities![1]).toEqual(at(53.0352, 2600, 'trace_exact'));
});

test('without named distances, compares every ten metres that a Track reaches', () => {
  expect(parseLabradarEntries([reportFile([[2712]]), track]).distanceColumnsM).toEqual([0, 10, 20, 30, 40]);
});

test('finds a round again whose zeros a spreadsheet dropped', () => {
  const report = reportFile([[2712]]);
  // Imitates a file saved again by a spreadsheet: ids without zeros, commas between cells and no
  // `sep=` line. The Track keeps its "0001".
  const saved = report.text.replaceAll('0001', '1').replaceAll(';', ',').replace('sep=,\r\n', '');
  const imported = parseLabradarEntries([{ ...report, text: saved }, track]);
  expect(imported.joinedTrackCount).toBe(1);
});

test('makes no round of what is not in a Report', () => {
  const imported = parseLabradarEntries([
    trackFile(9, [[0.01, 8, 2700]]),
    { fileName: 'notes.txt', text: 'Windy' },
    { fileName: 'lx.csv', text: `Device;LabRadar LX\n${reportFile([[2712]]).text}` },
  ]);
  expect(imported).toMatchObject({
    reportShotCount: 0,
    shots: [],
    trackFileCount: 1,
    unmatchedTrackCount: 1,
  });
  // The order counts: files that weren't read come first, as given, and Tracks without a round
  // follow once joining is done.
  expect(imported.warnings).toEqual([
    'notes.txt is neither a LabRadar Report nor a Track; it was not read.',
    'lx.csv is neither a LabRadar Report nor a Track; it was not read.',
    'Track 9.csv belongs to no round of the Report.',
  ]);
});

test('tells what it read from, the same each time and after storage', () => {
  const files = [reportFile([[2712]]), track];
  const imported = parseLabradarEntries(files);
  const { sourceFiles, sourceSetSha256 } = imported.parserManifest;
  expect(
    sourceFiles.map(({ sourceIndex, role, parsedRowCount }) => [sourceIndex, role, parsedRowCount]),
  ).toEqual([
    [0, 'report', 1],
    [1, 'track', 5],
  ]);
  expect(parseLabradarEntries(files)).toEqual(imported);
  // Reversing the files leaves the digest of the set alone, while leaving one out changes it.
  expect(parseLabradarEntries([...files].reverse()).parserManifest.sourceSetSha256).toBe(sourceSetSha256);
  expect(parseLabradarEntries([files[0]!]).parserManifest.sourceSetSha256).not.toBe(sourceSetSha256);
  // An import must survive JSON unchanged, because the completeness check is also asked of stored
  // ones.
  const stored = JSON.parse(JSON.stringify(imported));
  expect(stored).toEqual(imported);
  expect(isCompleteLabradarImport(stored)).toBe(true);
  expect(isCompleteLabradarImport({ ...stored, velocityGraph: undefined })).toBe(false);
});

// In the last case both Reports hold series 0001, shot 0001: a single series, but two shots under
// one round key, which counts as fired apart.
test.each([
  ['one series', [reportFile([[2712], [2715]])], false],
  ['two series', [reportFile([[2712]]), reportFile([[2500]], { seriesId: '0002' })], true],
  ['two strings under one number', [reportFile([[2712]]), reportFile([[2500]])], true],
])('knows whether rounds were fired apart: %s', (_, files, expected) => {
  expect(holdsSeveralSeries(parseLabradarEntries(files))).toBe(expected);
});
