/*
 * Checks the handwritten result sheet from entry to export. One blank sheet of a three-point run
 * is the base, and a helper changes its first row or its head to make each case. The cases show
 * which texts are accepted as typed, which message each kind of mistake gets, how saved sheets are
 * read back in order, and what the exported table looks like.
 */
import { expect, test } from 'vitest';
import { createReadyPlan, createRun } from '../model/testing/plan-fixture';
import {
  blankManualResultRecord,
  createManualResultEvidence,
  type ManualResultRecord,
  type ManualResultRow,
  manualResultCsv,
  manualResultHistory,
  readManualResultRecord,
  validateManualResultRecord,
} from './manual-record';

const plan = createReadyPlan();
const run = createRun(plan);
const blank = blankManualResultRecord(run);

/**
 * Changes go into the first row, the one of point-1; the other rows stay blank and valid, so a
 * refusal comes from the change itself.
 */
const written = (
  row: Partial<ManualResultRow>,
  record: Partial<ManualResultRecord> = {},
): ManualResultRecord => ({
  ...blank,
  ...record,
  rows: blank.rows.map((each, i) => (i === 0 ? { ...each, ...row } : each)),
});

test.each([
  [{ shotCount: '0', groupSize: '1,5' }, {}],
  [{ shotCount: ' 5 ', groupSize: '12.25', measurementUnit: 'MOA' as const }, { shootingDate: '2028-02-29' }],
])('takes a sheet as it was written: %j', (row, record) => {
  expect(() => validateManualResultRecord(written(row, record), run)).not.toThrow();
});

const SIZE = 'Recorded group size must be a non-negative number, or blank.';

// The first fault decides the message, so each sheet here has a single fault. Dropping a row fails
// on the number of rows, while renaming the first row to point-2 keeps the number right and fails
// at the second row, where point-2 is already taken.
test.each<[ManualResultRecord, string]>([
  [written({}, { version: 2 as never }), 'Manual record metadata is invalid.'],
  [written({}, { shootingDate: '2026-02-30' }), 'Use a valid shooting date'],
  [{ ...blank, rows: blank.rows.slice(1) }, 'must retain every point in this exact run'],
  [written({ testPointId: 'point-2' }), 'refers to an unknown or repeated test point'],
  [written({ notes: 7 as never }), 'Manual values must retain their entered text.'],
  [written({ measurementUnit: 'moa' as never }), 'Choose a supported recorded unit.'],
  [written({ shotCount: '4.5' }), 'Recorded shot count must be a whole number, or blank.'],
  ...['-3', '1.', '.5', '12 mm'].map(
    (groupSize) => [written({ groupSize }), SIZE] satisfies [ManualResultRecord, string],
  ),
])('refuses a sheet with %#', (record, message) => {
  expect(() => validateManualResultRecord(record, run)).toThrow(message);
});

test('the history holds what fits the run, the newest first', () => {
  const [older, newer] = ['2026-08-21T12:00:00.000Z', '2026-08-21T13:00:00.000Z'].map((time) =>
    createManualResultEvidence(run, blank, time),
  );
  // Its scope and time are those of a good record, but without rows it doesn't cover the run's
  // points, so the history skips it instead of failing.
  const misfit = { ...newer!, id: 'x', payload: { ...blank, rows: [] } };
  const history = manualResultHistory([older!, misfit, newer!], run);
  expect(history.map(({ evidence }) => evidence)).toEqual([newer, older]);
  // Another run of the same plan has the same points, yet the record isn't read for it.
  expect(readManualResultRecord(newer!, createRun(plan))).toBeNull();
});

test('the table opens in a spreadsheet as it was written, and nothing in it is worked out', () => {
  const record = written(
    { label: 'Point 1 · 44 gr', shotCount: '0', velocities: '2700\n2710', notes: ' =1+1' },
    { title: 'Day "one"' },
  );
  const names = new Map([['point-1', '41 gr']]);
  const lines = manualResultCsv(run, record, { id: 'record-1', createdAt: run.createdAt }, names).split(
    '\r\n',
  );
  // One header and three points. The line break inside the velocities is a bare \n, so splitting
  // at \r\n keeps that row whole.
  expect(lines).toHaveLength(4);
  expect(lines[0]).toMatch(/^\uFEFF"Record ID","Recorded at",/);
  // Quotes in the title are doubled, and the note that would start a formula after its blank gets
  // an apostrophe in front. The user's label says 44 gr while the last column keeps the planned 41
  // gr.
  expect(lines[1]).toContain(
    `"${run.id}","Day ""one""","","","point-1","Point 1 · 44 gr","0","","mm","2700\n2710","fps","","' =1+1","41 gr"`,
  );
});
