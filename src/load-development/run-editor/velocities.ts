import { numberOrNull } from '../../shared/stored-values';
import { developmentNumericSummary, roundDevelopmentMetric } from '../model/analysis/numeric-summary';

/** A comma always stands between two velocities: in a list it never begins decimals. */
const PIECES = /[^\s,;]+/g;

const piecesOf = (text: string | null | undefined): string[] => text?.match(PIECES) ?? [];
const isVelocity = (piece: string): boolean => numberOrNull(piece) !== null;

/** The one reading of a typed list of velocities, in the order typed. What is no number is passed over. */
export const parseVelocityList = (text: string | null | undefined): number[] =>
  piecesOf(text).flatMap((piece) => numberOrNull(piece) ?? []);

/** What stands in a list and can't be saved. */
export const unreadVelocities = (text: string): string[] =>
  piecesOf(text).filter((piece) => !isVelocity(piece));

const DECIMAL_COMMA = /\d,\d/;

/** What somebody should know of the list while they type it. */
export function velocityListNote(text: string): string | undefined {
  if (DECIMAL_COMMA.test(text)) return 'A comma separates two velocities. Write decimals with a point: 850.5';
  return undefined;
}

/** What is left of a list once an earlier state of it was saved. */
export function velocitiesLeft(text: string, saved: string): string {
  const held = piecesOf(saved).filter(isVelocity);
  const left = piecesOf(text).filter((piece) => {
    const place = held.indexOf(piece);
    if (place >= 0) held.splice(place, 1);
    return place < 0;
  });
  return left.join('\n');
}

const shown = (value: number | null): string => String(roundDevelopmentMetric(value, 2) ?? '-');

export function velocityStatistics(values: readonly (number | null)[]): string {
  const { n, mean, sampleStandardDeviation, extremeSpread } = developmentNumericSummary(values);
  return `N ${n} · AVG ${shown(mean)} · SD ${shown(sampleStandardDeviation)} · ES ${shown(extremeSpread)}`;
}
