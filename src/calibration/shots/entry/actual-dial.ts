import { numberOrNull } from '../../../shared/stored-values';

export type ActualDial = Readonly<{ elevationClicks: number; windClicks: number }>;

/** The turret as the shooter typed it, up and right positive; null unless both are numbers. */
export function parseActualDialClicks(elevationText?: string, windText?: string): ActualDial | null {
  const elevationClicks = numberOrNull(elevationText);
  const windClicks = numberOrNull(windText);
  return elevationClicks === null || windClicks === null
    ? null
    : Object.freeze({ elevationClicks, windClicks });
}
