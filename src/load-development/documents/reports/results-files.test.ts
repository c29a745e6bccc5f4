/*
 * Tests that the CSV, the workbook, the printed report and the graphs tell the same of the same
 * records, and that exports refuse records that don't belong together. Most tests take the shared
 * records, copy them with one thing changed, export them and read the files back through csvTable
 * or sheetTable into rows keyed by header. Expectations are thus written against column names and
 * not against positions. The last tests check captures, the availability of an export and file
 * names directly.
 */
import { expect, test } from 'vitest';
import { createDefaultSettings } from '../../../document/settings';
import { type Held, NOT_KNOWN } from '../../../records/charges/held-rounds';
import { openArchive } from '../../../shared/archive';
import { delimitedCells, filledLines } from '../../../shared/delimited-text';
import { atOnce } from '../../../shared/in-turns';
import { runDevelopmentAnalysis } from '../../model/analysis/run-analysis';
import { toldPoints } from '../../model/analysis/told-velocities';
import { NOTHING_MEASURED } from '../../model/runs/runs';
import { charge, createReadyPlan, createRun, ladder } from '../../model/testing/plan-fixture';
import { cycles, exclusionOf, group, judgedBy, shootStep, velocities } from '../../model/testing/shot-step';
import { developmentResultsExportAvailability } from './availability';
import { developmentCaptureMetricStates, effectiveDevelopmentCaptureFields } from './captures';
import { reportFileName } from './file-names';
import { graph } from './graph';
import { createDevelopmentReportModel } from './report-model';
import { recipeCells } from './report-texts';
import { createDevelopmentResultsCsv } from './results-csv';
import { createDevelopmentResultsHtml } from './results-document';
import { createDevelopmentResultsXlsx } from './results-workbook';
import type { RevisionRecords } from './revision-records';
import { captureOf, fullRevision } from './testing/full-revision';
import { validateDevelopmentResultsXlsx } from './workbook-check';

type Table = Record<string, string>[];

/**
 * Takes the first line as headers and keys each later line by them. A line that is too short gets
 * empty texts, so a test sees '' and not undefined, and an empty input gives an empty table.
 */
const named = ([headers = [], ...rows]: string[][]): Table =>
  rows.map((row) => Object.fromEntries(headers.map((header, i) => [header, row[i] ?? ''])));

const csvTable = (records: RevisionRecords, units = createDefaultSettings()): Table =>
  named(
    filledLines(atOnce(createDevelopmentResultsCsv(records, units)).text).map((line) =>
      delimitedCells(line, ','),
    ),
  );

/**
 * The ampersand has to come last. Decoded first, the text &amp;lt; would turn into &lt; and then
 * into <, although the cell really says &lt;.
 */
const plain = (xml: string) =>
  xml
    .replaceAll('&lt;', '<')
    .replaceAll('&gt;', '>')
    .replaceAll('&quot;', '"')
    .replaceAll('&#39;', "'")
    .replaceAll('&amp;', '&');

/**
 * Reads one sheet back from the finished file, counting from 1 as the names in the archive do. In
 * the tests below sheet 1 has a field and a value in each row, sheet 2 the shots in a raw and a
 * curated view, sheet 3 statistics, and sheet 5 the decisions on what to leave out.
 */
async function sheetTable(
  records: RevisionRecords,
  sheet: number,
  units = createDefaultSettings(),
): Promise<Table> {
  const { bytes } = atOnce(createDevelopmentResultsXlsx(records, units));
  const parts = openArchive(bytes, { entries: 100, unpackedBytes: 1e8 });
  const xml = parts.find(({ name }) => name === `xl/worksheets/sheet${sheet}.xml`)!.text();
  // The pattern for cells also matches those that close themselves. They give an empty text and
  // keep their place, because without them later values would slide under the wrong header. Tags
  // are removed before the entities are decoded; the other way round, a < typed by the user could
  // be taken for the start of a tag.
  const rows = Array.from(xml.matchAll(/<row .*?<\/row>/gs), ([row]) =>
    Array.from(row.matchAll(/<c [^>]*?(?:\/>|>(.*?)<\/c>)/gs), ([, content = '']) =>
      plain(content.replace(/<[^>]+>/g, '')),
    ),
  );
  return named(rows);
}

test('the table and the workbook say the same of every shot, as it was recorded', async () => {
  const records = fullRevision();
  const rows = csvTable(records).filter(({ record_kind }) => record_kind === 'shot_observation');
  const shots = await sheetTable(records, 2);
  const recorded = records.runs.flatMap(({ results }) => results.flatMap((result) => result.shots));
  // Guards the loop below: it looks up rows by the recorded ids and wouldn't notice an extra row
  // in the CSV.
  expect(rows).toHaveLength(recorded.length);
  // Each shot is in the sheet twice, once in each view, so the views are split before they are
  // keyed by shot id. In one map the second row would replace the first.
  const raw = new Map(shots.filter(({ view }) => view === 'raw').map((shot) => [shot.shot_id, shot]));
  const curated = new Map(shots.filter(({ view }) => view === 'curated').map((shot) => [shot.shot_id, shot]));
  for (const { id, velocityFps, impactXmm } of recorded) {
    const row = rows.find(({ shot_id }) => shot_id === id)!;
    // A missing value is expected as an empty cell, while 0 is written as 0, since ?? replaces
    // just null and undefined.
    const written = [velocityFps, impactXmm].map((value) => String(value ?? ''));
    expect([row.velocity_raw_fps, row.impact_x_raw_mm]).toEqual(written);
    expect([raw.get(id)!.velocity_fps, raw.get(id)!.impact_x_mm]).toEqual(written);
    // An excluded velocity remains in the raw view and in the raw CSV column, checked above. In
    // the curated view it is blank and flagged with 1.
    const isExcluded = row.velocity_disposition === 'exclude';
    expect(curated.get(id)!.velocity_excluded).toBe(isExcluded ? '1' : '0');
    expect(curated.get(id)!.velocity_fps).toBe(isExcluded ? '' : written[0]);
  }
});

/**
 * The records that the following tests share: a ladder of 41 and 41.5 gr, with two shots at the
 * first point and none at the second. Tests spread them into new objects instead of changing them,
 * since a change would reach every later test.
 */
const ready = createReadyPlan([ladder(['41', '41.5'])]);
const planned = createRun(ready);
const [first, second] = planned.results;
const run = { ...planned, results: [{ ...first!, ...velocities(2700, 2710) }, second!] };
const [one, two] = run.results[0]!.shots;
const records: RevisionRecords = { ...ready, runs: [run], dispositions: [], analyses: [] };

test('who typed metres per second finds them behind what every table has', async () => {
  // These odd figures are metres per second turned into fps: 2674.541 × 0.3048 is 815.2, and
  // 2682.415 × 0.3048 is 817.6. Their mean of 2678.478 fps gives 816.4 m/s.
  const measured = { ...run, results: [{ ...first!, ...velocities(2674.541, 2682.415) }, second!] };
  const analyses = [
    runDevelopmentAnalysis({ ...ready, stepId: run.stepId, runs: [measured], dispositions: [] }),
  ];
  const told = { ...records, runs: [measured], analyses };
  const metric = { ...createDefaultSettings(), velocityUnit: 'mps' } as const;
  const [stored, chosen] = [csvTable(told)[0]!, csvTable(told, metric)[0]!];
  const names = Object.keys(stored);
  // Pins the place of a column as well as its name, because whoever reads the file by position
  // depends on it. The next check allows columns for chosen units just behind the stored ones.
  expect(names[67]).toBe('limitations');
  expect(Object.keys(chosen).slice(0, names.length)).toEqual(names);
  expect(chosen).toMatchObject({
    velocity_raw_fps: '2674.541',
    velocity_raw_mps: '815.2',
    raw_velocity_mean_mps: '816.4',
  });
  expect((await sheetTable(told, 2, metric))[0]).toMatchObject({ velocity_mps: '815.2' });
  // The statistics sheet has the raw mean on two rows that follow each other, first in fps and
  // then in the chosen unit.
  const means = (await sheetTable(told, 3, metric)).filter(
    ({ metric, view }) => metric === 'velocity' && view === 'raw',
  );
  expect(means.slice(0, 2).map(({ mean, unit }) => [mean, unit])).toEqual([
    ['2678.478', 'fps'],
    ['816.4', 'm/s'],
  ]);
});

test('the table tells whoever is sent it with what, when and how far away it was shot', () => {
  const shot = { ...run, shotAt: '2026-05-01T00:00:00.000Z', distanceM: 100 };
  const { rifle, projectile } = ready.profile;
  expect(csvTable({ ...records, runs: [shot] })[0]).toMatchObject({
    rifle: rifle.name,
    projectile: expect.stringContaining(`${projectile.weightGrains} gr`),
    planned_powder: 'Kestrel N 150',
    shot_at: '2026-05-01',
    distance_m: '100',
  });
});

test('a powder whose name begins with its maker is told as it stands on its tin', () => {
  // The name carries its maker already. The expected text is the same as in the test before, which
  // uses the fixture's recipe unchanged, so the maker must not be put in front a second time.
  const fixedRecipe = { ...ready.revision.fixedRecipe, powderName: 'Kestrel N 150' };
  const revision = { ...ready.revision, fixedRecipe };
  expect(csvTable({ ...records, revision })[0]!.planned_powder).toBe('Kestrel N 150');
  expect(recipeCells(revision)[0]).toEqual(['Powder / lot', 'Kestrel N 150']);
});

test('the workbook tells how and with what each run was shot', async () => {
  const fixedRecipe = { ...ready.revision.fixedRecipe, powderLot: 'V-2231/24' };
  // The temperature of 0 checks that a zero isn't mistaken for nothing entered. The first point
  // gets 4 shots fired and the second 0.
  const shot = {
    ...run,
    shotAt: '2026-12-24T00:00:00.000Z',
    distanceM: 100,
    ambientTemperatureC: 0,
    shooter: 'Jo',
    notes: 'Fog',
    results: run.results.map((result, i) => ({ ...result, actualShotsFired: i === 0 ? 4 : 0 })),
  };
  const summary = await sheetTable(
    { ...records, revision: { ...ready.revision, fixedRecipe }, runs: [shot] },
    1,
  );
  const told = Object.fromEntries(summary.map(({ field, value }) => [field, value]));
  // The pattern for shots fired ends after the 4, so nothing may follow it: the second point,
  // where 0 were fired, isn't listed.
  expect(told).toMatchObject({
    powder_lot: 'Kestrel N 150 / V-2231/24',
    run_1_shot_at: '2026-12-24',
    run_1_distance_m: '100',
    run_1_ambient_temperature_c: '0',
    run_1_shooter: 'Jo',
    run_1_notes: 'Fog',
    run_1_shots_fired: expect.stringMatching(/41 gr: 4$/),
  });
  // What wasn't entered gives no row at all, and not a row with an empty value.
  expect(told).not.toHaveProperty('run_1_wind');
});

test('papers and tables say which run the analysis doesn’t count', async () => {
  const { plan, profile, revision, runs } = shootStep(ladder(['41']), [[group(11)], [group(13)]]);
  // Puts the first run on day 1 and the second on day 9 of the month, by 1 + 8 × i.
  const [former, counted] = runs.map((each, i) => ({
    ...each,
    createdAt: `2026-05-0${1 + 8 * i}T12:00:00.000Z`,
    updatedAt: `2026-05-0${1 + 8 * i}T12:00:00.000Z`,
  }));
  // The former barrel of 500 mm was in use until day 4, between the two runs. So the first run was
  // shot with it and the second with the present one of 660 mm, and the analysis is expected to
  // count just the second.
  const formerBarrels = [{ part: '', published: '', barrelLengthMm: 500, until: '2026-05-04T12:00:00.000Z' }];
  const rifles = [{ id: profile.rifle.id, barrelLengthMm: 660, formerBarrels }];
  const shot = { revision, stepId: former!.stepId, runs: [former!, counted!], profiles: [profile], rifles };
  const analyses = [runDevelopmentAnalysis(shot)];
  const records = { profile, plan, revision, runs: shot.runs, dispositions: [], analyses };
  const report = atOnce(createDevelopmentReportModel({ ...records, reportKind: 'results' }));
  // Cuts the page after the heading and then at the label of the second run. What comes before
  // that label belongs to the first run, and what comes after it to the second.
  const [ofFormer, ofCounted] = createDevelopmentResultsHtml(report)
    .split('RUNS INCLUDED')[1]!
    .split('run 2');
  expect(ofFormer).toContain('not counted in the analysis');
  expect(ofCounted).not.toContain('not counted in the analysis');
  const told = (await sheetTable(records, 1)).map(({ field }) => field);
  // The field is written for the run that isn't counted; a counted run gets no such row.
  expect(told.filter((field) => field?.endsWith('_in_analysis'))).toEqual(['run_1_in_analysis']);
  expect(csvTable(records).map(({ limitations }) => limitations)).toEqual([
    'The analysis does not count this run.',
    '',
  ]);
});

test('each failure to feed stands in the analysis and in everything that is printed or exported', async () => {
  // Four of five cycles is exactly the rate of 0.8 that is asked for. The failure has to be told
  // all the same, so the warning can't depend on falling short of that rate.
  const step = judgedBy(ladder(['71.4', '72.4'], { kind: 'magazine_function', variable: 'coal_mm' }), {
    strategy: 'function_pass_threshold',
    minimumFunctionPassRate: 0.8,
  });
  const shot = shootStep(step, [[cycles(5, 0), cycles(4, 1)]]);
  const analysis = runDevelopmentAnalysis(shot);
  expect(analysis.warnings).toContain('Not every cycle passed: 72.4 mm (4 of 5 cycles passed).');
  const records = { ...shot, dispositions: [], analyses: [analysis] };
  const failure = '4 of 5 cycles passed, cycle 5 failed at feed';
  // Takes the time of the analysis as the time of the report, so the model doesn't depend on when
  // the test runs.
  const model = atOnce(
    createDevelopmentReportModel({ ...records, reportKind: 'results', generatedAt: analysis.createdAt }),
  );
  expect(createDevelopmentResultsHtml(model)).toContain(failure);
  expect(csvTable(records).map(({ limitations }) => limitations)).toEqual(['', `${failure}.`]);
  const summary = await sheetTable(records, 1);
  expect(summary.find(({ field }) => field === 'run_1_function_cycles')?.value).toContain(failure);
});

test('every sheet of results says what was changed at the test point', async () => {
  // The label alone doesn't say what was changed, so both sheets are expected to add the charge
  // behind it.
  const results = run.results.map((result) => ({
    ...result,
    testPointLabel: 'Point 1',
    captures: [captureOf('a', { groupSizeMm: 9 })],
  }));
  const told = { ...records, runs: [{ ...run, results }] };
  for (const sheet of [2, 4]) {
    expect((await sheetTable(told, sheet))[0]!.test_point_label).toBe('Point 1 · 41 gr');
  }
});

test('a powder of its own stands at its test point with its charge', () => {
  const name = 'N 160';
  const limits = { publishedStartCharge: null, publishedMaxCharge: charge('45') };
  const powder = { name, charge: charge('43,5'), ...limits };
  const step = ladder(['41'], { variable: 'powder' });
  // The points carry a powder with its own charge and have no quantity, so the 43.5 gr can't come
  // from the ladder's 41. The charge is typed with a decimal comma and told with a point.
  const testPoints = step.testPoints.map((point) => ({
    ...point,
    label: 'Point 1',
    value: name,
    quantity: null,
    powder,
  }));
  const compared = createReadyPlan([{ ...step, testPoints }]);
  // The compared plan is spread after the shared records, so its profile, plan and revision
  // replace theirs and belong to the run made from it.
  const told = { ...records, ...compared, runs: [createRun(compared)] };
  expect(csvTable(told)[0]!.test_point_label).toBe('Point 1 · 43.5 gr N 160');
});

// Three states of what is known of the rounds: an exact charge is written as a bare number, a
// charge known for some of them as an upper bound, and an unknown one in words.
test.each<[found: Held, charge: string]>([
  [{ heldGrains: 41.3 }, '41.3'],
  [{ grainsOfSome: 41.8 }, 'up to 41.8 gr'],
  [{ heldGrains: NOT_KNOWN }, 'an unknown charge'],
])('whoever draws velocities over charges finds what was really loaded: %o', async (found, charge) => {
  const held = { ...run, results: [{ ...run.results[0]!, ...found }, second!] };
  const told = { ...records, runs: [held] };
  const loaded = ({ loaded_charge_gr, loaded_powder }: Table[number]) => [loaded_charge_gr, loaded_powder];
  const powder = 'Kestrel N 150';
  // The CSV has a row for each of the two shots with the charge that was found, and one for the
  // point without shots with the planned 41.5. The sheet of shots has no row for an empty point,
  // so two shots in two views make four rows.
  const expected = [...Array(2).fill([charge, powder]), ['41.5', powder]];
  expect(csvTable(told).map(loaded)).toEqual(expected);
  expect((await sheetTable(told, 2)).map(loaded)).toEqual(Array(4).fill([charge, powder]));
});

test('what the owner left out is out for as long as nothing took it back in', async () => {
  const at = (createdAt: string) => ({ createdAt: `2026-08-20T${createdAt}:00.000Z` });
  // The first shot is left out at 10:00 and taken back in at 11:00, for its velocity alone. The
  // second is left out as a whole at 09:00.
  const out = { ...exclusionOf(run, 'shot_velocity', one!.id), ...at('10:00') };
  const backIn = { ...out, id: 'back-in', decision: 'include', ...at('11:00') } as const;
  const whole = { ...exclusionOf(run, 'shot_all', two!.id), ...at('09:00') };
  // The list isn't in order of time: the latest decision comes first. Code that simply let the
  // last entry win would leave the first shot out.
  const dispositions = [backIn, whole, out];
  const rows = csvTable({ ...records, dispositions });
  expect(rows.map((row) => [row.record_kind, row.velocity_disposition, row.impact_disposition])).toEqual([
    ['shot_observation', 'include', 'include'],
    ['shot_observation', 'exclude', 'exclude'],
    ['empty_point', '', ''],
  ]);
  const curated = (await sheetTable({ ...records, dispositions }, 2)).filter(
    ({ view }) => view === 'curated',
  );
  // The decision that took the velocity back in is named beside it, while the impact of that shot
  // has none. A decision on the whole shot is named for both and blanks the velocity.
  expect(
    curated.map((row) => [row.velocity_fps, row.velocity_disposition_id, row.impact_disposition_id]),
  ).toEqual([
    ['2700', 'back-in', ''],
    ['', whole.id, whole.id],
  ]);
});

test('a shot that was written down at the wrong test point isn’t listed there', async () => {
  // With this reason the shot disappears from the lists, unlike other excluded shots, which keep
  // their row and are marked. The decision itself still stands on sheet 5, so the removal can be
  // traced.
  const moved = { ...exclusionOf(run, 'shot_all', two!.id), reason: 'data_entry_error' } as const;
  const told = { ...records, dispositions: [moved] };
  // An empty shot_id becomes an empty list, which drops the row of the point without shots from
  // the comparison.
  expect(csvTable(told).flatMap(({ shot_id }) => shot_id || [])).toEqual([one!.id]);
  expect((await sheetTable(told, 2)).map(({ shot_id }) => shot_id)).toEqual([one!.id, one!.id]);
  expect((await sheetTable(told, 5)).map(({ target_id }) => target_id)).toEqual([two!.id]);
});

test('a point below zero is a number in the table, and a text that looks like a formula is marked', () => {
  // A minus at the start can be read by a spreadsheet as the beginning of a formula, but here it
  // belongs to a number and stays unmarked: -5,50 becomes -5.5. The text =1+1 gets an apostrophe
  // in front.
  const cold = createReadyPlan([ladder(['-5,50'], { variable: 'temperature_c' })]);
  const coldRun = createRun(cold);
  const rows = csvTable({ ...records, ...cold, runs: [{ ...coldRun, sampleGroupId: '=1+1' }] });
  expect(rows[0]).toMatchObject({ test_point_decimal: '-5.5', sample_group_id: "'=1+1" });
});

test('a graph joins the points along the ladder, in whichever order they were planned', () => {
  const shot = shootStep(ladder(['41', '42', '40.6']), [
    [velocities(2700), velocities(2740), velocities(2680)],
  ]);
  const drawn = graph(
    toldPoints(runDevelopmentAnalysis(shot), shot.runs),
    'velocity',
    createDefaultSettings(),
  );
  // Takes the horizontal places out of the line that was drawn. 40.6 gr lies at 55 and 42 gr at
  // 715, so 41 gr comes to 55 + 660 × 0.4 / 1.4, which is 243.6. Planned as 41, 42, 40.6, the
  // points would otherwise run back and forth.
  const [, path = ''] = /d="M([^"]*)"/.exec(drawn) ?? [];
  expect(path.split(' L').map((place) => Number(place.split(',')[0]))).toEqual([55, 243.6, 715]);
});

test.each([
  ['fps', 'm', ['Mean velocity (fps)', 'curated: 2700<'], ['Mean group size (mm)', 'curated: 12.7<']],
  ['mps', 'yd', ['Mean velocity (m/s)', 'curated: 823<'], ['Mean group size (in)', 'curated: 0.5<']],
] as const)('who reads %s and %s finds them in the graphs', (velocityUnit, distanceUnit, fast, small) => {
  // 2700 fps are 823 m/s when rounded, and 12.7 mm are half an inch. The < behind each expected
  // number makes sure that the number ends there and has no further decimals.
  const measured = { ...velocities(2700), ...group(12.7) };
  const shot = shootStep(ladder(['41', '42']), [[measured, measured]]);
  const points = toldPoints(runDevelopmentAnalysis(shot), shot.runs);
  const units = { ...createDefaultSettings(), velocityUnit, distanceUnit };
  for (const text of fast) expect(graph(points, 'velocity', units)).toContain(text);
  for (const text of small) expect(graph(points, 'group', units)).toContain(text);
});

test.each([
  ['another plan', { planId: 'other' }],
  ['another account', { accountId: 'other' }],
])('neither file takes a run of %s', async (_, scope) => {
  // Changes just the run, so it no longer fits the plan and profile beside it. Both exports have
  // to throw instead of mixing records of different owners or plans into one file.
  const foreign = { ...records, runs: [{ ...run, ...scope }] };
  expect(() => atOnce(createDevelopmentResultsCsv(foreign))).toThrow('CSV export inputs cross');
  expect(() => atOnce(createDevelopmentResultsXlsx(foreign))).toThrow('Results XLSX input crosses');
});

test('a workbook that was damaged on its way is refused', async () => {
  const { bytes, sheetNames } = atOnce(createDevelopmentResultsXlsx(records));
  expect(sheetNames).toHaveLength(6);
  // Works on a copy, because the undamaged bytes are needed again for the last check.
  const damaged = bytes.slice();
  // Flips a single bit and keeps the length, so the damage has to be found by the checksum.
  // Dropping the first byte below breaks the signature that a ZIP starts with, which is refused
  // with another message.
  damaged[500] = damaged[500]! ^ 1;
  await expect(validateDevelopmentResultsXlsx(damaged)).rejects.toThrow('failed CRC validation');
  await expect(validateDevelopmentResultsXlsx(bytes.slice(1))).rejects.toThrow('is not an OOXML ZIP');
});

test('a later capture takes the place of only what it recorded itself', () => {
  const earlier = captureOf('b', { groupSizeMm: 14, summaryAverageVelocityFps: 2700 });
  // NaN is not a measurement, so this capture is effective for its group in millimetres alone. The
  // average velocity of the earlier one stays effective, since the later one recorded none.
  const later = captureOf('c', { groupSizeMm: 12, groupSizeMoa: Number.NaN });
  // The later capture is handed over first here, and last in the call below.
  const states = developmentCaptureMetricStates([later, earlier]);
  expect(states.b).toMatchObject({ groupSizeMm: 'superseded_retained', summarySdFps: 'not_recorded' });
  expect(effectiveDevelopmentCaptureFields(states.b!)).toEqual(['summaryAverageVelocityFps']);
  expect(effectiveDevelopmentCaptureFields(states.c!)).toEqual(['groupSizeMm']);
  // The newest capture has no values of its own, and nothing is measured at the point either. The
  // old group size is then expected as superseded, although no later capture put another in its
  // place.
  const emptied = developmentCaptureMetricStates([earlier, captureOf('d')], NOTHING_MEASURED);
  expect(emptied.b).toMatchObject({ groupSizeMm: 'superseded_retained', summarySdFps: 'not_recorded' });
});

test('there is something to export once something was measured', () => {
  const runWith = (measured: object) => ({ ...planned, results: [{ ...first!, ...measured }] });
  expect(developmentResultsExportAvailability([]).reason).toMatch(/^Create and open a run/);
  // One coordinate without the other gives no centre, and a deviation alone isn't enough either.
  // With both coordinates there is a result, even where one of them is 0.
  const deviation = runWith({ centroidXmm: 1, summarySdFps: 5 });
  expect(developmentResultsExportAvailability([deviation]).reason).toMatch(/^No measured result/);
  const centre = runWith({ centroidXmm: 1, centroidYmm: 0 });
  expect(developmentResultsExportAvailability([centre]).available).toBe(true);
  // Counts results and not runs or shots: each of the two runs has one point with velocities,
  // which makes 2.
  expect(developmentResultsExportAvailability([run, run])).toMatchObject({
    available: true,
    recordedResultCount: 2,
    reason: '',
  });
});

// Everything but plain letters and digits becomes a single hyphen, with none left at the ends, so
// the accented letters of the second title vanish. A title with nothing left is called plan. The
// last one would have 61 characters and is cut to 60, after the ends were trimmed, which is why
// its hyphen stays.
test.each([
  ['Charge ladder, 41.0 to 43.0 gr', 'charge-ladder-41-0-to-43-0-gr'],
  ['Été 2', 't-2'],
  ['!?', 'plan'],
  [`${'a'.repeat(59)} b`, `${'a'.repeat(59)}-`],
])('the report of %j has a name that every system takes', (title, slug) => {
  const name = reportFileName('plan', { ...ready, plan: { ...ready.plan, title } }, 'pdf');
  expect(name).toBe(`tallowvane-load-development-plan-${slug}-r2.pdf`);
});
