/*
 * Sends requests to the voice routes through a small app of their own, with a made-up account in
 * place of a sign-in. Each call of serverWith builds the routes anew around one file name, so the
 * turn of the commands and the remembered keys last as long as the function it returns. That
 * function posts JSON and gives back the parsed body, of refusals too.
 */
import { fileURLToPath } from 'node:url';
import { Hono } from 'hono';
import { expect, test } from 'vitest';
import type { ApiEnv, ServerParts } from '../api';
import { failureBody, type Refusal } from '../requests';
import { voiceRoutesFrom } from './voice-routes';

const PREPARED = fileURLToPath(new URL('transcripts.txt', import.meta.url));

function serverWith(file?: string) {
  const app = new Hono<ApiEnv>();
  app.use(async (context, next) => {
    context.set('account', { id: 'account-1' } as ApiEnv['Variables']['account']);
    await next();
  });
  app.route('/', voiceRoutesFrom(() => file)({} as ServerParts));
  app.onError((error, context) => {
    const { message, members, status } = error as Refusal;
    return context.json(failureBody(message, members), status);
  });
  return async (path: string, body: object, headers = {}) =>
    (await app.request(path, { method: 'POST', body: JSON.stringify(body), headers })).json();
}

const recording = { base64: 'AQID' };

test('answers recordings with the prepared commands in turn, and a repeated one as before', async () => {
  const ask = serverWith(PREPARED);
  const key = { 'Idempotency-Key': 'range-voice-1' };
  const first = await ask('/beta/ai/transcribe', recording, key);
  // Without a key it takes the next line of the file and isn't remembered, so the third request
  // still finds the first text under its key.
  const second = await ask('/beta/ai/transcribe', recording);
  expect(first.text).toMatch(/^Shoot six hundred and fifty metres/);
  expect(second.text).not.toBe(first.text);
  expect(await ask('/beta/ai/transcribe', recording, key)).toEqual(first);

  const { draft } = await ask('/beta/ai/voice-intent', { transcript: first.text, locale: 'en-ZA' });
  // The number is spoken in words: "six hundred and fifty metres" has to come out as 650.
  expect(draft).toMatchObject({ action: 'calculate_solution', targetDistanceM: { value: 650 } });
});

test.each([undefined, '/no/such/file'])(
  'without prepared commands (%s) it says that it cannot listen',
  async (file) => {
    expect(await serverWith(file)('/beta/ai/transcribe', recording)).toMatchObject({
      code: 'speech_recognition_unavailable',
      detail: expect.stringContaining('no speech recognition'),
    });
  },
);
