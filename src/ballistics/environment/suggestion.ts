/*
 * Defines a weather suggestion and builds it from a server reply of unknown shape. The parser
 * finds the record that holds the weather, reads the required values through a table of names and
 * limits, and throws at the first one that fails. Optional details become null or take a fallback
 * instead. The checked values are then given twice: as the observation, and as editable fields in
 * which the wind is a clock hour relative to the line of fire.
 */
import { isRecord, membersOf, numberOrNull } from '../../shared/stored-values';
import { nowMs } from '../../shared/times';
import { fullCircle } from './environment';

/** One position of the phone, taken because the user asked for it. */
export interface DeviceLocationFix {
  source: 'device_foreground_location';
  latitude: number;
  longitude: number;
  altitudeM: number | null;
  horizontalAccuracyM: number | null;
  altitudeAccuracyM: number | null;
  /**
   * The same moment as timestampMs, written as ISO text.
   */
  capturedAt: string;
  timestampMs: number;
  /** The phone says that the position is simulated. */
  mocked: boolean;
}

export interface SuggestionSource {
  provider: string;
  providerUrl: string | null;
  provenance: string | null;
  /**
   * Falls back to the phone's own coordinates when the reply doesn't repeat them.
   */
  requestedLatitude: number;
  requestedLongitude: number;
  providerLatitude: number | null;
  providerLongitude: number | null;
  timezone: string | null;
  timezoneAbbreviation: string | null;
  utcOffsetSeconds: number | null;
  providerGenerationTimeMs: number | null;
}

export interface SuggestedObservation {
  temperatureC: number;
  relativeHumidityPercent: number;
  surfacePressureHpa: number;
  windSpeedKmh: number;
  windDirectionDegreesFrom: number;
  elevationM: number | null;
  /**
   * Equals generatedAt when the reply has no readable observation time; a warning in the
   * suggestion then tells the two cases apart.
   */
  observedAt: string;
  generatedAt: string;
  fetchedAt: string;
  source: SuggestionSource;
}

/** The conditions that a suggestion can fill in, as the environment holds them. */
export interface SuggestedConditions {
  temperatureC: number;
  pressureHpa: number;
  humidityPct: number;
  windSpeedKmh: number;
  /**
   * A whole hour from 1 to 12. It holds only for the shotAzimuthDeg of the same suggestion, so
   * another line of fire needs it worked out again.
   */
  windFromClock: number;
  latitudeDeg: number;
}

/** Modelled weather at the phone's position. It changes nothing until it is applied. */
export interface EnvironmentSuggestion {
  schemaVersion: 1;
  suggestionOnly: true;
  shotAzimuthDeg: number;
  location: DeviceLocationFix;
  observation: SuggestedObservation;
  editableFields: SuggestedConditions;
  warnings: string[];
}

/**
 * The code tells a program what kind of failure it is, while the message is a full sentence that
 * can be shown to the user.
 */
export class EnvironmentSuggestionError extends Error {
  override readonly name = 'EnvironmentSuggestionError';

  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message);
  }
}

type Reply = Record<string, unknown>;
/**
 * Taken from the table below, so each value named there must also be a member of
 * SuggestedObservation.
 */
type Weather = Pick<SuggestedObservation, (typeof WEATHER_VALUES)[number]['value']>;

/** What a reply must hold, in the order in which it is checked, each under the names that servers give it. */
const WEATHER_VALUES = [
  { value: 'temperatureC', name: 'temperature', members: ['temperatureC'], min: -100, max: 100 },
  {
    value: 'relativeHumidityPercent',
    name: 'relative humidity',
    members: ['relativeHumidityPercent', 'humidityPercent', 'humidityPct'],
    min: 0,
    max: 100,
  },
  {
    value: 'surfacePressureHpa',
    name: 'surface pressure',
    members: ['surfacePressureHpa', 'pressureHpa'],
    min: 100,
    max: 1200,
  },
  { value: 'windSpeedKmh', name: 'wind speed', members: ['windSpeedKmh'], min: 0, max: 500 },
  {
    value: 'windDirectionDegreesFrom',
    name: 'wind direction',
    members: ['windDirectionDegreesFrom'],
    min: -3600,
    max: 3600,
  },
] as const;

const invalid = (message: string) => new EnvironmentSuggestionError('environment_response_invalid', message);

/** Checks the server's reply value by value; one that is missing or impossible refuses the whole suggestion. */
export function parseServerEnvironmentSuggestion(
  reply: unknown,
  location: DeviceLocationFix,
  at = nowMs(),
  shotAzimuthDeg = 0,
): EnvironmentSuggestion {
  if (!isRecord(reply)) throw invalid('The server did not return an environment suggestion.');
  // The first wrapper that is a record wins, and its values aren't mixed with those outside it.
  // Without one, the reply itself is read.
  const body = [reply.suggestion, reply.environment].find(isRecord) ?? reply;
  // Only an explicit false is refused; a reply that lacks the mark is accepted.
  if (body.suggestionOnly === false) {
    throw invalid('The server response was not marked as suggestion-only.');
  }
  // Needed because a NaN would not show in the result: in windClock, NaN || 12 gives 12, a
  // believable wind from straight ahead.
  if (!Number.isFinite(shotAzimuthDeg)) {
    throw invalid('The current firing azimuth is invalid, so wind clock direction cannot be suggested.');
  }

  const weather = weatherIn(body);
  // With generatedAt "soon" and fetchedAt 07:55, this is 07:55. With neither readable it is the
  // time of parsing, so there is always a time to fall back on.
  const generatedAt = timeIn(body.generatedAt) ?? timeIn(body.fetchedAt) ?? new Date(at).toISOString();
  // Kept apart from its fallback, since its absence decides whether the warning is added.
  const observedAt = timeIn(body.observedAt);
  return {
    schemaVersion: 1,
    suggestionOnly: true,
    shotAzimuthDeg: fullCircle(shotAzimuthDeg),
    location,
    observation: {
      ...weather,
      windDirectionDegreesFrom: fullCircle(weather.windDirectionDegreesFrom),
      elevationM: numberIn(body.elevationM),
      observedAt: observedAt ?? generatedAt,
      generatedAt,
      fetchedAt: timeIn(body.fetchedAt) ?? generatedAt,
      source: sourceOf(membersOf(body.source), location),
    },
    editableFields: {
      temperatureC: weather.temperatureC,
      pressureHpa: weather.surfacePressureHpa,
      humidityPct: weather.relativeHumidityPercent,
      windSpeedKmh: weather.windSpeedKmh,
      windFromClock: windClock(weather.windDirectionDegreesFrom, shotAzimuthDeg),
      latitudeDeg: location.latitude,
    },
    warnings: observedAt ? [] : ['The provider did not supply a distinct observation time.'],
  };
}

function weatherIn(body: Reply): Weather {
  const weather: Partial<Weather> = {};
  for (const { value, name, members, min, max } of WEATHER_VALUES) {
    // The first name with a readable number counts, 0 included. A number out of range isn't
    // skipped in favour of a later name: humidityPercent 101 beside humidityPct 45 is refused.
    const number = members.map((member) => numberIn(body[member])).find((found) => found !== null);
    if (number === undefined || number < min || number > max) {
      throw invalid(`The server returned an invalid ${name}.`);
    }
    weather[value] = number;
  }
  // The cast holds because the loop has either filled in each value of the table or thrown.
  return weather as Weather;
}

/**
 * No detail of the source can refuse a suggestion: what is missing or unreadable becomes null,
 * except for the provider and the requested coordinates, which have fallbacks.
 */
function sourceOf(source: Reply, location: DeviceLocationFix): SuggestionSource {
  return {
    provider: textIn(source.provider) ?? 'Server environment service',
    providerUrl: textIn(source.providerUrl),
    provenance: textIn(source.provenance),
    requestedLatitude: numberIn(source.requestedLatitude) ?? location.latitude,
    requestedLongitude: numberIn(source.requestedLongitude) ?? location.longitude,
    providerLatitude: numberIn(source.providerLatitude),
    providerLongitude: numberIn(source.providerLongitude),
    timezone: textIn(source.timezone),
    timezoneAbbreviation: textIn(source.timezoneAbbreviation),
    utcOffsetSeconds: numberIn(source.utcOffsetSeconds),
    providerGenerationTimeMs: numberIn(source.providerGenerationTimeMs),
  };
}

/** Stored values count true as 1; in a reply it is no number. */
const numberIn = (value: unknown): number | null => (typeof value === 'boolean' ? null : numberOrNull(value));

/**
 * Gives trimmed text; blank text and anything that isn't text become null, so ?? can supply a
 * fallback.
 */
const textIn = (value: unknown): string | null => (typeof value === 'string' && value.trim()) || null;

function timeIn(value: unknown): string | null {
  // Missing text becomes NaN and so an invalid date, the same as text that can't be parsed. Both
  // must be caught before toISOString, which throws on them.
  const time = new Date(textIn(value) ?? Number.NaN);
  return Number.isNaN(time.getTime()) ? null : time.toISOString();
}

/** The clock hour the wind comes from, seen along the line of fire. */
function windClock(windFromDeg: number, shotAzimuthDeg: number): number {
  // Each hour covers 30° centred on it. Wind from 84° when firing at 90° is -6°, or 354° on the
  // circle; 354 / 30 = 11.8 rounds to 12, 12 % 12 is 0, and || turns that into 12.
  return Math.round(fullCircle(windFromDeg - shotAzimuthDeg) / 30) % 12 || 12;
}
