/*
 * Checks that a kept report follows a later choice of rounds. Small CSV and LabRadar inputs are
 * analysed, edited puts other counting rounds and their figures over the analysis while its old
 * report lines stay, and reportByNow must then rewrite or drop just the lines that no longer hold.
 */
import { expect, test } from 'vitest';
import { parseLabradarEntries } from './labradar/parse-labradar';
import { figuresOf } from './left-out';
import { reportByNow } from './report-lines';
import {
  analysisOf,
  type ChronographAnalysis,
  garminShotViewAnalysis,
  labradarAnalysis,
} from './session-analysis';
import { parseGarminShotViewCsv } from './shotview/parse-shotview';
import { reportFile } from './testing/labradar-exports';
import { analyseChronographCsv } from './velocity-csv';

/**
 * Four close rounds and one far off. All five give mean 2743.6, SD 87.5 and ES 200.
 */
const SPEEDS = [2700, 2703, 2706, 2709, 2900];
const csv = (header: string) => [header, ...SPEEDS.map((speed, i) => `${i + 1},${speed}`)].join('\n');

/** As the editor leaves it once these rounds count. */
const edited = (analysis: ChronographAnalysis, acceptedVelocitiesFps: number[]) => ({
  ...analysis,
  acceptedVelocitiesFps,
  ...figuresOf(acceptedVelocitiesFps),
});

test('a report tells the figures of the rounds that count by now', () => {
  const labradarImport = parseLabradarEntries([reportFile(SPEEDS.map((speed) => [speed]))]);
  const garminShotViewImport = parseGarminShotViewCsv({ fileName: '', text: csv('#,Speed (FPS)') });
  const labradar = { labradarImport, analysis: labradarAnalysis(labradarImport) };
  const garmin = { garminShotViewImport, analysis: garminShotViewAnalysis(garminShotViewImport) };

  // The LabRadar analysis leaves 2900 out by itself, so the empty leftOut below also tests a round
  // that is counted again.
  expect(labradar.analysis.rejectedVelocitiesFps).toEqual([2900]);
  for (const imported of [labradar, garmin]) {
    for (const leftOut of [[], [4], [1, 2, 3, 4]]) {
      const counting = SPEEDS.filter((_, place) => !leftOut.includes(place));
      // The old report brought up to date must equal the one a fresh analysis writes with the same
      // places left out, down to a single counting round.
      expect(reportByNow(edited(imported.analysis, counting))).toEqual(analysisOf(imported, leftOut).report);
    }
  }
  const unknown = analyseChronographCsv(csv('shot,velocity fps'));
  expect(reportByNow(unknown)).toEqual(unknown.report);
  expect(reportByNow(edited(unknown, SPEEDS)).slice(0, 2)).toEqual([
    'Read 5 shot velocities.',
    'Mean 2743.6 fps, SD 87.5 fps, ES 200 fps.',
  ]);
});

test('what its owner wrote in a report stands, also beside its figures', () => {
  // The first line matches the LabRadar pattern, so its figures are replaced and the words behind
  // them stay. The second has no SD and ES, matches no pattern and is kept as it is.
  const report = ['V0 mean 2650 fps, sample SD 6.4 fps, ES 12 fps. Cold barrel!', 'Best mean 2650 fps'];
  expect(reportByNow({ ...edited({} as ChronographAnalysis, [2700, 2710]), report })).toEqual([
    'V0 mean 2705 fps, sample SD 7.1 fps, ES 10 fps. Cold barrel!',
    'Best mean 2650 fps',
  ]);
});

test('a reading that its owner counts is not called left out', () => {
  const analysis = garminShotViewAnalysis(
    parseGarminShotViewCsv({ fileName: '', text: '#,Speed (FPS)\n1,2700\n2,5218.7' }),
  );
  expect(reportByNow(analysis)).toEqual(analysis.report);
  // The line about 5218.7 must vanish once that velocity is among the accepted ones.
  expect(reportByNow(edited(analysis, [2700, 5218.7])).join()).not.toContain('left out');
});
