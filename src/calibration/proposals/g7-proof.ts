import type { ParameterChange } from '../ledger/ledger-types';
import { HIGHEST_G7, LOWEST_G7 } from './fit-data';
import { criticalT } from './student-t';

const CONFIDENCE_LEVEL = 0.95;

/** Whoever enters a hit means to half a click: such results differ from the calculator's by about twice their error. */
export const CHANCE = 2;

/** How well results tell a coefficient. The fit is accepted by this, and whoever plans one asks here, too. */
interface Evidence {
  resultCount: number;
  /** The sum of their squared sensitivities, each divided by its result's error. */
  information: number;
  /** How much more they differ than they claim to. */
  scatter?: number;
}

/** Null where the results leave room for a coefficient that no bullet has. */
export function provenInterval(
  bcG7: number,
  { resultCount, information, scatter = 1 }: Evidence,
): NonNullable<ParameterChange['confidenceInterval']> | null {
  const halfWidth = (criticalT(resultCount - 1) * scatter) / Math.sqrt(information);
  const interval = { low: bcG7 - halfWidth, high: bcG7 + halfWidth, level: CONFIDENCE_LEVEL };
  return halfWidth > 0 && interval.low >= LOWEST_G7 && interval.high <= HIGHEST_G7 ? interval : null;
}

export const mayBeChance = (change: number, { information, scatter = 1 }: Evidence): boolean =>
  Math.abs(change) < (CHANCE * scatter) / Math.sqrt(information);
