/*
 * Tests how one process claims a data folder, what a killed one leaves behind, and what still
 * works when the disk fills up. The tests that need a folder on disk get a temporary one of their
 * own, removed at the end. No disk is really filled: either a function throws the database's
 * error, or statfsSync is replaced to report a chosen number of free bytes.
 */
import { spawnSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import fs, { mkdtempSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { nodeDatabases } from '../src/platform/database.node';
import { openAccounts } from './accounts/accounts';
import { openSessions } from './accounts/sessions';
import { openDataFolder, takeDataFolder } from './data-folder';
import { openBarePhone } from './load-development/testing';
import { OWNER, startServer, startServerWithOwner } from './testing';

function newFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'data-folder-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return folder;
}

test('a data folder belongs to one server at a time, whatever each of them calls it', async () => {
  const folder = newFolder();
  // The second name has 150 characters, more than a socket address has room for, so the claim must
  // work whatever the length of the path.
  const [here, there] = [join(folder, 'here'), join(folder, 'there'.repeat(30))];
  await takeDataFolder(here);
  await expect(takeDataFolder(here)).rejects.toThrow('Another server uses');
  // The open socket moves along with the folder, so its holder is still found under the new name.
  // The old path is then free, and taking it makes a new folder.
  renameSync(here, there);
  await expect(takeDataFolder(there)).rejects.toThrow('Another server uses');
  await takeDataFolder(here);
});

test('a killed server leaves its data folder free', async () => {
  const folder = newFolder();
  // The name must match the pattern of a door, or the claim would pass over the file.
  const door = join(folder, 'in-use-00000000');
  // SIGKILL leaves the process no chance to remove its socket, so the file stays behind with
  // nobody to answer.
  const program = `require('net').createServer().listen(${JSON.stringify(door)}, () => process.kill(process.pid, 'SIGKILL'))`;
  spawnSync(process.execPath, ['-e', program]);
  expect(readdirSync(folder)).toHaveLength(1);
  await takeDataFolder(folder);
  // Still one entry: the dead door has gone and the new claim's own has taken its place.
  expect(readdirSync(folder)).toHaveLength(1);
});

test('a full disk is told to who writes, and named in the window', async () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => error.mockRestore());
  const noSpace = Object.assign(new Error('database or disk is full'), { code: 'SQLITE_FULL' });
  // The request meets the database's error through the random source, without a database that is
  // really full.
  const random = () => {
    throw noSpace;
  };
  const { ask } = startServer({ dataFolder: newFolder(), random });
  expect(await ask('POST /auth/bootstrap', OWNER)).toMatchObject({
    status: 507,
    body: { message: expect.stringContaining('is full') },
  });
  expect(error).toHaveBeenCalledWith(expect.stringContaining('data-folder-'));
});

/** So many bytes are free on the disk until the test ends. */
function leave(bavail: number): void {
  // With blocks of one byte, bavail is itself the number of free bytes.
  const statfs = vi.spyOn(fs, 'statfsSync').mockReturnValue({ bavail, bsize: 1 } as fs.StatsFs);
  // Carries the replacement over to named imports of statfsSync, which would otherwise go on
  // calling the real one. The same is needed after restoring it.
  syncBuiltinESMExports();
  onTestFinished(() => {
    statfs.mockRestore();
    syncBuiltinESMExports();
  });
}

test('the last gigabyte of the disk is left to records and changes', async () => {
  const server = await startServerWithOwner({ dataFolder: newFolder() });
  const { api, scope, command, commit } = await openBarePhone(server, server.owner);
  const path = `/v1/load-development/profiles/${scope.rifleProjectileProfileId}/media/evidence/${scope.rifleId}/content`;
  // One byte short of the reserve, so the upload is refused with 507 while the commit below still
  // passes. At exactly 1,000,000,000 the upload gets past the check for room and fails on its
  // content with 422.
  leave(999_999_999);
  await expect(api(path, { method: 'POST', body: {} })).rejects.toMatchObject({ status: 507 });
  await commit(command('record_setup', {}));
  leave(1_000_000_000);
  await expect(api(path, { method: 'POST', body: {} })).rejects.toMatchObject({ status: 422 });
  await server.stop();
});

test('nobody takes the last gigabyte with changes alone', async () => {
  const dataFolder = newFolder();
  const first = await startServerWithOwner({ dataFolder });
  await openBarePhone(first, first.owner);
  await first.stop();
  const database = openDataFolder(dataFolder);
  // Swells what the first owner has stored to just over 100 million bytes, while no server is
  // running on the folder.
  database.run('UPDATE development_devices SET registration = CAST(zeroblob(100000001) AS TEXT)');
  database.close();

  const server = startServer({ dataFolder });
  const { body } = await server.ask('POST /invites', { email: 'friend@example.com' }, first.owner);
  const friend = await server.signIn('POST /auth/register', {
    ...OWNER,
    email: 'friend@example.com',
    inviteCode: body.code,
  });
  leave(999_999_999);
  // With the same space left, the owner who already holds that much is refused, and the friend who
  // holds little can go on.
  await expect(openBarePhone(server, first.owner)).rejects.toMatchObject({ status: 507 });
  const { command, commit } = await openBarePhone(server, friend);
  await commit(command('record_setup', {}));
  await server.stop();
});

test('who has signed in reads on while the disk is full', async () => {
  let time = 0;
  const database = nodeDatabases('').open(':memory:');
  const store = { database, now: () => time, random: randomBytes };
  const accounts = openAccounts(store, 1);
  const { id } = await accounts.create({ ...OWNER, displayName: 'Owner' }, 'owner', () => {});
  const token = openSessions(store).start(id);
  const run = () => {
    throw Object.assign(new Error('database or disk is full'), { code: 'SQLITE_FULL' });
  };
  // Two days on, the session is read through a database whose run fails as on a full disk. The
  // account must be found all the same.
  time = 2 * 24 * 60 * 60_000;
  const sessions = openSessions({ ...store, database: { ...database, run } });
  expect(sessions.accountOf(token)).toMatchObject({ id });
  database.close();
});
