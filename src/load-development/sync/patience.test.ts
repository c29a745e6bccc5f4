/*
 * A request is tried once a minute for an hour, to count how many tries reach the server.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ServerRequestError } from '../../shared/server-request';
import { createPatience } from './patience';

const MINUTE = 60_000;

afterEach(() => void vi.useRealTimers());

test.each<[string, Error, tries: number]>([
  ['refused is sent later and later', new ServerRequestError(413, { detail: 'Too large' }), 7],
  ['without an answer goes each time', new TypeError('Network request failed'), 60],
])('what is %s, and at once when its owner asks', async (_, error, tries) => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const api = vi.fn().mockRejectedValue(error);
  const patience = createPatience();
  const send = () => patience.with(api)('/v1/load-development/photo', { method: 'POST' });
  for (let minute = 0; minute < 60; minute += 1) {
    await expect(send()).rejects.toBe(error);
    vi.setSystemTime(Date.now() + MINUTE);
  }
  // After a refusal the waits are 45 s, 90 s, then 3, 6, 12, 24 and 48 minutes, so tries go out at
  // minutes 0, 1, 3, 6, 12, 24 and 48: seven.
  expect(api).toHaveBeenCalledTimes(tries);
  patience.end();
  api.mockResolvedValue({});
  expect(await send()).toEqual({});
});
