import { expect, test, vi } from 'vitest';
import { createServerRequest, type RequestOptions } from './server-request';

function serverAnswering(status: number, body: string | null) {
  const fetcher = vi.fn(async (_url: string, _init: RequestInit) => new Response(body, { status }));
  const heard = vi.fn();
  const tokenProven = vi.fn();
  const request = createServerRequest({
    serverAddress: () => 'range.example',
    token: () => 'held',
    heard,
    tokenProven,
    askTime: () => () => {},
    fetcher,
  });
  return { request, fetcher, heard, tokenProven };
}

test.each([
  [204, null, {}, true],
  [200, ' done\n', { message: 'done' }, false],
  [200, 'null', null, true],
])('a reply %i with %j is %j', async (status, body, value, fromServer) => {
  const { request, heard } = serverAnswering(status, body);
  expect(await request('/beta/status')).toEqual(value);
  expect(heard.mock.calls).toEqual([[fromServer]]);
});

test.each([
  [400, '{"detail":"Too long.","message":"Bad request."}', 'Too long.', true],
  [502, '<html>Bad gateway</html>', 'The server could not be reached: it may be off.', false],
  [504, '', 'The server could not be reached: it may be off.', false],
  [503, '{"detail":"Try again in a moment."}', 'Try again in a moment.', true],
  [404, '<html>Not found</html>', 'A web page answered in place of the server, with status 404.', false],
  [413, '<html>Too large</html>', 'The server’s proxy refuses what is this large.', false],
  [500, '', 'Server request failed with status 500.', true],
])('a failing reply %i with %j says "%s"', async (status, body, message, fromServer) => {
  const { request, heard } = serverAnswering(status, body);
  await expect(request('/beta/status')).rejects.toThrow(message);
  expect(heard.mock.calls).toEqual([[fromServer]]);
});

test.each([
  [200, '{}', 'held', [[true]]],
  [304, null, 'held', [[true]]],
  [401, '{"detail":"Sign in first."}', 'held', [[false]]],
  [401, '{"detail":"Sign in first."}', 'of an earlier account', []],
  [401, '<html>Sign in to this hotel</html>', 'held', []],
  [500, '{"detail":"Something went wrong."}', 'held', []],
  [200, '<html>Welcome</html>', 'held', []],
])('a reply %i with %j to the token "%s" proves %j of the sign-in', async (status, body, token, proven) => {
  const { request, tokenProven } = serverAnswering(status, body);
  await request('/me', {}, token).catch(() => {});
  expect(tokenProven.mock.calls).toEqual(proven);
});

test('a conflict carries all that the server said, under its own names', async () => {
  const body = { code: 'state_conflict', currentRevision: 7, status: 'stale', message: 'Newer.', stack: '' };
  const { request } = serverAnswering(409, JSON.stringify(body));
  const error = (await request('/beta/state').catch((failure) => failure)) as Error;
  expect(error).toMatchObject({
    code: 'state_conflict',
    currentRevision: 7,
    status: 409,
    responseBody: body,
  });
  expect(error.stack).not.toBe('');
});

test.each<[string, RequestOptions, string | null | undefined, Record<string, string>]>([
  ['the held session', {}, undefined, { Accept: 'application/json', Authorization: 'Bearer held' }],
  ['no session on request', {}, null, { Accept: 'application/json' }],
  [
    "the caller's own headers",
    { method: 'POST', body: 'x', headers: { Accept: 'audio/mp4', 'Content-Type': 'text/plain' } },
    '',
    { Accept: 'audio/mp4', 'Content-Type': 'text/plain' },
  ],
])('sends %s', async (_, options, token, headers) => {
  const { request, fetcher } = serverAnswering(200, '');
  await request('me', options, token);
  expect(fetcher.mock.lastCall).toMatchObject(['https://range.example/api/v1/me', { headers }]);
  expect(Object.keys(fetcher.mock.lastCall?.[1].headers ?? {})).toEqual(Object.keys(headers));
});
