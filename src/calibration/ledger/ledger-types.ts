import type { Environment } from '../../ballistics/environment/environment';
import type { Unmeasured } from '../../ballistics/environment/provenance';
import type {
  BallisticSolution,
  ElevationDirection,
  SolutionSolver,
  WindDirection,
} from '../../ballistics/firing-solution-types';
import type { Held } from '../../records/charges/held-rounds';
import type { ClickUnit, LoadProfile, RifleProfile } from '../../records/record-types';
import type { Box } from '../../records/rounds/boxes';
import type { Entered } from '../../shared/ids';

/** Everything the calibration knows. It only grows, and its records never change once they are in it. */
export interface CalibrationLedger {
  schemaVersion: 1;
  shotEvents: readonly UsedSolutionShotEvent[];
  dopeObservations: readonly DopeObservation[];
  rangeDays: readonly CalibrationRangeDay[];
  calibrationProposals: readonly CalibrationProposal[];
  calibrationWorkflowEvents: readonly CalibrationWorkflowEvent[];
  profileVersions: readonly CalibrationProfileVersion[];
  legacyEvidence: readonly LegacyEvidenceRecord[];
}

export const EVIDENCE_ROLES = ['record_only', 'calibration_fit', 'blind_holdout'] as const;
/** Planned before the first shot: what a result may be used for. */
export type EvidenceRole = (typeof EVIDENCE_ROLES)[number];

/** Calculator values by key: the six of a rifle and load, and whatever else a version carries. */
export type CalibrationProfileValues = Readonly<Record<string, unknown>>;

export interface CalibrationProfileVersion {
  schemaVersion: 1;
  id: string;
  parentVersionId: string | null;
  rifleId: string;
  loadId: string;
  createdAt: string;
  reason: string;
  sourceProposalId: string | null;
  values: CalibrationProfileValues;
  fingerprint: string;
}

/** The turret as it stood before the shot. Positive is up and right. */
export interface InitialDial {
  elevationClicks: number;
  windClicks: number;
  clickUnit: ClickUnit;
  clickValue: number;
  /** How far the turret really moves for each nominal click. */
  scopeTrackingScale: number;
  source: 'user_entered' | 'recommended';
}

export interface RecommendedCorrection {
  raw: { elevationMoa: number; elevationMil: number; windMoa: number; windMil: number };
  /** Positive clicks are up and right. */
  rounded: {
    elevationClicks: number;
    windClicks: number;
    elevationDirection: ElevationDirection;
    windDirection: WindDirection;
  };
  residualClicks: { elevation: number | null; wind: number | null };
}

/** The solution that was fired, whole, so that it can be calculated again years later. */
export interface UsedSolutionSnapshot {
  ballisticProfileVersionId: string;
  ballisticProfileVersion: CalibrationProfileVersion;
  rifle: RifleProfile;
  load: LoadProfile;
  calculationId: string;
  calculation: BallisticSolution;
  environment: Environment;
  /** What of these conditions nobody had measured. Older releases don't say. */
  unmeasured?: Unmeasured;
  /** On a slope, whether the clicks by results were dialled for a level wind; those that are calculated tell it themselves. */
  isWindLevel?: boolean;
  /** The box that its rounds came from, as far as that was said. Older releases kept only what was in them. */
  fromBox?: Pick<Box, 'id' | 'name'>;
  /** What its shooter knows of the day, where that is only a year, a month or a season. */
  writtenDay?: string;
  solverFingerprints: SolutionSolver;
  recommendedCorrection: RecommendedCorrection;
}

export interface UsedSolutionShotEvent extends Entered {
  schemaVersion: 1;
  id: string;
  rangeSessionId: string;
  rangeDayRowId: string | null;
  targetId: string;
  sequence: number;
  usedAt: string;
  status: 'used_unreviewed';
  evidenceRole: EvidenceRole;
  target: { distanceM: number; bearingDeg: number; inclinationDeg: number };
  actualInitialDial: InitialDial;
  snapshot: UsedSolutionSnapshot;
  snapshotFingerprint: string;
}

export type MeasurementSource = 'manual' | 'photo_confirmed';

export interface ObservedGroup {
  shotCount: number | null;
  /** Positive is high and right. */
  centre: { verticalMm: number; horizontalMm: number; source: MeasurementSource } | null;
  size: { extremeSpreadMm: number | null; meanRadiusMm: number | null; source: MeasurementSource } | null;
}

export interface ScopeTracking {
  scale: number;
  status: 'confirmed' | 'nominal_unverified';
  sourceTargetId: string | null;
}

export interface ImpactOffset<Direction> {
  magnitude: number;
  unit: 'mm' | 'cm';
  direction: Direction;
}

export interface DialledAxis<Direction> {
  initialClicks: number;
  change: { magnitude: number; direction: Direction } | null;
  signedChangeClicks: number;
  finalClicks: number;
  finalWasEntered: boolean;
}

export type RawEvidence =
  | { method: 'not_inspected'; inspectionState: 'not_inspected' }
  | {
      method: 'measured_impact';
      inspectionState: 'observed' | 'dead_centre';
      vertical: ImpactOffset<'HIGH' | 'LOW'> | null;
      horizontal: ImpactOffset<'RIGHT' | 'LEFT'> | null;
      canonicalImpact: { verticalMm: number; horizontalMm: number };
      actualInitialDial: InitialDial;
      scopeTracking: ScopeTracking;
    }
  | {
      method: 'dialled_to_centre';
      inspectionState: 'observed';
      elevation: DialledAxis<'UP' | 'DOWN'>;
      wind: DialledAxis<'RIGHT' | 'LEFT'>;
      scopeTracking: ScopeTracking;
    };

export interface AxisCorrection {
  radians: number;
  moa: number;
  mil: number;
  clicks: number;
}

/** Of a shot whose rounds weren't those of its load, as far as anybody knows. */
export interface RoundsShot extends Held {
  /** What they are called, such as another maker's box; empty where nobody has said more than that. */
  otherRounds?: string;
}

/** The inspected result of one shot. A correction is a new observation that supersedes the last one. */
export interface DopeObservation extends Entered, RoundsShot {
  schemaVersion: 1;
  id: string;
  shotEventId: string;
  shotSnapshotFingerprint: string;
  observedAt: string;
  evidenceRole: EvidenceRole;
  confirmed: true;
  supersedesObservationId: string | null;
  confidence: { level: 'low' | 'medium' | 'high'; value: number | null };
  group: ObservedGroup;
  notes: string;
  /** The shooter's word that no wind blew from a side, where none was entered. */
  wasCalm?: boolean;
  rawEvidence: RawEvidence;
  /** Null when the shot was not inspected. */
  observedCorrection: { elevation: AxisCorrection; wind: AxisCorrection } | null;
  recordFingerprint: string;
}

/** The printed target of a planned row, as it was when the plan was made. */
export interface PlannedTargetSnapshot {
  targetId: string;
  mode: 'zero-group' | 'scope-tracking' | 'trajectory-validation';
  paperSize: 'a3' | 'a4' | 'letter' | 'tabloid';
  templateVersion: string;
  templateChecksum: string;
  qrPayload: string;
  context?: { profileLabel?: string; loadLabel?: string; distanceLabel?: string };
}

export interface RangeDayRow {
  id: string;
  targetId: string;
  sequence: number;
  distanceM: number;
  purpose: 'zero_group' | 'scope_tracking' | 'trajectory_validation';
  evidenceRole: EvidenceRole;
  blindSetId: string | null;
  printableTarget: PlannedTargetSnapshot | null;
}

interface RangeDayStep extends Entered {
  id: string;
  at: string;
  actorId: string;
}

export type RangeDayEvent =
  | (RangeDayStep & { type: 'started' })
  | (RangeDayStep & {
      type: 'completed';
      /** The shots at its rows that were known to whoever ended the day before all of them were shot. */
      knownShotIds?: readonly string[];
    })
  | (RangeDayStep & { type: 'candidate_frozen'; proposalId: string; candidateFingerprint: string });

/** One planned outing. The plan is locked; only events are added to it. */
export interface CalibrationRangeDay {
  schemaVersion: 1;
  id: string;
  name: string;
  replacesRangeDayId?: string;
  profileVersionId: string;
  rifleId: string;
  loadId: string;
  loadLot: string | null;
  createdAt: string;
  rows: readonly RangeDayRow[];
  events: readonly RangeDayEvent[];
  planFingerprint: string;
}

export interface CalibrationEvidenceLink {
  observationId: string;
  shotEventId: string;
  rangeDayId: string;
  rangeDayRowId: string;
  originalRole: EvidenceRole;
  effectiveRole: EvidenceRole;
  blindStatusRemovedAt: null;
  inclusion: 'fit' | 'holdout';
  reason: string;
}

export interface ParameterChange {
  key: string;
  before: unknown;
  after: unknown;
  unit: string;
  confidenceInterval?: { low: number; high: number; level: number };
}

export interface FitResidual {
  distanceM: number;
  observationId: string;
  beforeMoa: number;
  afterMoa: number;
  weight: number;
  observedMoa: number;
  predictedBeforeMoa: number;
  predictedAfterMoa: number;
}

export interface TrajectoryComparison {
  distanceM: number;
  beforeMoa: number;
  afterMoa: number;
}

export interface HoldoutReport {
  required: boolean;
  status: 'not_run' | 'not_required' | 'passed' | 'failed';
  observationIds: readonly string[];
  errorBeforeMoa: number | null;
  errorAfterMoa: number | null;
  replacementSet: boolean;
}

export interface FitterDiagnostics {
  identifiable: true;
  jacobianRank: number;
  parameterCount: number;
  conditionNumber: number;
  warnings: readonly string[];
  distinctDistanceCount?: number;
  weightedRmsBeforeMoa?: number;
  weightedRmsAfterMoa?: number;
  information?: number;
  minAbsSensitivityMoaPerBc?: number;
  maxAbsSensitivityMoaPerBc?: number;
  searchLowerBcG7?: number;
  searchUpperBcG7?: number;
  confidenceLevel?: number;
}

/** New calculator values with everything a reviewer needs to judge them. */
export interface CalibrationProposal {
  schemaVersion: 1;
  id: string;
  createdAt: string;
  createdBy: string;
  baseProfile: CalibrationProfileVersion;
  candidateValues: CalibrationProfileValues;
  changes: readonly ParameterChange[];
  evidence: readonly CalibrationEvidenceLink[];
  residuals: readonly FitResidual[];
  holdoutReport: HoldoutReport;
  trajectoryComparison: readonly TrajectoryComparison[];
  fitterVersion: string;
  fitterDiagnostics: FitterDiagnostics;
  reviewFingerprint: string;
}

export interface BlindHoldoutRow {
  observationId: string;
  shotEventId: string;
  rangeDayRowId: string;
  distanceM: number;
  observedMoa: number;
  predictedBeforeMoa: number;
  predictedAfterMoa: number;
  errorBeforeMoa: number;
  errorAfterMoa: number;
}

/** How the frozen candidate did on results that the fit has never seen. */
export interface BlindHoldoutEvaluation {
  schemaVersion: 1;
  id: string;
  proposalId: string;
  rangeDayId: string;
  freezeEventId: string;
  freezeAt: string;
  evaluatedAt: string;
  actorId: string;
  candidateFingerprint: string;
  observationIds: readonly string[];
  rows: readonly BlindHoldoutRow[];
  errorBeforeRmsMoa: number;
  errorAfterRmsMoa: number;
  criterion: { version: string; maxAfterRmsMoa: number; maxRegressionMoa: number };
  status: 'passed' | 'failed';
  recordFingerprint: string;
}

interface WorkflowStep extends Entered {
  id: string;
  proposalId: string;
  at: string;
  actorId: string;
}

export type CalibrationWorkflowEvent =
  | (WorkflowStep & { type: 'proposed'; proposalFingerprint: string })
  | (WorkflowStep & { type: 'review_started'; reviewFingerprint: string; notes: string })
  | (WorkflowStep & {
      type: 'applied';
      reviewFingerprint: string;
      profileVersion: CalibrationProfileVersion;
      reason: string;
    })
  | (WorkflowStep & { type: 'rejected'; reviewFingerprint: string; reason: string })
  | (WorkflowStep & {
      type: 'reverted';
      fromProfileVersionId: string;
      profileVersion: CalibrationProfileVersion;
      reason: string;
    })
  | (WorkflowStep & { type: 'holdout_evaluated'; evaluation: BlindHoldoutEvaluation });

/** A DOPE record or chronograph session as it stood: kept for the record, never fitted. */
export interface LegacyEvidenceRecord {
  schemaVersion: 1;
  id: string;
  sourceKind: 'dope' | 'chronograph';
  sourceRecordId: string;
  capturedAt: string;
  status: 'record_only_legacy' | 'structured_record_only' | 'requires_reimport';
  eligibleForCalibrationFit: false;
  exclusionReason: string;
  sourceFingerprint: string;
  snapshot: Readonly<Record<string, unknown>>;
}
