import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Fetcher, fetchTextWithTimeout, fetchWithTimeout } from './request-timeout';
import { isUnreachable } from './server-reply';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const OVERDUE = 'Sync took too long. Local data remains safe; reconnect and retry.';

/** Answers never, and fails as the platform does when the request is aborted. */
const silent: Fetcher = (_, { signal }) =>
  new Promise((_, reject) => {
    if (signal?.aborted) reject(signal.reason);
    signal?.addEventListener('abort', () => reject(signal.reason));
  });

/** Answers at once, with a body that never ends. */
const endless: Fetcher = async () => new Response(new ReadableStream());

test('fails in a sentence when the limit passes, and ends the request', async () => {
  const fetcher = vi.fn(silent);
  const request = fetchWithTimeout('https://h.example', {}, { operationName: 'Sync', fetcher });
  const failure = expect(request).rejects.toThrow(OVERDUE);
  await vi.advanceTimersByTimeAsync(14_999);
  expect(fetcher.mock.lastCall?.[1].signal?.aborted).toBe(false);
  await vi.advanceTimersByTimeAsync(1);
  await failure;
  expect(fetcher.mock.lastCall?.[1].signal?.aborted).toBe(true);
});

test('a lost connection is told in words that a shooter understands, and a request that was called off isn’t', async () => {
  const lost = new TypeError('Failed to fetch');
  const ask = (signal?: AbortSignal) =>
    fetchWithTimeout(
      'https://h.example',
      { signal },
      { operationName: 'Sync', fetcher: () => Promise.reject(lost) },
    );
  const failure = await ask().catch((error) => error);
  expect(isUnreachable(failure) && failure.message).toBe(
    'The server could not be reached. Check your connection.',
  );
  await expect(ask(AbortSignal.abort())).rejects.toBe(lost);
});

test('the limit covers the body only when the text is asked for', async () => {
  const limit = { operationName: 'Sync', timeoutMs: 50, fetcher: endless };
  const response = await fetchWithTimeout('https://h.example', {}, limit);
  expect(response.ok).toBe(true);
  const failure = expect(fetchTextWithTimeout('https://h.example', {}, limit)).rejects.toThrow(OVERDUE);
  await vi.advanceTimersByTimeAsync(50);
  await failure;
});

test('what is long gets more time, on its way there and back', async () => {
  const longReply: Fetcher = async () =>
    new Response(new ReadableStream(), { headers: { 'Content-Length': '500000' } });
  for (const [fetcher, init] of [
    [silent, { body: 'x'.repeat(500_000) }],
    [silent, { body: new Blob(['x'.repeat(500_000)]) }],
    [longReply, {}],
  ] as const) {
    let isOver = false;
    fetchTextWithTimeout('https://h.example', init, { operationName: 'Sync', fetcher }).catch(() => {
      isOver = true;
    });
    // 500 kB take 40 seconds at 0.1 Mbit/s.
    await vi.advanceTimersByTimeAsync(40_000);
    expect(isOver).toBe(false);
    await vi.advanceTimersByTimeAsync(60_000);
    expect(isOver).toBe(true);
  }
});

test('a long reply that doesn’t tell its length may take as long as it goes on', async () => {
  let send = (_text: string) => {};
  const fetcher: Fetcher = async () =>
    new Response(
      new ReadableStream({
        start(reply) {
          send = (text) => reply.enqueue(new TextEncoder().encode(text));
        },
      }),
    );
  const limit = { operationName: 'Sync', mayBeLong: true, fetcher };
  const request = fetchTextWithTimeout('https://h.example', {}, limit);
  const failure = expect(request).rejects.toThrow(OVERDUE);
  const ended = vi.fn();
  request.catch(ended);
  for (let minute = 0; minute < 10; minute += 1) {
    await vi.advanceTimersByTimeAsync(minute ? 60_000 : 10_000);
    send('x'.repeat(500_000));
  }
  await vi.advanceTimersByTimeAsync(60_000);
  expect(ended).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(30_000);
  await failure;
});

test('a long reply that doesn’t begin is given up, however long it is to be', async () => {
  const fetcher: Fetcher = async () =>
    new Response(new ReadableStream(), { headers: { 'Content-Length': '50000000' } });
  const limit = { operationName: 'Sync', mayBeLong: true, fetcher };
  const failure = expect(fetchTextWithTimeout('https://h.example', {}, limit)).rejects.toThrow(OVERDUE);
  await vi.advanceTimersByTimeAsync(15_000);
  await failure;
});

test('returns the reply with its text and leaves no timer behind', async () => {
  const fetcher: Fetcher = async (_, { method }) => new Response(`dône ${method}`, { status: 201 });
  for (const mayBeLong of [false, true]) {
    const limit = { operationName: 'Sync', mayBeLong, fetcher };
    const reply = await fetchTextWithTimeout('', { method: 'PUT' }, limit);
    expect([reply.response.status, reply.text, vi.getTimerCount()]).toEqual([201, 'dône PUT', 0]);
  }
});

test.each(['before', 'during'])('an abort by the caller %s the request stays an abort', async (moment) => {
  const caller = new AbortController();
  if (moment === 'before') caller.abort();
  const request = fetchWithTimeout('', { signal: caller.signal }, { operationName: 'Sync', fetcher: silent });
  caller.abort();
  await expect(request).rejects.toMatchObject({ name: 'AbortError' });
});

test.each([0, -1, Number.NaN, Number.POSITIVE_INFINITY])('refuses a limit of %d ms', async (timeoutMs) => {
  const fetcher = vi.fn(silent);
  await expect(fetchWithTimeout('', {}, { operationName: 'Sync', timeoutMs, fetcher })).rejects.toThrow(
    'Connected request timeout must be a positive finite number.',
  );
  expect(fetcher).not.toHaveBeenCalled();
});
