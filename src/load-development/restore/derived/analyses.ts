import { listOf, type Stored, textOf } from '../../../shared/stored-values';
import { spaced } from '../../../shared/words';
import { record, text, uuid, uuidOrNull } from '../../commands/field-checks';
import {
  findPlan,
  findRevision,
  findRun,
  placeOf,
  type ReplayedCabinet,
} from '../../commands/replayed-cabinet';
import { firstTime } from '../../commands/times';
import type {
  DevelopmentAnalysis,
  DevelopmentCandidate,
  DevelopmentCandidateKind,
  DevelopmentPointAnalysis,
  EvidenceLevel,
} from '../../model/records/outcome-types';
import type { DevelopmentStep } from '../../model/records/plan-types';
import { developmentFingerprint } from '../../model/values/fingerprint';
import { applyMetrics, emptyPointAnalysis } from './analysis-metrics';

const CANDIDATE_KINDS: Readonly<Record<DevelopmentCandidateKind, true>> = {
  velocity_window: true,
  seating_window: true,
  group_precision: true,
  ocw_window: true,
  audette_window: true,
  function_pass: true,
  categorical_comparison: true,
  temperature_trend: true,
  confirmation_result: true,
  matrix_cell: true,
  manual_review: true,
};

const isCandidateKind = (module: string): module is DevelopmentCandidateKind =>
  Object.hasOwn(CANDIDATE_KINDS, module);

/** The phone's words for the server's. Whatever else it says is exploratory. */
const EVIDENCE_LEVELS: ReadonlyMap<unknown, EvidenceLevel> = new Map([
  ['independent_confirmation', 'confirmed_selected_runs'],
  ['repeated_pattern', 'repeated_pattern'],
  ['inconclusive', 'inconclusive'],
  ['no_reproducible_window', 'inconclusive'],
]);

/** The step that was analysed: runs of several steps can't be shown as one analysis. */
function analysedStep({ planId, revisionId, runIds }: Stored, cabinet: ReplayedCabinet) {
  const plan = findPlan(cabinet, planId);
  const revision = findRevision(cabinet, revisionId);
  const runs = listOf(runIds).map((id) => findRun(cabinet, id));
  const [first] = runs;
  if (!first) throw new Error('Canonical analysis has no selected runs.');
  const isOne = runs.every(
    (run) => run.stepId === first.stepId && run.planId === plan.id && run.revisionId === revision.id,
  );
  if (!isOne) {
    throw new Error(
      'Canonical analysis cannot be truthfully represented by Android because its runs cross steps, plans, or revisions.',
    );
  }
  const step = revision.steps.find(({ id }) => id === first.stepId);
  if (step) return { revision, step, runs };
  throw new Error('Canonical analysis references an unknown Android step.');
}

function candidateOf(
  sent: unknown,
  { testPoints }: DevelopmentStep,
  sensitivity: unknown,
  { localIds }: ReplayedCabinet,
): DevelopmentCandidate {
  const candidate = record(sent, 'Canonical analysis candidate');
  const testPointIds = listOf(candidate.pointIds).map((id) =>
    localIds.of(uuid(id, 'Canonical candidate point ID')),
  );
  if (testPointIds.length === 0) throw new Error('Canonical candidate has no test points.');
  if (!testPointIds.every((id) => testPoints.some((point) => point.id === id))) {
    throw new Error('Canonical candidate referenced a point outside its analysis step.');
  }
  const module = textOf(candidate.module) || 'manual_review';
  const midpoint = uuidOrNull(candidate.midpointPointId, 'Canonical candidate midpoint');
  const predicates = [...listOf(candidate.satisfiedPredicates), ...listOf(candidate.failedPredicates)];
  return {
    id: uuid(candidate.id, 'Canonical candidate ID'),
    kind: isCandidateKind(module) ? module : 'manual_review',
    testPointIds,
    centreTestPointId: midpoint && localIds.of(midpoint),
    title: `Canonical ${spaced(module)} candidate`,
    finding: predicates.map(textOf).join(' ') || 'Canonical analysis candidate; review the source metrics.',
    evidenceLevel: EVIDENCE_LEVELS.get(candidate.evidenceLanguage) ?? 'exploratory',
    exclusionSensitive: sensitivity !== 'not_applicable' && sensitivity !== 'unchanged',
    score: null,
    requiresConfirmation: true,
  };
}

function statusOf(
  candidates: readonly DevelopmentCandidate[],
  points: readonly DevelopmentPointAnalysis[],
): DevelopmentAnalysis['status'] {
  if (candidates.some(({ evidenceLevel }) => evidenceLevel !== 'inconclusive')) return 'candidate_found';
  const isMeasured = points.some(({ rawVelocity, rawGroupSizeMm }) => rawVelocity.n || rawGroupSizeMm.n);
  return isMeasured ? 'inconclusive' : 'no_data';
}

/** What the server says that an analysis found. Nothing is calculated anew. */
export function restoreAnalysis(payload: Stored, cabinet: ReplayedCabinet): void {
  const { revision, step, runs } = analysedStep(payload, cabinet);
  const pointAnalyses = step.testPoints.map(emptyPointAnalysis);
  const raw = applyMetrics('raw', payload.rawView, pointAnalyses, cabinet);
  const curated = applyMetrics('curated', payload.curatedView, pointAnalyses, cabinet);
  const candidates = (curated.length > 0 ? curated : raw).map((candidate) =>
    candidateOf(candidate, step, payload.exclusionSensitivity, cabinet),
  );
  const id = uuid(payload.id, 'Canonical analysis ID');
  cabinet.analyses.set(id, {
    ...placeOf(cabinet),
    id,
    planId: revision.planId,
    revisionId: revision.id,
    stepId: step.id,
    selectedRunIds: runs.map((run) => run.id),
    dispositionIds: listOf(payload.dispositionRefs).map((sent) =>
      uuid(record(sent, 'Canonical disposition reference').id, 'Canonical disposition reference ID'),
    ),
    status: statusOf(candidates, pointAnalyses),
    pointAnalyses,
    candidates,
    warnings: [
      'Restored from the canonical deterministic analysis; canonical-only metrics remain disclosed in restore warnings.',
    ],
    createdAt: firstTime(textOf(payload.createdAt)),
    inputFingerprint: text(payload.inputHash, 'Canonical analysis input hash'),
    analysisFingerprint: developmentFingerprint(payload),
  });
}
