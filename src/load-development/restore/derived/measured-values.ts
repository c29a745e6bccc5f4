/*
 * Writes measurements onto the result of a run's test point. A writer is looked up by the value's
 * kind: velocities and impacts go onto a single shot, while groups, velocity summaries and
 * function checks go onto the result itself. The summaries and checks raise actualShotsFired but
 * never lower it, and countShots does the same for the single shots once they are written.
 */
import { APP_NOTES } from '../../../records/app-notes';
import { type Stored, textOf } from '../../../shared/stored-values';
import type { RestoredEvidence } from '../../commands/evidence/restored-evidence';
import { canonicalNumber, optionalText, positiveInteger } from '../../commands/field-checks';
import type { Mutable } from '../../commands/replayed-cabinet';
import type {
  DevelopmentPointResult,
  DevelopmentShot,
  FunctionObservation,
  FunctionOutcome,
} from '../../model/records/run-types';
import { originOf } from './origin';
import { ownRecord } from './readings';

/** A measurement, and what it is written on. */
export interface Target {
  reading: RestoredEvidence;
  result: Mutable<DevelopmentPointResult>;
  /**
   * A function, so that a shot is looked for only by the writers that need one. A group of five
   * leaves the list of shots as it is.
   */
  shot(): Mutable<DevelopmentShot>;
}

/** How a value is written on a run's result. It is read whole before anything is changed. */
type Write = (value: Stored, target: Target) => void;

/**
 * Null means "not measured" and stays null. Zero is a real value and is kept, such as a centroid
 * right on the aim.
 */
const numberOrNone = (quantity: unknown, unit: string, label: string): number | null =>
  quantity === null ? null : canonicalNumber(quantity, unit, label);

/**
 * The dimension is the prefix of the three origin fields: 'velocity' fills velocitySource,
 * velocitySourceReference and velocitySourceObservationId. Velocity and impact of one shot can so
 * come from different sources without overwriting each other.
 */
function writeOnShot(
  dimension: 'velocity' | 'impact',
  measured: Partial<DevelopmentShot>,
  { reading, shot }: Target,
): void {
  const { source, sourceReference, sourceObservationId } = originOf(reading);
  Object.assign(shot(), measured, {
    [`${dimension}Source`]: source,
    [`${dimension}SourceReference`]: sourceReference,
    [`${dimension}SourceObservationId`]: sourceObservationId,
  });
}

const writeVelocity: Write = ({ velocity }, target) =>
  writeOnShot('velocity', { velocityFps: canonicalNumber(velocity, 'fps', 'Canonical velocity') }, target);

/**
 * Both coordinates are read before a shot is asked for, so a bad vertical value doesn't leave a
 * shot with half an impact.
 */
const writeImpact: Write = ({ xRight, yHigh }, target) => {
  const impactXmm = canonicalNumber(xRight, 'mm', 'Canonical horizontal impact');
  const impactYmm = canonicalNumber(yHigh, 'mm', 'Canonical vertical impact');
  writeOnShot('impact', { impactXmm, impactYmm }, target);
};

/**
 * Raises the count and never lowers it: 5 fired and a summary of 12 give 12, and a later group of
 * 3 leaves 12.
 */
const atLeast = (result: Mutable<DevelopmentPointResult>, shots: number): void => {
  result.actualShotsFired = Math.max(result.actualShotsFired, shots);
};

/**
 * A second group on the same result replaces the group's numbers there, but adds a capture of its
 * own, so the earlier one can still be seen.
 */
const writeGroup: Write = ({ diameter, poiXRight, poiYHigh, shotCount }, { reading, result }) => {
  const { id, createdAt } = reading.interpretation;
  const { source, sourceReference } = originOf(reading);
  const group = {
    groupSizeMm: numberOrNone(diameter, 'mm', 'Canonical group diameter'),
    centroidXmm: numberOrNone(poiXRight, 'mm', 'Canonical group horizontal POI'),
    centroidYmm: numberOrNone(poiYHigh, 'mm', 'Canonical group vertical POI'),
  };
  // The count is checked before the group's numbers are assigned; a refused count leaves the
  // result unchanged.
  atLeast(result, positiveInteger(shotCount, 'Canonical group shot count'));
  // Exclusions of the group name its result as the phone did.
  Object.assign(result, group, { id: textOf(ownRecord(reading).pointResultId) || result.id });
  result.captures.push({
    id: textOf(id),
    source,
    sourceReference,
    capturedAt: textOf(createdAt),
    ...group,
    groupSizeMoa: null,
    meanRadiusMm: null,
    summaryAverageVelocityFps: null,
    summaryEsFps: null,
    summarySdFps: null,
    notes: APP_NOTES.groupRestored,
  });
};

/**
 * The mean is required; deviation and spread may be null. A mean of 2700 with a count of 12 raises
 * the shots fired to at least 12, but makes no single shots and no capture.
 */
const writeVelocitySummary: Write = ({ mean, sampleSd, extremeSpread, count }, { result }) => {
  const summary = {
    summaryAverageVelocityFps: canonicalNumber(mean, 'fps', 'Canonical mean velocity'),
    summarySdFps: numberOrNone(sampleSd, 'fps', 'Canonical velocity SD'),
    summaryEsFps: numberOrNone(extremeSpread, 'fps', 'Canonical velocity ES'),
  };
  atLeast(result, positiveInteger(count, 'Canonical velocity-summary count'));
  Object.assign(result, summary);
};

const OUTCOMES: readonly FunctionOutcome[] = ['pass', 'fail'];
/**
 * Whatever is neither 'pass' nor 'fail', also a missing stage, counts as not observed.
 */
const outcomeOf = (sent: unknown): FunctionOutcome =>
  OUTCOMES.find((outcome) => outcome === sent) ?? 'not_observed';

const writeFunctionCheck: Write = ({ passed, failureCode }, { reading, result }) => {
  if (typeof passed !== 'boolean') throw new Error('Canonical function observation has no boolean result.');
  const { id, createdAt } = reading.interpretation;
  // Only a phone tells of the single stages.
  const own = ownRecord(reading);
  // For a check made elsewhere the own record is empty: the id is then the interpretation's, the
  // mode 'magazine' and all five stages 'not_observed'.
  const check: FunctionObservation = {
    id: textOf(own.id ?? id),
    capturedAt: textOf(createdAt),
    mode: own.mode === 'single_feed' ? 'single_feed' : 'magazine',
    magazineId: textOf(own.magazineId) || null,
    feed: outcomeOf(own.feed),
    chamber: outcomeOf(own.chamber),
    boltClosure: outcomeOf(own.boltClosure),
    extraction: outcomeOf(own.extraction),
    ejection: outcomeOf(own.ejection),
    passed,
    failureCode: optionalText(failureCode, 'Canonical function failure code') || null,
    notes: textOf(own.notes ?? APP_NOTES.checkRestored),
  };
  result.functionObservations.push(check);
  // Counted after the push, so this check is included. Two checks mean at least two shots, not two
  // more than the group's.
  atLeast(result, result.functionObservations.length);
};

/** By the value's kind. */
export const WRITERS: ReadonlyMap<unknown, Write> = new Map([
  ['velocity', writeVelocity],
  ['impact', writeImpact],
  ['group_summary', writeGroup],
  ['velocity_summary', writeVelocitySummary],
  ['function', writeFunctionCheck],
]);

/** Whatever was measured has been fired, and so has what has a time. */
export function countShots(result: Mutable<DevelopmentPointResult>): void {
  // A shot with a number but neither a time nor a value is still to be fired. One horizontal
  // coordinate is enough to look at, as writeImpact sets both.
  const isFired = ({ firedAt, velocityFps, impactXmm }: DevelopmentShot) =>
    firedAt !== null || velocityFps !== null || impactXmm !== null;
  atLeast(result, result.shots.filter(isFired).length);
}
