/*
 * Generates a dense Labradar series and takes it through parsing, analysis, fitting and saving, to
 * give tests the sessions that an import would leave. The series is calculated without chance, so
 * the two calls of `tracedSeries` below describe the same rounds.
 */
import type { LocalData } from '../../document/local-data';
import type { InputFile } from '../export-table';
import { saveImport } from '../import/save-import';
import { fitLabradarApparentG7 } from '../labradar/g7-evidence';
import { parseLabradarEntries } from '../labradar/parse-labradar';
import type { EvidenceSession } from '../session/evidence-session';
import { labradarAnalysis } from '../session-analysis';
import { sessionFacts } from '../session-facts';
import { reportFile, trackFile } from './labradar-exports';

export const SERIES_ATMOSPHERE = {
  temperatureC: 24,
  pressureHpa: 900,
  humidityPct: 17,
  shotAngleDeg: 0,
  windSpeedKmh: 0,
};

/** A series as the device writes it: a Track of each of 20 rounds, with a point for every metre and a half. */
export function tracedSeries(): InputFile[] {
  // Since 37 and 23 share no factor, the 20 speeds all differ; they lie from 2690 to 2712 fps and
  // begin 2690, 2704, 2695.
  const rounds = Array.from({ length: 20 }, (_, round) => 2690 + ((round * 37) % 23));
  const tracks = rounds.map((v0Fps, round) =>
    trackFile(
      round + 1,
      Array.from({ length: 60 }, (_, gate) => {
        // From 6 m to 94.5 m.
        const distanceM = 6 + 1.5 * gate;
        // The last terms add an error from -4 to 4 fps: round 1 at gate 2 is 9 m out and has 2704
        // - 15.3 + 4 = 2692.7 fps.
        return [distanceM / 820, distanceM, v0Fps - 1.7 * distanceM + ((round * 7 + gate * 5) % 9) - 4];
      }),
    ),
  );
  return [reportFile(rounds.map((v0Fps) => [v0Fps])), ...tracks];
}

/** The session of that series for each of the loads, as the document keeps it. */
export function tracedSessions(
  document: LocalData,
  loadIds: readonly string[],
  at = '2026-05-01T10:00:00.000Z',
): EvidenceSession[] {
  const fileName = 'series.zip';
  const labradarImport = parseLabradarEntries(tracedSeries());
  const draft = {
    source: 'labradar' as const,
    fileName,
    importedAt: at,
    labradarImport,
    facts: sessionFacts(tracedSeries()),
    analysis: labradarAnalysis(labradarImport),
    apparentG7Fit: fitLabradarApparentG7({ importData: labradarImport, atmosphere: SERIES_ATMOSPHERE }),
    apparentG7Atmosphere: SERIES_ATMOSPHERE,
    leftOut: [],
  };
  // Each save is handed the same document and only its session is kept, so the caller has to put
  // the sessions into a document.
  return loadIds.map((targetLoadId) => {
    const saved = saveImport(document, { ...draft, targetLoadId }, 'record_only', { actorId: 'owner', at });
    // A refused save stops the test here with its reason, instead of passing on a missing session.
    if (saved.refusal) throw new Error(saved.refusal.message);
    return saved.session;
  });
}
