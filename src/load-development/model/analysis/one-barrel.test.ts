/*
 * Checks that an analysis sums up the results of one barrel and says in its title what it left
 * out. Two ladder runs are dated around the day of a barrel change, so that the dates alone decide
 * which run counts. Each case then asks which velocity is told for the first test point, and
 * whether the analysis has gone stale.
 */
import { expect, test } from 'vitest';
import type { FormerBarrel } from '../../../records/rifle/barrel';
import type { DevelopmentRun } from '../records/run-types';
import { shootVelocityLadder } from '../testing/shot-step';
import { developmentAnalysisIsStale } from './currency';
import { runDevelopmentAnalysis } from './run-analysis';
import { velocityAt } from './told-velocities';

/**
 * At point-1 the first run averages 2638 and the second 2579, so a mean tells which runs were
 * counted: both together make 2608.5.
 */
const shot = shootVelocityLadder(2637, 2578);

const day = (date: string, hour = 'T12:00:00.000Z') => `${date}${hour}`;
const shotOn = (
  run: DevelopmentRun,
  begun: string,
  saved: string,
  members: Partial<DevelopmentRun> = {},
) => ({
  ...run,
  createdAt: day(begun),
  updatedAt: day(saved),
  ...members,
});
const [first, second] = shot.runs as [DevelopmentRun, DevelopmentRun];

/**
 * The usual 610 mm sets a former barrel apart from the present one of 700 mm. The case that passes
 * 700 expects its shots to count as those of the present barrel.
 */
const until = (date: string, barrelLengthMm = 610): FormerBarrel => ({
  ...{ part: '', published: '', barrelLengthMm },
  until: day(date),
});
const rifleWith = (...formerBarrels: FormerBarrel[]) => ({
  profiles: [shot.profile],
  rifles: [{ id: shot.profile.rifle.id, barrelLengthMm: 700, formerBarrels }],
});

const MAY = ['2026-05-01', '2026-05-10', '2026-05-20'] as const;
const [before, change, after] = MAY;

// `fps` is expected from the rifle's present barrel, `other` from a former one. With two former
// barrels, 12 May falls between the changes of 10 and 20 May: the second run has the later barrel
// and is counted, but its 2579 is told as `other`.
test.each<
  [string, DevelopmentRun[], FormerBarrel[], fps: number | null, other: number | undefined, headline: string]
>([
  ['no barrel was ever changed', [first, second], [], 2608.5, undefined, ''],
  [
    'one run before the change and one after it',
    [shotOn(first, before, before), shotOn(second, after, after)],
    [until(change)],
    2579,
    undefined,
    '. Not counted: “Charge ladder - run 1” (another barrel)',
  ],
  [
    'a run that is dated back',
    [shotOn(first, after, after, { shotAt: day(before, 'T00:00:00.000Z') }), shotOn(second, after, after)],
    [until(change)],
    2579,
    undefined,
    '(another barrel)',
  ],
  [
    'a run that was begun before the change, written down after it, and has no date',
    [shotOn(first, before, after), shotOn(second, after, after)],
    [until(change)],
    2579,
    undefined,
    '(perhaps another barrel)',
  ],
  ['only runs from before', [shotOn(first, before, before)], [until(change)], null, 2638, ''],
  ['a barrel that came back', [shotOn(first, before, before)], [until(change, 700)], 2638, undefined, ''],
  [
    'two former barrels',
    [shotOn(first, before, before), shotOn(second, '2026-05-12', '2026-05-12')],
    [until(change), until(after, 650)],
    null,
    2579,
    '(another barrel)',
  ],
])('an analysis counts what was shot with one barrel: %s', (_, runs, formers, fps, other, headline) => {
  const known = rifleWith(...formers);
  const question = { ...shot, ...known, runs, dispositions: [] };
  const analysis = runDevelopmentAnalysis(question);
  const { title } = analysis.candidates[0]!;
  expect(title).toMatch(/^Velocity candidate centred on 41.5 gr/);
  expect(title).toContain(headline);
  // Every title contains an empty headline, so the check above proves nothing there; this one
  // does.
  expect(title.includes('Not counted')).toBe(headline !== '');
  const told = (by = analysis) => {
    const { measured, otherBarrel } = velocityAt('point-1', by, question);
    return [measured?.fps, otherBarrel?.fps];
  };
  expect(told()).toEqual([fps ?? undefined, other]);
  expect(developmentAnalysisIsStale({ ...question, analysis })).toBe(false);
  // The barrel may have been changed before this phone heard of it.
  const unaware = runDevelopmentAnalysis({ ...question, rifles: [] });
  // Leaving out the barrels matters only where they made a run drop out; runs that all count
  // either way keep the analysis current.
  expect(developmentAnalysisIsStale({ ...question, analysis: unaware })).toBe(headline !== '');
  expect(told(unaware)).toEqual(told());
});

test('a ladder that was interrupted for a new barrel goes on with the points of that', () => {
  // One time for each test point: the first falls before the change of 10 May, the other two after
  // it. The run itself spans the change, so without these times its barrel would be open.
  const files = ['2026-05-01', '2026-05-20', '2026-05-20'].map((date) => `${date}T12:00:00`);
  const results = first.results.map((result, i) => ({
    ...result,
    shots: result.shots.map((each) => ({ ...each, firedAt: files[i]! })),
  }));
  const run = { ...shotOn(first, before, after), results };
  const analysis = runDevelopmentAnalysis({ ...shot, ...rifleWith(until(change)), runs: [run] });
  expect(analysis.pointAnalyses.map(({ curatedVelocity }) => curatedVelocity.n)).toEqual([0, 2, 2]);
  expect(analysis.warnings).toContain(
    'Not counted with the rest: 41 gr of “Charge ladder - run 1”. The rifle had another barrel then.',
  );
});
