/*
 * Takes conditions and the record of their origin through manual edits and suggestions, then asks
 * what is outdated, misleading or unmeasured; the later tests repair stored records and tie a
 * slope to its distance. An edit or suggestion returns both parts, which the next step takes as
 * its input, so the order of the nested calls is the order of events. Times are handed in rather
 * than read from the clock, because the answers rest on which entry is later and by how much.
 */
import { expect, test } from 'vitest';
import { heldDistanceM } from '../firing-solution-inputs';
import { createDefaultEnvironment, type Environment } from './environment';
import {
  applyEnvironmentSuggestionPreservingManual,
  applyManualEnvironmentEdit,
  createDefaultEnvironmentProvenance,
  halfFetchedWind,
  isAngleOfOtherDistance,
  mayWindClockMislead,
  normalizeEnvironmentProvenance,
  outdatedEntries,
  type TracedEnvironment,
  unmeasured,
  withAngleSeen,
} from './provenance';
import type { EnvironmentSuggestion } from './suggestion';

/**
 * Some checks compare these times as text, which works because they share one ISO form. The edit
 * is one hour older than the suggestion, within the 2 hours that weather lasts; WEEKS_AGO is also
 * beyond the 12 hours after which an azimuth no longer counts.
 */
const WEEKS_AGO = '2026-04-10T07:00:00.000Z';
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

/**
 * Passing undefined for the first argument starts from the untouched defaults; `values` replaces
 * single readings of the weather above.
 */
function suggest(
  { environment: current, provenance: trace } = { environment, provenance },
  values: Partial<typeof weather> = {},
  overwriteManual?: boolean,
  at = SUGGESTED,
) {
  // The cast allows a partial suggestion: applying it reads the observation's time and provider
  // and the editable fields, nothing else.
  const suggestion = {
    observation: { observedAt: CREATED, source: { provider: 'Veld model' } },
    editableFields: { ...weather, ...values },
  } as EnvironmentSuggestion;
  return applyEnvironmentSuggestionPreservingManual(current, trace, suggestion, {
    overwriteManual,
    at,
  });
}

test('a suggestion leaves what the shooter typed, unless asked to replace it', () => {
  // 24 is the default already. Entering it still makes it the shooter's own, so the suggested 17
  // is put on record beside it and not applied.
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
  // Overwriting has cleared manualOverride, so this suggestion gets through without being asked to
  // replace anything.
  expect(suggest(replaced, { temperatureC: 19 }).environment.temperatureC).toBe(19);
});

test('a suggested wind clock misleads until it follows the azimuth that the shooter entered', () => {
  const aim = (from: TracedEnvironment, at: string) =>
    applyManualEnvironmentEdit(from.environment, from.provenance, { azimuthDeg: 90 }, at);
  const untouched = { environment, provenance };
  const aimed = aim(untouched, EDITED);
  const misleads = (traced: TracedEnvironment) => mayWindClockMislead(traced.provenance);
  // Before a fetch there is no suggested clock to mislead; after it, the azimuth is one hour older
  // than the clock and counts for it.
  expect([aimed, suggest(aimed)].map(misleads)).toEqual([false, false]);
  const aimedWeeksAgo = aim(untouched, WEEKS_AGO);
  // In turn: an azimuth never entered, one entered a second after the fetch, and one too old for
  // it.
  expect(
    [suggest(), aim(suggest(), '2026-05-01T08:00:01.000Z'), suggest(aimedWeeksAgo)].map(misleads),
  ).toEqual([true, true, true]);
});

test('what was typed on another day is told once other weather is fetched, until it is entered anew', () => {
  const type = (from: TracedEnvironment, typed: Partial<Environment>, at: string) =>
    applyManualEnvironmentEdit(from.environment, from.provenance, typed, at);
  // Against the fetched weather the humidity differs by 0.4, less than one unit, and is never
  // told; the wind clock differs by 6 hours.
  const typed = { pressureHpa: 1013, humidityPct: 41.4, windFromClock: 9 };
  const old = type({ environment, provenance }, typed, WEEKS_AGO);
  const pressure = { field: 'pressureHpa', value: 1013, enteredAt: WEEKS_AGO, fetchedValue: 861 };
  // Old entries alone are not reported: there has to be a suggested value to compare them with.
  expect(outdatedEntries(old)).toEqual([]);
  // Without the azimuth of the day nobody knows the fetched clock hour.
  expect(outdatedEntries(suggest(old))).toEqual([pressure]);
  expect(outdatedEntries(suggest(type(old, { azimuthDeg: 0 }, EDITED)))).toMatchObject([
    pressure,
    { field: 'windFromClock', value: 9, fetchedValue: 3 },
  ]);
  // 0 and 12 differ by 12 on paper, but the shorter way round the dial is min(12, 12 - 12) = 0.
  const fromAhead = type({ environment, provenance }, { windFromClock: 0 }, WEEKS_AGO);
  expect(outdatedEntries(suggest(type(fromAhead, { azimuthDeg: 0 }, EDITED), { windFromClock: 12 }))).toEqual(
    [],
  );
  // The entry is now later than the suggestion. In the next two checks it is one hour older, then
  // replaced and no longer the shooter's own.
  expect(outdatedEntries(type(suggest(old), { pressureHpa: 1013 }, '2026-05-01T08:00:01.000Z'))).toEqual([]);
  expect(outdatedEntries(suggest(type(old, typed, EDITED)))).toEqual([]);
  expect(outdatedEntries(suggest(old, {}, true))).toEqual([]);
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
  // The typed time decides the order of events: after SUGGESTED the edit goes on top of the
  // fetched wind, otherwise the fetch comes second and fills in what was not typed.
  const traced = at > SUGGESTED ? edit(suggest()) : suggest(edit({ environment, provenance }));
  expect(halfFetchedWind(traced.provenance)).toBe(fetched);
});

test('what is entered after a clock that was ahead was set right is the later entry', () => {
  const AHEAD = '2026-05-01T18:00:00.000Z';
  const type = (from: TracedEnvironment, typed: Partial<Environment>, at: string) =>
    applyManualEnvironmentEdit(from.environment, from.provenance, typed, at);
  const aimedAhead = type({ environment, provenance }, { azimuthDeg: 90 }, AHEAD);
  // At 08:00 an entry dated 18:00 is mirrored to 22:00 of the day before. That is 10 hours back,
  // so the azimuth still counts for the fetched clock.
  expect(mayWindClockMislead(suggest(aimedAhead).provenance)).toBe(false);

  const fetchedAhead = suggest(aimedAhead, {}, false, AHEAD);
  // With the clock back at 07:00, everything dated 18:00 moves to 20:00 of the day before. What is
  // typed now is therefore later than the fetch, while the untouched pressure and wind speed are
  // 11 hours old.
  const typed = type(fetchedAhead, { windFromClock: 9, temperatureC: 5 }, EDITED);
  expect(halfFetchedWind(typed.provenance)).toBeUndefined();
  expect(outdatedEntries(typed)).toEqual([]);
  expect(mayWindClockMislead(type(fetchedAhead, { azimuthDeg: 180 }, EDITED).provenance)).toBe(true);
  // How old the rest is, nobody knows.
  expect(unmeasured(typed, EDITED).outdated).toEqual(['pressureHpa', 'windSpeedKmh']);
});

test('a suggested value that is no number changes nothing, but stays on record', () => {
  // A value that isn't finite is skipped before its field is touched, while lastSuggestion keeps
  // the values as they were received.
  const suggested = suggest(undefined, { humidityPct: Number.NaN });
  expect(suggested.environment.humidityPct).toBe(environment.humidityPct);
  expect(suggested.provenance.fields.humidityPct).toBe(provenance.fields.humidityPct);
  expect(suggested.provenance.lastSuggestion?.values).toHaveProperty('humidityPct');
});

// Humidity is in neither list even when typed, since just temperature, pressure and wind are asked
// about. A date a year ahead counts as outdated because the distance in time is measured both
// ways, and a wind speed of 0 takes the clock out of the question.
test.each<[what: string, typed: Partial<Environment>, at: string, examples: string[], outdated: string[]]>([
  ['nothing', {}, EDITED, ['temperatureC', 'pressureHpa', 'windSpeedKmh', 'windFromClock'], []],
  ['today, all of it', { ...weather }, EDITED, [], []],
  [
    'weeks ago',
    { ...weather },
    WEEKS_AGO,
    [],
    ['temperatureC', 'pressureHpa', 'windSpeedKmh', 'windFromClock'],
  ],
  [
    'when the clock was a year ahead',
    { temperatureC: 17 },
    '2027-05-01T07:00:00.000Z',
    ['pressureHpa', 'windSpeedKmh', 'windFromClock'],
    ['temperatureC'],
  ],
  [
    'of the wind, only its clock',
    { windFromClock: 3 },
    EDITED,
    ['temperatureC', 'pressureHpa', 'windSpeedKmh'],
    [],
  ],
  [
    'weeks ago, that there was no wind',
    { windSpeedKmh: 0 },
    WEEKS_AGO,
    ['temperatureC', 'pressureHpa'],
    ['windSpeedKmh'],
  ],
])('what moves the clicks and was not found today, having typed %s', (_, typed, at, examples, outdated) => {
  const traced = applyManualEnvironmentEdit(environment, provenance, typed, at);
  expect(unmeasured(traced, SUGGESTED)).toEqual({ examples, outdated });
});

// Air lasts 2 hours times (900 / distance)², at least 2 and at most 12. At 300 m that is 18, cut
// to 12, so 5 hours are fine; at 600 m it is 4.5, so they are too many. Wind lasts 2 hours at
// whatever distance.
test.each([
  [300, 5, ['windSpeedKmh', 'windFromClock']],
  [600, 5, ['temperatureC', 'pressureHpa', 'windSpeedKmh', 'windFromClock']],
  [900, 1.5, []],
  [900, 2.5, ['temperatureC', 'pressureHpa', 'windSpeedKmh', 'windFromClock']],
])(
  'at %i m, what was measured %f hours ago is old where it moves the clicks',
  (targetDistanceM, hours, old) => {
    const measured = { ...weather, targetDistanceM };
    const at = new Date(Date.parse(SUGGESTED) - hours * 3_600_000).toISOString();
    // Nothing was suggested here, so the time of the entry alone decides its age.
    const traced = applyManualEnvironmentEdit(environment, provenance, measured, at);
    expect(unmeasured(traced, SUGGESTED).outdated).toEqual(old);
  },
);

test.each([null, 5, [provenance]])('repairs %j to the default', (stored) => {
  expect(normalizeEnvironmentProvenance(stored, CREATED)).toEqual(provenance);
});

test('keeps of a stored record what is sound', () => {
  // Each fault is repaired by itself: an unknown source becomes the default, a suggested value
  // stored as text becomes null, and an unreadable time takes the fallback. The altitude is no
  // environment field and is dropped.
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
  // This comparison passes over undefined members, so the optional ones that the repair leaves
  // unset need no mention.
  expect(repaired).toEqual({
    schemaVersion: 1,
    fields: {
      ...provenance.fields,
      temperatureC: { ...blank, updatedAt: EDITED, provider: 'x' },
      humidityPct: { ...blank, source: 'internet_suggestion', manualOverride: true },
    },
    lastSuggestion: { ...stored.lastSuggestion, receivedAt: CREATED },
  });
  // A suggestion without its observation time is dropped whole, whereas an unreadable receivedAt
  // is just replaced.
  const { observationAt, ...withoutTime } = stored.lastSuggestion;
  expect(normalizeEnvironmentProvenance({ lastSuggestion: withoutTime }, CREATED)).toEqual(provenance);
});

test('a slope that was entered with its distance in yards belongs to that distance', () => {
  const typed = { ...environment, targetDistanceM: 545 * 0.9144, shotAngleDeg: 16 };
  // 545 yards are 498.348 m. The later check compares distances exactly, after passing the entered
  // one through heldDistanceM, so the solved conditions must carry the distance in that form too.
  const solved = { ...typed, targetDistanceM: heldDistanceM(typed.targetDistanceM) };
  // The distance is noted because the solved angle equals the entered 16 degrees and none was
  // noted before.
  const seen = withAngleSeen({ environment: typed, provenance }, solved);
  const isOfOther = (now: Environment) => isAngleOfOtherDistance({ environment: now, provenance: seen });
  expect([typed, { ...typed, targetDistanceM: 500 }].map(isOfOther)).toEqual([false, true]);
});
