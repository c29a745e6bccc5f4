/*
 * Times reading a LabRadar series, fitting its drag, making reports from it, and reading and
 * writing a document with 30 saved series. The series is parsed and fitted once at load, so the
 * report cases start from finished results. The two document cases prepare their data in their
 * first run and keep it for the later ones.
 */
import { exampleLoad, exampleRifle } from '../../src/ballistics/testing/firing-solution-examples';
import { fitLabradarApparentG7 } from '../../src/chronograph/labradar/g7-evidence';
import { parseLabradarEntries } from '../../src/chronograph/labradar/parse-labradar';
import { createLabradarReportHtml } from '../../src/chronograph/report/report-html';
import { createLabradarReportModel } from '../../src/chronograph/report/report-model';
import { createLabradarReportXlsxBytes } from '../../src/chronograph/report/report-workbook';
import { labradarAnalysis } from '../../src/chronograph/session-analysis';
import { SERIES_ATMOSPHERE, tracedSeries, tracedSessions } from '../../src/chronograph/testing/traced-series';
import { createDefaultData } from '../../src/document/defaults';
import type { LocalData } from '../../src/document/local-data';
import { normalizePersonalItemData } from '../../src/document/normalize';
import { longJson } from '../../src/shared/long-json';
import type { BenchCase } from '../harness';

const files = tracedSeries();
const atmosphere = SERIES_ATMOSPHERE;
const importData = parseLabradarEntries(files);
const fitResult = fitLabradarApparentG7({ importData, atmosphere });

/** Every run has its own name, so that no run finds the digest of another. */
let session = 0;
/**
 * The session analysis is made anew here, so each report case includes its cost, but not that of
 * the parse or the fit.
 */
function newReport() {
  session += 1;
  return createLabradarReportModel({
    id: `labradar-report-${session}`,
    sourceFileName: 'series.zip',
    capturedAt: '2026-05-01',
    createdAt: '2026-05-01T10:00:00.000Z',
    importData,
    ...labradarAnalysis(importData),
    fitResult,
  });
}

/** A document with so many saved series, as the phone's storage gives it back. */
function savedSeries(count: number): string {
  const loads = Array.from({ length: count }, (_, i) => ({ ...exampleLoad, id: `load-${i}` }));
  // The sessions are traced from a document that already holds the loads, so it is normalized once
  // before they are added and once after.
  const document = normalizePersonalItemData({ ...createDefaultData(), rifles: [exampleRifle], loads });
  const chronographSessions = tracedSessions(
    document,
    loads.map(({ id }) => id),
  );
  return longJson(normalizePersonalItemData({ ...document, chronographSessions }));
}

const read = (text: string): LocalData => normalizePersonalItemData(JSON.parse(text));

function readingCase(): BenchCase {
  let text: string | undefined;
  return {
    name: 'the record with 30 saved series read at the start',
    run: () => {
      // The first run also builds the text; later ones time parsing and normalizing.
      text ??= savedSeries(30);
      return read(text);
    },
  };
}

/** What a confirmed save writes when a session was added to many. */
function writingCase(): BenchCase {
  let document: LocalData | undefined;
  return {
    name: 'the record with 30 saved series written after one more',
    run: () => {
      document ??= read(savedSeries(30));
      // Each run writes the record twice: as it stood, and again after the change.
      longJson(document);
      const [first, ...others] = document.chronographSessions;
      // The copied first session is a new object with the same content, while the others are
      // passed on as the same objects; the number of sessions stays the same.
      document = normalizePersonalItemData({ ...document, chronographSessions: [{ ...first! }, ...others] });
      return longJson(document);
    },
  };
}

const series = '20 rounds x 60 points';
/**
 * The card and digest cases differ only in reading reportModelSha256, so the gap between them is
 * the cost of that property.
 */
export const cases: BenchCase[] = [
  { name: `LabRadar series read, ${series}`, run: () => parseLabradarEntries(files) },
  { name: `LabRadar drag fit, ${series}`, run: () => fitLabradarApparentG7({ importData, atmosphere }) },
  { name: 'LabRadar report for a card', run: newReport },
  { name: 'LabRadar report with its digest', run: () => newReport().reportModelSha256 },
  { name: 'LabRadar report as pages', run: () => createLabradarReportHtml(newReport()) },
  { name: 'LabRadar report as a workbook', run: () => createLabradarReportXlsxBytes(newReport()) },
  readingCase(),
  writingCase(),
];
