import { isSameContent } from '../../../shared/same-content';
import { assertRunMatchesRevision } from '../plans/executable';
import { quoted } from '../plans/point-words';
import type { DevelopmentDisposition } from '../records/evidence-types';
import type { DevelopmentAnalysisRule, DevelopmentRevision, DevelopmentStep } from '../records/plan-types';
import type { DevelopmentRun } from '../records/run-types';
import { developmentFingerprint } from '../values/fingerprint';
import { type CountedTogether, countedTogether, type KnownOfRounds } from './counted-together';
import { runsShot } from './run-evidence';

/** What the analysis of one step is asked over; runs of other steps may be among it. */
export interface AnalysisQuestion extends KnownOfRounds {
  revision: DevelopmentRevision;
  stepId: string;
  runs: readonly DevelopmentRun[];
  dispositions?: readonly DevelopmentDisposition[];
  /** By what the plan judges the step now; without it, the step’s own rule counts. */
  rule?: DevelopmentAnalysisRule;
}

/** What of it belongs to the step, with a fingerprint of it all. */
export interface AnalysisInput {
  step: DevelopmentStep;
  runs: readonly DevelopmentRun[];
  /** As far as they count. */
  compared: CountedTogether;
  dispositions: readonly DevelopmentDisposition[];
  inputFingerprint: string;
}

/** Fails when the runs or the dispositions don't belong together. */
export function analysisInput(question: AnalysisQuestion): AnalysisInput {
  const { revision, stepId } = question;
  const planned = revision.steps.find(({ id }) => id === stepId);
  if (!planned) throw new Error('The selected analysis step is not present in the frozen revision.');
  const { rule: analysisRule = planned.analysisRule } = question;
  const isJudgedAnew = !isSameContent(analysisRule, planned.analysisRule);
  const step = isJudgedAnew ? { ...planned, analysisRule } : planned;
  const runs = question.runs.filter((run) => run.stepId === stepId);
  for (const run of runs) assertRunMatchesRevision(run, revision);
  const runIds = new Set(runs.map(({ id }) => id));
  const dispositions = (question.dispositions ?? []).filter(({ runId }) => runIds.has(runId));
  const shot = runsShot(runs, dispositions);
  if (shot.some((run) => !run.testConfigurationFingerprint) || !areCompatible(shot)) {
    throw new Error(
      'Analysis cannot silently pool runs with different frozen configurations, distance, muzzle device, or bore state. Select a compatible subset.',
    );
  }
  if (
    dispositions.some(({ revisionId, planId }) => revisionId !== revision.id || planId !== revision.planId)
  ) {
    throw new Error('Analysis dispositions cannot cross a plan revision boundary.');
  }
  const compared = countedTogether(runs, { revisions: [revision], ...question, dispositions });
  const inputFingerprint = developmentFingerprint({
    revisionId: revision.id,
    revisionFingerprint: revision.contentFingerprint,
    stepId,
    runs,
    dispositions,
    ...(isJudgedAnew && { analysisRule }),
    ...(compared.leftOut.length > 0 && { otherBarrel: compared.leftOut.map(({ result }) => result.id) }),
  });
  return { step, runs, compared, dispositions, inputFingerprint };
}

/** How far away the runs of one analysis were shot: they have that in common. */
export const distanceOf = ([run]: readonly Pick<DevelopmentRun, 'distanceM'>[]): number | null =>
  run?.distanceM ?? null;

export function areCompatible(runs: readonly DevelopmentRun[]): boolean {
  return new Set(runs.map(developmentRunAnalysisCompatibilityFingerprint)).size <= 1;
}

/** What runs must have in common for their results to be counted together. */
const conditionsOf = (run: DevelopmentRun) => ({
  testConfigurationFingerprint: run.testConfigurationFingerprint,
  distanceM: run.distanceM,
  muzzleDevice: run.muzzleDevice.trim().toLowerCase(),
  boreState: run.boreState,
});

type Condition = keyof ReturnType<typeof conditionsOf>;

export const developmentRunAnalysisCompatibilityFingerprint = (run: DevelopmentRun): string =>
  developmentFingerprint(conditionsOf(run));

const NOT_ENTERED = 'not entered';

const CONDITIONS: Record<Condition, [name: string, tell: (run: DevelopmentRun) => string]> = {
  testConfigurationFingerprint: ['Frozen configuration', () => 'not the same'],
  distanceM: ['Distance', ({ distanceM }) => (distanceM === null ? NOT_ENTERED : `${distanceM} m`)],
  muzzleDevice: [
    'Muzzle device',
    ({ muzzleDevice }) => (muzzleDevice.trim() ? quoted(muzzleDevice.trim()) : NOT_ENTERED),
  ],
  boreState: ['Bore state', ({ boreState }) => boreState],
};

/** Why runs can't be counted together: "Distance: 300 m / not entered." */
export function differencesBetween(runs: readonly DevelopmentRun[]): string {
  const conditions = runs.map(conditionsOf);
  const isDifferent = (condition: Condition) => new Set(conditions.map((each) => each[condition])).size > 1;
  return (Object.keys(CONDITIONS) as Condition[])
    .filter(isDifferent)
    .map((condition) => {
      const [name, tell] = CONDITIONS[condition];
      return `${name}: ${[...new Set(runs.map(tell))].join(' / ')}.`;
    })
    .join(' ');
}
