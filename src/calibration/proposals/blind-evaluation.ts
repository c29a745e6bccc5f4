/*
 * Decides whether a frozen G7 candidate may count as proven, by comparing it with the profile
 * before it on the blind shots of the same Range Day. The day's freeze and its complete blind set
 * are established first; then each shot is predicted twice, with the baseline and with the
 * candidate, and both are held against the observed elevation. The root mean squares of the two
 * errors, measured against a criterion, give passed or failed. The verdict is an immutable record
 * that enters the ledger as a workflow event, at most once for a proposal.
 */
import type { RifleProfile } from '../../records/record-types';
import {
  createCalibrationId,
  immutableSnapshot,
  recordFingerprint,
  requireFinite,
  requireIso,
  requireText,
} from '../../shared/record-integrity';
import { instantOf } from '../ledger/event-order';
import { check, type Rule } from '../ledger/integrity-rule';
import { findRangeDay, requireProposal } from '../ledger/ledger-lookup';
import type {
  BlindHoldoutEvaluation,
  BlindHoldoutRow,
  CalibrationEvidenceLink,
  CalibrationLedger,
  CalibrationProposal,
} from '../ledger/ledger-types';
import { createCalibrationProfileVersion, isSameProfileVersion } from '../ledger/profile-versions';
import { effectiveResult, type ShotResult } from '../ledger/shot-results';
import { resultAsKnown } from '../ledger/sight-then';
import { applyCalibrationProfileVersion } from '../profiles/apply-profile';
import { changedValues } from '../profiles/calibrated-values';
import { type FittedByNow, fittedByNow } from '../profiles/fitted-by-now';
import { predictedElevationMoa } from '../profiles/predicted-elevation';
import { selectBlindHoldoutEvidence } from '../range-day/results';
import { requireBlindProof } from './blind-proof';
import { appendWorkflowEvent, freezeOf, isAwaitingHoldout } from './workflow';

export const DEFAULT_BLIND_HOLDOUT_CRITERION: Readonly<BlindHoldoutEvaluation['criterion']> = Object.freeze({
  version: 'blind-rms-non-regression-v1',
  maxAfterRmsMoa: 0.5,
  maxRegressionMoa: 0.05,
});

export interface EvaluationInput {
  id?: string;
  evaluatedAt: string;
  actorId: string;
  /** As its record stands now; by default, all counts as it was recorded. */
  rifle?: RifleProfile;
  /**
   * Both limits are in MOA, and each falls back to its own default when it is left out.
   */
  maxAfterRmsMoa?: number;
  maxRegressionMoa?: number;
}

/** The one verdict on a proposal's candidate; null while nobody has asked for it. */
export function effectiveHoldoutEvaluation(
  { calibrationWorkflowEvents }: CalibrationLedger,
  proposalId: string,
): BlindHoldoutEvaluation | null {
  const evaluations = calibrationWorkflowEvents.flatMap((event) =>
    event.type === 'holdout_evaluated' && event.proposalId === proposalId ? [event.evaluation] : [],
  );
  // Two verdicts are an error instead of the later one winning, so nobody can evaluate again until
  // the result suits.
  if (evaluations.length > 1) {
    throw new Error(`Proposal ${proposalId} has multiple immutable hold-out evaluations.`);
  }
  return evaluations[0] ?? null;
}

/** Judges the frozen candidate by the results that its fit has never seen. */
export function createBlindHoldoutEvaluation(
  ledger: CalibrationLedger,
  proposalId: string,
  rangeDayId: string,
  input: EvaluationInput,
): BlindHoldoutEvaluation {
  if (effectiveHoldoutEvaluation(ledger, proposalId)) {
    throw new Error('This proposal already has an immutable blind hold-out evaluation.');
  }
  const proposal = requireProposal(ledger, proposalId);
  const evaluatedAt = requireIso(input.evaluatedAt, 'Hold-out evaluation time');
  const { links, freeze } = frozenHoldout(ledger, proposal, rangeDayId);
  // Refuses a candidate whose blind distances can't tell it from the old G7. Without this,
  // agreement at such a distance would pass as proof.
  requireBlindProof(ledger, proposal);
  const judgement: Judgement = { proposal, freezeAt: freeze.at, evaluatedAt, rifle: input.rifle };
  const rows = links.map((link) => judgedRow(ledger, link, judgement));
  const errorBeforeRmsMoa = rootMeanSquare(rows.map(({ errorBeforeMoa }) => errorBeforeMoa));
  const errorAfterRmsMoa = rootMeanSquare(rows.map(({ errorAfterMoa }) => errorAfterMoa));
  const criterion = readCriterion(input);
  // Both limits must hold. With the defaults and 0.30 MOA before, 0.34 after passes, since it is
  // below 0.5 and within 0.30 + 0.05; 0.36 fails although it is still below 0.5.
  const isPassed =
    errorAfterRmsMoa <= criterion.maxAfterRmsMoa &&
    errorAfterRmsMoa <= errorBeforeRmsMoa + criterion.maxRegressionMoa;
  const evaluation = {
    schemaVersion: 1 as const,
    id: input.id ?? createCalibrationId('holdout-evaluation'),
    proposalId,
    rangeDayId,
    freezeEventId: freeze.id,
    freezeAt: freeze.at,
    evaluatedAt,
    actorId: requireText(input.actorId, 'Hold-out evaluator ID'),
    candidateFingerprint: freeze.candidateFingerprint,
    observationIds: rows.map(({ observationId }) => observationId),
    rows,
    errorBeforeRmsMoa,
    errorAfterRmsMoa,
    criterion,
    status: isPassed ? ('passed' as const) : ('failed' as const),
  };
  // The fingerprint is taken before it is added to the record, so whoever recomputes it has to
  // leave that field out.
  return immutableSnapshot(
    { ...evaluation, recordFingerprint: recordFingerprint(evaluation) },
    'Blind hold-out evaluation',
  );
}

/**
 * Evaluates first and appends second, so a refused evaluation leaves no event behind. The event
 * takes its time and actor from the evaluation, which keeps the two in agreement.
 */
export function appendBlindHoldoutEvaluation(
  ledger: CalibrationLedger,
  proposalId: string,
  rangeDayId: string,
  { eventId, ...input }: EvaluationInput & { eventId?: string },
): CalibrationLedger {
  const evaluation = createBlindHoldoutEvaluation(ledger, proposalId, rangeDayId, input);
  return appendWorkflowEvent(ledger, {
    id: eventId ?? createCalibrationId('cal-event'),
    proposalId,
    type: 'holdout_evaluated',
    at: evaluation.evaluatedAt,
    actorId: evaluation.actorId,
    evaluation,
  });
}

/** The complete blind set of the Range Day on which this very candidate was frozen. */
function frozenHoldout(ledger: CalibrationLedger, proposal: CalibrationProposal, rangeDayId: string) {
  // The checks run from the proposal to its day, its freeze and its blind rows; the first that
  // fails throws.
  if (!isAwaitingHoldout(proposal)) {
    throw new Error('Only a proposal awaiting required blind validation can be evaluated.');
  }
  const day = findRangeDay(ledger, rangeDayId);
  if (!day) throw new Error(`Calibration Range Day ${rangeDayId} was not found.`);
  // Only fitted evidence is tied to the day; links with another inclusion pass here whatever their
  // day.
  const isOfDay = (link: CalibrationEvidenceLink) => link.inclusion !== 'fit' || link.rangeDayId === day.id;
  if (!proposal.evidence.every(isOfDay)) {
    throw new Error('The hold-out Range Day must be the exact Range Day used to fit this proposal.');
  }
  const freeze = freezeOf(day, proposal.id);
  if (!freeze) {
    throw new Error('Blind validation requires this exact proposal candidate to be frozen first.');
  }
  // The fingerprint is computed anew from the proposal's values, so a freeze that carries the
  // right proposal ID but other values is refused.
  if (freeze.candidateFingerprint !== recordFingerprint(proposal.candidateValues)) {
    throw new Error('The frozen candidate fingerprint does not match the immutable proposal values.');
  }
  const blindRows = day.rows.filter(({ evidenceRole }) => evidenceRole === 'blind_holdout');
  // An empty set needs its own check: zero links would equal zero rows below, and the root mean
  // square would divide by zero.
  if (blindRows.length === 0) throw new Error('No intact blind hold-out set remains for this proposal.');
  const links = selectBlindHoldoutEvidence(day, ledger);
  // A partial set is refused, so that a verdict can't rest on the favourable shots alone. Two
  // blind rows with one selected result throw here.
  if (links.length !== blindRows.length) {
    throw new Error('Record an inspected result for every intact blind hold-out row before evaluation.');
  }
  return { links, freeze };
}

/**
 * What all rows of one evaluation are judged by. The rifle is undefined when results are to count
 * just as they were recorded.
 */
interface Judgement {
  proposal: CalibrationProposal;
  freezeAt: string;
  evaluatedAt: string;
  rifle: RifleProfile | undefined;
}

/** A result that was seen before the freeze, or a shot fired before it, could have shaped the candidate. */
const UNSEEN: readonly Rule<ShotResult, Judgement>[] = [
  [
    'Blind observation <part> was not inspected and cannot validate a candidate.',
    ({ observation }) => !observation.observedCorrection && observation.id,
  ],
  [
    'Blind observation <part> was not recorded strictly after candidate freeze.',
    ({ observation }, { freezeAt }) =>
      instantOf(observation.observedAt) <= instantOf(freezeAt) && observation.id,
  ],
  [
    'Blind evaluation time predates observation <part>.',
    ({ observation }, { evaluatedAt }) =>
      instantOf(evaluatedAt) < instantOf(observation.observedAt) && observation.id,
  ],
  [
    'Blind shot <part> predates candidate freeze and cannot be a hold-out.',
    ({ shot }, { freezeAt }) => instantOf(shot.usedAt) < instantOf(freezeAt) && shot.id,
  ],
  [
    'Blind shot <part> does not preserve the proposal baseline profile.',
    ({ shot }, { proposal: { baseProfile } }) =>
      !isSameProfileVersion(shot.snapshot.ballisticProfileVersion, baseProfile) && shot.id,
  ],
];

function judgedRow(
  ledger: CalibrationLedger,
  link: CalibrationEvidenceLink,
  judgement: Judgement,
): BlindHoldoutRow {
  const recorded = effectiveResult(ledger, link);
  if (!recorded) {
    throw new Error(`Blind evidence ${link.observationId} is not the effective immutable shot observation.`);
  }
  // The rules see the result as recorded, before it is restated by today's rifle record. The first
  // rule also backs the non-null assertion on the observed correction further down.
  check('', recorded, UNSEEN, judgement);
  const { proposal, rifle: now } = judgement;
  const { shot, observation } = now ? resultAsKnown(recorded, now) : recorded;
  const { rifle, load } = shot.snapshot;
  // Given today's rifle record, the candidate takes the G7 that the fit gives by now, if there is
  // one; otherwise the frozen value stands.
  const candidate = candidateVersion(proposal, now && fittedByNow(ledger, proposal, now));
  const applied = applyCalibrationProfileVersion(rifle, load, candidate);
  const observedMoa = observation.observedCorrection!.elevation.moa;
  // The shot's own rifle and load serve as the baseline unchanged, because the rules have required
  // that it was calculated with that profile version. Both predictions use the same shot and
  // conditions, so they differ only by what the candidate changes. With 10.2 MOA observed, 10.6
  // predicted before and 10.3 after, the errors are 0.4 and 0.1.
  const predictedBeforeMoa = predictedElevationMoa(rifle, load, shot, proposal.baseProfile.id);
  const predictedAfterMoa = predictedElevationMoa(applied.rifle, applied.load, shot, candidate.id);
  return {
    observationId: observation.id,
    shotEventId: shot.id,
    rangeDayRowId: link.rangeDayRowId,
    distanceM: shot.target.distanceM,
    observedMoa,
    predictedBeforeMoa,
    predictedAfterMoa,
    errorBeforeMoa: Math.abs(predictedBeforeMoa - observedMoa),
    errorAfterMoa: Math.abs(predictedAfterMoa - observedMoa),
  };
}

/** What applying the candidate would lay over the shot's own values, as a profile version that is never stored. */
function candidateVersion(proposal: CalibrationProposal, byNow?: FittedByNow | null) {
  const { id, baseProfile, createdAt, candidateValues } = proposal;
  // The G7 by now is spread last so that it replaces the frozen one; a null or undefined byNow
  // adds nothing.
  return createCalibrationProfileVersion({
    id: `candidate-${id}`,
    parentVersionId: baseProfile.id,
    rifleId: baseProfile.rifleId,
    loadId: baseProfile.loadId,
    createdAt,
    reason: 'Frozen candidate used only for blind hold-out evaluation.',
    sourceProposalId: id,
    values: { ...changedValues(proposal, candidateValues), ...(byNow && { bcG7: byNow.bcG7 }) },
  });
}

/**
 * The defaults replace only undefined, so an explicit 0 is kept: it is refused as the RMS limit,
 * but as the regression tolerance it means that the candidate may be no worse at all.
 */
function readCriterion({
  maxAfterRmsMoa = DEFAULT_BLIND_HOLDOUT_CRITERION.maxAfterRmsMoa,
  maxRegressionMoa = DEFAULT_BLIND_HOLDOUT_CRITERION.maxRegressionMoa,
}: EvaluationInput): BlindHoldoutEvaluation['criterion'] {
  const { version } = DEFAULT_BLIND_HOLDOUT_CRITERION;
  // Finiteness is required separately, since Infinity would pass the comparison below and switch a
  // limit off.
  requireFinite(maxAfterRmsMoa, 'Maximum blind RMS error');
  requireFinite(maxRegressionMoa, 'Maximum blind regression');
  if (maxAfterRmsMoa > 0 && maxRegressionMoa >= 0) return { version, maxAfterRmsMoa, maxRegressionMoa };
  throw new Error('Blind-validation limits must be a positive RMS and non-negative regression tolerance.');
}

/**
 * Squaring makes one large miss weigh more than several small ones: errors of 0.1 and 0.7 MOA give
 * the root of 0.50 / 2, which is 0.5, where their mean is 0.4. The list must not be empty, or the
 * result is NaN.
 */
function rootMeanSquare(values: readonly number[]): number {
  return Math.sqrt(values.reduce((sum, value) => sum + value * value, 0) / values.length);
}
