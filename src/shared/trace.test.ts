import { afterAll, beforeEach, expect, test, vi } from 'vitest';

type Trace = typeof import('./trace');

let trace: Trace;
const lines = vi.spyOn(console, 'warn').mockImplementation(() => {});

/** The events written so far, as the device log holds them. */
const events = () => lines.mock.calls.map(([line]) => JSON.parse(String(line).replace(/^TV_DIAG /, '')));

afterAll(() => void vi.resetModules());
beforeEach(async () => {
  vi.resetModules();
  lines.mockClear();
  trace = await import('./trace');
});

test('writes one line with nothing but the ids it issued itself', () => {
  const repository = {};
  const repositoryId = trace.storageTraceObjectId(repository, 'repo');
  expect(trace.storageTraceObjectId(repository, 'handle')).toBe('repo-1');
  expect(trace.storageTraceId('operation')).toBe('operation-2');
  trace.storageTrace('repo.ready', {
    account: 'me@h.example',
    attemptId: 5,
    handleId: 'handle-3 and more',
    operationId: 'repo-1',
    repositoryId,
  });
  expect(lines.mock.calls[0]?.[0]).toMatch(
    /^TV_DIAG \{"phase":"repo\.ready","sequence":1,"monotonicMs":\d+,"repositoryId":"repo-1"\}$/,
  );
});

class CommitOutcomeUnknownError extends Error {
  override name = 'CommitOutcomeUnknownError';
}

const withStack = (error: Error, ...frames: string[]) =>
  Object.assign(error, { stack: ['Error: secret at x (y:1:1)', ...frames].join('\r\n') });

test.each([
  [
    withStack(
      new TypeError('secret'),
      '  at db.open (/data/app.js:12:34)',
      'at /data/app.js:5:6',
      'native',
      'at f (x:7:8)',
    ),
    { errorClass: 'TypeError', frames: ['db.open:12:34', 'anonymous:5:6'] },
  ],
  [withStack(new CommitOutcomeUnknownError('secret')), { errorClass: 'Error' }],
  [
    withStack(Object.assign(new Error('secret'), { code: 'SQLITE_BUSY' })),
    { errorClass: 'Error', code: 'SQLITE_BUSY' },
  ],
  [withStack(Object.assign(new Error('secret'), { code: 'SQLITE_FULL' })), { errorClass: 'Error' }],
  ['secret', { errorClass: 'Error' }],
  [null, { errorClass: 'Error' }],
  [undefined, {}],
])('summarises the failure %j without its message', (error, summary) => {
  trace.storageTrace('write.fail', {}, error);
  const { phase, sequence, monotonicMs, ...rest } = events()[0];
  expect(rest).toEqual(summary);
});

test('traces an operation and passes on its very failure', async () => {
  const failure = new RangeError('full');
  const phases = ['write.start', 'write.complete', 'write.fail'] as const;
  const run = (operation: () => Promise<string>) =>
    trace.storageTraceAsync(...phases, { operationId: 'operation-9' }, operation);
  await expect(run(async () => 'saved')).resolves.toBe('saved');
  await expect(run(() => Promise.reject(failure))).rejects.toBe(failure);
  expect(events().map(({ phase, operationId, errorClass }) => [phase, operationId, errorClass])).toEqual([
    ['write.start', 'operation-9', undefined],
    ['write.complete', 'operation-9', undefined],
    ['write.start', 'operation-9', undefined],
    ['write.fail', 'operation-9', 'RangeError'],
  ]);
});

test('falls silent after 5000 events and never fails its caller', () => {
  lines.mockImplementationOnce(() => {
    throw new Error('no log');
  });
  for (let i = 0; i < 5001; i += 1) trace.storageTrace('sync.effect.start');
  expect(lines).toHaveBeenCalledTimes(5000);
  expect(events().at(-1).sequence).toBe(5000);
});
