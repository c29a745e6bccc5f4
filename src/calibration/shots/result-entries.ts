import { readNumber } from '../../shared/numbers';
import type { DopeObservation, UsedSolutionShotEvent } from '../ledger-types';
import type { ObservationInput, ObservedGroupInput } from './observation';
import type { ObservedEvidence } from './observed-evidence';

/** A result as it is entered; numbers are texts, as typed. */
export interface ResultEntries {
  inspectionState: 'observed' | 'dead_centre' | 'not_inspected';
  method: 'measured' | 'dialled';
  impactVertical: string;
  impactHorizontal: string;
  elevationChange: string;
  elevationDirection: 'UP' | 'DOWN';
  finalElevationDial: string;
  windChange: string;
  windDirection: 'RIGHT' | 'LEFT';
  finalWindDial: string;
  centreVertical: string;
  centreHorizontal: string;
  extremeSpread: string;
  meanRadius: string;
  shotCount: string;
  confidence: DopeObservation['confidence']['level'];
  notes: string;
}

/** What belongs to one shot only. The rest is likely to be the same for the next one. */
const OF_ONE_SHOT = {
  impactVertical: '0',
  impactHorizontal: '0',
  elevationChange: '',
  finalElevationDial: '',
  windChange: '',
  finalWindDial: '',
  centreVertical: '',
  centreHorizontal: '',
  extremeSpread: '',
  meanRadius: '',
  notes: '',
} as const satisfies Partial<ResultEntries>;

export const FIRST_ENTRIES: ResultEntries = {
  ...OF_ONE_SHOT,
  inspectionState: 'observed',
  method: 'measured',
  elevationDirection: 'DOWN',
  windDirection: 'LEFT',
  shotCount: '3',
  confidence: 'medium',
};

export function entriesForNextShot(saved: ResultEntries): ResultEntries {
  return { ...saved, ...OF_ONE_SHOT };
}

/** The fields that take a number, as they are labelled. */
export const RESULT_FIELDS = {
  impactVertical: { label: 'Impact vertical', suffix: 'cm (+HIGH / −LOW)' },
  impactHorizontal: { label: 'Impact horizontal', suffix: 'cm (+RIGHT / −LEFT)' },
  elevationChange: { label: 'Elevation change', suffix: 'clicks' },
  finalElevationDial: { label: 'Final elevation dial', suffix: 'absolute clicks' },
  windChange: { label: 'Wind change', suffix: 'clicks' },
  finalWindDial: { label: 'Final wind dial', suffix: 'absolute clicks' },
  centreVertical: { label: 'Group centre vertical', suffix: 'mm (+HIGH / −LOW)' },
  centreHorizontal: { label: 'Group centre horizontal', suffix: 'mm (+RIGHT / −LEFT)' },
  extremeSpread: { label: 'Extreme spread', suffix: 'mm' },
  meanRadius: { label: 'Mean radius', suffix: 'mm' },
  shotCount: { label: 'Shot count', suffix: undefined },
} as const satisfies Partial<Record<keyof ResultEntries, { label: string; suffix?: string }>>;

type NumberField = keyof typeof RESULT_FIELDS;

/** What the entries say about a shot. Fields that the choices hide aren't read. */
export function readResultEntries(
  entries: ResultEntries,
  { actualInitialDial }: UsedSolutionShotEvent,
): Pick<ObservationInput, 'evidence' | 'group'> {
  if (entries.inspectionState === 'not_inspected') return { evidence: { method: 'not_inspected' } };
  const group = readGroup(entries);
  if (entries.inspectionState === 'dead_centre') {
    return { group, evidence: { method: 'measured_impact', inspectionState: 'dead_centre' } };
  }
  const evidence: ObservedEvidence =
    entries.method === 'measured'
      ? {
          method: 'measured_impact',
          inspectionState: 'observed',
          vertical: impact(entries, 'impactVertical', 'HIGH', 'LOW'),
          horizontal: impact(entries, 'impactHorizontal', 'RIGHT', 'LEFT'),
        }
      : {
          method: 'dialled_to_centre',
          elevation: {
            initialClicks: actualInitialDial.elevationClicks,
            change: change(entries, 'elevationChange', entries.elevationDirection),
            finalClicks: optional(entries, 'finalElevationDial'),
          },
          wind: {
            initialClicks: actualInitialDial.windClicks,
            change: change(entries, 'windChange', entries.windDirection),
            finalClicks: optional(entries, 'finalWindDial'),
          },
        };
  return { group, evidence };
}

function readGroup(entries: ResultEntries): ObservedGroupInput {
  const verticalMm = optional(entries, 'centreVertical');
  const horizontalMm = optional(entries, 'centreHorizontal');
  if ((verticalMm === null) !== (horizontalMm === null)) {
    throw new Error('Enter both group-centre axes in mm, or leave both blank.');
  }
  const extremeSpreadMm = optional(entries, 'extremeSpread');
  const meanRadiusMm = optional(entries, 'meanRadius');
  const isMeasured = extremeSpreadMm !== null || meanRadiusMm !== null;
  return {
    shotCount: required(entries, 'shotCount'),
    ...(verticalMm !== null &&
      horizontalMm !== null && { centre: { verticalMm, horizontalMm, source: 'manual' } }),
    size: isMeasured ? { extremeSpreadMm, meanRadiusMm, source: 'manual' } : null,
  };
}

function impact<Positive, Negative>(
  entries: ResultEntries,
  field: NumberField,
  positive: Positive,
  negative: Negative,
) {
  const offsetCm = required(entries, field);
  return {
    magnitude: Math.abs(offsetCm),
    unit: 'cm' as const,
    direction: offsetCm < 0 ? negative : positive,
  };
}

function change<Direction>(entries: ResultEntries, field: NumberField, direction: Direction) {
  const clicks = optional(entries, field);
  return clicks === null ? null : { magnitude: Math.abs(clicks), direction };
}

function required(entries: ResultEntries, field: NumberField): number {
  const value = optional(entries, field);
  if (value !== null) return value;
  throw new Error(`${RESULT_FIELDS[field].label} is empty. Enter a number.`);
}

/** Null when left blank. The ledger never forgets, so it must not learn a 0 that nobody entered. */
function optional(entries: ResultEntries, field: NumberField): number | null {
  const typed = entries[field];
  if (!typed.trim()) return null;
  const value = readNumber(typed);
  if (value !== null) return value;
  throw new Error(`${RESULT_FIELDS[field].label} is not a number: "${typed}". Correct it, then save.`);
}
