import { compareText } from '../../../shared/text-order';
import { nowAfter, nowIso } from '../../../shared/times';
import type { GroupMeasurements, SummaryCapture } from '../records/run-types';
import { NOTHING_MEASURED } from '../runs/runs';
import { isMeasured } from './numeric-summary';

const MEASUREMENTS = Object.keys(NOTHING_MEASURED) as (keyof GroupMeasurements)[];

export const orderedDevelopmentCaptures = (captures: readonly SummaryCapture[]): SummaryCapture[] =>
  [...captures].sort((a, b) => compareText(a.capturedAt, b.capturedAt) || compareText(a.id, b.id));

type Sizes = Pick<GroupMeasurements, 'groupSizeMm' | 'groupSizeMoa'>;

/** The capture by which the group got the size that it has; undefined where it has none, or nobody knows. */
export function sizedBy({
  captures,
  groupSizeMm,
  groupSizeMoa,
}: Sizes & { captures: readonly SummaryCapture[] }): SummaryCapture | undefined {
  if (groupSizeMm === null && groupSizeMoa === null) return undefined;
  const ordered = orderedDevelopmentCaptures(captures);
  const isOfSize = (capture: Sizes) =>
    capture.groupSizeMm === groupSizeMm && capture.groupSizeMoa === groupSizeMoa;
  const last = ordered.findLastIndex(isOfSize);
  const former = ordered.slice(0, last + 1).findLastIndex((capture) => !isOfSize(capture));
  return last < 0 ? undefined : ordered[former + 1];
}

/** When the next one is taken: after all others, because another phone's clock may be ahead. */
export function timeOfCapture(captures: readonly SummaryCapture[]): string {
  const last = orderedDevelopmentCaptures(captures).at(-1);
  return last ? nowAfter(last.capturedAt) : nowIso();
}

/**
 * What still counts of the captures, the latest last. Whoever measures writes it on the point's result, too, and that is what
 * the run shows: a value that is gone from there was corrected or emptied, whatever the clocks of the phones said. A result
 * that shows none of its captures never took them over, so that all of them count.
 */
export function standingCaptures(
  captures: readonly SummaryCapture[],
  shown: GroupMeasurements,
): SummaryCapture[] {
  const ordered = orderedDevelopmentCaptures(captures);
  const goneFrom = (capture: SummaryCapture) =>
    MEASUREMENTS.filter((member) => isMeasured(capture[member]) && capture[member] !== shown[member]);
  const whole = ordered.filter((capture) => goneFrom(capture).length === 0);
  if (whole.length === 0) return ordered;
  const corrected = ordered.filter((capture) => !whole.includes(capture));
  return [
    ...corrected.map((capture) => ({
      ...capture,
      ...Object.fromEntries(goneFrom(capture).map((member) => [member, null])),
    })),
    ...whole,
  ];
}
