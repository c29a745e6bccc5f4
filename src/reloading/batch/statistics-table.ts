import { roundTo } from '../../shared/numbers';
import type { ReloadWorksheetField } from '../worksheet/fields';
import type { ReloadRecordBatch } from './batch-types';
import { EMPTY_RELOAD_NUMERIC_STATISTICS, type ReloadNumericStatistics } from './statistics';

/** The figures in the order in which every table shows them. */
export const STATISTICS = ['n', 'mean', 'sampleStandardDeviation', 'extremeSpread', 'min', 'max'] as const;

/** A number rounded and in its shortest form; "-" for none. */
export const shortDecimal = (value: number | null, decimals: number): string =>
  value === null || !Number.isFinite(value) ? '-' : String(roundTo(value, decimals));

export const numberFields = ({ template }: ReloadRecordBatch): ReloadWorksheetField[] =>
  template.fields.filter(({ kind }) => kind === 'number');

export const statisticsOf = (
  { aggregate }: ReloadRecordBatch,
  { key }: ReloadWorksheetField,
): ReloadNumericStatistics => aggregate.statisticsByField[key] ?? EMPTY_RELOAD_NUMERIC_STATISTICS;

/** The figures of one field as people read them, on the screen and on paper. */
export const shownFigures = (batch: ReloadRecordBatch, field: ReloadWorksheetField): string[] =>
  STATISTICS.map((name) => shortDecimal(statisticsOf(batch, field)[name], 4));

/** The live figures of a batch: a line for each number field. */
export const statisticsTable = (batch: ReloadRecordBatch) =>
  numberFields(batch).map((field) => ({ field, figures: shownFigures(batch, field) }));
