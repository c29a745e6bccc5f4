import { expect, test } from 'vitest';
import { createDefaultSettings } from '../../document/settings';
import { seriesReport } from '../testing/report-fixture';
import { workbookSheets } from './workbook-sheets';

const sheetOf = (model: Parameters<typeof workbookSheets>[0], name: string) =>
  workbookSheets(model).find((sheet) => sheet.name === name)!;

test('holds the whole report in ten sheets', () => {
  const model = seriesReport(4);
  const sheets = workbookSheets(model);
  expect(sheets.map(({ name, rows, chart }) => [name, rows.length, chart?.anchorColumn])).toEqual([
    ['Summary', 40 + model.reportNotes.length, undefined],
    ['Physical rounds', 5, undefined],
    ['Distance statistics', 11, undefined],
    ['Raw trace', 21, undefined],
    ['Velocity graph', 11, 9],
    ['Fit evidence', 19 + 4 + 20, undefined],
    ['Residual graph', 21, 7],
    ['Source manifest', 6, undefined],
    ['Range Day links', 1, undefined],
    ['Calibration audit', 1, undefined],
  ]);
  const { headerRows, rows } = sheetOf(model, 'Fit evidence');
  expect(headerRows).toEqual([15, 21, 43]);
  expect(headerRows!.map((row) => rows[row - 1]![0])).toEqual([
    'Physical round',
    'Physical round',
    'Blocker code',
  ]);
});

test('who reads metres per second finds them behind the columns and beneath the facts that are in fps', () => {
  const model = seriesReport(2, { meanFps: 2700.5 });
  const units = { ...createDefaultSettings(), velocityUnit: 'mps' } as const;
  const [stored, chosen] = [workbookSheets(model), workbookSheets(model, undefined, units)];
  const [summary, rounds] = chosen;
  const mean = summary!.rows.findIndex(([label]) => label === 'Mean V0 (fps)');
  expect(summary!.rows.slice(mean, mean + 2)).toEqual([
    ['Mean V0 (fps)', 2700.5],
    ['Mean V0 (m/s)', 823.1],
  ]);
  const own = stored[1]!.rows[0]!.length;
  expect(rounds!.rows.map((row) => row.slice(0, own))).toEqual(stored[1]!.rows);
  expect(rounds!.rows.map((row) => row[own])).toEqual(['V0 (m/s)', 823, 823.3]);
  // Their charts and headings count rows and columns.
  for (const at of [4, 5, 6]) expect(chosen[at]).toEqual(stored[at]);
});

test('the charts read the columns in which their numbers stand', () => {
  const model = seriesReport(2);
  const velocity = sheetOf(model, 'Velocity graph');
  expect(velocity.rows[0]).toEqual(['Distance (m)', 'Mean (fps)', 'N', '0001:0001', '0001:0002']);
  const ranges = [...velocity.chart!.xml.matchAll(/<c:f>(.*?)<\/c:f>/g)].map(
    ([, range]) => range!.split('!')[1],
  );
  expect(ranges).toEqual([
    '$A$2:$A$11',
    '$B$2:$B$11',
    '$A$2:$A$11',
    '$D$2:$D$11',
    '$A$2:$A$11',
    '$E$2:$E$11',
  ]);
  const residuals = sheetOf(seriesReport(2, { fitResult: null }), 'Residual graph');
  expect(residuals.rows).toHaveLength(1);
  expect(residuals.chart!.xml).toContain('$B$2:$B$2');
});

test('says how each muzzle velocity was reviewed, and where each velocity comes from', () => {
  const model = seriesReport(3, {
    acceptedVelocitiesFps: [2700, 2701],
    rejectedVelocitiesFps: [2701],
  });
  const [header, ...rounds] = sheetOf(model, 'Physical rounds').rows;
  const cells = (name: string) => rounds.map((row) => row[header!.indexOf(name)]);
  expect(cells('V0 review status')).toEqual(['accepted', 'rejected outlier', 'not classified']);
  expect(cells('V10 source')[0]).toBe('trace_interpolated 8-31 m');
  expect(cells('V0 source')[0]).toBe('report_v0');
});

test('an import of an older release keeps what it has', () => {
  const { shots, parserManifest, ...older } = seriesReport(1).importData;
  const model = seriesReport(1, { importData: { ...older, shots }, fitResult: null });
  expect(sheetOf(model, 'Distance statistics').rows).toHaveLength(1);
  expect(sheetOf(model, 'Source manifest').rows[1]).toEqual([
    '',
    'legacy',
    'series.zip',
    '',
    '',
    '',
    '',
    'Unavailable - re-import originals',
  ]);
  expect(sheetOf(model, 'Raw trace').rows[1]!.slice(0, 2)).toEqual(['0001:0001', 0]);
  expect(sheetOf(model, 'Fit evidence').headerRows).toEqual([15, 17, 19]);
});
