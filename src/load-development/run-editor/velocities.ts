import { isPlausibleVelocity } from '../../chronograph/velocity-filter';
import { numberOrNull } from '../../shared/stored-values';
import { measuredVelocityBeside } from '../../shared/units';
import { developmentNumericSummary, roundDevelopmentMetric } from '../model/analysis/numeric-summary';
import type { DevelopmentNumericSummary } from '../model/records/outcome-types';

/** The one reading of a written list of velocities, in its order. What is no number is passed over. */
export const parseVelocityList = (text: string | null | undefined): number[] =>
  (text?.match(/[^\s,;]+/g) ?? []).flatMap((piece) => numberOrNull(piece) ?? []);

/** "2712,5" is one piece: it was meant for one velocity, and half of it would be a wrong one. */
const PIECES = /\d{3,},\d{1,2}(?!\d)|[^\s,;]+/g;

const piecesOf = (text: string): string[] => text.match(PIECES) ?? [];

function velocityOf(piece: string): number | null {
  const fps = numberOrNull(piece);
  return fps !== null && isPlausibleVelocity(fps) ? fps : null;
}

/** What of a typed list becomes shots. All else stays in its field: a saved shot can't be mended. */
export const typedVelocities = (text = ''): number[] =>
  piecesOf(text).flatMap((piece) => velocityOf(piece) ?? []);

/** A number at the end may still grow. */
const UNFINISHED = /(^|[\s;])[\d.,]+$/;

/** What somebody has to know of a list before it is saved; while they type, of what they have finished. */
export function velocityListTrouble(text: string, isTyping = false): string | undefined {
  const finished = isTyping ? text.replace(UNFINISHED, '') : text;
  const unread = piecesOf(finished).filter((piece) => velocityOf(piece) === null);
  const withComma = unread.find((piece) => piece.includes(','));
  if (withComma) {
    return `${withComma} would be two velocities, and isn’t saved. Write it with a point: ${withComma.replace(',', '.')}`;
  }
  return unread.length > 0 ? `Not a velocity in fps, and not saved: ${unread.join(', ')}` : undefined;
}

/** What is left of a list once an earlier state of it was saved. */
export function velocitiesLeft(text: string, saved: string): string {
  const held = piecesOf(saved).filter((piece) => velocityOf(piece) !== null);
  const left = piecesOf(text).filter((piece) => {
    const place = held.indexOf(piece);
    if (place >= 0) held.splice(place, 1);
    return place < 0;
  });
  return left.join(' ');
}

const shown = (value: number | null): string => String(roundDevelopmentMetric(value, 2) ?? '-');

export type VelocityUnit = Parameters<typeof measuredVelocityBeside>[1];

const ON_ONE_LINE = '\u00a0·\u00a0';

/** Mean, SD and ES once more, for who chose another unit than fps. */
export function statisticsBeside(summary: DevelopmentNumericSummary, units: VelocityUnit): string {
  const { mean, sampleStandardDeviation: deviation, extremeSpread } = summary;
  const spread = deviation === null || extremeSpread === null ? [] : [deviation, extremeSpread];
  return measuredVelocityBeside(mean === null ? [] : [mean, ...spread], units, ON_ONE_LINE);
}

export function velocityStatistics(
  values: readonly (number | null)[],
  units: VelocityUnit = { velocityUnit: 'fps' },
): string {
  const summary = developmentNumericSummary(values);
  const { n, mean, sampleStandardDeviation, extremeSpread } = summary;
  return `N ${n} · AVG ${shown(mean)} · SD ${shown(sampleStandardDeviation)} · ES ${shown(extremeSpread)}${statisticsBeside(summary, units)}`;
}
