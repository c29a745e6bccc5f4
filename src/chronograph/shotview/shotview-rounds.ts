import { median, readNumber, roundTo } from '../../shared/numbers';
import { summaryOf } from '../../shared/summary';
import { columnReader } from '../export-table';
import { toFps, type VelocityUnit } from '../export-units';
import { robustVelocityFilter } from '../velocity-filter';
import type { GarminShotViewRound, GarminShotViewStatistics } from './shotview-types';

type Row = readonly string[];

/** The numbered rounds in the file's order. What looks unusual is flagged for review, and stays. */
export function readRounds(header: Row, rows: readonly Row[], unit: VelocityUnit): GarminShotViewRound[] {
  const textOf = {
    shotNumber: columnReader(header, SHOT_NUMBER),
    velocity: columnReader(header, SPEED),
    deltaAverage: columnReader(header, /average|avg/i),
    kineticEnergy: columnReader(header, /^ke\b|energy/i),
    powerFactor: columnReader(header, /^pf\b|power factor/i),
    time: columnReader(header, /^time/i),
    cleanBore: columnReader(header, /^clean/i),
    coldBore: columnReader(header, /^cold/i),
    notes: columnReader(header, /note/i),
  };
  const rounds = rows.map((row) => {
    const velocitySource = readNumber(textOf.velocity(row));
    return {
      physicalRoundId: `round-${textOf.shotNumber(row)}`,
      shotNumber: Number(textOf.shotNumber(row)),
      velocitySource,
      velocityFps: velocitySource === null ? null : toFps(velocitySource, unit),
      time: textOf.time(row),
      cleanBore: yesOrNo(textOf.cleanBore(row)),
      coldBore: yesOrNo(textOf.coldBore(row)),
      deltaAverageSource: readNumber(textOf.deltaAverage(row)),
      kineticEnergy: readNumber(textOf.kineticEnergy(row)),
      kineticEnergyUnit: unitIn(textOf.kineticEnergy(header)),
      powerFactor: readNumber(textOf.powerFactor(row)),
      powerFactorUnit: unitIn(textOf.powerFactor(header)),
      notes: textOf.notes(row),
    };
  });
  const velocitiesFps = rounds.flatMap(({ velocityFps }) => velocityFps ?? []);
  const usual = new Set(robustVelocityFilter(velocitiesFps).accepted);
  const middleFps = median(velocitiesFps);
  return rounds.map((round) => {
    const isStatisticalOutlier = round.velocityFps !== null && !usual.has(round.velocityFps);
    const awayFps = roundTo((round.velocityFps ?? 0) - middleFps, 1);
    return {
      ...round,
      isStatisticalOutlier,
      statisticalReviewReasons: isStatisticalOutlier ? [`${awayFps} fps from the session's median`] : [],
    };
  });
}

export const SHOT_NUMBER = /^(?:shot|(?:shot\s*)?(?:#|no\.?|nr\.?|number))$/i;
export const SPEED = /^(?:speed|velocity)\b|^(?:fps|m\/s)$/i;

function yesOrNo(cell: string): boolean | null {
  if (/^(?:yes|true|y|x|1)$/i.test(cell)) return true;
  return /^(?:no|false|n|0)$/i.test(cell) ? false : null;
}

/** "KE (FT-LB)" is in FT-LB. */
const unitIn = (header: string): string => /\((.*)\)/.exec(header)?.[1] ?? '';

export function statisticsOf(rounds: readonly GarminShotViewRound[]): GarminShotViewStatistics {
  const fps = spreadOf(rounds.flatMap(({ velocityFps }) => velocityFps ?? []));
  const source = spreadOf(rounds.flatMap(({ velocitySource }) => velocitySource ?? []));
  return {
    roundCount: rounds.length,
    meanFps: fps.mean,
    sampleStandardDeviationFps: fps.sampleStandardDeviation,
    populationStandardDeviationFps: fps.populationStandardDeviation,
    extremeSpreadFps: fps.extremeSpread,
    meanSource: source.mean,
    sampleStandardDeviationSource: source.sampleStandardDeviation,
    populationStandardDeviationSource: source.populationStandardDeviation,
    extremeSpreadSource: source.extremeSpread,
  };
}

function spreadOf(values: readonly number[]) {
  const {
    n = 0,
    mean = null,
    sampleStandardDeviation = null,
    extremeSpread = null,
  } = summaryOf(values) ?? {};
  const populationStandardDeviation = n > 0 ? (sampleStandardDeviation ?? 0) * Math.sqrt((n - 1) / n) : null;
  return { mean, sampleStandardDeviation, populationStandardDeviation, extremeSpread };
}
