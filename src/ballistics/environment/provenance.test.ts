import { expect, test } from 'vitest';
import { createDefaultEnvironment } from './environment';
import {
  applyEnvironmentSuggestionPreservingManual,
  applyManualEnvironmentEdit,
  createDefaultEnvironmentProvenance,
  halfFetchedWind,
  mayWindClockMislead,
  normalizeEnvironmentProvenance,
  type TracedEnvironment,
} from './provenance';
import type { EnvironmentSuggestion } from './suggestion';

const CREATED = '2026-05-01T06:00:00.000Z';
const EDITED = '2026-05-01T07:00:00.000Z';
const SUGGESTED = '2026-05-01T08:00:00.000Z';

const environment = createDefaultEnvironment();
const provenance = createDefaultEnvironmentProvenance(CREATED);
const weather = {
  temperatureC: 17,
  pressureHpa: 861,
  humidityPct: 41,
  windSpeedKmh: 20,
  windFromClock: 3,
  latitudeDeg: -29.7,
};

function suggest(
  { environment: current, provenance: trace } = { environment, provenance },
  values: Partial<typeof weather> = {},
  overwriteManual?: boolean,
) {
  const suggestion = {
    observation: { observedAt: CREATED, source: { provider: 'Veld model' } },
    editableFields: { ...weather, ...values },
  } as EnvironmentSuggestion;
  return applyEnvironmentSuggestionPreservingManual(current, trace, suggestion, {
    overwriteManual,
    at: SUGGESTED,
  });
}

test('a suggestion leaves what the shooter typed, unless asked to replace it', () => {
  const typed = applyManualEnvironmentEdit(environment, provenance, { temperatureC: 24 }, EDITED);
  const suggested = suggest(typed);
  expect(suggested.protectedManualFields).toEqual(['temperatureC']);
  expect(suggested.environment).toEqual({ ...environment, ...weather, temperatureC: 24 });
  expect(suggested.provenance.fields.temperatureC).toMatchObject({
    source: 'manual',
    updatedAt: EDITED,
    suggestionValue: 17,
    suggestionAt: SUGGESTED,
  });

  const replaced = suggest(suggested, {}, true);
  expect(replaced.environment.temperatureC).toBe(17);
  expect(replaced.provenance.fields.temperatureC).toMatchObject({
    source: 'internet_suggestion',
    manualOverride: false,
    provider: 'Veld model',
  });
  expect(suggest(replaced, { temperatureC: 19 }).environment.temperatureC).toBe(19);
});

test('a suggested wind clock misleads until it follows the azimuth that the shooter entered', () => {
  const aim = (from: TracedEnvironment, at: string) =>
    applyManualEnvironmentEdit(from.environment, from.provenance, { azimuthDeg: 90 }, at);
  const untouched = { environment, provenance };
  const aimed = aim(untouched, EDITED);
  const misleads = (traced: TracedEnvironment) => mayWindClockMislead(traced.provenance);
  expect([aimed, suggest(aimed)].map(misleads)).toEqual([false, false]);
  expect([suggest(), aim(suggest(), '2026-05-01T08:00:01.000Z')].map(misleads)).toEqual([true, true]);
});

test.each([
  ['speed', { windFromClock: 9 }, EDITED],
  ['clock', { windSpeedKmh: 5 }, EDITED],
  // Typed over what was fetched, or both typed: the shooter knows.
  [undefined, { windFromClock: 9 }, '2026-05-01T08:00:01.000Z'],
  [undefined, { windFromClock: 9, windSpeedKmh: 5 }, EDITED],
  [undefined, {}, EDITED],
])('only the %s of the wind is fetched beside %j typed at %s', (fetched, typed, at) => {
  const edit = (traced: TracedEnvironment) =>
    applyManualEnvironmentEdit(traced.environment, traced.provenance, typed, at);
  const traced = at > SUGGESTED ? edit(suggest()) : suggest(edit({ environment, provenance }));
  expect(halfFetchedWind(traced.provenance)).toBe(fetched);
});

test('a suggested value that is no number changes nothing, but stays on record', () => {
  const suggested = suggest(undefined, { humidityPct: Number.NaN });
  expect(suggested.environment.humidityPct).toBe(environment.humidityPct);
  expect(suggested.provenance.fields.humidityPct).toBe(provenance.fields.humidityPct);
  expect(suggested.provenance.lastSuggestion?.values).toHaveProperty('humidityPct');
});

test.each([null, 5, [provenance]])('repairs %j to the default', (stored) => {
  expect(normalizeEnvironmentProvenance(stored, CREATED)).toEqual(provenance);
});

test('keeps of a stored record what is sound', () => {
  const stored = {
    fields: {
      temperatureC: { source: 'guess', updatedAt: EDITED, provider: 'x', suggestionValue: '17' },
      humidityPct: { source: 'internet_suggestion', updatedAt: 'once', manualOverride: true },
      altitudeM: { source: 'manual' },
    },
    lastSuggestion: {
      provider: 'x',
      observationAt: CREATED,
      receivedAt: 'once',
      values: { temperatureC: 17 },
    },
  };
  const repaired = normalizeEnvironmentProvenance(stored, CREATED);
  const blank = provenance.fields.temperatureC;
  expect(repaired).toEqual({
    schemaVersion: 1,
    fields: {
      ...provenance.fields,
      temperatureC: { ...blank, updatedAt: EDITED, provider: 'x' },
      humidityPct: { ...blank, source: 'internet_suggestion', manualOverride: true },
    },
    lastSuggestion: { ...stored.lastSuggestion, receivedAt: CREATED },
  });
  const { observationAt, ...withoutTime } = stored.lastSuggestion;
  expect(normalizeEnvironmentProvenance({ lastSuggestion: withoutTime }, CREATED)).toEqual(provenance);
});
