/*
 * Exercises the request function through fake fetchers: what it sends, how long it waits, what it
 * refuses before sending, and how it turns a reply into a value or an error.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { createLoadDevelopmentRequest } from './request';

const SESSION = {
  accessToken: 'token',
  expiresAt: '2999-01-01T00:00:00.000Z',
  apiBaseUrl: 'https://range.example/api',
  ownerUserId: '',
  displayName: '',
  locale: 'en-ZA',
};
const PATH = '/v1/load-development/workspace';

test('sends JSON with its own token, whatever the caller says', async () => {
  const fetcher = vi.fn(async (_url: string, _init: RequestInit) => new Response(''));
  const request = createLoadDevelopmentRequest(SESSION, fetcher);
  // The caller's Authorization must lose to the session's token, while its other headers pass
  // through.
  const headers = { Authorization: 'Bearer other', 'Idempotency-Key': 'once' };
  // A null body is still a body and goes out as the text "null"; only undefined means none. The
  // empty reply is read as an empty object.
  expect(await request(`${PATH}?schemaVersion=3`, { method: 'POST', body: null, headers })).toEqual({});
  expect(fetcher.mock.calls[0]).toMatchObject([
    `https://range.example/api${PATH}?schemaVersion=3`,
    {
      method: 'POST',
      body: 'null',
      headers: {
        Authorization: 'Bearer token',
        'Idempotency-Key': 'once',
        'Content-Type': 'application/json',
      },
    },
  ]);
});

test('waits for a long reply as long as it goes on arriving', async () => {
  vi.useFakeTimers();
  // Registered before anything can fail, so that later tests get real timers back in any case.
  onTestFinished(() => void vi.useRealTimers());
  const parts = ['{"changes"', ':', '[', ']}'];
  const body = new ReadableStream<Uint8Array>({
    // Each pull takes 10 seconds: four parts and the close make 50, within the 60 that pass below.
    // No single gap is longer than 10.
    async pull(reply) {
      await new Promise((resolve) => setTimeout(resolve, 10_000));
      const part = parts.shift();
      if (part) reply.enqueue(new TextEncoder().encode(part));
      else reply.close();
    },
  });
  const reply = createLoadDevelopmentRequest(SESSION, async () => new Response(body))(PATH);
  // The async variant lets promises settle between timers, which the stream needs to ask for its
  // next part.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await reply).toEqual({ changes: [] });
});

test('asks nothing with an ended session, and nothing but load development', async () => {
  const fetcher = vi.fn();
  const ended = createLoadDevelopmentRequest({ ...SESSION, expiresAt: '2020-01-01T00:00:00.000Z' }, fetcher);
  await expect(ended(PATH)).rejects.toThrow('session expired');
  const request = createLoadDevelopmentRequest(SESSION, fetcher);
  await expect(request('/v1/legal-access/current')).rejects.toThrow(
    'only accepts /v1/load-development routes.',
  );
  // Both refusals come before the fetcher is reached, so no token leaves the phone.
  expect(fetcher).not.toHaveBeenCalled();
});

// In a JSON refusal, "detail" wins over "message", and the response's own status 500 over the 1 in
// the body. Plain text becomes the message itself, and an empty reply gets the fallback sentence.
test.each([
  [
    '{"detail":"A","message":"B","code":"conflict","status":1}',
    { message: 'A', code: 'conflict', status: 500 },
  ],
  ['busy', { message: 'busy', status: 500 }],
  ['', { message: 'Load Development service failed with status 500.', status: 500 }],
])('passes on what a refusal %j says', async (text, failure) => {
  const request = createLoadDevelopmentRequest(SESSION, async () => new Response(text, { status: 500 }));
  await expect(request(PATH)).rejects.toMatchObject(failure);
});

test.each([
  [200, 'A web page answered in place of the server. This network may want you to sign in.'],
  [403, 'A web page answered in place of the server, with status 403.'],
])('takes no web page for the service, be its status %i', async (status, message) => {
  // The leading line break shows that a page is recognised even when its markup doesn't begin at
  // the first character.
  const page = '\n<!doctype html><title>Hotel</title>';
  const request = createLoadDevelopmentRequest(SESSION, async () => new Response(page, { status }));
  await expect(request(PATH, { method: 'POST' })).rejects.toThrow(message);
});
