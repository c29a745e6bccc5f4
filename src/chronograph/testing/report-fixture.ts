/*
 * Makes a finished Labradar report model out of invented rounds, by way of the real parser,
 * analysis and G7 fit. The numbers follow from the round and gate indexes alone, so each run gives
 * the same report.
 */
import { fitLabradarApparentG7 } from '../labradar/g7-evidence';
import { parseLabradarEntries } from '../labradar/parse-labradar';
import { createLabradarReportModel, type LabradarReportInput } from '../report/report-model';
import { labradarAnalysis } from '../session-analysis';
import { reportFile, trackFile } from './labradar-exports';

const atmosphere = { temperatureC: 24, pressureHpa: 900, humidityPct: 17, shotAngleDeg: 0, windSpeedKmh: 0 };

/** The report of a series in which every round lost its speed a little differently. */
export function seriesReport(roundCount: number, changes: Partial<LabradarReportInput> = {}) {
  // Speeds repeat after seven rounds, from 2700 to 2706 fps.
  const rounds = Array.from({ length: roundCount }, (_, i) => 2700 + (i % 7));
  const importData = parseLabradarEntries([
    reportFile(rounds.map((v0Fps) => [v0Fps])),
    ...rounds.map((v0Fps, round) =>
      trackFile(
        round + 1,
        [8, 31, 54, 77, 93].map((distanceM, gate) => {
          // Runs from -4 to 4 fps. Round 0 at gate 1 gets 5 - 4 = 1, so at 31 m it has 2700 - 52.7
          // + 1 = 2648.3 fps.
          const errorFps = ((round * 7 + gate * 5) % 9) - 4;
          return [distanceM / 820, distanceM, v0Fps - 1.7 * distanceM + errorFps];
        }),
      ),
    ),
  ]);
  const { report, ...analysis } = labradarAnalysis(importData);
  // `changes` comes last and recalculates nothing: another `importData` still meets the analysis
  // and fit of the generated rounds.
  return createLabradarReportModel({
    id: 'labradar-report-1',
    sessionId: 'chrono-1',
    sourceFileName: 'series.zip',
    capturedAt: '2026-05-01',
    createdAt: '2026-05-01T10:00:00.000Z',
    importData,
    ...analysis,
    reportNotes: report,
    fitResult: fitLabradarApparentG7({ importData, atmosphere }),
    ...changes,
  });
}
