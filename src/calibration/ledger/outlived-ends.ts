import { grouped } from '../../shared/grouped';
import type { CalibrationRangeDay, RangeDayEvent, UsedSolutionShotEvent } from './ledger-types';

/**
 * Parts the days of two phones from the early ends that don't hold: whoever ended a day knew only of the shots on their own phone, and
 * another one was still shooting it.
 */
export function withoutOutlivedEnds(
  days: readonly CalibrationRangeDay[],
  shots: readonly UsedSolutionShotEvent[],
): { days: readonly CalibrationRangeDay[]; ends: readonly (RangeDayEvent & { rangeDayId: string })[] } {
  const shotsOfRow = grouped(shots, ({ rangeDayRowId }) => rangeDayRowId);
  const isOutlived = ({ rows }: CalibrationRangeDay, event: RangeDayEvent): boolean => {
    if (event.type !== 'completed' || !event.knownShotIds) return false;
    const known = new Set(event.knownShotIds);
    return rows.some((row) => shotsOfRow.get(row.id)?.some(({ id }) => !known.has(id)));
  };
  const ends = days.flatMap((day) =>
    day.events.flatMap((event) => (isOutlived(day, event) ? { ...event, rangeDayId: day.id } : [])),
  );
  if (ends.length === 0) return { days, ends };
  const gone = new Set(ends.map(({ id }) => id));
  return {
    days: days.map((day) =>
      day.events.some(({ id }) => gone.has(id))
        ? { ...day, events: day.events.filter(({ id }) => !gone.has(id)) }
        : day,
    ),
    ends,
  };
}
