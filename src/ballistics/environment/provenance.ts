import { preferStored } from '../../shared/prefer-stored';
import { isRecord, membersOf, numberOr, numberOrNull } from '../../shared/stored-values';
import { nowIso } from '../../shared/times';
import { heldDistanceM } from '../firing-solution-inputs';
import { ANOTHER_DAY_MS, DEFAULT_OBSERVATION_STALE_AFTER_MS } from './age';
import type { Environment } from './environment';
import type { EnvironmentSuggestion, SuggestedConditions } from './suggestion';

export const ENVIRONMENT_FIELDS = [
  'targetDistanceM',
  'temperatureC',
  'pressureHpa',
  'humidityPct',
  'windSpeedKmh',
  'windFromClock',
  'shotAngleDeg',
  'latitudeDeg',
  'azimuthDeg',
  'coriolisEnabled',
] as const satisfies readonly (keyof Environment)[];
export type EnvironmentField = (typeof ENVIRONMENT_FIELDS)[number];

/** What a suggestion can fill in. The rest only the shooter knows. */
export const SUGGESTION_FIELDS = [
  'temperatureC',
  'pressureHpa',
  'humidityPct',
  'windSpeedKmh',
  'windFromClock',
  'latitudeDeg',
] as const satisfies readonly (keyof SuggestedConditions & EnvironmentField)[];
export type SuggestionField = (typeof SUGGESTION_FIELDS)[number];

/** What is another one on another day. */
const WEATHER: readonly EnvironmentField[] = [
  'temperatureC',
  'pressureHpa',
  'humidityPct',
  'windSpeedKmh',
  'windFromClock',
];

export interface EnvironmentFieldProvenance {
  source: 'default' | 'manual' | 'internet_suggestion';
  updatedAt: string;
  /** The shooter's own value, which no suggestion replaces unasked. */
  manualOverride: boolean;
  provider: string | null;
  observationAt: string | null;
  /** The value last suggested for the field, applied or not. */
  suggestionValue: number | boolean | null;
  suggestionAt: string | null;
  /** A clock that was ahead has dated it: these times only keep what is entered since the later one, and are no days to tell. */
  isUndated?: boolean;
  /** Of a shot angle: the distance of the first clicks that somebody saw with it. */
  forDistanceM?: number;
  /** What looked like a slip, and is air in which somebody shoots: they go back there. */
  calledRight?: readonly number[];
}

export interface AppliedSuggestion {
  receivedAt: string;
  provider: string;
  observationAt: string;
  values: Record<string, unknown>;
}

/** Where the value of every environment field came from. */
export interface EnvironmentProvenance {
  schemaVersion: 1;
  fields: Record<EnvironmentField, EnvironmentFieldProvenance>;
  lastSuggestion: AppliedSuggestion | null;
}

/** The conditions together with where they came from: they only ever change together. */
export interface TracedEnvironment {
  environment: Environment;
  provenance: EnvironmentProvenance;
}

/**
 * What is entered now is later than all that stands there. What a clock that was ahead has dated after it goes as far
 * back: its age stays as doubtful as it was.
 */
function fieldsBefore({ fields }: EnvironmentProvenance, at: string): EnvironmentProvenance['fields'] {
  const now = Date.parse(at);
  const before = (time: string) =>
    Date.parse(time) > now ? new Date(2 * now - Date.parse(time)).toISOString() : time;
  return eachField((field) => {
    const { updatedAt, suggestionAt, isUndated } = fields[field];
    return preferStored(fields[field], {
      ...fields[field],
      updatedAt: before(updatedAt),
      suggestionAt: suggestionAt && before(suggestionAt),
      isUndated: isUndated || before(updatedAt) !== updatedAt || undefined,
    });
  });
}

/** The shooter's own entry. Also the value that a field has already becomes theirs by entering it. */
export function applyManualEnvironmentEdit(
  environment: Environment,
  provenance: EnvironmentProvenance,
  patch: Partial<Environment>,
  at = nowIso(),
): TracedEnvironment {
  const fields = fieldsBefore(provenance, at);
  for (const field of ENVIRONMENT_FIELDS) {
    if (!(field in patch)) continue;
    fields[field] = {
      ...fields[field],
      source: 'manual',
      updatedAt: at,
      manualOverride: true,
      provider: null,
      observationAt: null,
      isUndated: undefined,
      forDistanceM: undefined,
    };
  }
  return { environment: { ...environment, ...patch }, provenance: { ...provenance, fields } };
}

/** What was entered for an earlier day is the weather of that day, and none of now. `day`: undefined where nobody knows which it was. */
export function asEnteredFor(
  { fields, ...provenance }: EnvironmentProvenance,
  day: string | undefined,
): EnvironmentProvenance {
  const dated = eachField((field) => {
    const entry = fields[field];
    if (!WEATHER.includes(field) || entry.source !== 'manual') return entry;
    if (!day) return { ...entry, source: 'default', manualOverride: false };
    return entry.updatedAt > day ? { ...entry, updatedAt: day, isUndated: undefined } : entry;
  });
  return { ...provenance, fields: dated };
}

/** More places than somebody goes to and fro between. */
const PLACES_KEPT = 12;

/** From now on, this is no slip. */
export function withCalledRight(
  provenance: EnvironmentProvenance,
  field: EnvironmentField,
  value: number,
): EnvironmentProvenance {
  const { calledRight = [], ...entry } = provenance.fields[field];
  const latest = [value, ...calledRight.filter((known) => known !== value)].slice(0, PLACES_KEPT);
  return { ...provenance, fields: { ...provenance.fields, [field]: { ...entry, calledRight: latest } } };
}

/** The same of what nobody has measured: it waits for their own entry, as the examples of a new phone do. */
export function withGuessed(
  provenance: EnvironmentProvenance,
  field: EnvironmentField,
  value: number,
): EnvironmentProvenance {
  const { fields, ...others } = withCalledRight(provenance, field, value);
  const guessed = { ...fields[field], source: 'default', manualOverride: false } as const;
  return { ...others, fields: { ...fields, [field]: guessed } };
}

/** Fills in the suggested weather, except where the shooter's own entry stands and isn't to be overwritten. */
export function applyEnvironmentSuggestionPreservingManual(
  environment: Environment,
  provenance: EnvironmentProvenance,
  suggestion: EnvironmentSuggestion,
  { overwriteManual = false, at = nowIso() }: { overwriteManual?: boolean; at?: string } = {},
): TracedEnvironment & { appliedFields: SuggestionField[]; protectedManualFields: SuggestionField[] } {
  const values = { ...suggestion.editableFields };
  const { observedAt, source } = suggestion.observation;
  const filled = { ...environment };
  const fields = fieldsBefore(provenance, at);
  const appliedFields: SuggestionField[] = [];
  const protectedManualFields: SuggestionField[] = [];

  for (const field of SUGGESTION_FIELDS) {
    const value = values[field];
    if (!Number.isFinite(value)) continue;
    const suggested = { ...fields[field], suggestionValue: value, suggestionAt: at };
    if (suggested.manualOverride && !overwriteManual) {
      protectedManualFields.push(field);
      fields[field] = suggested;
      continue;
    }
    appliedFields.push(field);
    filled[field] = value;
    fields[field] = {
      ...suggested,
      source: 'internet_suggestion',
      updatedAt: at,
      manualOverride: false,
      provider: source.provider,
      observationAt: observedAt,
      isUndated: undefined,
    };
  }

  const lastSuggestion = { receivedAt: at, provider: source.provider, observationAt: observedAt, values };
  return {
    environment: filled,
    provenance: { schemaVersion: 1, fields, lastSuggestion },
    appliedFields,
    protectedManualFields,
  };
}

const WEATHER_LASTS_MS = DEFAULT_OBSERVATION_STALE_AFTER_MS;

/** By then a warming morning has moved the clicks for this distance by about one. */
const airLastsMs = (distanceM: number) =>
  Math.min(ANOTHER_DAY_MS, WEATHER_LASTS_MS * Math.max(1, (900 / distanceM) ** 2));

const isLaterBy = (spanMs: number, earlier: string, later: string) =>
  Date.parse(later) - Date.parse(earlier) > spanMs;

/** What a clock that was ahead has dated after now is no news either. */
const isApartBy = (spanMs: number, at: string, now: string) =>
  isLaterBy(spanMs, at, now) || isLaterBy(spanMs, now, at);

/** Whether what was found at one time tells of the other: a day's afternoon has other air than its morning. */
export const isSameWeather = (foundAt: string, at: string): boolean =>
  !Number.isNaN(Date.parse(at)) && !isApartBy(WEATHER_LASTS_MS, foundAt, at);

/**
 * The weather tells the wind's bearing, and the azimuth makes a clock hour of it. One never entered counts as north,
 * one of another day was for another line of fire, and one entered later has turned it since: each may be a full
 * crosswind off.
 */
export function mayWindClockMislead({ fields }: EnvironmentProvenance): boolean {
  const { windFromClock, azimuthDeg } = fields;
  return windFromClock.source === 'internet_suggestion' && !isAzimuthOf(windFromClock.updatedAt, azimuthDeg);
}

const isAzimuthOf = (fetchedAt: string, { source, updatedAt }: EnvironmentFieldProvenance) =>
  source === 'manual' && updatedAt <= fetchedAt && !isLaterBy(ANOTHER_DAY_MS, updatedAt, fetchedAt);

/** The shooter's own value that a refresh has left standing, though it is old by now. */
export interface OutdatedEntry {
  field: SuggestionField;
  value: number;
  enteredAt: string;
  isUndated?: boolean;
  fetchedValue: number;
}

/** What differs by less than one of its unit is no other weather. */
export function outdatedEntries({ environment, provenance: { fields } }: TracedEnvironment): OutdatedEntry[] {
  return SUGGESTION_FIELDS.flatMap((field) => {
    const { manualOverride, updatedAt: enteredAt, isUndated, suggestionValue, suggestionAt } = fields[field];
    const [value, fetchedValue] = [environment[field], suggestionValue].map(numberOrNull);
    if (!manualOverride || !suggestionAt || !isLaterBy(WEATHER_LASTS_MS, enteredAt, suggestionAt)) return [];
    if (field === 'windFromClock' && !isAzimuthOf(suggestionAt, fields.azimuthDeg)) return [];
    if (value == null || fetchedValue == null) return [];
    const difference = Math.abs(value - fetchedValue);
    // 0 and 12 o'clock are one wind.
    if ((field === 'windFromClock' ? Math.min(difference, 12 - difference) : difference) < 1) return [];
    return { field, value, enteredAt, isUndated, fetchedValue };
  });
}

/** What decides the clicks at long range, and unlike the wind can't be seen. */
const AIR = ['temperatureC', 'pressureHpa'] as const satisfies readonly SuggestionField[];

/** The air that nobody has found here lately: the examples of a new phone, and what was entered or fetched hours ago. */
export const unmeasuredAir = (
  { fields }: EnvironmentProvenance,
  now = nowIso(),
  lastsMs = WEATHER_LASTS_MS,
): Unmeasured => unmeasuredAmong(AIR, fields, now, lastsMs);

export interface Unmeasured {
  examples: readonly SuggestionField[];
  outdated: readonly SuggestionField[];
}

function unmeasuredAmong(
  among: readonly SuggestionField[],
  fields: EnvironmentProvenance['fields'],
  now: string,
  lastsMs: number,
): Unmeasured {
  const isExample = (field: SuggestionField) => fields[field].source === 'default';
  // Beside an entry that the weather has been compared with, the two are told.
  const isOutdated = (field: SuggestionField) =>
    [fields[field].updatedAt, fields[field].suggestionAt].every((at) => !at || isApartBy(lastsMs, at, now));
  return {
    examples: among.filter(isExample),
    outdated: among.filter((field) => !isExample(field) && isOutdated(field)),
  };
}

const WIND = ['windSpeedKmh', 'windFromClock'] as const satisfies readonly SuggestionField[];

/** The same for the wind. A calm goes by as any other wind does, but comes from nowhere. */
const unmeasuredWind = ({ environment, provenance }: TracedEnvironment, now: string): Unmeasured =>
  unmeasuredAmong(
    numberOrNull(environment.windSpeedKmh) === 0 ? ['windSpeedKmh'] : WIND,
    provenance.fields,
    now,
    WEATHER_LASTS_MS,
  );

/** Of the air and the wind, all that nobody has found here lately. */
export function unmeasured(traced: TracedEnvironment, now = nowIso()): Unmeasured {
  const lastsMs = airLastsMs(numberOr(traced.environment.targetDistanceM, 0));
  const parts = [unmeasuredAir(traced.provenance, now, lastsMs), unmeasuredWind(traced, now)];
  return {
    examples: parts.flatMap(({ examples }) => examples),
    outdated: parts.flatMap(({ outdated }) => outdated),
  };
}

/** The same as a shot keeps it. A wind that was put together of two, or blew for another line of fire, is nobody's measurement either. */
export function unmeasuredThen(traced: TracedEnvironment, calculatedAt: string): Unmeasured {
  const { environment, provenance } = traced;
  const { examples, outdated } = unmeasured(traced, calculatedAt);
  const isGuessed =
    numberOrNull(environment.windSpeedKmh) !== 0 &&
    (halfFetchedWind(provenance) !== undefined || mayWindClockMislead(provenance));
  return { examples, outdated: isGuessed ? [...new Set([...outdated, ...WIND])] : outdated };
}

export const isWindUnmeasured = ({ examples, outdated }: Unmeasured): boolean =>
  WIND.some((field) => examples.includes(field) || outdated.includes(field));

/** A shot angle of hours ago is another target's, also where that stood as far away. */
export const isAngleOutdated = (
  { environment, provenance: { fields } }: TracedEnvironment,
  now = nowIso(),
): boolean =>
  !!numberOrNull(environment.shotAngleDeg) && isApartBy(WEATHER_LASTS_MS, fields.shotAngleDeg.updatedAt, now);

/** Somebody has seen clicks for these conditions: an angle entered since the last ones belongs to their distance. */
export function withAngleSeen(
  { environment, provenance }: TracedEnvironment,
  { shotAngleDeg, targetDistanceM }: Environment,
): EnvironmentProvenance {
  const { fields } = provenance;
  const isKnown = fields.shotAngleDeg.forDistanceM !== undefined;
  if (isKnown || numberOrNull(environment.shotAngleDeg) !== shotAngleDeg) return provenance;
  const entry = { ...fields.shotAngleDeg, forDistanceM: targetDistanceM };
  return { ...provenance, fields: { ...fields, shotAngleDeg: entry } };
}

/** Whether a slope stands there from another distance. Whoever came back to level ground means it for all that follow. */
export function isAngleOfOtherDistance({ environment, provenance }: TracedEnvironment): boolean {
  const { forDistanceM } = provenance.fields.shotAngleDeg;
  if (!numberOrNull(environment.shotAngleDeg) || forDistanceM === undefined) return false;
  return forDistanceM !== heldDistanceM(numberOr(environment.targetDistanceM, Number.NaN));
}

/**
 * The part of the wind that a refresh has fetched beside the shooter's own, older entry for the other one.
 * Nobody measured such a wind.
 */
export function halfFetchedWind({
  fields: { windSpeedKmh: speed, windFromClock: clock },
}: EnvironmentProvenance): 'speed' | 'clock' | undefined {
  const metOwn = (fetched: EnvironmentFieldProvenance, own: EnvironmentFieldProvenance) =>
    fetched.source === 'internet_suggestion' && own.source === 'manual' && own.updatedAt < fetched.updatedAt;
  if (metOwn(speed, clock)) return 'speed';
  return metOwn(clock, speed) ? 'clock' : undefined;
}

export function createDefaultEnvironmentProvenance(at = nowIso()): EnvironmentProvenance {
  return { schemaVersion: 1, fields: eachField(() => defaultField(at)), lastSuggestion: null };
}

export function normalizeEnvironmentProvenance(
  stored: unknown,
  fallbackAt = nowIso(),
): EnvironmentProvenance {
  if (!isRecord(stored)) return createDefaultEnvironmentProvenance(fallbackAt);
  const fields = membersOf(stored.fields);
  return preferStored(stored, {
    schemaVersion: 1,
    fields: preferStored(
      fields,
      eachField((field) => normalField(fields[field], fallbackAt)),
    ),
    lastSuggestion: normalSuggestion(stored.lastSuggestion, fallbackAt),
  });
}

function eachField(provenanceOf: (field: EnvironmentField) => EnvironmentFieldProvenance) {
  const fields: Partial<EnvironmentProvenance['fields']> = {};
  for (const field of ENVIRONMENT_FIELDS) fields[field] = provenanceOf(field);
  return fields as EnvironmentProvenance['fields'];
}

function defaultField(updatedAt: string): EnvironmentFieldProvenance {
  return {
    source: 'default',
    updatedAt,
    manualOverride: false,
    provider: null,
    observationAt: null,
    suggestionValue: null,
    suggestionAt: null,
  };
}

function normalField(stored: unknown, fallbackAt: string): EnvironmentFieldProvenance {
  if (!isRecord(stored)) return defaultField(fallbackAt);
  const { source, suggestionValue } = stored;
  const isSuggestible = typeof suggestionValue === 'number' || typeof suggestionValue === 'boolean';
  return preferStored(stored, {
    source: source === 'manual' || source === 'internet_suggestion' ? source : 'default',
    updatedAt: timeOr(stored.updatedAt, fallbackAt),
    manualOverride: source === 'manual' || stored.manualOverride === true,
    provider: textOrNull(stored.provider),
    observationAt: textOrNull(stored.observationAt),
    suggestionValue: isSuggestible ? suggestionValue : null,
    suggestionAt: textOrNull(stored.suggestionAt),
    isUndated: stored.isUndated === true || undefined,
    forDistanceM: numberOrNull(stored.forDistanceM) ?? undefined,
    calledRight: Array.isArray(stored.calledRight) ? stored.calledRight.filter(Number.isFinite) : undefined,
  });
}

function normalSuggestion(stored: unknown, fallbackAt: string): AppliedSuggestion | null {
  if (!isRecord(stored)) return null;
  const { provider, observationAt, values } = stored;
  if (typeof provider !== 'string' || typeof observationAt !== 'string' || !isRecord(values)) return null;
  const receivedAt = timeOr(stored.receivedAt, fallbackAt);
  return preferStored(stored, { receivedAt, provider, observationAt, values });
}

const textOrNull = (value: unknown): string | null => (typeof value === 'string' ? value : null);

const timeOr = (value: unknown, fallback: string): string =>
  typeof value === 'string' && !Number.isNaN(Date.parse(value)) ? value : fallback;
