import { conditionLabel, hourSaid, shotAngleText } from '../ballistics/condition-fields';
import { hoursSince, whenText } from '../ballistics/environment/age';
import type { Environment } from '../ballistics/environment/environment';
import {
  type EnvironmentField,
  halfFetchedWind,
  isAngleOfOtherDistance,
  isAngleOutdated,
  mayWindClockMislead,
  type OutdatedEntry,
  outdatedEntries,
  type SuggestionField,
  type TracedEnvironment,
  type Unmeasured,
  unmeasured,
} from '../ballistics/environment/provenance';
import type { DocumentSettings, LocalData } from '../document/local-data';
import { grouped } from '../shared/grouped';
import { numberOr, numberOrNull } from '../shared/stored-values';
import { pressureText, temperatureText, windText } from '../shared/units';
import { listed } from '../shared/words';
import type { SpokenDoubt } from './announcement';

/** What stands above the field that the shooter filled in. */
export const labelOf = (field: EnvironmentField): string =>
  field === 'coriolisEnabled' ? 'Coriolis' : conditionLabel(field);

const TEXTS: Readonly<Record<SuggestionField, (value: number, units: DocumentSettings) => string>> = {
  temperatureC: temperatureText,
  pressureHpa: pressureText,
  humidityPct: (value) => `${Math.round(value)}%`,
  windSpeedKmh: windText,
  windFromClock: (value) => `${hourSaid(value)} o'clock`,
  latitudeDeg: (value) => `${value.toFixed(1)}°`,
};

/** Something about the conditions that the shooter must know. */
export interface ConditionNotice {
  text: string;
  /** What can be done about it. */
  advice?: string;
  /** The same in a few words, for beside the clicks: the others leave room for them. */
  short: string;
  /** It was right once. */
  isOld?: boolean;
  /** It is settled in the field of the shot angle, far from the others. */
  isOfAngle?: boolean;
  /** The same for whoever only hears the clicks. */
  aloud: SpokenDoubt;
}

export type ConditionsInUse = Pick<LocalData, 'environment' | 'environmentProvenance' | 'settings'>;

/** Tells of a wind that nobody has measured, and of weather and an angle that may no longer be so. */
export function conditionNotices({
  environment,
  environmentProvenance: provenance,
  settings,
}: ConditionsInUse): ConditionNotice[] {
  const traced = { environment, provenance };
  const { examples, outdated } = unmeasured(traced);
  const overtaken = outdatedEntries(traced).filter(({ field }) => !outdated.includes(field));
  return [
    ...windNotices(traced),
    ...unmeasuredNotices(traced, { examples, outdated }, settings),
    ...angleNotices(traced),
    ...overtakenNotices(overtaken, settings),
    ...coriolisNotices(traced),
  ];
}

/** The Earth turns clicks the other way on its other half: the examples of a new phone are nobody's place. */
export function coriolisNotices({
  environment,
  provenance: { fields },
}: TracedEnvironment): ConditionNotice[] {
  if (!environment.coriolisEnabled) return [];
  const examples = (['latitudeDeg', 'azimuthDeg'] as const).filter(
    (field) => fields[field].source === 'default',
  );
  if (examples.length === 0) return [];
  const told = examples.map((field) => `${labelOf(field).toLowerCase()} ${environment[field]}°`);
  const text = `Coriolis counts with ${listed(told)}, which nobody has entered.`;
  return [{ text, advice: 'Enter yours.', short: text, aloud: { doubt: 'coriolis' } }];
}

const HALF_FETCHED = {
  speed: 'The wind speed was fetched, but its clock is the one you typed before.',
  clock: 'The wind clock was fetched, but its speed is the one you typed before.',
};

function windNotices({ environment, provenance }: TracedEnvironment): ConditionNotice[] {
  // Where none blows, it comes from nowhere.
  if (!numberOrNull(environment.windSpeedKmh)) return [];
  const notices: ConditionNotice[] = [];
  const fetched = halfFetchedWind(provenance);
  if (fetched) {
    notices.push({
      text: HALF_FETCHED[fetched],
      advice: 'Nobody measured this wind: enter both as they are.',
      short: 'Nobody measured this wind.',
      aloud: { doubt: 'guessed wind' },
    });
  }
  if (mayWindClockMislead(provenance)) {
    notices.push({
      text: 'The suggested wind clock may not fit your line of fire.',
      advice: 'Set the azimuth below, then refresh.',
      short: fetched ? '' : 'The wind clock may not fit your line of fire.',
      aloud: { doubt: 'wind clock' },
    });
  }
  return notices;
}

/** What the shooter typed hours ago or on another day, beside what the weather said since. */
function overtakenNotices(entries: readonly OutdatedEntry[], units: DocumentSettings): ConditionNotice[] {
  const [first] = entries;
  const both = ({ field, value, fetchedValue }: OutdatedEntry) =>
    `${TEXTS[field](value, units)} (weather: ${TEXTS[field](fetchedValue, units)})`;
  return entries.map((entry) => ({
    text: outdatedEntryText(entry, units),
    short:
      entry === first
        ? `Still yours of ${whenText(entry.enteredAt, entry.isUndated)}: ${listed(entries.map(both))}.`
        : '',
    isOld: true,
    aloud: { doubt: 'own weather' },
  }));
}

/** "Pressure is still your 1013 hPa of 10 December; the weather says 861 hPa." */
function outdatedEntryText(
  { field, value, enteredAt, isUndated, fetchedValue }: OutdatedEntry,
  units: DocumentSettings,
): string {
  const [entered, fetched] = [value, fetchedValue].map((told) => TEXTS[field](told, units));
  return `${labelOf(field)} is still your ${entered} of ${whenText(enteredAt, isUndated)}; the weather says ${fetched}.`;
}

/** "Not measured yet: 24 °C and 900 hPa.", "Still the weather of 9 h ago: 15 °C and wind 10 km/h from 3 o'clock." */
function unmeasuredNotices(
  traced: TracedEnvironment,
  { examples, outdated }: Unmeasured,
  units: DocumentSettings,
): ConditionNotice[] {
  const { environment, provenance } = traced;
  const enteredAt = (field: EnvironmentField) => provenance.fields[field].updatedAt;
  const whenEntered = (field: EnvironmentField) =>
    whenText(enteredAt(field), provenance.fields[field].isUndated);
  const told = (fields: readonly SuggestionField[]) => conditionsText(fields, environment, units);
  const notices: Omit<ConditionNotice, 'short'>[] = [];
  if (examples.length > 0) {
    notices.push({
      text: `Not measured yet: ${told(examples)}.`,
      advice: 'Enter yours, or get the weather.',
      aloud: { doubt: 'unmeasured' },
    });
  }
  const byAge = grouped(outdated, whenEntered);
  const [oldest = ''] = outdated.map(enteredAt).sort();
  for (const [when, fields] of byAge) {
    notices.push({
      text: `Still the weather of ${when}: ${told(fields)}.`,
      advice: 'Refresh it, or enter what it is now.',
      isOld: true,
      aloud: oldWeather(oldest),
    });
  }
  return notices.map((notice) => ({ ...notice, short: notice.text }));
}

/** An angle belongs to one target, and its field is far below the distance's. */
function angleNotices(traced: TracedEnvironment): ConditionNotice[] {
  const { environment, provenance } = traced;
  const isOfOther = isAngleOfOtherDistance(traced);
  if (!isOfOther && !isAngleOutdated(traced)) return [];
  const { updatedAt, isUndated } = provenance.fields.shotAngleDeg;
  const ofWhat = isOfOther ? 'another distance' : whenText(updatedAt, isUndated);
  const text = `Still the shot angle of ${ofWhat}: ${shotAngleText(environment.shotAngleDeg)}.`;
  return [{ text, short: text, isOld: true, isOfAngle: true, aloud: { doubt: 'old angle' } }];
}

function oldWeather(enteredAt: string): SpokenDoubt {
  const hours = hoursSince(enteredAt);
  return hours === null ? { doubt: 'weather of another day' } : { doubt: 'old weather', count: hours };
}

/** "15 °C, 861 hPa and wind 10 km/h from 3 o'clock" */
function conditionsText(
  fields: readonly SuggestionField[],
  environment: Environment,
  units: DocumentSettings,
): string {
  const textIn = (field: SuggestionField) => TEXTS[field](numberOr(environment[field], 0), units);
  const isCalm = fields.includes('windSpeedKmh') && numberOrNull(environment.windSpeedKmh) === 0;
  const wind = [
    fields.includes('windSpeedKmh') ? textIn('windSpeedKmh') : [],
    fields.includes('windFromClock') ? `from ${textIn('windFromClock')}` : [],
  ].flat();
  const air = fields.filter((field) => field !== 'windSpeedKmh' && field !== 'windFromClock').map(textIn);
  if (isCalm) return listed([...air, 'no wind']);
  return listed(wind.length > 0 ? [...air, `wind ${wind.join(' ')}`] : air);
}
