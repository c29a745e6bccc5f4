/*
 * Sends requests through a fake fetcher and checks both sides of the exchange: the address and
 * headers that go out, and the value or error that comes back. serverAnswering builds a new
 * request function with new spies for each case, so call counts start at zero. The reachable
 * callback is part of what is tested: an accepted reply calls it once, the failing replies here
 * don't call it.
 */
import { expect, test, vi } from 'vitest';
import { createServerRequest, type RequestOptions } from './transport';

function serverAnswering(status: number, body: string | null) {
  const fetcher = vi.fn(async (_url: string, _init: RequestInit) => new Response(body, { status }));
  const reachable = vi.fn();
  const request = createServerRequest({
    serverAddress: () => 'range.example',
    token: () => 'held',
    reachable,
    fetcher,
  });
  return { request, fetcher, reachable };
}

test.each([
  [204, null, {}],
  [200, ' done\n', { message: 'done' }],
  [200, 'null', null],
])('a reply %i with %j is %j', async (status, body, value) => {
  const { request, reachable } = serverAnswering(status, body);
  expect(await request('/beta/status')).toEqual(value);
  expect(reachable).toHaveBeenCalledTimes(1);
});

// The server's detail wins over its message, a body that isn't JSON is shown as it came, and the
// status stands in when the body has no words.
test.each([
  [400, '{"detail":"Too long.","message":"Bad request."}', 'Too long.'],
  [502, '<html>Bad gateway</html>', '<html>Bad gateway</html>'],
  [500, '', 'Server request failed with status 500.'],
])('a failing reply %i with %j says "%s"', async (status, body, message) => {
  const { request, reachable } = serverAnswering(status, body);
  await expect(request('/beta/status')).rejects.toThrow(message);
  expect(reachable).not.toHaveBeenCalled();
});

// The reply's own status, 'stale', must give way to the HTTP status 409; the whole body stays
// readable in responseBody.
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

// An undefined token leaves the held one in use, while null sends the request without a session.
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
  // toMatchObject lets extra headers pass, so the names are compared too; an unwanted
  // Authorization would show up here.
  expect(Object.keys(fetcher.mock.lastCall?.[1].headers ?? {})).toEqual(Object.keys(headers));
});
