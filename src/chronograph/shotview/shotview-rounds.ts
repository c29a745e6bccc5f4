/*
 * Reads the rows of a shot table into rounds and works out their statistics, in the file's unit
 * and in fps. Columns are found by the name patterns here, some of which the table finder shares
 * to recognise a header. `readRounds` takes the session's average, so the summary has to be read
 * before it; `statisticsOf` then works on the finished rounds. A round without a readable speed
 * stays in the list with null and is left out of the mean and the spreads.
 */
import { median, readNumber, roundTo } from '../../shared/numbers';
import { summaryOf } from '../../shared/summary';
import { besideVelocities } from '../beside-velocities';
import { columnReader } from '../export-table';
import { readSpeed, toFps, type VelocityUnit } from '../export-units';
import { robustVelocityFilter } from '../velocity-filter';
import type {
  GarminShotViewImport,
  GarminShotViewRound,
  GarminShotViewStatistics,
  GarminShotViewSummary,
} from './shotview-types';

type Row = readonly string[];

/**
 * The numbered rounds in the file's order; `averageSource`: what it says of all of them. What looks unusual is flagged for review, and stays.
 */
export function readRounds(
  header: Row,
  rows: readonly Row[],
  unit: VelocityUnit,
  averageSource: number | null,
): GarminShotViewRound[] {
  // Given the header instead of a row, such a reader returns the column's name, from which the
  // units of energy and power factor are taken below.
  const textOf = {
    shotNumber: columnReader(header, SHOT_NUMBER),
    velocity: columnReader(header, SPEED),
    deltaAverage: columnReader(header, FROM_AVERAGE),
    kineticEnergy: columnReader(header, ENERGY),
    powerFactor: columnReader(header, POWER_FACTOR),
    time: columnReader(header, /^time/i),
    date: columnReader(header, /^date/i),
    cleanBore: columnReader(header, /^clean/i),
    coldBore: columnReader(header, /^cold/i),
  };
  const { powderOf, notesAt } = besideVelocities(header);
  const rounds = rows.map((row) => {
    const velocitySource = readSpeed(textOf.velocity(row));
    return {
      physicalRoundId: `round-${textOf.shotNumber(row)}`,
      shotNumber: Number(textOf.shotNumber(row)),
      velocitySource,
      velocityFps: velocitySource === null ? null : toFps(velocitySource, unit),
      time: textOf.time(row) || (CLOCK.exec(textOf.date(row))?.[0] ?? ''),
      cleanBore: yesOrNo(textOf.cleanBore(row)),
      coldBore: yesOrNo(textOf.coldBore(row)),
      deltaAverageSource:
        readNumber(textOf.deltaAverage(row)) ??
        (velocitySource === null || averageSource === null
          ? null
          : roundTo(velocitySource - averageSource, 1)),
      kineticEnergy: readNumber(textOf.kineticEnergy(row)),
      kineticEnergyUnit: unitIn(textOf.kineticEnergy(header)),
      powerFactor: readNumber(textOf.powerFactor(row)),
      powerFactorUnit: unitIn(textOf.powerFactor(header)),
      notes: [powderOf(row), row[notesAt]].filter(Boolean).join(' · '),
    };
  });
  const velocitiesFps = rounds.flatMap(({ velocityFps }) => velocityFps ?? []);
  // The filter is given speeds and not rounds, so membership goes by value: two rounds of the same
  // speed are both usual or both flagged.
  const usual = new Set(robustVelocityFilter(velocitiesFps).accepted);
  const middleFps = median(velocitiesFps);
  return rounds.map((round) => {
    const isStatisticalOutlier = round.velocityFps !== null && !usual.has(round.velocityFps);
    // The 0 for a round without a speed reaches no text, since such a round is never flagged.
    const awayFps = roundTo((round.velocityFps ?? 0) - middleFps, 1);
    return {
      ...round,
      isStatisticalOutlier,
      statisticalReviewReasons: isStatisticalOutlier ? [`${awayFps} fps from the session's median`] : [],
    };
  });
}

/**
 * Bound at both ends, so “Shot #”, “No.” and “#” match while “Shot Notes” doesn't.
 */
export const SHOT_NUMBER = /^(?:shot|(?:shot\s*)?(?:#|no\.?|nr\.?|number))$/i;
export const SPEED = /^(?:speed|velocity)\b|^(?:fps|m\/s)$/i;

/**
 * Not bound to the cell's ends, so that it finds “10:05 AM” within “01/02/2027 10:05 AM”.
 */
export const CLOCK = /\d{1,2}:\d\d(?::\d\d)?(?:\s*[ap]\.?m\b\.?)?/i;

/** "Δ AVG", whatever has become of its first letter. */
const FROM_AVERAGE = /^(?:[^a-z]+|(?:delta|diff|dev)[a-z]*\W+(?:from\s+)?(?:the\s+)?)(?:average|avg|mean)\b/i;
const AVERAGE = /\b(?:average|avg|mean)\b/i;
const ENERGY = /^ke\b|energy/i;
const POWER_FACTOR = /^pf\b|power factor/i;

/** Whether the device has measured what stands in such a column, or worked it out. */
export const isMeasured = (head: string): boolean =>
  [SHOT_NUMBER, SPEED, AVERAGE, ENERGY, POWER_FACTOR].some((name) => name.test(head));

/** What some chronographs write beside each round instead of below them: of all rounds, or of those until then. */
export function summaryBeside(header: Row, rows: readonly Row[]): GarminShotViewSummary {
  const numberOf = columnReader(header, SHOT_NUMBER);
  // The highest shot number counts, wherever its row stands, because a running average covers all
  // rounds only there. The sorting is done on a copy, as `rows` belongs to the caller.
  const [last = []] = [...rows].sort((a, b) => Number(numberOf(b)) - Number(numberOf(a)));
  const stated = (name: RegExp) => readNumber(columnReader(header, name)(last));
  const speeds = rows.flatMap((row) => readSpeed(columnReader(header, SPEED)(row)) ?? []);
  // "Avg Diff" and "Average KE" are none: that of all speeds lies among them.
  const averages = header.flatMap((name, i) => (AVERAGE.test(name) ? (readSpeed(last[i] ?? '') ?? []) : []));
  // The margin of one lets a rounded average pass. For speeds of 2700 and 2720 the range is 2699
  // to 2721, so a difference of 5 isn't taken for an average; without speeds nothing passes.
  const isAmongSpeeds = (value: number) =>
    value >= Math.min(...speeds) - 1 && value <= Math.max(...speeds) + 1;
  return {
    sessionNote: '',
    averageSource: averages.find(isAmongSpeeds) ?? null,
    standardDeviationSource: stated(/^(?:sd|std|standard dev)/i),
    extremeSpreadSource: stated(/^(?:es|(?:extreme )?spread)\b/i),
  };
}

/** What somebody has written of the session and its rounds, each once. */
export const notesOfRounds = ({
  summary,
  rounds,
}: Pick<GarminShotViewImport, 'summary' | 'rounds'>): string[] =>
  [...new Set([summary.sessionNote, ...rounds.map(({ notes }) => notes)])].filter(Boolean);

/**
 * Null means that nothing is known, which goes for a blank cell and for a word outside these
 * lists, such as “Ja”.
 */
function yesOrNo(cell: string): boolean | null {
  if (/^(?:yes|true|y|x|1)$/i.test(cell)) return true;
  return /^(?:no|false|n|0)$/i.test(cell) ? false : null;
}

/** "KE (FT-LB)" is in FT-LB. */
const unitIn = (header: string): string => /\((.*)\)/.exec(header)?.[1] ?? '';

export function statisticsOf(rounds: readonly GarminShotViewRound[]): GarminShotViewStatistics {
  // Each unit is worked out from its own speeds, and the figures in the file's unit are those held
  // against its summary. Null speeds drop out here, though `roundCount` still counts their rounds.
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
  // Both deviations share one sum of squares, so the divisor alone changes: for 800 and 804, √8 ×
  // √(1/2) = 2. One value gives 0, none gives null.
  const populationStandardDeviation = n > 0 ? (sampleStandardDeviation ?? 0) * Math.sqrt((n - 1) / n) : null;
  return { mean, sampleStandardDeviation, populationStandardDeviation, extremeSpread };
}
