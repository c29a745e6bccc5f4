import type { VelocityOfShots } from '../../../records/record-types';
import { isThisOf } from '../../../records/rifle/barrel';
import type { DevelopedVelocity } from '../../../records/velocity/retold-velocities';
import { roundTo } from '../../../shared/numbers';
import { type EffectiveDispositions, effectiveDevelopmentDispositions } from '../evidence/dispositions';
import type { DevelopmentDisposition } from '../records/evidence-types';
import type {
  DevelopmentAnalysis,
  DevelopmentNumericSummary,
  DevelopmentPointAnalysis,
} from '../records/outcome-types';
import type { DevelopmentPointResult, DevelopmentRun } from '../records/run-types';
import type { LoadDevelopmentSnapshot } from '../records/snapshot';
import { runsCountedIn } from './counted-in';
import { countedTogether, type KnownOfRounds } from './counted-together';
import {
  developmentNumericSummary,
  isMeasured,
  meanOf,
  roundDevelopmentMetric,
  spreadOf,
} from './numeric-summary';
import { type PointEvidence, pointEvidence, shotObservations } from './point-analysis';
import { pointByNow } from './run-analysis';
import { hasMetricEvidence } from './run-evidence';
import { toldCounts } from './told-counts';

// An analysis counts the average that a chronograph showed as one value. People read how many shots that was of, and how far
// they spread.

export interface ToldVelocities
  extends Pick<DevelopmentNumericSummary, 'mean' | 'sampleStandardDeviation' | 'extremeSpread'> {
  /** Null where nobody wrote down how many shots a chronograph summed up. */
  n: number | null;
  /** Of shots that are only known by their average, the extremes aren't. */
  isSpreadAtLeast?: boolean;
}

type Extremes = Pick<DevelopmentNumericSummary, 'minimum' | 'maximum'>;

export interface ToldPoint extends Omit<DevelopmentPointAnalysis, 'rawVelocity' | 'curatedVelocity'> {
  rawVelocity: ToldVelocities & Extremes;
  curatedVelocity: ToldVelocities & Extremes;
}

type Analysed = Pick<DevelopmentAnalysis, 'pointAnalyses' | 'selectedRunIds' | 'otherBarrelResultIds'>;

/** The test points of an analysis, as they are shown and printed. What its runs no longer say stays as it was analysed. */
export function toldPoints(
  analysis: Analysed,
  runs: readonly DevelopmentRun[],
  dispositions: readonly DevelopmentDisposition[] = [],
): ToldPoint[] {
  const { pointAnalyses, selectedRunIds } = analysis;
  const counted = runsCountedIn(analysis, runs, dispositions);
  const effective = effectiveDevelopmentDispositions(
    dispositions.filter(({ runId }) => selectedRunIds.includes(runId)),
  );
  return pointAnalyses.map((point) => {
    const evidence = pointEvidence(counted, point.testPointId, effective);
    const told = (summary: DevelopmentNumericSummary, isCurated: boolean) =>
      toldVelocities(
        summary,
        evidence.flatMap((each) => velocitiesOf(each, effective, isCurated)),
      );
    return {
      ...point,
      ...toldCounts(point, evidence),
      rawVelocity: told(point.rawVelocity, false),
      curatedVelocity: told(point.curatedVelocity, true),
    };
  });
}

/** What the shots of a test point say, as far as they count by now, and with which barrels they may have been fired. */
export function toldByNow(
  testPointId: string | null | undefined,
  analysis: Pick<DevelopmentAnalysis, 'pointAnalyses' | 'selectedRunIds'>,
  snapshot: Pick<LoadDevelopmentSnapshot, 'runs' | 'dispositions'> & KnownOfRounds,
) {
  const { selectedRunIds } = analysis;
  const analysed = snapshot.runs.filter(({ id }) => selectedRunIds.includes(id));
  const { runs, barrels, leftOut } = countedTogether(analysed, snapshot);
  const point = pointByNow(analysis, testPointId, snapshot);
  const byNow = {
    selectedRunIds,
    pointAnalyses: point ? [point] : [],
    otherBarrelResultIds: leftOut.map(({ result }) => result.id),
  };
  return { runs, barrels, point: toldPoints(byNow, snapshot.runs, snapshot.dispositions)[0] };
}

/** A velocity that was measured on days farther apart is that of neither. */
const ONE_WARMTH_C = 10;

/** How warm the powder was when a test point was shot; undefined where no run says so, or they say too different things. */
function shotAtC(runs: readonly DevelopmentRun[], testPointId: string): number | undefined {
  const said = runs
    .filter(({ results }) =>
      results.some((result) => result.testPointId === testPointId && hasMetricEvidence(result, 'velocity')),
    )
    .flatMap(
      ({ ammunitionTemperatureC, ambientTemperatureC }) =>
        ammunitionTemperatureC ?? ambientTemperatureC ?? [],
    );
  return said.length > 0 && spreadOf(said) <= ONE_WARMTH_C ? roundTo(meanOf(said), 1) : undefined;
}

export interface MeasuredVelocity {
  /** Undefined also where it was measured with another barrel than the rifle has now, or may have been. */
  measured?: VelocityOfShots;
  shots: number | null;
  /** What was so measured instead. */
  otherBarrel?: DevelopedVelocity;
}

/** What a load may go on with: no velocity that was corrected since, nor that of a former barrel. */
export function velocityAt(
  testPointId: string | null,
  analysis: Pick<DevelopmentAnalysis, 'id' | 'pointAnalyses' | 'selectedRunIds'>,
  snapshot: Pick<LoadDevelopmentSnapshot, 'runs' | 'dispositions'> & KnownOfRounds,
): MeasuredVelocity {
  const { id: analysisId } = analysis;
  const { runs, barrels, point } = toldByNow(testPointId, analysis, snapshot);
  const velocity = point?.curatedVelocity;
  const fps = roundDevelopmentMetric(velocity?.mean, 1);
  const shots = velocity?.n ?? null;
  if (fps === null || testPointId === null) return { shots };
  const temperatureC = shotAtC(runs, testPointId);
  const measured = { fps, analysisId, testPointId, ...(temperatureC !== undefined && { temperatureC }) };
  const isOfThisBarrel = isThisOf(barrels);
  return isOfThisBarrel ? { shots, measured } : { shots, otherBarrel: { ...measured, isOfThisBarrel } };
}

/** The velocities of one run at a test point: those of its shots, or what its chronograph said of them all. */
interface Velocities {
  /** As an analysis counts them. */
  counted: readonly number[];
  summedUp?: ToldVelocities;
}

function velocitiesOf(
  evidence: PointEvidence,
  effective: EffectiveDispositions,
  isCurated: boolean,
): Velocities[] {
  const shots = shotObservations(evidence, 'velocity', effective);
  if (shots.length > 0) {
    const counted = shots.flatMap(({ value, isIncluded }) => (isIncluded || !isCurated ? (value ?? []) : []));
    return counted.length > 0 ? [{ counted }] : [];
  }
  const shown = evidence.measurements.find((each) => isMeasured(each.summaryAverageVelocityFps));
  if (!shown || (isCurated && !evidence.isGroupIncluded)) return [];
  return [
    {
      counted: [shown.summaryAverageVelocityFps!],
      summedUp: summedUp({ ...shown, actualShotsFired: evidence.result.actualShotsFired }),
    },
  ];
}

type Shown = Pick<
  DevelopmentPointResult,
  'actualShotsFired' | 'summaryAverageVelocityFps' | 'summarySdFps' | 'summaryEsFps'
>;

/** What a chronograph's display said of all shots of a test point; one shot alone has no spread. */
export function summedUp(shown: Shown): ToldVelocities {
  const isOne = shown.actualShotsFired === 1;
  return {
    n: shown.actualShotsFired || null,
    mean: shown.summaryAverageVelocityFps,
    sampleStandardDeviation: isOne ? null : shown.summarySdFps,
    extremeSpread: isOne ? null : shown.summaryEsFps,
  };
}

function toldVelocities(
  counted: DevelopmentNumericSummary,
  velocities: readonly Velocities[],
): ToldVelocities & Extremes {
  const [first, ...others] = velocities;
  const isAsAnalysed =
    developmentNumericSummary(velocities.flatMap((each) => each.counted)).mean === counted.mean;
  if (!isAsAnalysed || !velocities.some((each) => each.summedUp)) {
    return counted.n === 1 ? { ...counted, extremeSpread: null } : counted;
  }
  return { ...counted, ...(others.length === 0 ? first!.summedUp : pooled(velocities)) };
}

/** Each run weighs as much as it has shots; one that nobody counted, as much as a single one. */
function pooled(velocities: readonly Velocities[]): ToldVelocities {
  const samples = velocities.map(
    (each): ToldVelocities => each.summedUp ?? developmentNumericSummary(each.counted),
  );
  const sumOf = (read: (sample: (typeof samples)[number], shots: number) => number) =>
    samples.reduce((sum, sample) => sum + read(sample, sample.n ?? 1), 0);
  const shots = sumOf((_, n) => n);
  const mean = sumOf((sample, n) => n * sample.mean!) / shots;
  const squares = sumOf(
    (sample, n) => (n - 1) * (sample.sampleStandardDeviation ?? 0) ** 2 + n * (sample.mean! - mean) ** 2,
  );
  const isCounted = samples.every(({ n }) => n !== null);
  const hasDeviations = samples.every(
    ({ n, sampleStandardDeviation }) => n === 1 || sampleStandardDeviation !== null,
  );
  const least = Math.max(
    spreadOf(velocities.flatMap(({ counted }) => counted)),
    ...samples.map(({ extremeSpread }) => extremeSpread ?? 0),
  );
  return {
    n: isCounted ? shots : null,
    mean,
    sampleStandardDeviation: isCounted && hasDeviations ? Math.sqrt(squares / (shots - 1)) : null,
    extremeSpread: least || null,
    isSpreadAtLeast: true,
  };
}
