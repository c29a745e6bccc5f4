import { expect, test } from 'vitest';
import type { Fault } from './faults';
import { startServerWithOwner } from './testing';

const RECORD = { rifles: [{ id: 'rifle-1' }], loads: [] };

/** Every fault looks the same to a caller with a port and to one without. */
test.each([
  ['a port', true],
  ['no port', false],
])('misbehaves on purpose with %s', async (_, hasPort) => {
  const { server, owner } = await startServerWithOwner();
  const address = hasPort ? await server.listen(0) : '';
  const request = hasPort ? fetch : server.request;
  const read = (signal?: AbortSignal) => request(`${address}/api/v1/beta/state`, { headers: owner, signal });
  const write = () =>
    request(`${address}/api/v1/beta/state`, {
      method: 'PUT',
      headers: { ...owner, 'If-Match': 'W/"1"' },
      body: JSON.stringify({ state: RECORD }),
    });
  const next = (fault: Fault, target = '/beta/state') => server.faults.next(target, fault);
  const revision = async () => (await (await read()).json()).revision;

  next({ kind: 'status', status: 503, body: { detail: 'Closed.' } });
  const refused = await read();
  expect([refused.status, await refused.json()]).toEqual([503, { detail: 'Closed.' }]);

  next({ kind: 'drop' }, 'PUT /beta/state');
  expect(await revision()).toBe(1);
  await expect(write()).rejects.toThrow('fetch failed');
  expect(await revision()).toBe(1);

  next({ kind: 'lose-reply' });
  await expect(write()).rejects.toThrow('fetch failed');
  expect(await revision()).toBe(2);

  next({ kind: 'delay', ms: 60_000 });
  await expect(read(AbortSignal.timeout(50))).rejects.toThrow('timeout');

  next({ kind: 'endless-reply' });
  const caller = new AbortController();
  const endless = await read(caller.signal);
  expect(endless.status).toBe(200);
  setTimeout(() => caller.abort(new Error('gave up')), 50);
  await expect(endless.text()).rejects.toThrow('gave up');
});
