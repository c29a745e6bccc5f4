import { expect, test } from 'vitest';
import { type RangeMediaState, SAFE_STATE } from '../../platform/range-media-control';
import { rangeMediaLearningTimeout, rangeMediaReadiness, rangeModeDiagnostics } from './media-texts';

const READY: RangeMediaState = {
  ...SAFE_STATE,
  supported: true,
  desiredArmed: true,
  backgroundServiceUsed: true,
  sessionCreated: true,
  externalAudioRouteConnected: true,
  audioFocusRequested: true,
  audioFocusGranted: true,
  silentPlaybackUsed: true,
  playerPlayWhenReady: true,
  silentPlaybackActive: true,
  captureReady: true,
  sessionActive: true,
  lastRawEventAt: 7,
  lastRawEvent: { keyName: 'HEADSETHOOK', keyAction: 'DOWN', disposition: 'IGNORED', source: 'session' },
};

test.each<[Partial<RangeMediaState>, string]>([
  [{ externalAudioRouteConnected: false, audioFocusGranted: false }, 'waiting for a connected earbud'],
  [{ audioFocusGranted: false, audioFocusState: 'LOSS' }, 'did not grant TallowVane audio focus (LOSS)'],
  [{ silentPlaybackActive: false, playerPlaybackState: 'BUFFERING' }, 'still recovering (BUFFERING)'],
  [{ sessionActive: false }, 'Range Mode is not ready.'],
])('what comes first in the way of an earbud press: %j', (change, message) => {
  const readiness = rangeMediaReadiness({ ...READY, ...change });
  expect(readiness).toEqual({ ready: false, message: expect.stringContaining(message) });
});

test('after learning in vain, a raw event counts only when it is a new one', () => {
  expect(rangeMediaReadiness(READY).ready).toBe(true);
  expect(rangeMediaLearningTimeout(READY, 7)).toContain('NO ANDROID MEDIA EVENT RECEIVED');
  expect(rangeMediaLearningTimeout(READY, null)).toBe(
    'ANDROID EVENT RECEIVED: HEADSETHOOK DOWN · IGNORED · session. It was not accepted as a learnable media action.',
  );
});

test('the diagnostics of a phone without the module', () => {
  const lines = rangeModeDiagnostics(false, SAFE_STATE);
  expect(lines).toHaveLength(12);
  expect(lines).toEqual(
    expect.arrayContaining([
      'Native control: NOT REGISTERED',
      'Capture: IDLE · Desired armed: NO · Pending sends: 0',
      'Audio route: unavailable',
      'Outputs: none reported',
      'Last accepted action: none · none',
    ]),
  );
});
