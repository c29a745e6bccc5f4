import type { Stored } from '../../../shared/stored-values';
import { isMeasured } from '../../model/analysis/numeric-summary';
import { MATERIALIZED_NOTES } from '../../model/evidence/hydration';
import type {
  DevelopmentPointResult,
  DevelopmentRun,
  DevelopmentShot,
  FunctionObservation,
  ObservationSource,
} from '../../model/records/run-types';
import { plainDecimal } from '../../model/values/decimals';
import { type CanonicalQuantity, canonicalQuantity } from '../quantities';
import { firstTime } from '../times';

export type Dimension = 'velocity' | 'impact' | 'group' | 'function';

/** One thing that was measured in a run. */
export interface Measurement {
  /** The shot, the test point's result or the function check that it was measured on. */
  targetId: string;
  dimension: Dimension;
  testPointId: string;
  /** What the server calls it, if it came from there. */
  heardAs: string | null;
  /** Only worked out for what is told: most of a run has been told before. */
  details(): MeasurementDetails;
}

export interface MeasurementDetails {
  source: ObservationSource;
  sourceReference: string | null;
  /** Never changes, however often the run is saved. */
  observedAt: string;
  /** As it was recorded. */
  raw: Stored;
  /** As the server reads it. */
  value: Stored;
}

/** Names a measurement within its run. */
export const measurementKey = ({ targetId, dimension }: Measurement): string => `${targetId}:${dimension}`;

const quantity = (value: number | null, unit: string): CanonicalQuantity | null =>
  isMeasured(value) ? canonicalQuantity(plainDecimal(value), unit) : null;

type ShotDimension = 'velocity' | 'impact';

function shotDetails(
  { createdAt }: DevelopmentRun,
  shot: DevelopmentShot,
  dimension: ShotDimension,
): MeasurementDetails {
  const { raw, value } = dimension === 'velocity' ? velocityOf(shot) : impactOf(shot);
  return {
    source: shot[`${dimension}Source`] || shot.source,
    sourceReference: shot[`${dimension}SourceReference`] || shot.sourceReference || null,
    observedAt: firstTime(shot.firedAt, createdAt),
    raw: {
      ...raw,
      sourceObservationId: shot[`${dimension}SourceObservationId`] || shot.sourceObservationId,
      // Nothing else tells that a velocity and an impact are of one shot.
      shotId: shot.id,
    },
    value: { kind: dimension, ...value },
  };
}

const velocityOf = ({ velocityFps }: DevelopmentShot) => ({
  raw: { value: velocityFps, unit: 'fps' },
  value: { velocity: quantity(velocityFps, 'fps') },
});

const impactOf = ({ impactXmm, impactYmm }: DevelopmentShot) => ({
  raw: { xRightMm: impactXmm, yHighMm: impactYmm },
  value: { xRight: quantity(impactXmm, 'mm'), yHigh: quantity(impactYmm, 'mm') },
});

function groupDetails({ createdAt }: DevelopmentRun, result: DevelopmentPointResult): MeasurementDetails {
  const { captures, groupSizeMm, centroidXmm, centroidYmm } = result;
  const latest = captures.at(-1);
  const shotCount = Math.max(1, result.actualShotsFired);
  return {
    source: latest?.source ?? 'manual',
    sourceReference: latest?.sourceReference || null,
    observedAt: firstTime(captures[0]?.capturedAt, createdAt),
    raw: { diameterMm: groupSizeMm, centroidXmm, centroidYmm, shotCount, pointResultId: result.id },
    value: {
      kind: 'group_summary',
      diameter: quantity(groupSizeMm, 'mm'),
      shotCount,
      poiXRight: quantity(centroidXmm, 'mm'),
      poiYHigh: quantity(centroidYmm, 'mm'),
    },
  };
}

const checkDetails = ({ createdAt }: DevelopmentRun, check: FunctionObservation): MeasurementDetails => ({
  source: 'manual',
  sourceReference: null,
  observedAt: firstTime(check.capturedAt, createdAt),
  raw: { ...check },
  value: { kind: 'function', passed: check.passed, failureCode: check.failureCode },
});

const ofShot = (
  run: DevelopmentRun,
  testPointId: string,
  shot: DevelopmentShot,
  dimension: ShotDimension,
): Measurement => ({
  targetId: shot.id,
  dimension,
  testPointId,
  heardAs: shot[`${dimension}SourceObservationId`],
  details: () => shotDetails(run, shot, dimension),
});

/**
 * All that was measured in a run, point by point. Shots that were made of imported observations are left out: the phone
 * that imported them tells of them.
 */
export function* measurementsOf(run: DevelopmentRun): Generator<Measurement> {
  for (const result of run.results) {
    const { testPointId } = result;
    for (const shot of result.shots) {
      if (shot.notes === MATERIALIZED_NOTES) continue;
      if (isMeasured(shot.velocityFps)) yield ofShot(run, testPointId, shot, 'velocity');
      if (isMeasured(shot.impactXmm) && isMeasured(shot.impactYmm)) {
        yield ofShot(run, testPointId, shot, 'impact');
      }
    }
    if (isMeasured(result.groupSizeMm) || isMeasured(result.centroidXmm) || isMeasured(result.centroidYmm)) {
      yield {
        targetId: result.id,
        dimension: 'group',
        testPointId,
        heardAs: result.captures.at(-1)?.id ?? null,
        details: () => groupDetails(run, result),
      };
    }
    for (const check of result.functionObservations) {
      yield {
        targetId: check.id,
        dimension: 'function',
        testPointId,
        heardAs: check.id,
        details: () => checkDetails(run, check),
      };
    }
  }
}
