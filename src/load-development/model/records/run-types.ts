import type { HeldGrains } from '../../../records/charges/held-rounds';
import type { DevelopmentQuantity } from '../values/quantity';
import type { RevisionScope, RunScope } from './record-scopes';

// What was loaded and shot. Shots, captures and function observations are only ever added to a run.

export type DevelopmentRunStatus = 'planned' | 'loaded' | 'at_range' | 'partial' | 'complete' | 'stopped';

export type ExecutionKind = 'initial' | 'exact_repeat' | 'additional_sample';

export type BoreState = 'clean' | 'fouled' | 'unknown';

/** One execution of one step of a frozen revision. */
export interface DevelopmentRun extends RevisionScope {
  schemaVersion: 1;
  id: string;
  branchId: string;
  stepId: string;
  /** The state of the rifle that the server knows; another barrel begins another one. */
  rifleConfigurationEpochId: string;
  /** Equal only for runs whose whole recipe, step and rifle are the same. */
  testConfigurationFingerprint: string;
  repeatOfRunId: string | null;
  executionKind: ExecutionKind;
  /** Shared by a run and all its repeats. */
  sampleGroupId: string;
  repeatNumber: number;
  intendedSampleCountsByTestPoint: Readonly<Record<string, number>>;
  intendedTotalShots: number;
  status: DevelopmentRunStatus;
  label: string;
  loadedAt: string | null;
  shotAt: string | null;
  distanceM: number | null;
  ambientTemperatureC: number | null;
  ammunitionTemperatureC: number | null;
  wind: string;
  boreState: BoreState;
  muzzleDevice: string;
  shooter: string;
  notes: string;
  results: readonly DevelopmentPointResult[];
  createdAt: string;
  updatedAt: string;
}

/** What a group or a chronograph's display says of all shots of a test point. */
export interface GroupMeasurements {
  groupSizeMm: number | null;
  groupSizeMoa: number | null;
  meanRadiusMm: number | null;
  /** Positive is right. */
  centroidXmm: number | null;
  /** Positive is high. */
  centroidYmm: number | null;
  summaryAverageVelocityFps: number | null;
  summaryEsFps: number | null;
  summarySdFps: number | null;
}

export interface DevelopmentPointResult extends GroupMeasurements {
  id: string;
  testPointId: string;
  testPointLabel: string;
  testPointValue: number | string | null;
  testPointQuantity: DevelopmentQuantity | null;
  testPointUnit: string | null;
  actualShotsFired: number;
  /** How many of them somebody has counted or typed, whatever files tell of more. Older runs don't say. */
  countedShots?: number;
  /** As how many groups they were fired, where somebody has said so: the size is the mean of theirs. */
  groupsShot?: number | null;
  shots: readonly DevelopmentShot[];
  captures: readonly SummaryCapture[];
  functionObservations: readonly FunctionObservation[];
  notes: string;
  /** What its rounds really held, where somebody has weighed them again, or knows that it wasn't what was planned. */
  heldGrains?: HeldGrains | null;
  /** The same of what only some of them held. */
  grainsOfSome?: HeldGrains | null;
  /** Which powder that was, where somebody has found out that it wasn't the planned one. */
  heldPowder?: string;
}

export type ObservationSource = 'manual' | 'chronograph_file' | 'target_photo' | 'controlled_form';

/** One shot, or the velocity or the impact of one. What was imported names its source and its place in it. */
export interface DevelopmentShot {
  id: string;
  shotNumber: number;
  firedAt: string | null;
  velocityFps: number | null;
  /** Positive is right. */
  impactXmm: number | null;
  /** Positive is high. */
  impactYmm: number | null;
  source: ObservationSource;
  sourceReference: string | null;
  sourceObservationId: string | null;
  velocitySource: ObservationSource | null;
  velocitySourceReference: string | null;
  velocitySourceObservationId: string | null;
  impactSource: ObservationSource | null;
  impactSourceReference: string | null;
  impactSourceObservationId: string | null;
  calledErrorAtShot: boolean;
  notes: string;
  /** When somebody said that it is of this test point. Of one that was typed there, nobody has to. */
  placedAt?: string;
}

/** The measurements of a test point as they stood at one time; a correction is a later capture. */
export interface SummaryCapture extends GroupMeasurements {
  id: string;
  source: ObservationSource;
  sourceReference: string | null;
  capturedAt: string;
  notes: string;
  /** How many shots there were when somebody typed it: others may have come from another phone since. */
  ofShots?: number;
  /** Nobody has typed it: it stood there before a file, and does again without that. */
  isRestored?: boolean;
  /** The group that went with the last shots of its test point, and comes back with them. */
  wentWith?: {
    shotIds: readonly string[];
    sizes: Partial<GroupMeasurements> & Pick<DevelopmentPointResult, 'groupsShot'>;
  };
}

export type FunctionOutcome = 'pass' | 'fail' | 'not_observed';

/** One cycle of the action, from feeding to ejection. */
export interface FunctionObservation {
  id: string;
  capturedAt: string;
  mode: 'magazine' | 'single_feed';
  magazineId: string | null;
  feed: FunctionOutcome;
  chamber: FunctionOutcome;
  boltClosure: FunctionOutcome;
  extraction: FunctionOutcome;
  ejection: FunctionOutcome;
  passed: boolean;
  failureCode: string | null;
  notes: string;
}

/** The server knows further states of a batch that the phone never sets. */
export type DevelopmentBatchStatus =
  'planned' | 'loading' | 'loaded' | 'partially_consumed' | 'consumed' | 'voided';

/** Rounds that one box has from another, and which one that is. */
export interface RoundsElsewhere {
  batchId: string;
  rounds: number;
}

export interface BatchConfirmation {
  id: string;
  actualRoundsLoaded: number;
  loadedAt: string;
  notes: string;
  powderLot?: string;
  takenApart?: number;
  /** The box of a former run that they lay in; several where two phones have each taken another one over. */
  from?: readonly RoundsElsewhere[];
  /** By how many more was told of those boxes than they held, when these were counted all the same. */
  surplus?: number;
  /** Nobody has counted this box: its rounds count in another one from now on. */
  to?: RoundsElsewhere;
  /** How many had gone so when these were counted. */
  gone?: number;
  /** The last counts that whoever made this one knew of. Older releases name none. */
  after?: readonly string[];
}

/** The rounds loaded for one test point of a run. */
export interface DevelopmentBatch extends RevisionScope {
  schemaVersion: 1;
  id: string;
  /** Null only for a batch from the server that belongs to no run. */
  runId: string | null;
  testDefinitionVersionId: string;
  testPointId: string;
  testPointLabel: string;
  plannedValue: number | string | null;
  plannedQuantity: DevelopmentQuantity | null;
  plannedUnit: string | null;
  batchCode: string;
  intendedRounds: number;
  actualRoundsLoaded: number | null;
  status: DevelopmentBatchStatus;
  loadedAt: string | null;
  notes: string;
  /** Only where it is another lot than the plan names: powder runs out at the bench. */
  powderLot?: string;
  /** How many of the loaded rounds nobody can fire any more: they were taken apart, or lost. */
  takenApart?: number;
  confirmations: readonly BatchConfirmation[];
  linkedFinalLoadId: string | null;
  createdAt: string;
  updatedAt: string;
  fingerprint: string;
}

/** Ties a batch to its run and test point. */
export interface DevelopmentBatchAllocation extends RunScope {
  schemaVersion: 1;
  id: string;
  batchId: string;
  testPointId: string;
  plannedRoundCount: number;
  actualRoundCount: number | null;
  createdAt: string;
  fingerprint: string;
}
