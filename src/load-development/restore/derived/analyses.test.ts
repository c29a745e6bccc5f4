import { expect, test } from 'vitest';
import type { Stored } from '../../../shared/stored-values';
import { toldOf } from '../../commands/testing/history';
import type { DecisionChoice, DevelopmentAnalysis } from '../../model/records/outcome-types';
import { restoredFrom } from './testing/restored';
import { wholePlan } from './testing/whole-plan';

const { run, analysis, decision, records } = wholePlan();
const told = toldOf(records);
const [candidate] = analysis.candidates;

/** The history with other words in one of its commands. */
const restoredWith = (type: string, members: Stored) =>
  restoredFrom(
    told.map((command) =>
      command.type === type ? { ...command, payload: { ...command.payload, ...members } } : command,
    ),
  );
const analysisWith = (members: Stored) =>
  restoredWith('create_analysis_run', members).analyses.get(analysis.id)!;

const numbersOf = ({ pointAnalyses }: DevelopmentAnalysis) =>
  pointAnalyses.map(({ testPointId, label, rawVelocity, curatedVelocity, rawGroupSizeMm }) => ({
    testPointId,
    label,
    numbers: [rawVelocity, curatedVelocity, rawGroupSizeMm].map(({ n, mean }) => [n, mean]),
    deviation: rawVelocity.sampleStandardDeviation,
  }));

test('an analysis comes back with the numbers that the server has of it', () => {
  const restored = analysisWith({});
  expect(numbersOf(restored)).toEqual(numbersOf(analysis));
  expect(restored).toMatchObject({
    stepId: run.stepId,
    selectedRunIds: [run.id],
    dispositionIds: analysis.dispositionIds,
    status: 'candidate_found',
    inputFingerprint: analysis.inputFingerprint,
    candidates: [{ ...candidate, title: 'Canonical group precision candidate', score: null }],
  });
});

const pointId = analysis.pointAnalyses[0]!.testPointId;
const metric = (key: string, members: Stored = {}) => ({
  key: `raw.${pointId}.${key}`,
  value: '2810.5',
  sampleCount: 5,
  groupCount: 0,
  runCount: 2,
  ...members,
});
const view = (metrics: unknown, candidates: unknown = []) => ({ metrics, candidates });
const withoutCandidates = { rawView: view([]), curatedView: view([]) };

test.each<[key: string, summary: object]>([
  ['velocity_average', { rawVelocity: { n: 5, mean: 2810.5 } }],
  ['mean_velocity', { rawVelocity: { n: 5, mean: 2810.5 } }],
  ['velocity_sample_sd', { rawVelocity: { n: 5, sampleStandardDeviation: 2810.5 } }],
  ['velocity_extreme_spread', { rawVelocity: { n: 5, extremeSpread: 2810.5 } }],
  ['group_size', { rawGroupSizeMm: { n: 5, mean: 2810.5 } }],
])('the number %s has its place', (key, summary) => {
  const restored = analysisWith({ rawView: view([metric(key)]), curatedView: view([]) });
  expect(restored).toMatchObject({ status: 'inconclusive', candidates: [] });
  expect(restored.pointAnalyses[0]).toMatchObject({ ...summary, runCount: 2 });
});

test('numbers that have no place here are named, and cost nothing else', () => {
  const metrics = [metric('velocity_median'), metric('x', { key: 'velocity_mean' })];
  const cabinet = restoredWith('create_analysis_run', { ...withoutCandidates, rawView: view(metrics) });
  expect(cabinet.analyses.get(analysis.id)!.status).toBe('no_data');
  expect(cabinet.warnings.slice(0, 2)).toEqual([
    `Canonical analysis metric raw.${pointId}.velocity_median remains canonical-only; no Android metric was fabricated.`,
    'Canonical analysis metric velocity_mean has no Android test-point key and was not coerced.',
  ]);
});

const sentCandidate = { id: candidate!.id, pointIds: [pointId], midpointPointId: null };

test.each<[Stored, object]>([
  [
    { module: 'ocw_window', evidenceLanguage: 'independent_confirmation' },
    { kind: 'ocw_window', title: 'Canonical ocw window candidate', evidenceLevel: 'confirmed_selected_runs' },
  ],
  [
    { module: 'ladder_peak', evidenceLanguage: 'exploratory_pattern', satisfiedPredicates: ['Low', 'flat'] },
    {
      kind: 'manual_review',
      title: 'Canonical ladder peak candidate',
      evidenceLevel: 'exploratory',
      finding: 'Low flat',
    },
  ],
  [
    { evidenceLanguage: 'no_reproducible_window' },
    {
      title: 'Canonical manual review candidate',
      evidenceLevel: 'inconclusive',
      finding: 'Canonical analysis candidate; review the source metrics.',
    },
  ],
])('a candidate that says %j is %j', (members, expected) => {
  const rawView = view([], [{ ...sentCandidate, ...members }]);
  const restored = analysisWith({ rawView, curatedView: view([]), exclusionSensitivity: undefined });
  expect(restored.candidates).toMatchObject([{ exclusionSensitive: true, ...expected }]);
});

test.each<[Stored, string]>([
  [{ runIds: [] }, 'Canonical analysis has no selected runs.'],
  [{ rawView: view(null) }, 'Canonical analysis metrics are malformed.'],
  [{ curatedView: view([], null) }, 'Canonical analysis candidates are malformed.'],
  [
    { rawView: view([metric('velocity_mean', { value: 'fast' })]) },
    `Canonical metric raw.${pointId}.velocity_mean must be finite.`,
  ],
  [
    { curatedView: view([], [{ ...sentCandidate, pointIds: [run.id] }]) },
    'Canonical candidate referenced a point outside its analysis step.',
  ],
])('an analysis that says %j is left out with what rests on it', (members, reason) => {
  const { analyses, decisions, runs, warnings } = restoredWith('create_analysis_run', members);
  expect([analyses.size, decisions.size, runs.size]).toEqual([0, 0, 1]);
  expect(warnings).toEqual([
    `An analysis stays on the server: ${reason}`,
    'A decision stays on the server: Canonical decision referenced an unknown or crossed-scope analysis.',
  ]);
});

test.each<[string | null, string, string, DecisionChoice]>([
  [null, 'rejected', 'select', 'no_candidate_selected'],
  [candidate!.id, 'rejected', 'select', 'rejected'],
  [candidate!.id, 'provisional', 'none', 'deferred'],
  [candidate!.id, 'confirmed', 'select', 'selected_for_confirmation'],
])('a decision on %s that is %s, %s, is read as %s', (candidateWindowId, status, sentDecision, choice) => {
  const { decisions } = restoredWith('record_decision', {
    candidateWindowId,
    status,
    decision: sentDecision,
  });
  expect(decisions.get(decision.id)).toEqual({
    ...decision,
    candidateId: candidateWindowId,
    decision: choice,
  });
});
