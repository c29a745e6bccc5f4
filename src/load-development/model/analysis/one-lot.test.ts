/*
 * Checks that an analysis counts the rounds of one powder lot and names the others in its title.
 * Lots are said on the boxes of the two runs, one box for each test point, and the means show
 * which results remained. An analysis made without the boxes must be stale exactly where a lot
 * makes a difference.
 */
import { expect, test } from 'vitest';
import type { DevelopmentRun } from '../records/run-types';
import { confirmDevelopmentReloadBatch, createDevelopmentReloadBatches } from '../runs/reload-batches';
import { shootVelocityLadder } from '../testing/shot-step';
import { developmentAnalysisIsStale } from './currency';
import { runDevelopmentAnalysis } from './run-analysis';
import { velocityAt } from './told-velocities';

/**
 * The first run averages 2701, 2711 and 2721, the second 2731, 2741 and 2751.
 */
const shot = shootVelocityLadder(2700, 2730);

/** The boxes of a run, each with the lot that was said there. */
const boxesOf = (run: DevelopmentRun, lots: readonly string[]) =>
  createDevelopmentReloadBatches({ revision: shot.revision, run }).map((batch, i) =>
    confirmDevelopmentReloadBatch({ batch, actualRoundsLoaded: 2, powderLot: lots[i] }),
  );

// One box of lot B loses to the planned lot, which has three test points. A whole repeat from B
// ties at three, and the lot shot last wins. The three spellings of B are one lot.
test.each<[string, first: string[], repeat: string[], means: (number | null)[], headline: string]>([
  ['as planned', [], [], [2716, 2726, 2736], ''],
  [
    'the last box of the repeat from a new tin',
    [],
    ['', '', 'B'],
    [2716, 2726, 2721],
    '. Not counted: 42 gr of “Charge ladder - run 2” (another powder lot)',
  ],
  [
    'a whole repeat from a new tin',
    [],
    ['B', 'lot B', 'b'],
    [2731, 2741, 2751],
    '. Not counted: “Charge ladder - run 1” (another powder lot)',
  ],
  ['both from the same other tin', ['B', 'B', 'B'], ['B', 'B', 'B'], [2716, 2726, 2736], ''],
])('an analysis counts what was loaded with one lot: %s', (_, first, repeat, means, headline) => {
  const developmentBatches = [first, repeat].flatMap((lots, i) => boxesOf(shot.runs[i]!, lots));
  const question = { ...shot, developmentBatches, dispositions: [] };
  const analysis = runDevelopmentAnalysis(question);
  expect(analysis.pointAnalyses.map(({ curatedVelocity }) => curatedVelocity.mean)).toEqual(means);
  const { title } = analysis.candidates[0]!;
  // Without the sentence indexOf gives -1, which >>> 0 turns into 4294967295, so that the slice is
  // empty instead of the title's last character.
  expect(title.slice(title.indexOf('. Not') >>> 0)).toBe(headline);
  expect(velocityAt('point-3', analysis, question).measured?.fps).toBe(means[2]);
  expect(developmentAnalysisIsStale({ ...question, analysis })).toBe(false);
  // The lot may be said after the shots, or on another phone.
  const unaware = runDevelopmentAnalysis({ ...question, developmentBatches: [] });
  expect(developmentAnalysisIsStale({ ...question, analysis: unaware })).toBe(headline !== '');
});
