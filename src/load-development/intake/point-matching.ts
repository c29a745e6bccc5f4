import { isSameCharge } from '../../records/charges/numbers/charge-words';
import { weightsIn } from '../../records/charges/numbers/weights-in-words';
import { textOf } from '../../shared/stored-values';
import type { DevelopmentRun } from '../model/records/run-types';
import { grainsOf } from '../model/values/quantity';
import { readValue } from './controlled-intake';

type Points = Pick<DevelopmentRun, 'results'>;

const PLAIN_DECIMAL = /^[+-]?(?:\d+\.?\d*|\.\d+)$/;

/** The number in a cell, past its unit, its blanks and the commas between its thousands. */
export function numericCell(cell: string): number | null {
  const digits = cell
    .replace(/\s+/g, '')
    .replace(/(\d),(?=\d{3}(?!\d))/g, '$1')
    .replace(/[^\d+\-.,]+/g, '')
    .replace(',', '.');
  return PLAIN_DECIMAL.test(digits) ? Number(digits) : null;
}

/** "Point 1" and "point1" are the same name. */
export const normalizedPointKey = (reference: unknown): string =>
  textOf(reference)
    .toLowerCase()
    .replace(/[^a-z0-9.+-]+/g, '');

const SAME = 1e-9;

interface Matchers {
  /** By id, label or value. */
  matchRunPoint(reference: unknown): string | null;
  /** By id or label alone: the name of a series that is a mere number counts the series, and says no value. */
  matchSeriesName(reference: string): string | null;
}

/** Finds the one test point that a record speaks of; null when there is none, or more than one. */
export function pointMatchers({ results }: Points): Matchers {
  const points = results.map(({ testPointId, testPointLabel, testPointValue, testPointQuantity }) => ({
    testPointId,
    names: [testPointId, testPointLabel].map(normalizedPointKey),
    valueKey: normalizedPointKey(testPointValue),
    value: readValue(textOf(testPointQuantity?.canonicalDecimal ?? testPointValue)),
    grains: testPointQuantity?.semantic === 'powder_charge' ? grainsOf(testPointQuantity) : null,
  }));
  const only = (found: typeof points) => (found.length === 1 ? found[0]!.testPointId : null);
  return {
    matchRunPoint(reference) {
      const key = normalizedPointKey(reference);
      if (!key) return null;
      const number = numericCell(textOf(reference));
      const named = points.filter(
        ({ names, valueKey, value }) =>
          names.includes(key) ||
          valueKey === key ||
          (number !== null && value !== null && Math.abs(number - value) < SAME),
      );
      if (named.length > 0) return only(named);
      // 2.54 g are 39.2 gr.
      const charges = weightsIn(textOf(reference));
      return only(
        points.filter(
          ({ grains }) => grains !== null && charges.some((charge) => isSameCharge(charge.grains, grains)),
        ),
      );
    },
    matchSeriesName(reference) {
      const key = normalizedPointKey(reference);
      if (!key || PLAIN_DECIMAL.test(key)) return null;
      return only(points.filter(({ names }) => names.includes(key)));
    },
  };
}
