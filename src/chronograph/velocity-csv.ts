/*
 * Turns a delimited table from an unknown chronograph into velocities in feet per second, their
 * statistics and a rough G7 estimate. The text is first split into columns of numbers, among which
 * the muzzle velocities are sought by header, or else by size. Their unit is settled next, then
 * marked shots and strays are taken out before the figures are calculated. Columns, marks and
 * shots are matched by row index, so an unreadable cell stays as null until that matching is done.
 */
import { delimitedCells, delimiterOf, filledLines } from '../shared/delimited-text';
import { median, roundCalculated, roundTo } from '../shared/numbers';
import { summaryOf } from '../shared/summary';
import { METRES_PER_FOOT } from '../shared/units';
import { besideVelocities } from './beside-velocities';
import { areLikeSpeeds, metresPerUnit, namedVelocityUnit, toFps, type VelocityUnit } from './export-units';
import { figuresLine } from './report-lines';
import type { ChronographAnalysis } from './session-analysis';
import { robustVelocityFilter, withoutStrays } from './velocity-filter';

interface Column {
  /**
   * In lower case, which the patterns that search it count on.
   */
  header: string;
  /** One for each row; null where a cell holds none. */
  numbers: (number | null)[];
  /** The distance that the header names. */
  rangeM: number | null;
}

/** Finds the velocities in the table of any chronograph by what its headers say and its numbers look like. */
export function analyseChronographCsv(text: string): ChronographAnalysis {
  const { columns, toldUnit, leftOut } = readColumns(text);
  const candidates = velocityColumns(columns);
  // A range of null or 0 both pass for the muzzle, so "v0" qualifies and "v100m fps" doesn't. If
  // no header fits, the first candidate is taken.
  const muzzle =
    candidates.find(({ header, rangeM }) => /muzzle|velocity|speed|fps|^v0$/.test(header) && !rangeM) ??
    candidates[0];
  if (!muzzle) throw new Error('A velocity column could not be identified.');

  const muzzleVelocities = numbersOf(muzzle);
  // The header's own unit comes first, then a unit column, and the size of the numbers only when
  // neither names one.
  const unit = namedVelocityUnit(muzzle.header) ?? toldUnit ?? likelyUnit(muzzleVelocities);
  const raw = muzzleVelocities.map((velocity) => toFps(velocity, unit));
  // Walks the column with its gaps, as `row` must still point at the same shot in `leftOut`.
  const velocitiesOf = (isLeftOut: boolean) =>
    muzzle.numbers.flatMap((velocity, row) =>
      velocity !== null && leftOut[row] === isLeftOut ? toFps(velocity, unit) : [],
    );
  // Marked shots are kept from the filter, so they can't sway what it takes for a stray.
  const { accepted, rejected: strays } = robustVelocityFilter(velocitiesOf(false));
  const told = velocitiesOf(true);
  // Both kinds are rejected together, though the report counts them apart.
  const rejected = [...strays, ...told];
  const summary = summaryOf(accepted);
  if (!summary) throw new Error('No plausible shot velocities remained after validation.');
  const estimatedBcG7 = estimateBcG7(muzzle, unit, candidates);
  // Rounds for output only; the summary was made from the unrounded velocities.
  const whole = (velocities: number[]) => velocities.map((velocity) => roundTo(velocity, 0));
  const figures = {
    acceptedVelocitiesFps: whole(accepted),
    meanFps: roundCalculated(summary.mean, 0),
    standardDeviationFps: roundTo(summary.sampleStandardDeviation ?? 0, 1),
    extremeSpreadFps: roundTo(summary.extremeSpread, 1),
  };
  return {
    rawVelocitiesFps: whole(raw),
    rejectedVelocitiesFps: whole(rejected),
    ...figures,
    estimatedBcG7,
    report: [
      `Read ${raw.length} shot velocities.`,
      `Accepted ${accepted.length} and ignored ${strays.length} statistical outlier(s).`,
      ...(told.length > 0 ? [`The file says that ${told.length} more shot(s) don’t count.`] : []),
      figuresLine('csv', figures),
      estimatedBcG7 === null
        ? 'No reliable downrange velocity columns were found; retain the published G7 BC until field DOPE supports truing.'
        : `Estimated G7 BC ${estimatedBcG7.toFixed(3)} from downrange velocity decay.`,
    ],
  };
}

interface Table {
  columns: Column[];
  /** Where it has a column of its own. */
  toldUnit: VelocityUnit | null;
  /** For each row, whether its shot doesn't count. */
  leftOut: boolean[];
}

function readColumns(text: string): Table {
  const lines = filledLines(text);
  const [first, ...rest] = lines;
  if (!first || rest.length === 0) throw new Error('No shot rows were found in this file.');
  // Judged by the header line alone and then used for all rows.
  const delimiter = delimiterOf(first);
  const rows = rest.map((line) => delimitedCells(line, delimiter));
  const names = delimitedCells(first, delimiter);
  const beside = besideVelocities(names);
  return {
    columns: names.map((name, column) => {
      const header = name.toLowerCase();
      // A row that is too short gives null, so every column has as many entries as there are rows.
      return { header, numbers: rows.map((row) => numberIn(row[column] ?? '')), rangeM: namedRangeM(header) };
    }),
    toldUnit: rows.map(beside.unitOf).find(Boolean) ?? null,
    leftOut: rows.map(beside.isLeftOut),
  };
}

/**
 * Closes the gaps, so an index into the result is no longer a row.
 */
const numbersOf = ({ numbers }: Column): number[] => numbers.filter((number) => number !== null);

/** Reads past units and thousands separators; a lone comma is a decimal one. */
function numberIn(cell: string): number | null {
  // "2,700.4 fps" becomes 2700.4, and "2700,4" does too. A cell without digits or signs leaves
  // nothing, which `Number` would turn into 0; hence the test of `digits` below.
  const digits = cell.replace(/[^\d+\-.,]/g, '');
  const hasDecimalComma = digits.includes(',') && !digits.includes('.');
  const number = Number(hasDecimalComma ? digits.replace(',', '.') : digits.replaceAll(',', ''));
  return digits && Number.isFinite(number) ? number : null;
}

function namedRangeM(header: string): number | null {
  const name = header.replace(/\s/g, '');
  // "v100yd" gives 91.44 m. A bare "v50" counts as metres, and "v0" gives 0, which is not the same
  // as null for no distance.
  const [, distance, unit = 'm'] =
    /(\d+(?:\.\d+)?)(m|yd|yard)/.exec(name) ?? /^v(\d+(?:\.\d+)?)$/.exec(name) ?? [];
  return distance === undefined ? null : Number(distance) * metresPerUnit(unit);
}

/** Those whose headers speak of velocity; without any, those whose numbers look like it. */
function velocityColumns(columns: readonly Column[]): Column[] {
  const named = columns.filter(({ header }) => /vel|speed|fps|m\/s|mps|^v\d/.test(header));
  if (named.length > 0) return named;
  // At least two numbers are asked for, as one alone says little. The range is dropped, since a
  // number in such a header need not be a distance; without it no drag is estimated from these
  // columns.
  return columns
    .filter((column) => {
      const numbers = numbersOf(column);
      return numbers.length >= 2 && areLikeSpeeds(numbers);
    })
    .map((column) => ({ ...column, rangeM: null }));
}

/** Most rifles shoot faster than 1500 fps, and none that many metres per second. */
export const likelyUnit = (velocities: readonly number[]): VelocityUnit =>
  median(velocities) < 1500 ? 'mps' : 'fps';

/**
 * Slower readings are left out of the estimate; so is an empty cell, which counts as 0.
 */
const SLOWEST_DOWNRANGE_MPS = 100;

/** From how much each round had slowed down at the distances that the headers name; rough, and never applied. */
function estimateBcG7(
  muzzle: Column,
  muzzleUnit: VelocityUnit,
  candidates: readonly Column[],
): number | null {
  const estimates: number[] = [];
  const toMps = (velocity: number, unit: VelocityUnit) => toFps(velocity, unit) * METRES_PER_FOOT;
  for (const { header, numbers, rangeM } of candidates) {
    // Skips columns without a distance and those at the muzzle, where the range is 0.
    if (!rangeM) continue;
    // A downrange header without a unit is read in that of the muzzle column.
    const unit = namedVelocityUnit(header) ?? muzzleUnit;
    numbers.forEach((downrange, row) => {
      const muzzleMps = toMps(muzzle.numbers[row] ?? 0, muzzleUnit);
      const downrangeMps = toMps(downrange ?? 0, unit);
      // Past this line the ratio is above 1, so its logarithm is positive and can be divided by. A
      // missing muzzle velocity counts as 0 and ends here as well.
      if (downrangeMps <= SLOWEST_DOWNRANGE_MPS || muzzleMps <= downrangeMps) return;
      // 2700 fps falling to 2530 over 100 m gives 0.0171 / ln(1.0672) = 0.0171 / 0.0650, about
      // 0.263.
      const bcG7 = (0.000171 * rangeM) / Math.log(muzzleMps / downrangeMps);
      // Values outside 0.1 to 0.8 are dropped. The rest are held in thousandths, 0.263 as 263,
      // until the mean is divided by 1000 again.
      if (bcG7 >= 0.1 && bcG7 <= 0.8) estimates.push(bcG7 * 1000);
    });
  }
  const summary = summaryOf(withoutStrays(estimates));
  // Without any estimate there is no summary, and the result is null.
  return summary && roundTo(summary.mean / 1000, 3);
}
