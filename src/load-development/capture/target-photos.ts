/*
 * Turns a photo of a printed target into a fingerprinted evidence record, and then turns that
 * record into shots and a group on a run's test point. The two exported functions are separate
 * steps: creating evidence leaves the run as it is, and applying it hands the run on to
 * updateDevelopmentPointResult. What joins them is the review value, which is set at creation and
 * checked again before anything reaches a result. The evidence id then goes into every shot and
 * capture made from the photo, so that the photo can be recognised when it is applied again.
 */
import { meanOf } from '../model/analysis/numeric-summary';
import { appendDevelopmentShotObservations } from '../model/evidence/run-collections';
import type { RunScope } from '../model/records/record-scopes';
import { isOfRun, scopeOfRun } from '../model/records/run-scope';
import type { DevelopmentRun, DevelopmentShot, SummaryCapture } from '../model/records/run-types';
import { updateDevelopmentPointResult } from '../model/runs/runs';
import { type Instant, isoTime } from '../model/values/creation';
import { fingerprinted, isIntact } from '../model/values/fingerprint';
import { createDevelopmentId, type RandomSource } from '../model/values/ids';
import { isExactLinkedTargetBinding, type LinkedTargetBinding } from './linked-targets';

/** Where a shot hit, in millimetres from the aim point; positive is right and high. */
export interface ConfirmedImpact {
  readonly id: string;
  readonly xMm: number;
  readonly yMm: number;
}

/** The photo of one printed target. Nothing of it counts as a result until the owner has confirmed what it shows. */
export interface DevelopmentTargetPhotoEvidence extends RunScope {
  readonly schemaVersion: 1;
  readonly id: string;
  readonly testPointId: string;
  readonly assignmentId: string;
  readonly printInstanceId: string;
  readonly scannedQrPayload: string;
  /** The picker's copy. */
  readonly sourceUri: string;
  /** The app's own. */
  readonly durableOriginalUri: string;
  readonly sourceSha256: string;
  readonly capturedAt: string;
  readonly importedAt: string;
  readonly orientationConfirmed: boolean;
  readonly printScaleConfirmed: boolean;
  readonly aimPointConfirmed: boolean;
  readonly confirmedImpacts: readonly ConfirmedImpact[];
  /**
   * A size entered by hand takes the place of the one worked out from the impacts; null leaves the
   * calculation in force.
   */
  readonly manualGroupSizeMm: number | null;
  readonly review: 'confirmed_for_analysis' | 'record_only';
  readonly fingerprint: string;
}

type Confirmations = 'orientationConfirmed' | 'printScaleConfirmed' | 'aimPointConfirmed';
type PhotoFile = 'sourceUri' | 'durableOriginalUri' | 'sourceSha256' | 'scannedQrPayload';

export interface TargetPhotoEntry
  extends LinkedTargetBinding,
    Pick<DevelopmentTargetPhotoEvidence, Confirmations | PhotoFile> {
  run: DevelopmentRun;
  capturedAt: Instant;
  importedAt?: Instant;
  confirmedImpacts?: readonly ConfirmedImpact[];
  manualGroupSizeMm?: number | null;
  confirmForAnalysis: boolean;
  randomSource?: RandomSource;
}

export function createDevelopmentTargetPhotoEvidence(
  entry: TargetPhotoEntry,
): DevelopmentTargetPhotoEvidence {
  const { run, assignment, printInstance, scannedQrPayload, confirmForAnalysis } = entry;
  const { orientationConfirmed, printScaleConfirmed, aimPointConfirmed } = entry;
  // All four conditions must hold together: the binding matches the run, the assignment names a
  // test point, the scanned text equals the print's own payload, and the print record is still
  // intact. A photo that fails one of them gets no record, not even as record_only.
  const isOfTarget =
    isExactLinkedTargetBinding(run, entry) &&
    assignment.testPointId !== '' &&
    scannedQrPayload === printInstance.qrPayload &&
    isIntact(printInstance);
  if (!isOfTarget) {
    throw new Error(
      'Target photo cannot cross its verified physical print instance, assignment, or run scope.',
    );
  }
  // The three confirmations are demanded only for analysis. Without confirmForAnalysis a photo may
  // be kept with some of them false, and its review becomes record_only, which the apply step
  // refuses.
  if (confirmForAnalysis && !(orientationConfirmed && printScaleConfirmed && aimPointConfirmed)) {
    throw new Error(
      'Orientation, physical print scale, and aim point must be user-confirmed before target coordinates enter analysis.',
    );
  }
  return fingerprinted({
    schemaVersion: 1,
    id: createDevelopmentId('target_photo', entry.randomSource),
    ...scopeOfRun(run),
    testPointId: assignment.testPointId,
    assignmentId: assignment.id,
    printInstanceId: printInstance.id,
    scannedQrPayload,
    sourceUri: entry.sourceUri,
    durableOriginalUri: entry.durableOriginalUri,
    sourceSha256: entry.sourceSha256,
    capturedAt: isoTime(entry.capturedAt),
    importedAt: isoTime(entry.importedAt),
    orientationConfirmed,
    printScaleConfirmed,
    aimPointConfirmed,
    confirmedImpacts: (entry.confirmedImpacts ?? []).map((impact) => ({ ...impact })),
    manualGroupSizeMm: entry.manualGroupSizeMm ?? null,
    review: confirmForAnalysis ? 'confirmed_for_analysis' : 'record_only',
  });
}

/** What the impacts say of their group; nothing where there are too few of them. */
function measuredGroup(impacts: readonly ConfirmedImpact[]) {
  // With no impacts there is nothing to average, so every value is null and the caller leaves the
  // earlier figures alone.
  if (impacts.length === 0) {
    return { groupSizeMm: null, meanRadiusMm: null, centroidXmm: null, centroidYmm: null };
  }
  const centroidXmm = meanOf(impacts.map(({ xMm }) => xMm));
  const centroidYmm = meanOf(impacts.map(({ yMm }) => yMm));
  // Distances between centres, with each pair taken once because the slice starts after the
  // current impact. Impacts at (0, 0), (3, 4) and (0, 4) give 5, 4 and 3, so the group size is 5
  // mm.
  const apart = impacts.flatMap((one, i) =>
    impacts.slice(i + 1).map((other) => Math.hypot(one.xMm - other.xMm, one.yMm - other.yMm)),
  );
  // A single impact has no pair, and Math.max of nothing would be -Infinity, hence the null size.
  // It still has a centroid, its own position, and a mean radius of 0.
  return {
    groupSizeMm: apart.length > 0 ? Math.max(...apart) : null,
    meanRadiusMm: meanOf(impacts.map(({ xMm, yMm }) => Math.hypot(xMm - centroidXmm, yMm - centroidYmm))),
    centroidXmm,
    centroidYmm,
  };
}

/**
 * Numbers follow the order of the impacts, starting at 1. The evidence id and the impact's id are
 * what stay the same when a photo is applied twice, so both must be carried over unchanged.
 * Velocity stays null because a target shows none.
 */
const shotOf = (evidenceId: string, impact: ConfirmedImpact, index: number): DevelopmentShot => ({
  id: createDevelopmentId('target_impact'),
  shotNumber: index + 1,
  firedAt: null,
  velocityFps: null,
  impactXmm: impact.xMm,
  impactYmm: impact.yMm,
  source: 'target_photo',
  sourceReference: evidenceId,
  sourceObservationId: impact.id,
  velocitySource: null,
  velocitySourceReference: null,
  velocitySourceObservationId: null,
  impactSource: 'target_photo',
  impactSourceReference: evidenceId,
  impactSourceObservationId: impact.id,
  calledErrorAtShot: false,
  notes: '',
});

/** The run with what a confirmed photo shows. The same photo adds its shots once. */
export function applyDevelopmentTargetPhotoEvidence(
  run: DevelopmentRun,
  evidence: DevelopmentTargetPhotoEvidence,
): DevelopmentRun {
  const { id, testPointId, confirmedImpacts } = evidence;
  // Checked here again because the run given may be another than the one for which the evidence
  // was created.
  if (evidence.review !== 'confirmed_for_analysis' || !isOfRun(run, evidence)) {
    throw new Error('Only confirmed, in-scope target-photo evidence can enter development results.');
  }
  const result = run.results.find((each) => each.testPointId === testPointId);
  if (!result) throw new Error('Target-photo evidence test point is absent from the frozen run.');
  const measured = measuredGroup(confirmedImpacts);
  // Only the size gives way to the manual value; centroid and mean radius still come from the
  // impacts. A manual 14 over a measured 10 is stored as 14, and a manual 0 also counts because
  // only null falls through.
  const group = { ...measured, groupSizeMm: evidence.manualGroupSizeMm ?? measured.groupSizeMm };
  const { shots } = appendDevelopmentShotObservations(
    result,
    confirmedImpacts.map((impact, i) => shotOf(id, impact, i)),
  );
  // Captures are recognised by the photo's id, so a second application keeps the list as it is.
  // The builder below is a function so that a new capture is made only when one is needed.
  const isCaptured = result.captures.some(({ sourceReference }) => sourceReference === id);
  const capture = (): SummaryCapture => ({
    id: createDevelopmentId('target_result_capture'),
    source: 'target_photo',
    sourceReference: id,
    capturedAt: evidence.importedAt,
    ...group,
    groupSizeMoa: null,
    summaryAverageVelocityFps: null,
    summaryEsFps: null,
    summarySdFps: null,
    notes: '',
  });
  // What the photo doesn't show stays as it was written down.
  const shown = Object.fromEntries(Object.entries(group).filter(([, value]) => value !== null));
  // The count of shots fired can rise but not fall: 5 written down and a highest shot number of 3
  // stay 5, while 3 written down and a highest number of 5 become 5.
  return updateDevelopmentPointResult(run, testPointId, {
    ...shown,
    actualShotsFired: Math.max(result.actualShotsFired, ...shots.map(({ shotNumber }) => shotNumber)),
    shots,
    captures: isCaptured ? result.captures : [...result.captures, capture()],
  });
}
