/*
 * Checks the two ends of a failed transcription: how long it may take, and how its error reads.
 * The time limit is tested through the real transport, because a shorter limit there would end the
 * request before the voice's own.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createServerRequest, ServerRequestError } from '../shared/server-request';
import { systemTimers } from '../shared/timers';
import { describeVoiceServerError, transcribe } from './server-voice';

afterEach(() => void vi.useRealTimers());

test('the transport waits for a transcription as long as the voice does', async () => {
  vi.useFakeTimers();
  const request = createServerRequest({
    serverAddress: () => 'https://range.example',
    token: () => 'token',
    heard: () => {},
    tokenProven: () => {},
    askTime: () => () => {},
    fetcher: () => new Promise(() => {}),
  });
  // The recording is only turned into JSON, so one field is enough here.
  const recording = { base64: 'AQID' } as Parameters<typeof transcribe>[1];
  const ended = vi.fn();
  transcribe({ request, session: { happened: () => {} }, timers: systemTimers }, recording, {
    overdue: 'Too late.',
  }).catch(ended);
  // One millisecond short of the 45,000 ms limit nothing may have ended; the next one brings the
  // voice's own sentence.
  await vi.advanceTimersByTimeAsync(44_999);
  expect(ended).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(ended).toHaveBeenCalledWith(expect.objectContaining({ message: 'Too late.' }));
});

// The server's code goes before the HTTP status, and the status is shown when there is no code.
test.each([
  [new ServerRequestError(503, { code: 'busy', detail: 'Try later.' }), '[busy] Try later.'],
  [new ServerRequestError(500, { detail: 'It broke.' }), '[HTTP 500] It broke.'],
  [new Error('Network request failed'), 'Network request failed'],
  [{}, 'Voice transcription failed.'],
])('%o reads %j', (error, text) => {
  expect(describeVoiceServerError(error)).toBe(text);
});
