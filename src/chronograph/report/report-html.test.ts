/*
 * Builds whole reports from fixture models and checks the HTML as text and as laid out by a press,
 * whose list of cut-off content must stay empty. The press is started once and shared by the
 * tests, while each test makes its own models. Between them the cases cover long tables, short
 * sections that share a page, chosen units, imports without the newer members, and escaping.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createDefaultSettings } from '../../document/settings';
import { startPress } from '../../paper/testing/press';
import type { ChronographCalibrationEvent } from '../session/evidence-session';
import { seriesReport } from '../testing/report-fixture';
import { createLabradarReportHtml } from './report-html';
import type { LabradarReportModel } from './report-model';

let press: Awaited<ReturnType<typeof startPress>>;
beforeAll(async () => {
  press = await startPress();
});
// If the start fails, the variable is still undefined; the optional call keeps that failure from
// being followed by a second one here.
afterAll(() => press?.close());

/**
 * Gives the main heading of each page in order. What stands before the first page is dropped, and
 * a page without an h1 throws. Sections that joined another page have an h2 and don't show up
 * here.
 */
const pagesOf = (html: string) =>
  html
    .split('<section class="page">')
    .slice(1)
    .map((page) => /<h1>(.*?)<\/h1>/.exec(page)![1]!);

const side = { metric: 'apparent_g7' as const, value: 0.2431, unit: 'G7', versionId: 'chrono-profile-1' };
/**
 * Forty events that differ only in id and sequence, with an actor and digests long enough to
 * strain the width of the audit table.
 */
const applied = Array.from({ length: 40 }, (_, i): ChronographCalibrationEvent => {
  const id = `chrono-calibration-apply-${i}`;
  return {
    id,
    sequence: i + 1,
    type: 'applied',
    sessionId: 'chrono-1',
    loadId: 'load-1',
    from: side,
    to: { ...side, value: 0.25 },
    at: '2026-05-01T10:00:00.000Z',
    actorId: 'somebody.with.a.long.name@example.org',
    reason: 'User explicitly applied the qualified private apparent G7.',
    revertsEventId: '',
    sourceEvidence: { parsedModelSha256: 'ab'.repeat(32), fitEvidenceId: 'g7-fit-1' },
    recordFingerprint: 'cd'.repeat(32),
  };
});

test.each([
  ['a short series', seriesReport(3)],
  [
    'a long one with long names and a long history',
    seriesReport(45, {
      sourceFileName: `${'The season with the new barrel/'.repeat(6)}series.zip`,
      reportNotes: ['A long note. '.repeat(800)],
      calibrationEvents: applied,
      context: { rifleName: "My grandfather's rifle, rebarrelled in spring", loadName: 'W'.repeat(100) },
    }),
  ],
])('prints every row of %s', async (_, model: LabradarReportModel) => {
  // The long case strains several limits at once: 45 rounds where a page takes 16, and a note of
  // 800 x 13 = 10,400 letters where one list item takes 4000.
  const html = createLabradarReportHtml(model);
  expect(await press.cutOff(html)).toEqual([]);
  // Splitting at a text yields one piece more than it has occurrences. Each track digest has to
  // come out as exactly 1: neither lost at a page break nor printed twice.
  const count = (text: string) => html.split(text).length - 1;
  const { shots, rawTraceRows } = model.completeImport!;
  for (const { trackSourceSha256 } of shots) expect(count(trackSourceSha256!)).toBe(1);
  for (const { tracePointIndex, timeSeconds, distanceM } of rawTraceRows) {
    // Going through Number drops trailing zeros, as the report does: 0.100000 is looked for as
    // 0.1.
    const cells = [tracePointIndex, Number(timeSeconds.toFixed(6)), Number(distanceM!.toFixed(3))];
    expect(html).toContain(cells.map((cell) => `<td>${cell}</td>`).join(''));
  }
  for (const { residualFps, measuredVelocityFps } of model.fitEvidence!.result.residuals) {
    expect(html).toContain(`<td>${Number(residualFps.toFixed(3))}</td>`);
    expect(html).toContain(`<td>${Number(measuredVelocityFps.toFixed(3))}</td>`);
  }
  for (const { sequence } of model.calibrationEvents)
    expect(html).toContain(`<td>${sequence}</td><td>applied</td>`);
});

test('beneath each velocity stands that of the chosen unit', async () => {
  const units = { ...createDefaultSettings(), velocityUnit: 'mps' } as const;
  const html = createLabradarReportHtml(seriesReport(45), units);
  expect(await press.cutOff(html)).toEqual([]);
  // 2700 fps x 0.3048 = 822.96, printed as 823. The stored value stays in front, and the chosen
  // unit stands small beneath it.
  expect(html).toContain('<td>2700 <b>R</b><small>823\u00a0m/s</small></td>');
  expect(html).toMatch(/<td>\d+(\.\d)? <b>I<\/b><small>8\d\d(\.\d)?\u00a0m\/s\n8-31m<\/small><\/td>/);
});

test('divides long tables among pages and counts them', () => {
  // 17 rounds are one more than the 16 a page takes, so both groups of distances need two pages.
  // Those pages repeat their title without a count, unlike the source manifest and the trace.
  const titles = pagesOf(createLabradarReportHtml(seriesReport(17, { fitResult: null })));
  expect(titles).toEqual([
    'SESSION SUMMARY',
    'PER-ROUND VELOCITY TABLE / V0-V70',
    'PER-ROUND VELOCITY TABLE / V0-V70',
    'PER-ROUND VELOCITY TABLE / V80-V90',
    'PER-ROUND VELOCITY TABLE / V80-V90',
    'VELOCITY VS DISTANCE',
    'PER-DISTANCE STATISTICS',
    'SOURCE MANIFEST 1 / 2',
    'SOURCE MANIFEST 2 / 2',
    'PARSER NOTES AND WARNINGS',
    'RAW TRACK TRACE 1 / 2',
    'RAW TRACK TRACE 2 / 2',
  ]);
});

test('short sections share a page, and none of them is cut off', async () => {
  const html = createLabradarReportHtml(
    seriesReport(3, { fitResult: null, calibrationEvents: applied.slice(0, 2) }),
  );
  // The sections looked for below have no h1 of their own: they stand under an h2 on a page that
  // another section began.
  expect(pagesOf(html).slice(-2)).toEqual(['PER-DISTANCE STATISTICS', 'PARSER NOTES AND WARNINGS']);
  for (const title of [
    'SOURCE MANIFEST 1 / 1',
    'CALIBRATION APPLY / REVERT AUDIT',
    'RAW TRACK TRACE 1 / 1',
  ]) {
    expect(html).toContain(`<h2>${title}</h2>`);
  }
  expect(await press.cutOff(html)).toEqual([]);
});

test('what there is nothing to tell of shares a page, and no report of an applied value is called record only', () => {
  // Without a fit result the fit sections are empty too, unless a case brings its own changes.
  const report = (changes: Parameters<typeof seriesReport>[1]) =>
    createLabradarReportHtml(seriesReport(3, { fitResult: null, ...changes }));
  const html = report({});
  // The first page with that list has to hold all four sentences, which shows that the empty
  // sections weren't spread over several pages.
  const [page] = html.split('<section class="page">').filter((each) => each.includes('Nothing recorded'));
  for (const text of [
    'No retained fit residuals.',
    'No apparent-G7 evidence is attached.',
    'No Range Day evidence links.',
    'No Apply/Revert event.',
  ]) {
    expect(page).toContain(text);
  }
  expect(html).toContain('<b>RECORD ONLY</b>');
  const [apply] = applied;
  const inForce = report({ calibrationEvents: [apply!] });
  expect(inForce).toContain('<b>APPARENT G7 APPLIED</b>');
  expect(inForce).not.toContain('<b>RECORD ONLY</b>');
  // A revert names the event it cancels. With its only applied event cancelled the session counts
  // as record only again, though both events stay in the history.
  const reverted = { ...apply!, id: 'revert', type: 'reverted' as const, revertsEventId: apply!.id };
  expect(report({ calibrationEvents: [apply!, reverted] })).toContain('<b>RECORD ONLY</b>');
});

test('an import of an older release still gives a whole report', () => {
  const { importData } = seriesReport(2);
  // Taking these members out leaves an import that doesn't count as complete, so the report has to
  // manage with what the rounds themselves say. The only velocity column left is that at 0 m,
  // hence the title V0-V0.
  const { shots, distanceColumnsM, parserManifest, ...older } = importData;
  const legacyShots = shots.map(({ distanceVelocities, ...shot }) => shot);
  const html = createLabradarReportHtml(
    seriesReport(2, { importData: { ...older, shots: legacyShots }, fitResult: null, reportNotes: [] }),
  );
  for (const text of [
    'Legacy / unavailable',
    'Unavailable - re-import originals',
    'Legacy record: re-import originals to generate audited distance statistics.',
    'Legacy structured record retained.',
    'PER-ROUND VELOCITY TABLE / V0-V0',
    'RAW TRACK TRACE 1 / 1',
  ]) {
    expect(html).toContain(text);
  }
  // With neither notes nor warnings the page of empty sections goes by another title.
  expect(pagesOf(html)).not.toContain('PARSER NOTES AND WARNINGS');
});

test('says of each velocity whether the outliers count in it', () => {
  const html = createLabradarReportHtml(seriesReport(3, { extremeSpreadFps: 2 }));
  // The spread is the one passed in, while the maximum is taken from all rounds. The words behind
  // each number keep the two from being read as contradicting each other.
  expect(html).toContain('<dt>Extreme spread</dt><dd>2 fps, accepted rounds</dd>');
  expect(html).toContain('<dt>Maximum</dt><dd>2702 fps, all rounds</dd>');
});

test('escapes what the file and the records say', () => {
  const html = createLabradarReportHtml(
    seriesReport(1, { sourceFileName: '<img src=x onerror=alert(1)>.zip', context: { loadName: 'A & B' } }),
  );
  expect(html).not.toContain('<img');
  expect(html).toContain('A &amp; B');
});
