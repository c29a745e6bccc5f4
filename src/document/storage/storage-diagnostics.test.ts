import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { afterEach, expect, test } from 'vitest';
import { nodeDatabases } from '../../platform/database.node';
import {
  createSqliteLifetimeCard,
  createSqliteLifetimeDatabaseName,
  reserveSqliteLifetimeDatabaseName,
  runSqliteLifetimeHarness,
} from './storage-diagnostics';
import { createPhone } from './testing/phone';

const phone = createPhone();
const { databases } = phone;
afterEach(phone.erase);

const newProbe = () => ({ databaseName: createSqliteLifetimeDatabaseName() });

test('a probe name is fresh and used once', () => {
  expect(() => createSqliteLifetimeDatabaseName(() => 'not a UUID')).toThrow(
    'The SQLite lifetime diagnostic UUID provider returned an invalid UUID.',
  );
  const name = createSqliteLifetimeDatabaseName();
  expect(reserveSqliteLifetimeDatabaseName(` ${name.toUpperCase()} `)).toBe(name);
  expect(() => reserveSqliteLifetimeDatabaseName(name)).toThrow(
    'The SQLite lifetime diagnostic refuses to reuse an existing probe name in this process.',
  );
  expect(() => reserveSqliteLifetimeDatabaseName('quenlark.db')).toThrow(/requires a fresh/);
});

test('a connection that answers after its release fails the probe', async () => {
  const forgetful = {
    ...databases,
    open: (name: string) => ({ ...databases.open(name), release: () => {} }),
  };
  await expect(runSqliteLifetimeHarness({ databases: forgetful }, newProbe())).rejects.toThrow(
    'The explicitly released SQLite wrapper remained callable; the release boundary was not exercised.',
  );
});

test('the collection mode waits until the second connection is gone', async () => {
  setFlagsFromString('--expose-gc');
  const collectGarbage = runInNewContext('gc');
  const probe = { ...newProbe(), releaseMode: 'gc' as const };
  const forgotten = nodeDatabases(phone.folder);
  await expect(
    runSqliteLifetimeHarness({ databases: forgotten, collectGarbage }, probe),
  ).resolves.toMatchObject({
    releaseMode: 'gc',
    releasedWrapperRejected: null,
  });
});

test('the card runs one probe until the app starts anew', async () => {
  const card = createSqliteLifetimeCard({ databases });
  expect(card.getState()).toMatchObject({ status: expect.stringMatching(/^Not run\./), canRun: true });
  const running = card.run();
  expect(card.getState()).toEqual({
    status: 'Running explicit-release probe…',
    isRunning: true,
    canRun: false,
  });
  await running;
  expect(card.getState()).toMatchObject({ status: expect.stringMatching(/^PASS: /), isRunning: false });

  const shownAgain = createSqliteLifetimeCard({ databases });
  await shownAgain.run();
  expect(shownAgain.getState()).toMatchObject({ status: expect.stringMatching(/^Not run\./), canRun: false });
});
