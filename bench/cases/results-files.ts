/*
 * Measures the making of the three results files from one revision with 6,000 shots: a CSV table,
 * a workbook and an HTML report. All start from the same records, which are built once when the
 * module loads.
 */
import { createDevelopmentReportModel } from '../../src/load-development/documents/reports/report-model';
import { createDevelopmentResultsCsv } from '../../src/load-development/documents/reports/results-csv';
import { createDevelopmentResultsHtml } from '../../src/load-development/documents/reports/results-document';
import { createDevelopmentResultsXlsx } from '../../src/load-development/documents/reports/results-workbook';
import { fullRevision } from '../../src/load-development/documents/reports/testing/full-revision';
import { atOnce } from '../../src/shared/in-turns';
import type { BenchCase } from '../harness';

/** Twenty runs of thirty points with ten shots each. */
const records = fullRevision(10);

export const cases: BenchCase[] = [
  { name: 'results files: 6,000 shots as a table', run: () => atOnce(createDevelopmentResultsCsv(records)) },
  {
    name: 'results files: 6,000 shots as a workbook, opened again',
    run: () => atOnce(createDevelopmentResultsXlsx(records)),
  },
  {
    name: 'results files: the report of 6,000 shots',
    // The report model is made anew within the run, so the time covers both the model and the HTML
    // written from it.
    run: () =>
      createDevelopmentResultsHtml(
        atOnce(createDevelopmentReportModel({ ...records, reportKind: 'results' })),
      ),
  },
];
