import {
  type EffectiveDispositions,
  effectiveDevelopmentDispositions,
  exclusionOfObservation,
} from '../evidence/dispositions';
import { mistakenShots } from '../evidence/taken-back';
import type { DevelopmentDisposition } from '../records/evidence-types';
import type { DevelopmentAnalysis, DevelopmentPointAnalysis } from '../records/outcome-types';
import { CONFIRMING_KINDS, type DevelopmentStep } from '../records/plan-types';
import type { DevelopmentPointResult, DevelopmentRun } from '../records/run-types';
import type { LoadDevelopmentSnapshot } from '../records/snapshot';
import { type Instant, isoTime } from '../values/creation';
import { developmentFingerprint, immutableDevelopmentSnapshot } from '../values/fingerprint';
import { createDevelopmentId, type RandomSource } from '../values/ids';
import { type CountedPoints, findCandidates } from './candidates';
import { countedTogether, type KnownOfRounds } from './counted-together';
import { hasFailures } from './function-cycles';
import { withGroupsAlike } from './group-shots';
import { type AnalysisInput, type AnalysisQuestion, analysisInput, distanceOf } from './input';
import { shotsLostFromGroup } from './outlived-group';
import { pointAnalysis } from './point-analysis';
import { evidenceMetricOf, runsWithEvidence } from './run-evidence';
import { failedCycles, groupWithoutShots, notCounted, notCountedWithRest, WARNINGS } from './texts';

const NONE_REJECTED: ReadonlySet<string> = new Set();

/** Sums up all runs of a step, raw and as the owner curated them, and looks for what the step's rule asks for. */
export function runDevelopmentAnalysis(
  question: AnalysisQuestion & {
    /** Test points whose candidates the owner has refused: the next best is looked for. */
    rejected?: ReadonlySet<string>;
    id?: string;
    createdAt?: Instant;
    randomSource?: RandomSource;
  },
): DevelopmentAnalysis {
  const { revision, rejected = NONE_REJECTED, randomSource } = question;
  const input = analysisInput(question);
  const { step, runs, dispositions, inputFingerprint } = input;
  const { leftOut } = input.compared;
  const analysed = analysedPoints(input);
  const { pointAnalyses, completeRuns } = analysed;
  const found = findCandidates(step, countedPoints(step, analysed), completeRuns, rejected, randomSource);
  const candidates = found.candidates.map((candidate) => ({
    ...candidate,
    title: [candidate.title, ...notCounted(leftOut)].join('. '),
  }));
  const analysis: Omit<DevelopmentAnalysis, 'analysisFingerprint'> = {
    schemaVersion: 1,
    id: question.id || createDevelopmentId('analysis', randomSource),
    accountId: revision.accountId,
    rifleProjectileProfileId: revision.rifleProjectileProfileId,
    planId: revision.planId,
    revisionId: revision.id,
    stepId: step.id,
    selectedRunIds: runs.map(({ id }) => id),
    dispositionIds: dispositions.map(({ id }) => id),
    ...(leftOut.length > 0 && { otherBarrelResultIds: leftOut.map(({ result }) => result.id) }),
    status: statusOf(pointAnalyses, candidates.length > 0),
    pointAnalyses,
    candidates,
    warnings: [
      WARNINGS.always,
      ...notCountedWithRest(leftOut),
      ...found.warnings,
      ...ofFailures(pointAnalyses),
      ...ofLostShots(pointAnalyses, runs, dispositions),
      ...ofUnknownDistance(completeRuns),
      ...generalWarnings(step, pointAnalyses, dispositions),
    ],
    createdAt: isoTime(question.createdAt),
    inputFingerprint,
  };
  return immutableDevelopmentSnapshot({
    ...analysis,
    analysisFingerprint: developmentFingerprint(analysis),
  });
}

/** What the shots of an analysis say of a test point by now; as it was analysed while this phone lacks some of its runs. */
export function pointByNow(
  { selectedRunIds, pointAnalyses }: Pick<DevelopmentAnalysis, 'selectedRunIds' | 'pointAnalyses'>,
  testPointId: string | null | undefined,
  snapshot: Pick<LoadDevelopmentSnapshot, 'runs' | 'dispositions'> & KnownOfRounds,
): DevelopmentPointAnalysis | undefined {
  const point = pointAnalyses.find((each) => each.testPointId === testPointId);
  const analysed = snapshot.runs.filter(({ id }) => selectedRunIds.includes(id));
  if (!point || analysed.length < selectedRunIds.length) return point;
  const effective = effectiveDevelopmentDispositions(snapshot.dispositions);
  return pointAnalysis(
    { ...point, id: point.testPointId },
    countedTogether(analysed, snapshot).runs,
    effective,
  );
}

/** Every test point of the step, and the runs as far as they count. */
export function analysedPoints({ step, compared: { runs: completeRuns }, dispositions }: AnalysisInput) {
  const effective = effectiveDevelopmentDispositions(dispositions);
  const pointAnalyses = step.testPoints.map((point) => pointAnalysis(point, completeRuns, effective));
  return { completeRuns, effective, pointAnalyses };
}

/** The test points for whoever looks for candidates. */
function countedPoints(
  { testPoints, kind }: DevelopmentStep,
  { completeRuns, effective, pointAnalyses }: ReturnType<typeof analysedPoints>,
): CountedPoints {
  const pointsOf = (runs: readonly DevelopmentRun[]) => {
    const points = testPoints.map((point) => pointAnalysis(point, runs, effective));
    return metric === 'impact' ? points.map(withHeights) : points;
  };
  const standing = withoutLeftOut(completeRuns, effective);
  const runs = standing ?? completeRuns;
  // The limits of a confirmation are for its groups as they are; what is compared with others isn’t.
  const metric = evidenceMetricOf(kind);
  const isCompared = metric === 'group' && !CONFIRMING_KINDS.includes(kind);
  const alike = isCompared ? withGroupsAlike(runs, testPoints[0]!.shotsPlanned) : null;
  return {
    points: standing || metric === 'impact' ? pointsOf(runs) : pointAnalyses,
    byRun: runsWithEvidence(alike?.runs ?? runs, metric).map((run) => pointsOf([run])),
    ...(alike && {
      groupShots: alike.shots,
      ...(alike.runs !== runs && { alike: pointsOf(alike.runs) }),
    }),
  };
}

/** Whoever measures a target by hand writes down its centre: of a single hit, that is the hit. */
const withHeights = (point: DevelopmentPointAnalysis): DevelopmentPointAnalysis =>
  point.rawImpactYmm.n > 0
    ? point
    : { ...point, rawImpactYmm: point.rawCentroidYmm, curatedImpactYmm: point.curatedCentroidYmm };

/** A test point that was left out as a whole must not stand in the way with its raw values; null where there is none. */
function withoutLeftOut(
  runs: readonly DevelopmentRun[],
  effective: EffectiveDispositions,
): DevelopmentRun[] | null {
  const isLeftOut = (runId: string, { id: pointResultId }: DevelopmentPointResult) =>
    exclusionOfObservation({ effective, runId, pointResultId, metric: 'group' })?.targetType ===
    'point_group';
  const standing = runs.map((run) => ({
    ...run,
    results: run.results.filter((result) => !isLeftOut(run.id, result)),
  }));
  return standing.every(({ results }, i) => results.length === runs[i]!.results.length) ? null : standing;
}

function ofFailures(points: readonly DevelopmentPointAnalysis[]): string[] {
  const failed = points.filter(hasFailures);
  return failed.length > 0 ? [failedCycles(failed)] : [];
}

/** Runs without a distance are taken for ones of the same. */
function ofUnknownDistance(runs: readonly DevelopmentRun[]): string[] {
  const sized = runsWithEvidence(runs, 'group');
  return sized.length > 1 && distanceOf(sized) === null ? [WARNINGS.unknownDistance] : [];
}

/** Points whose groups may be those of other rounds. */
function ofLostShots(
  points: readonly DevelopmentPointAnalysis[],
  runs: readonly DevelopmentRun[],
  dispositions: readonly DevelopmentDisposition[],
): string[] {
  const inDoubt = runs.flatMap((run) =>
    run.results.flatMap((result) => (shotsLostFromGroup(result, dispositions) > 0 ? result.testPointId : [])),
  );
  const told = points.filter(({ testPointId }) => inDoubt.includes(testPointId));
  return told.length > 0 ? [groupWithoutShots(told)] : [];
}

function generalWarnings(
  step: DevelopmentStep,
  points: readonly DevelopmentPointAnalysis[],
  dispositions: readonly DevelopmentDisposition[],
): string[] {
  const takenBack = mistakenShots(dispositions);
  const velocityCounts = points.map(({ curatedVelocity }) => curatedVelocity.n);
  const warnings: [applies: boolean, warning: string][] = [
    [velocityCounts.every((n) => n === 0), WARNINGS.noVelocity],
    [points.every(({ curatedGroupSizeMm }) => curatedGroupSizeMm.n === 0), WARNINGS.noGroupSize],
    [
      step.kind === 'magazine_function' && points.every((point) => point.functionAttemptCount === 0),
      WARNINGS.noFunctionCycle,
    ],
    [velocityCounts.some((n) => n === 1 || n === 2), WARNINGS.fewVelocities],
    [
      dispositions.some(({ decision, targetId }) => decision === 'exclude' && !takenBack.has(targetId)),
      WARNINGS.exclusions,
    ],
  ];
  return warnings.filter(([applies]) => applies).map(([, warning]) => warning);
}

/** Holes and group centres are evidence too, also where nothing else was measured. */
function statusOf(
  points: readonly DevelopmentPointAnalysis[],
  isCandidateFound: boolean,
): DevelopmentAnalysis['status'] {
  const isEmpty = points.every(
    (point) =>
      point.functionAttemptCount === 0 &&
      [
        point.curatedVelocity,
        point.curatedGroupSizeMm,
        point.curatedImpactYmm,
        point.curatedCentroidXmm,
        point.curatedCentroidYmm,
      ].every(({ n }) => n === 0),
  );
  if (isEmpty) return 'no_data';
  return isCandidateFound ? 'candidate_found' : 'inconclusive';
}
