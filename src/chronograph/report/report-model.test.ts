/*
 * Checks the model behind the report: what it says may be applied, what its digest depends on, and
 * when a session gets a new report. The first tests use fixture models with single members
 * replaced. The last two take a file through the import tab and save it, so that they work on a
 * session as the program itself stores it.
 */
import { expect, test } from 'vitest';
import { withoutTraceRows } from '../labradar/trace-rows';
import { importTab } from '../testing/import-tab';
import { seriesReport } from '../testing/report-fixture';
import { capturedText } from './report-facts';
import { labradarReportModelFromSession } from './report-model';

/**
 * Expected for both metrics at once: doubts about the source files bar the mean as well as the
 * fit.
 */
const UNVERIFIED = /parser\/source SHA-256 manifest is absent or incomplete/;
const complete = seriesReport(3);
const { importData, fitEvidence } = complete;
const manifest = importData.parserManifest!;
const fit = fitEvidence!.result;

// Each case has a name, the changes, and the expected reason for the mean V0 and for the apparent
// G7. A faulty manifest bars both, a missing velocity or mean only the first, and a missing or
// empty fit only the second. A mean of 0 counts as none.
test.each<[string, Parameters<typeof seriesReport>[1], RegExp, RegExp]>([
  ['a whole import with a qualified fit', {}, /^Eligible/, /^Eligible/],
  [
    'a source file too few',
    {
      importData: {
        ...importData,
        parserManifest: { ...manifest, sourceFiles: manifest.sourceFiles.slice(1) },
      },
    },
    UNVERIFIED,
    UNVERIFIED,
  ],
  [
    'a digest in capitals',
    {
      importData: {
        ...importData,
        parserManifest: { ...manifest, sourceSetSha256: manifest.sourceSetSha256.toUpperCase() },
      },
    },
    UNVERIFIED,
    UNVERIFIED,
  ],
  ['no accepted velocity', { acceptedVelocitiesFps: [] }, /no finite reviewed mean V0/, /^Eligible/],
  ['no mean', { meanFps: 0 }, /no finite reviewed mean V0/, /^Eligible/],
  ['no fit', { fitResult: null }, /^Eligible/, /absent, blocked, or has no retained residual/],
  ['a fit without residuals', { fitResult: { ...fit, residuals: [] } }, /^Eligible/, /absent, blocked/],
])('says what may be applied with %s', (_, changes, meanV0, apparentG7) => {
  const { calibrationEligibility } = seriesReport(3, changes);
  expect(calibrationEligibility.meanV0.reason).toMatch(meanV0);
  expect(calibrationEligibility.apparentG7.reason).toMatch(apparentG7);
});

test('its digest tells any other content apart', () => {
  const digest = complete.reportModelSha256;
  expect(digest).toMatch(/^[0-9a-f]{64}$/);
  expect(seriesReport(3).reportModelSha256).toBe(digest);
  expect(seriesReport(3, { context: { loadName: 'Renamed' } }).reportModelSha256).not.toBe(digest);
  // An empty name is stored as null, just like one that wasn't given, so the two can't be told
  // apart by the digest.
  expect(seriesReport(3, { context: { loadName: '' } }).reportModelSha256).toBe(digest);
  // The trace rows are put back before the digest is taken, so an import stored without them
  // yields the same one.
  expect(seriesReport(3, { importData: withoutTraceRows(importData) }).reportModelSha256).toBe(digest);
  const noted = { ...importData, warnings: ['Other'] };
  expect(seriesReport(3, { importData: noted }).reportModelSha256).not.toBe(digest);
});

test('a saved session keeps its report until something in it changes', async () => {
  const tab = importTab();
  await tab.choose('labradar-report.csv');
  await tab.importChronograph('labradar');
  tab.saveChronographImport();
  const [session] = tab.sessions();
  const report = labradarReportModelFromSession(session!, { loadName: 'Match load' });
  expect(report).toMatchObject({ id: `labradar-report-${session!.id}`, sessionId: session!.id });

  // Only the document's own time changes, and the session stays the same object. The report is
  // remembered by that object, hence toBe rather than toEqual.
  tab.documents.update((document) => ({ ...document, updatedAt: '2026-05-02T08:00:00.000Z' }));
  const [same] = tab.sessions();
  expect(labradarReportModelFromSession(same!, { loadName: 'Match load' })).toBe(report);
  expect(labradarReportModelFromSession(same!, { loadName: 'Renamed' })).not.toBe(report);
  // The source is checked before any report is looked up, so the structured import that is still
  // attached doesn't help.
  expect(() => labradarReportModelFromSession({ ...session!, source: 'garmin' })).toThrow(
    'This chronograph session does not contain structured LabRadar evidence.',
  );
});

test('tells what its owner has corrected: which rounds count, and when they were fired', async () => {
  const tab = importTab();
  await tab.choose('labradar-report.csv');
  await tab.importChronograph('labradar');
  tab.saveChronographImport();
  const [session] = tab.sessions();
  const { acceptedVelocitiesFps = [], rejectedVelocitiesFps = [] } = session!;
  const capturedAt = '2026-04-30 09:40';
  // One accepted velocity is dropped without adding it to the rejected ones. The report has to
  // find it as left out by itself, which is why one more is expected below.
  const corrected = {
    ...session!,
    acceptedVelocitiesFps: acceptedVelocitiesFps.slice(1),
    capturedAt,
    fieldTimes: { editedAt: capturedAt, others: capturedAt, fields: { capturedAt } },
  };
  const report = labradarReportModelFromSession(corrected);
  expect(report.rejectedVelocitiesFps).toHaveLength(rejectedVelocitiesFps.length + 1);
  // The uncorrected session must give another time, or the next line would prove nothing.
  expect(capturedText(labradarReportModelFromSession(session!))).not.toBe(capturedAt);
  expect(capturedText(report)).toBe(capturedAt);
});
