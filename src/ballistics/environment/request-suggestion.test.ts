/*
 * Runs the whole path from the user's tap to the suggestion against a made-up phone and a stubbed
 * request, so neither a device nor a server is needed. One test follows a run that succeeds, a
 * table then breaks the position in several ways, and a last table hands failures straight to the
 * function that words them. Time on the phone is moved by hand, which lets the 45-second limit
 * pass at once.
 */
import { expect, test, vi } from 'vitest';
import { ServerUnreachableError } from '../../shared/server-reply';
import { manualTimers } from '../../testing/manual-timers';
import {
  describeEnvironmentSuggestionError,
  type PositionPorts,
  requestEnvironmentSuggestionFromUserAction,
} from './request-suggestion';

/**
 * Humidity and pressure stand here under their shorter names, which the parser accepts in place of
 * the longer ones.
 */
const weather = {
  temperatureC: 17,
  humidityPct: 41,
  pressureHpa: 861,
  windSpeedKmh: 20,
  windDirectionDegreesFrom: 90,
};

/**
 * A phone on which everything works; the changes are spread last, so a test replaces just the step
 * it wants to fail.
 */
function phone(changes: Partial<PositionPorts['position']> = {}) {
  const time = manualTimers();
  const granted = async () => ({ granted: true, canAskAgain: true });
  const fix = {
    latitude: -29.7,
    longitude: 21,
    altitude: null,
    accuracy: 8,
    altitudeAccuracy: null,
    timestampMs: time.nowMs(),
    mocked: false,
  };
  const position = {
    servicesEnabled: async () => true,
    permission: granted,
    requestPermission: granted,
    fix: async () => fix,
    ...changes,
  };
  return { position, timers: time.timers, time };
}

/**
 * Both questions must be refused: a refusal from permission() alone would lead on to
 * requestPermission(), which grants by default.
 */
const refused = (canAskAgain: boolean) => ({
  permission: async () => ({ granted: false, canAskAgain }),
  requestPermission: async () => ({ granted: false, canAskAgain }),
});

test('sends nothing but the coordinates, and reads the wind along the latest line of fire', async () => {
  // The azimuth turns from 0 to 90 while the request runs. Wind from 90° is then straight ahead,
  // at 12 o'clock; an azimuth read before the request would give 90 - 0 = 90°, which is 3 o'clock.
  let azimuthDeg = 0;
  const request = vi.fn(async () => {
    azimuthDeg = 90;
    return weather;
  });
  const suggestion = await requestEnvironmentSuggestionFromUserAction(phone(), request, {
    shotAzimuthDeg: () => azimuthDeg,
  });
  expect(request).toHaveBeenCalledWith('/beta/environment/suggestion', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: '{"latitude":-29.7,"longitude":21}',
  });
  expect(suggestion.editableFields.windFromClock).toBe(12);
});

test.each<[what: string, changes: Partial<PositionPorts['position']>, sentence: string]>([
  [
    'off',
    { servicesEnabled: async () => false },
    'Location services are switched off. Your manual environment values are unchanged.',
  ],
  [
    'refused for now',
    refused(true),
    'Foreground location permission was not granted. Your manual values are unchanged.',
  ],
  [
    'refused for good',
    refused(false),
    'Foreground location permission is disabled in system settings. Your manual values are unchanged.',
  ],
  [
    'failing',
    { fix: () => Promise.reject(new Error('No satellites.')) },
    'A current device location was not available: No satellites.',
  ],
  [
    'endless',
    { fix: () => new Promise(() => {}) },
    'A current device location was not available: the phone did not find its position in time. Try again with a clear view of the sky.',
  ],
])('says so when the position is %s, and asks no server', async (_, changes, sentence) => {
  const device = phone(changes);
  const request = vi.fn();
  const outcome = requestEnvironmentSuggestionFromUserAction(device, request, {
    shotAzimuthDeg: () => 0,
  }).catch(describeEnvironmentSuggestionError);
  // Lets the promises already under way settle before the clock moves. The limit is set as soon as
  // the call starts, so passing it at once would make the switched-off and refused phones report a
  // timeout too.
  await new Promise((resolve) => setTimeout(resolve));
  device.time.pass(45_000);
  expect(await outcome).toBe(sentence);
  expect(request).not.toHaveBeenCalled();
});

const GENERAL = 'The environment suggestion could not be loaded. Your manual values are unchanged.';

// The code is trimmed before it is looked up. One that can't be turned into text, or that merely
// names something objects inherit, must leave the error's own message standing.
test.each<[failure: unknown, sentence: string]>([
  [
    Object.assign(new Error('503'), { code: ' environment_provider_unavailable ' }),
    'The weather provider is temporarily unavailable. Your manual values are unchanged.',
  ],
  [Object.assign(new Error('Sign in again.'), { code: { toString: 1 } }), 'Sign in again.'],
  [Object.assign(new Error('Sign in again.'), { code: 'constructor' }), 'Sign in again.'],
  [
    new ServerUnreachableError('No reception.'),
    'The weather comes from your server, which can’t be reached now. Your manual values are unchanged. If you don’t know the pressure, enter your altitude there, with its unit.',
  ],
  [undefined, GENERAL],
])('%o is told as "%s"', (failure, sentence) => {
  expect(describeEnvironmentSuggestionError(failure)).toBe(sentence);
});
