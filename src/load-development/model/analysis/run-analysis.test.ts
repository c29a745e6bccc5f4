/*
 * Runs whole analyses on small invented ladders and checks what comes out: ids and fingerprints,
 * refusals, status, warnings, staleness and the choice of candidates. Most tests start from one
 * shared question, two runs over two charges, and spread a change over it, so the shared objects
 * themselves stay as they are. Staleness is tested by holding a finished analysis against evidence
 * that was altered afterwards. The last two tests build their own ladders, where leaving out or
 * rejecting a test point moves the choice to another.
 */
import { expect, test } from 'vitest';
import type { DevelopmentPointResult, DevelopmentRun } from '../records/run-types';
import { ladder } from '../testing/plan-fixture';
import {
  centre,
  cycles,
  exclusionOf,
  group,
  holes,
  judgedBy,
  shootStep,
  velocities,
} from '../testing/shot-step';
import { developmentFingerprint } from '../values/fingerprint';
import { assertCurrentAnalysisForCandidateDecision, developmentAnalysisIsStale } from './currency';
import { runDevelopmentAnalysis } from './run-analysis';
import { WARNINGS } from './texts';

const step = judgedBy(ladder(['41', '42']), {
  strategy: 'group_precision_threshold',
  maximumAverageGroupSizeMm: 14,
});
/**
 * The outer list holds runs, the inner ones their test points in ladder order. So 41 has groups of
 * 12 and 13 with a mean of 12.5, and 42 has 13 and 15 with a mean of 14.
 */
const shot = shootStep(step, [
  [group(12), group(13)],
  [group(13), group(15)],
]);
const [first, second] = shot.runs as [DevelopmentRun, DevelopmentRun];

test('the same evidence gives the same analysis, down to its ids', () => {
  const analyse = () => {
    let draws = 0;
    // The value rises by 1/256 after every sixteen draws, so the first id begins with 00 and the
    // next with 01. The candidate's id is thus drawn before that of the analysis. The counter
    // starts anew in each call of analyse, or the second analysis would get other ids.
    const randomSource = () => Math.floor(draws++ / 16) / 256;
    return runDevelopmentAnalysis({ ...shot, createdAt: '2026-08-20T10:00:00Z', randomSource });
  };
  const analysis = analyse();
  expect(analyse()).toEqual(analysis);
  expect(analysis.candidates[0]!.id).toMatch(/^00/);
  expect(analysis.id).toMatch(/^01/);
  // The fingerprint covers everything but itself, so it has to be taken out before the rest is
  // hashed again.
  const { analysisFingerprint, ...content } = analysis;
  expect(analysisFingerprint).toBe(developmentFingerprint(content));
  // Without a fixed time and random source the ids and the creation time differ. They belong to
  // the analysis fingerprint but not to that of the input, which depends on the evidence.
  const another = runDevelopmentAnalysis(shot);
  expect(another.inputFingerprint).toBe(analysis.inputFingerprint);
  expect(another.analysisFingerprint).not.toBe(analysisFingerprint);
});

test('a repeat that nobody has shot yet says nothing, and stops no others', () => {
  const { runs, ...rest } = shootStep(step, [[group(12), group(13)], [group(13), group(15)], []]);
  const [one, other, empty] = runs as [DevelopmentRun, DevelopmentRun, DevelopmentRun];
  const found = (counted: DevelopmentRun[]) =>
    runDevelopmentAnalysis({ ...rest, runs: counted }).candidates.map(({ title }) => title);
  // Titles are compared and not whole candidates, because their ids are drawn at random here. The
  // empty run stands first and has no distance, so it would show if the others were measured
  // against it.
  expect(found([{ ...empty, distanceM: null }, one, other])).toEqual(found([one, other]));
});

/** The second run after the change, with the first one as it was. */
const withSecond = (change: Partial<DevelopmentRun>) => [first, { ...second, ...change }];

const NOT_POOLED = /^Analysis cannot silently pool runs/;

test.each([
  [{ stepId: 'another' }, 'The selected analysis step is not present in the frozen revision.'],
  [{ runs: withSecond({ distanceM: 100.5 }) }, NOT_POOLED],
  [{ runs: withSecond({ muzzleDevice: 'Brake' }) }, NOT_POOLED],
  [{ runs: withSecond({ boreState: 'clean' }) }, NOT_POOLED],
  [{ runs: [{ ...first, testConfigurationFingerprint: '' }] }, NOT_POOLED],
  [{ runs: withSecond({ branchId: 'another' }) }, 'Run scope does not match its frozen plan revision.'],
  [
    { dispositions: [{ ...exclusionOf(first), planId: 'another' }] },
    'Analysis dispositions cannot cross a plan revision boundary.',
  ],
])('refuses what does not belong together: %#', (change, message) => {
  // Each change is laid over a question that passes without it, so the error can come only from
  // that change.
  expect(() => runDevelopmentAnalysis({ ...shot, ...change })).toThrow(message);
});

test('passes over other steps, and over how a muzzle device is written', () => {
  const runs = [
    { ...first, muzzleDevice: 'Brake' },
    { ...second, muzzleDevice: ' BRAKE ' },
    { ...first, id: 'elsewhere', stepId: 'another', planId: 'another' },
  ];
  // The same foreign plan id on a disposition of a counted run is refused in the table above. Here
  // it belongs to a run of another step, so it is dropped before that check.
  const elsewhere = { ...exclusionOf(first), runId: 'elsewhere', planId: 'another' };
  const analysis = runDevelopmentAnalysis({ ...shot, runs, dispositions: [elsewhere] });
  expect(analysis.selectedRunIds).toEqual([first.id, second.id]);
  expect(analysis.dispositionIds).toEqual([]);
});

test.each<[string, Partial<DevelopmentPointResult>]>([
  ['no_data', {}],
  ['inconclusive', velocities(2700)],
  ['inconclusive', group(12)],
  ['inconclusive', cycles(0, 1)],
  ['inconclusive', holes(3)],
  ['inconclusive', centre(3, 4)],
])('is %s: %j', (status, result) => {
  // Only the second point of a single run gets the result. One kind of evidence at one point is
  // enough to leave no_data, since that status needs every point to be empty.
  expect(runDevelopmentAnalysis(shootStep(ladder(['41', '42']), [[{}, result]])).status).toBe(status);
});

test('says what is missing, and what the owner changed', () => {
  // With no runs the rule lacks 2 - 0 = 2, and the repeat is one of those two. Nothing is said of
  // few velocities, because that warning is for points with one or two, not none.
  const { warnings: ofNothing } = runDevelopmentAnalysis({ ...shot, runs: [] });
  expect(ofNothing).toEqual([
    WARNINGS.always,
    expect.stringMatching(/^Still missing in the runs counted: 2 runs, one of them an exact repeat/),
    WARNINGS.noVelocity,
    WARNINGS.noGroupSize,
  ]);
  const magazine = shootStep(ladder(['41', '42'], { kind: 'magazine_function' }), [
    [velocities(2700, 2710), velocities(2720, 2725, 2730)],
  ]);
  const exclusion = exclusionOf(magazine.runs[0]!);
  // The warning looks through all recorded dispositions and not just those in effect, so an
  // exclusion that was reversed later is still told.
  const reversal = { ...exclusion, id: 'later', decision: 'include' as const };
  const { warnings } = runDevelopmentAnalysis({ ...magazine, dispositions: [exclusion, reversal] });
  expect(warnings.slice(2)).toEqual([
    WARNINGS.noGroupSize,
    WARNINGS.noFunctionCycle,
    WARNINGS.fewVelocities,
    WARNINGS.exclusions,
  ]);
});

test('groups of several runs say that nobody has entered their distance', () => {
  const isTold = (distanceM: number | null, runs = shot.runs) =>
    runDevelopmentAnalysis({
      ...shot,
      runs: runs.map((run) => ({ ...run, distanceM })),
    }).warnings.includes(WARNINGS.unknownDistance);
  // A single run has no other distance to be compared with, so its missing one goes unmentioned.
  expect([isTold(null), isTold(100), isTold(null, [first])]).toEqual([true, false, false]);
});

test('an analysis is stale once its evidence has changed', () => {
  const alone = shot.runs.slice(0, 1);
  const analysis = runDevelopmentAnalysis({ ...shot, runs: alone });
  const { revision, runs } = shot;
  const isStale = (change: Partial<Parameters<typeof developmentAnalysisIsStale>[0]>) =>
    developmentAnalysisIsStale({ analysis, revision, runs, ...change });
  expect(isStale({})).toBe(false);
  // The second run was not counted in this analysis, so neither its notes nor an exclusion in it
  // matter.
  expect(isStale({ runs: withSecond({ notes: 'Windy' }), dispositions: [exclusionOf(second)] })).toBe(false);
  // A copy that went through JSON, as when stored and read back, counts as the same evidence:
  // contents are compared, not objects.
  expect(isStale({ runs: JSON.parse(JSON.stringify(runs)) })).toBe(false);
  expect(isStale({ runs: [{ ...first, notes: 'Windy' }, second] })).toBe(true);
  expect(isStale({ runs: [second] })).toBe(true);
  expect(isStale({ dispositions: [exclusionOf(first)] })).toBe(true);
  expect(isStale({ revision: { ...revision, contentFingerprint: 'another' } })).toBe(true);
  expect(isStale({})).toBe(false);
  const both = runDevelopmentAnalysis(shot);
  // Runs at two distances can't be pooled in a new analysis, yet asking about the old one must
  // answer true and not throw.
  expect(isStale({ analysis: both, runs: withSecond({ distanceM: 200 }) })).toBe(true);
});

test('an analysis that counted what the run no longer shows is stale', () => {
  const analysis = runDevelopmentAnalysis(shot);
  const [point, ...others] = analysis.pointAnalyses;
  const countedWith = (mean: number | null) => {
    const pointAnalyses = [{ ...point!, rawGroupSizeMm: { ...point!.rawGroupSizeMm, mean } }, ...others];
    return developmentAnalysisIsStale({ ...shot, analysis: { ...analysis, pointAnalyses } });
  };
  // The runs and the input fingerprint are unchanged; only the stored mean differs from the 12.5
  // that the runs give. A mean of 40 contradicts them, while null claims nothing and is let pass.
  expect([40, null].map(countedWith)).toEqual([true, false]);
});

test('a candidate is chosen from a current analysis only', () => {
  const analysis = runDevelopmentAnalysis(shot);
  expect(() => assertCurrentAnalysisForCandidateDecision(analysis, false)).not.toThrow();
  expect(() => assertCurrentAnalysisForCandidateDecision(null, false)).toThrow(
    'Generate a current deterministic analysis before selecting a candidate.',
  );
  expect(() => assertCurrentAnalysisForCandidateDecision(analysis, true)).toThrow(
    'Results or dispositions changed after this analysis. Regenerate it before selecting a candidate.',
  );
});

test('a test point that was left out as a whole, or rejected, gives way to the next best', () => {
  const judged = judgedBy(ladder(['41', '41.5', '42', '42.5']), {
    strategy: 'group_precision_threshold',
    maximumAverageGroupSizeMm: 14,
    minimumGroupSamplesPerPoint: 1,
    minimumCompatibleRuns: 1,
    requireExactRepeat: false,
  });
  const question = shootStep(judged, [[group(13), group(12), group(8), group(20)]]);
  const [run] = question.runs;
  const found = (more: Partial<Parameters<typeof runDevelopmentAnalysis>[0]> = {}) => {
    const { candidates, pointAnalyses } = runDevelopmentAnalysis({ ...question, ...more });
    // Index 2 is point-3. Its raw count stays 1 even when the point is left out, because only the
    // search for candidates drops it, not the reported analysis.
    return [candidates[0]?.centreTestPointId, pointAnalyses[2]!.rawGroupSizeMm.n];
  };
  expect(found()).toEqual(['point-3', 1]);
  const dispositions = [exclusionOf(run!, 'point_group', run!.results[2]!.id)];
  expect(found({ dispositions })).toEqual(['point-2', 1]);
  expect(found({ rejected: new Set(['point-3']) })).toEqual(['point-2', 1]);
  // The groups of 8 and 12 are both out of the running, which leaves 13 at point-1. The 20 at
  // point-4 is over the limit of 14.
  expect(found({ dispositions, rejected: new Set(['point-2']) })).toEqual(['point-1', 1]);
});

test('a window goes on to another middle once its own was rejected, and never reaches over a point left out', () => {
  const judged = judgedBy(ladder(['41', '41.3', '41.6', '41.9', '42.2'], { kind: 'velocity_ladder' }), {
    strategy: 'velocity_adjacent_window',
    adjacentPointCount: 2,
    maximumVelocitySpreadFps: 10,
    maximumWithinPointSdFps: 5,
  });
  // The means are 2702, 2710, 2712, 2721 and 2730, so neighbours lie 8, 2, 9 and 9 apart, each
  // within the limit of 10. Points 2 and 3 are the closest pair.
  const shots = [2700, 2708, 2710, 2719, 2728].map((fps) => velocities(fps, fps + 2, fps + 4));
  const question = shootStep(judged, [shots, shots]);
  const centreOf = (more: Partial<Parameters<typeof runDevelopmentAnalysis>[0]> = {}) =>
    runDevelopmentAnalysis({ ...question, ...more }).candidates[0]?.centreTestPointId;
  expect(centreOf()).toBe('point-3');
  expect(centreOf({ rejected: new Set(['point-3']) })).toBe('point-2');
  // An exclusion holds for one run's result, so both runs need one. Otherwise the other run would
  // keep point-3 in the search.
  const dispositions = question.runs.map((run) => exclusionOf(run, 'point_group', run.results[2]!.id));
  expect(centreOf({ dispositions })).toBe('point-2');
  expect(centreOf({ dispositions, rejected: new Set(['point-2']) })).toBe('point-5');
});
