import type {
  EnvironmentField,
  OutdatedEntry,
  SuggestionField,
} from '../../ballistics/environment/provenance';
import type { DocumentSettings } from '../../document/local-data';
import { pressureText, temperatureText, windText } from '../../shared/units';
import { RANGE_CONDITIONS, TRAJECTORY_REFINEMENTS } from './ConditionFields';

/** What stands above the field that the shooter filled in. */
export const labelOf = (field: EnvironmentField): string =>
  [...RANGE_CONDITIONS, ...TRAJECTORY_REFINEMENTS].find((condition) => condition.field === field)?.label ??
  'Coriolis';

const TEXTS: Readonly<Record<SuggestionField, (value: number, units: DocumentSettings) => string>> = {
  temperatureC: temperatureText,
  pressureHpa: pressureText,
  humidityPct: (value) => `${Math.round(value)}%`,
  windSpeedKmh: windText,
  windFromClock: (value) => `${value} o'clock`,
  latitudeDeg: (value) => `${value.toFixed(1)}°`,
};

/** "Pressure is still your 1013 hPa of 10 December; the weather says 861 hPa." */
export function outdatedEntryText(
  { field, value, enteredAt, fetchedValue }: OutdatedEntry,
  units: DocumentSettings,
): string {
  const [entered, fetched] = [value, fetchedValue].map((told) => TEXTS[field](told, units));
  const day = new Date(enteredAt).toLocaleDateString('en-GB', { day: 'numeric', month: 'long' });
  return `${labelOf(field)} is still your ${entered} of ${day}; the weather says ${fetched}.`;
}
