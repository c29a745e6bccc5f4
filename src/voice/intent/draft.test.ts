/*
 * Follows transcripts through parsing, validation and the merge with the server's reply. The cases
 * check the problems that are reported, the conditions that reach the environment and which side
 * wins for each value.
 */
import { expect, test } from 'vitest';
import { createDefaultEnvironment } from '../../ballistics/environment/environment';
import { validateVoiceCommand, voiceDraftEnvironment } from './draft';
import { mergeConnectedVoiceIntent } from './merge-intent';
import { parseLocalVoiceIntent } from './parse-intent';

/**
 * The issues hold what the parser found as well as what the validation adds.
 */
const validated = (transcript: string) => validateVoiceCommand(parseLocalVoiceIntent(transcript));
const DISTANCE_NEEDED = 'Target distance with a clear unit is required before calculating.';

// The bounds are 4000 m and 12 on the clock. "Wind 12" has no unit and so gives no value, which
// leaves nothing to calculate with and makes the distance required too.
test.each([
  ['shoot 600 m', []],
  ['calculate the solution', [DISTANCE_NEEDED]],
  ['shoot 5000 m', ['Target distance is outside the supported range.']],
  ["wind 12 km/h from 13 o'clock", ['Wind direction is outside the supported range.']],
  ['shoot, wind 12', [DISTANCE_NEEDED, 'Wind speed needs an explicit unit such as km/h.']],
])('%j: %j', (transcript, issues) => {
  // Both sides are sorted, so the order of the issues isn't tested here.
  expect(validated(transcript).blockingIssues.sort()).toEqual(issues.sort());
});

test('sets the conditions that were heard and leaves the others', () => {
  const environment = createDefaultEnvironment();
  expect(voiceDraftEnvironment(environment, validated('shoot 700 m, humidity 40%'))).toEqual({
    ...environment,
    targetDistanceM: 700,
    humidityPct: 40,
  });
});

// The distance becomes 612.5 with its confidence cut to 1, and the complaint about 5000 m goes.
// The hour without a value and the unknown action leave the phone's own in place.
test("the server's usable values count, and what the phone found wrong with the old ones goes", () => {
  const merged = mergeConnectedVoiceIntent(
    {
      action: 'unknown',
      language: 'unknown',
      targetDistanceM: { value: '612,5', confidence: 1.7 },
      windSpeedKmh: { value: 12, confidence: 0.4 },
      windFromClock: { value: null },
      temperatureC: 'warm',
      blockingIssues: ['Say the wind again.', '', 'Say the wind again.'],
    },
    validated("shoot 5000 m, wind 12 from 3 o'clock, temperature 25"),
  );
  expect(merged).toMatchObject({
    action: 'calculate_solution',
    language: 'unknown',
    targetDistanceM: { value: 612.5, confidence: 1, canonicalUnit: 'm', sourceText: '5000 m' },
    windSpeedKmh: { value: 12, canonicalUnit: 'km/h', reason: null },
    windFromClock: { value: 3, confidence: 0.95 },
  });
  // Here the order counts. The empty sentence is dropped, the repeated one stays once, and 0.4 is
  // below the 0.6 that a value needs.
  expect(merged.blockingIssues).toEqual([
    'Temperature needs an explicit unit such as degrees Celsius.',
    'Say the wind again.',
    'Wind speed was not heard with enough confidence.',
  ]);
});

// A reply that is no plain object gives back the very same draft, not a copy.
test.each([null, 'text', [1]])('the reply %j changes nothing', (reply) => {
  const local = validated('shoot 600 m');
  expect(mergeConnectedVoiceIntent(reply, local)).toBe(local);
});
