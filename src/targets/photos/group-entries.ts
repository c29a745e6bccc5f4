import { numberOrNull } from '../../shared/stored-values';
import type { GroupMeasurement } from './review/draft';

/** A group measured on the paper, as it is typed. */
export interface GroupEntries {
  shotCount: string;
  extremeSpread: string;
  centreRight: string;
  centreHigh: string;
  meanRadius: string;
}

const NO_MARKS = 3;

/** The fields of a photo with so many marked shots, before anything is typed. */
export const firstGroupEntries = (markedShots: number): GroupEntries => ({
  shotCount: String(markedShots || NO_MARKS),
  extremeSpread: '',
  centreRight: '',
  centreHigh: '',
  meanRadius: '',
});

/** Plain decimals only: a blank counts as 0, and what can't be read is refused where it is needed. */
export const plainNumber = (typed: string): number =>
  typed.trim() ? (numberOrNull(typed) ?? Number.NaN) : 0;

const numberOrBlank = (typed: string): number | null => (typed.trim() ? plainNumber(typed) : null);

/** Null when only half of the centre was typed. */
export function measurementOf(entries: GroupEntries): GroupMeasurement | null {
  const horizontalRightMm = numberOrBlank(entries.centreRight);
  const verticalHighMm = numberOrBlank(entries.centreHigh);
  if ((horizontalRightMm === null) !== (verticalHighMm === null)) return null;
  return {
    shotCount: plainNumber(entries.shotCount),
    centre:
      horizontalRightMm === null || verticalHighMm === null ? null : { horizontalRightMm, verticalHighMm },
    extremeSpreadMm: numberOrBlank(entries.extremeSpread),
    meanRadiusMm: numberOrBlank(entries.meanRadius),
  };
}
