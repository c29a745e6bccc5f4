/*
 * Checks that tables written by the app are recognised when they come back through the intake.
 * Each test exports real text with the app's own writer and reads it with `read`, so a renamed
 * column on either side shows up here. The run has 41 and 41.5 gr with two and three shots, and
 * the variants take shots away, change one, or ask another run.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../shared/in-turns';
import { blankManualResultRecord, manualResultCsv } from '../capture/manual-record';
import { createDevelopmentResultsCsv } from '../documents/reports/results-csv';
import type { DevelopmentRun } from '../model/records/run-types';
import { createReadyPlan, createRun, ladder } from '../model/testing/plan-fixture';
import { velocities } from '../model/testing/shot-step';
import { createBuiltInDevelopmentIntakeProposal } from './range-file';

const plan = createReadyPlan([ladder(['41', '41.5'])]);
const planned = createRun(plan);
const [first, second] = planned.results;
const run = {
  ...planned,
  results: [
    { ...first!, ...velocities(2700, 2710) },
    { ...second!, ...velocities(2731, 2735, 2733), groupSizeMm: 11 },
  ],
};

/**
 * Goes through the general entry for files, not `ownTableIntake` directly, so that recognising the
 * table is tested too.
 */
function read(text: string, into: DevelopmentRun) {
  const bytes = new TextEncoder().encode(text);
  const source = {
    uri: 'file:///own',
    fileName: 'own.csv',
    mimeType: 'text/csv',
    byteLength: bytes.length,
    sha256: 'ab',
    bytes,
  };
  const { rows, quarantine } = createBuiltInDevelopmentIntakeProposal({ run: into, source });
  return {
    rows: rows.map(({ testPointId, proposed, warnings }) => ({ testPointId, ...proposed, warnings })),
    reasons: quarantine.map(({ reason }) => reason),
  };
}

test('the results that the app has exported are known again, and only what a run lacks is proposed', () => {
  const { profile, plan: own, revision } = plan;
  const records = { profile, plan: own, revision, runs: [run], analyses: [], dispositions: [] };
  const { text } = atOnce(createDevelopmentResultsCsv(records));
  expect(read(text, run)).toEqual({
    rows: [],
    reasons: [
      expect.stringMatching(/^TallowVane wrote this table itself, and the run holds its 5 shots already/),
    ],
  });
  // One velocity differs while its shot id stays the same, so it counts as changed and not as a
  // new shot.
  expect(read(text.replace(',2735,', ',2755,'), run)).toEqual({
    rows: [],
    reasons: [expect.stringMatching(/^This table gives another velocity for 1 shot of this run/)],
  });
  // Another phone has more.
  const shorter = { ...run, results: [run.results[0]!, second!] };
  // The three shots are missing here, but the size of 11 mm isn't proposed: within the same run
  // only shots are taken.
  const point = { testPointId: second!.testPointId, velocitiesFps: [2731, 2735, 2733] };
  expect(read(text, shorter).rows).toMatchObject([{ ...point, groupSizeMm: null, warnings: [] }]);
  // Here 41.5 gr comes first, so ids and charges no longer agree. The point has to be found by its
  // charge, and the size comes along because the run is another.
  const another = createRun(createReadyPlan([ladder(['41.5', '42'])]));
  expect(read(text, another).rows).toMatchObject([
    {
      ...{ testPointId: another.results[0]!.testPointId, velocitiesFps: [2731, 2735, 2733], groupSizeMm: 11 },
      warnings: [expect.stringContaining('of another run')],
    },
  ]);
  // Its first test point has the id that 41 gr has in the table.
  expect(read(text, another).reasons).toEqual([
    expect.stringMatching(/no test point like “41 gr”, .* 2 shots/),
  ]);
});

test('a sheet that was filled in by hand can be taken over as it was entered', () => {
  const blank = blankManualResultRecord(run);
  const [low, high] = blank.rows;
  // Decimal commas and foreign units at once: 830.5 m/s / 0.3048 is 2724.738 fps, and 0.5 in ×
  // 25.4 is 12.7 mm.
  const metric = {
    velocities: '830,5 831',
    velocityUnit: 'm/s',
    groupSize: '0,5',
    measurementUnit: 'in',
  } as const;
  // The second row stays blank and must give neither a proposal nor a reason.
  const record = { ...blank, rows: [{ ...low!, ...metric, notes: 'High wind' }, high!] };
  const { rows, reasons } = read(
    manualResultCsv(run, record, { id: 'sheet-1', createdAt: run.createdAt }, new Map()),
    run,
  );
  expect(reasons).toEqual([]);
  expect(rows).toEqual([
    {
      testPointId: first!.testPointId,
      velocitiesFps: [2724.738, 2726.378],
      groupSizeMm: 12.7,
      groupSizeMoa: null,
      notes: 'High wind',
      warnings: [],
    },
  ]);
});
