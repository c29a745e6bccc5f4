/*
 * Sums up what all runs measured at one test point, in raw and curated form. `pointEvidence`
 * gathers one entry for each run that has a result there, with its measurements ordered by
 * precedence. Group values and shot values are then read from it as observations that carry
 * whether the owner left them in. The summaries filter on that mark only at the end, so an
 * excluded value still stands in the raw ones.
 */
import { developmentObservationIncluded, type EffectiveDispositions } from '../evidence/dispositions';
import type { DevelopmentNumericSummary, DevelopmentPointAnalysis } from '../records/outcome-types';
import type { DevelopmentTestPoint } from '../records/plan-types';
import type { DevelopmentPointResult, DevelopmentRun, GroupMeasurements } from '../records/run-types';
import { standingCaptures } from './captures';
import { functionCount } from './function-cycles';
import { developmentNumericSummary, isMeasured } from './numeric-summary';

/** Sums up one test point. The runs must hold all their lists, which older ones lack. */
export function pointAnalysis(
  point: Pick<DevelopmentTestPoint, 'id' | 'label' | 'value' | 'quantity' | 'unit'>,
  runs: readonly DevelopmentRun[],
  effective: EffectiveDispositions,
): DevelopmentPointAnalysis {
  // The lists mapped from this keep its order, one entry per run, which lets the velocities below
  // find the average of the same run by index.
  const evidence = pointEvidence(runs, point.id, effective);
  const groups = (read: ReadGroup) => evidence.map((each) => groupObservation(each, read));
  const groupSizes = summaries('GroupSizeMm', groups(groupSizeMm));
  const averageVelocities = groups((group) => group.summaryAverageVelocityFps);
  const shotVelocities = evidence.map((each) => shotObservations(each, 'velocity', effective));
  // Flattened at once, unlike the velocities, since no value of the group stands in for missing
  // impacts.
  const impacts = evidence.flatMap((each) => shotObservations(each, 'impact', effective));
  return {
    testPointId: point.id,
    label: point.label,
    value: point.value,
    quantity: point.quantity,
    unit: point.unit,
    runCount: evidence.length,
    groupCount: groupSizes.rawGroupSizeMm.n,
    // A chronograph's average stands in for a run without a single velocity.
    ...summaries(
      'Velocity',
      shotVelocities.flatMap((shots, run) => (shots.length > 0 ? shots : averageVelocities[run]!)),
    ),
    ...groupSizes,
    meanRadiusMm: summaryOf(groups((group) => group.meanRadiusMm)),
    ...summaries(
      'CentroidXmm',
      groups((group) => group.centroidXmm),
    ),
    ...summaries(
      'CentroidYmm',
      groups((group) => group.centroidYmm),
    ),
    ...summaries('ImpactYmm', impacts),
    ...functionCount(evidence.flatMap(({ result }) => result.functionObservations)),
    excludedVelocityCount: excludedCount(shotVelocities.flat()),
    excludedImpactCount: excludedCount(impacts),
  };
}

/** What one run says of a test point. */
export interface PointEvidence {
  /**
   * Kept beside the result because its distance is needed to convert sizes in MOA.
   */
  run: DevelopmentRun;
  result: DevelopmentPointResult;
  /** From the latest to the earliest; the result's own members come last. */
  measurements: readonly GroupMeasurements[];
  /**
   * Covers everything read from the group, including an average velocity that stands in for the
   * shots.
   */
  isGroupIncluded: boolean;
}

export function pointEvidence(
  runs: readonly DevelopmentRun[],
  testPointId: string,
  effective: EffectiveDispositions,
): PointEvidence[] {
  return runs.flatMap((run) => {
    // Takes the first result for the test point; a second one in the same run would not be seen.
    const result = run.results.find((each) => each.testPointId === testPointId);
    if (!result) return [];
    return {
      run,
      result,
      measurements: [...standingCaptures(result.captures, result).reverse(), result],
      isGroupIncluded: developmentObservationIncluded({
        effective,
        runId: run.id,
        pointResultId: result.id,
        metric: 'group',
      }),
    };
  });
}

/** One value, and whether the owner's choices leave it in. */
interface Observation {
  value: number | null;
  isIncluded: boolean;
}

/**
 * Null means that this group doesn't have the value, and the next one is tried.
 */
type ReadGroup = (group: GroupMeasurements, run: DevelopmentRun) => number | null;

/** Each measurement comes from the latest capture that has it: a photo shows no velocity. */
function groupObservation(
  { run, measurements, isGroupIncluded }: PointEvidence,
  read: ReadGroup,
): Observation {
  // Each value is looked up separately, so a size and a centre may come from different captures. A
  // null in the latest doesn't hide an earlier value.
  const values = measurements.map((group) => read(group, run));
  return { value: values.find(isMeasured) ?? null, isIncluded: isGroupIncluded };
}

/**
 * Millimetres that one MOA spans at a distance of one metre; at 100 m that is 29.0888 mm.
 */
const MM_PER_MOA_AND_METRE = 0.290888;

/**
 * A size in millimetres wins over one in MOA in the same group. Without a positive distance MOA
 * gives null, not 0, so that an older capture can still supply the size.
 */
function groupSizeMm(group: GroupMeasurements, { distanceM }: DevelopmentRun): number | null {
  if (isMeasured(group.groupSizeMm)) return group.groupSizeMm;
  if (!isMeasured(group.groupSizeMoa) || !isMeasured(distanceM) || distanceM <= 0) return null;
  return group.groupSizeMoa * distanceM * MM_PER_MOA_AND_METRE;
}

/** How large its group counts, whether or not that was left out. */
export const groupSizeOf = (evidence: PointEvidence): number | null =>
  groupObservation(evidence, groupSizeMm).value;

const MEASURED_OF_SHOT = { velocity: 'velocityFps', impact: 'impactYmm' } as const;

export function shotObservations(
  { run, result }: PointEvidence,
  metric: keyof typeof MEASURED_OF_SHOT,
  effective: EffectiveDispositions,
): Observation[] {
  // A shot without a value gives no observation at all, while an excluded one does. So the
  // chronograph's average stands in where no velocity was measured, but not where the owner
  // excluded every one.
  const measured = result.shots.filter((shot) => isMeasured(shot[MEASURED_OF_SHOT[metric]]));
  return measured.map((shot) => ({
    value: shot[MEASURED_OF_SHOT[metric]],
    isIncluded: developmentObservationIncluded({
      effective,
      runId: run.id,
      pointResultId: result.id,
      shotId: shot.id,
      metric,
    }),
  }));
}

/**
 * Counts over what it is given: the velocities are passed without the averages, which are not
 * shots.
 */
const excludedCount = (observations: readonly Observation[]) =>
  observations.filter(({ isIncluded }) => !isIncluded).length;

/**
 * Ignores the marks, so whoever wants a curated summary must filter first.
 */
const summaryOf = (observations: readonly Observation[]) =>
  developmentNumericSummary(observations.map(({ value }) => value));

/** Raw with everything, curated without what the owner took out. */
function summaries<Measured extends string>(measured: Measured, observations: readonly Observation[]) {
  // The keys are put together from the name, so 'Velocity' gives `rawVelocity` and
  // `curatedVelocity`. TypeScript widens such computed keys to string, hence the cast; the name
  // passed in must match the members of the point analysis.
  return {
    [`raw${measured}`]: summaryOf(observations),
    [`curated${measured}`]: summaryOf(observations.filter(({ isIncluded }) => isIncluded)),
  } as Record<`raw${Measured}` | `curated${Measured}`, DevelopmentNumericSummary>;
}
