/*
 * Puts the air that a solution is calculated with into sentences: what was never measured, what
 * has grown old, and where an entry differs from the weather. The numbers in them go through one
 * table of formatters by field, which gets the shooter's units, so a value reads the same in each
 * sentence.
 */
import {
  type EnvironmentField,
  type OutdatedEntry,
  type SuggestionField,
  type TracedEnvironment,
  unmeasuredAir,
} from '../../ballistics/environment/provenance';
import type { DocumentSettings } from '../../document/local-data';
import { numberOr } from '../../shared/stored-values';
import { pressureText, temperatureText, windText } from '../../shared/units';
import { listed } from '../../shared/words';
import { RANGE_CONDITIONS, TRAJECTORY_REFINEMENTS } from './ConditionFields';

/** What stands above the field that the shooter filled in. */
export const labelOf = (field: EnvironmentField): string =>
  [...RANGE_CONDITIONS, ...TRAJECTORY_REFINEMENTS].find((condition) => condition.field === field)?.label ??
  'Coriolis';

/**
 * The Record type asks for a formatter for each suggestion field: a new field doesn't compile
 * until it has one here.
 */
const TEXTS: Readonly<Record<SuggestionField, (value: number, units: DocumentSettings) => string>> = {
  temperatureC: temperatureText,
  pressureHpa: pressureText,
  humidityPct: (value) => `${Math.round(value)}%`,
  windSpeedKmh: windText,
  windFromClock: (value) => `${value} o'clock`,
  // One decimal, with the sign kept: -33.87 becomes "-33.9°".
  latitudeDeg: (value) => `${value.toFixed(1)}°`,
};

/** "Pressure is still your 1013 hPa of 10 December; the weather says 861 hPa." */
export function outdatedEntryText(
  { field, value, enteredAt, fetchedValue }: OutdatedEntry,
  units: DocumentSettings,
): string {
  // Both numbers take the same formatter and units, so that they can be compared as they stand.
  const [entered, fetched] = [value, fetchedValue].map((told) => TEXTS[field](told, units));
  return `${labelOf(field)} is still your ${entered} of ${dayText(enteredAt)}; the weather says ${fetched}.`;
}

/**
 * Gives the day in the device's time zone and leaves out the year.
 */
const dayText = (time: string) =>
  new Date(time).toLocaleDateString('en-GB', { day: 'numeric', month: 'long' });

/** "Not measured yet: 24 °C and 900 hPa. Enter yours, or get the weather." */
export function unmeasuredAirTexts(
  { environment, provenance }: TracedEnvironment,
  units: DocumentSettings,
): string[] {
  const { examples, outdated } = unmeasuredAir(provenance);
  const told = (fields: readonly SuggestionField[]) =>
    listed(fields.map((field) => TEXTS[field](numberOr(environment[field], 0), units)));
  // The first outdated field dates the whole sentence, even if others are of another day. With
  // none outdated, first and day are undefined, and the empty array in place of the sentence
  // vanishes in flat().
  const [first] = outdated;
  const day = first && dayText(provenance.fields[first].updatedAt);
  return [
    examples.length > 0 ? `Not measured yet: ${told(examples)}. Enter yours, or get the weather.` : [],
    day ? `Still the weather of ${day}: ${told(outdated)}. Refresh it, or enter today’s.` : [],
  ].flat();
}
