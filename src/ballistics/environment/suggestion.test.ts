/*
 * Feeds replies to the parser and checks what it accepts, what it refuses and how it converts wind
 * and time. Nearly all cases vary one complete reply by a member or two, so each failure can be
 * traced to the member that was changed. Position and present time are fixed, which makes the
 * results exact.
 */
import { expect, test } from 'vitest';
import { type DeviceLocationFix, parseServerEnvironmentSuggestion } from './suggestion';

const NOW = Date.parse('2026-05-01T08:00:00.000Z');
/**
 * The cast is enough because the parser reads just the two coordinates and hands the object on
 * unread.
 */
const location = { latitude: -29.7, longitude: 21 } as DeviceLocationFix;
/**
 * With no azimuth given, firing is at 0°: 84 / 30 = 2.8, which rounds to 3 o'clock. The blanks
 * around the provider's name are there to be trimmed.
 */
const reply = {
  temperatureC: 17,
  relativeHumidityPercent: 41,
  surfacePressureHpa: 861,
  windSpeedKmh: 20,
  windDirectionDegreesFrom: 84,
  observedAt: '2026-05-01T07:45:00Z',
  source: { provider: ' Veld model ' },
};
const parse = (body: unknown, azimuthDeg?: number) =>
  parseServerEnvironmentSuggestion(body, location, NOW, azimuthDeg);

// In the second row the outer 99 must lose to the nested reply; in the third, "none" is no record
// and is passed over for the next wrapper.
test.each([
  ['at the top', reply],
  ['under "suggestion"', { suggestion: reply, temperatureC: 99 }],
  ['under "environment"', { suggestion: 'none', environment: reply }],
])('takes the weather %s of the reply', (_, body) => {
  const suggestion = parse(body);
  expect(suggestion.editableFields).toEqual({
    temperatureC: 17,
    pressureHpa: 861,
    humidityPct: 41,
    windSpeedKmh: 20,
    windFromClock: 3,
    latitudeDeg: -29.7,
  });
  expect(suggestion.observation).toMatchObject({
    observedAt: '2026-05-01T07:45:00.000Z',
    source: { provider: 'Veld model', requestedLatitude: -29.7 },
  });
  expect(suggestion.warnings).toEqual([]);
});

// An empty reply names the temperature because that is checked first. true and [17] could pass for
// numbers in a loose conversion, and 100.1 lies just above the limit.
test.each<[body: unknown, message: string]>([
  [null, 'The server did not return an environment suggestion.'],
  [[reply], 'The server did not return an environment suggestion.'],
  [{ ...reply, suggestionOnly: false }, 'The server response was not marked as suggestion-only.'],
  [{}, 'The server returned an invalid temperature.'],
  [{ ...reply, temperatureC: null }, 'The server returned an invalid temperature.'],
  [{ ...reply, temperatureC: true }, 'The server returned an invalid temperature.'],
  [{ ...reply, temperatureC: [17] }, 'The server returned an invalid temperature.'],
  [{ ...reply, temperatureC: 100.1 }, 'The server returned an invalid temperature.'],
  [{ ...reply, temperatureC: 'Infinity' }, 'The server returned an invalid temperature.'],
  [{ ...reply, relativeHumidityPercent: 101 }, 'The server returned an invalid relative humidity.'],
  [{ ...reply, surfacePressureHpa: '' }, 'The server returned an invalid surface pressure.'],
  [{ ...reply, windSpeedKmh: -1 }, 'The server returned an invalid wind speed.'],
  [{ ...reply, windDirectionDegreesFrom: 'north' }, 'The server returned an invalid wind direction.'],
])('refuses %j', (body, message) => {
  expect(() => parse(body)).toThrow(message);
});

test('refuses to give a clock direction without a direction of fire', () => {
  expect(() => parse(reply, Number.NaN)).toThrow('The current firing azimuth is invalid');
});

// Blank text and null count as missing, so the next name is tried, and the text "45" is read as a
// number.
test('tries the other names of a value that is blank', () => {
  const body = { ...reply, relativeHumidityPercent: ' ', humidityPct: '45', surfacePressureHpa: null };
  expect(parse({ ...body, pressureHpa: 150 }).editableFields).toMatchObject({
    humidityPct: 45,
    pressureHpa: 150,
  });
});

// 75 / 30 = 2.5 rounds up to 3. 350 / 30 = 11.67 rounds to 12. Wind from 10° when firing at 350°
// gives -340°, which is 20° on the circle and rounds to 1.
test.each([
  [180, 90, 3],
  [75, 0, 3],
  [350, 0, 12],
  [-90, 0, 9],
  [10, 350, 1],
])('wind from %i° is, firing at %i°, a wind from %i o’clock', (windDirectionDegreesFrom, azimuth, clock) => {
  const { editableFields } = parse({ ...reply, windDirectionDegreesFrom }, azimuth);
  expect(editableFields.windFromClock).toBe(clock);
});

// The number 5 is no time, since only text is read as one. "soon" can't be parsed either, so the
// second row goes on to fetchedAt; the last row ends at NOW.
test.each([
  [{ generatedAt: '2026-05-01T07:50:00Z' }, '2026-05-01T07:50:00.000Z'],
  [{ fetchedAt: '2026-05-01T07:55:00Z', generatedAt: 'soon' }, '2026-05-01T07:55:00.000Z'],
  [{}, '2026-05-01T08:00:00.000Z'],
])('without an observation time takes the best other one of %j, and warns', (times, observedAt) => {
  const suggestion = parse({ ...reply, observedAt: 5, ...times });
  expect(suggestion.observation.observedAt).toBe(observedAt);
  expect(suggestion.warnings).toEqual(['The provider did not supply a distinct observation time.']);
});
