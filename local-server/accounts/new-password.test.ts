/*
 * Resets a password in the data folder between two runs of a server. The first run makes an owner
 * and a member and stops, the reset then works on the database directly, and a second server on
 * the same folder shows what became of passwords and sessions.
 */
import { randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { openDataFolder } from '../data-folder';
import { OWNER, startServer, startServerWithOwner } from '../testing';
import { giveNewPassword } from './new-password';

test("a new password from the server's own machine lets its owner in, and nobody who was signed in", async () => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'new-password-'));
  onTestFinished(() => rmSync(dataFolder, { recursive: true }));
  const before = await startServerWithOwner({ dataFolder });
  const friend = await before.addMember('friend@example.com');
  await before.stop();

  const database = openDataFolder(dataFolder);
  // The cost of 1 makes for a quick hash, with N = 2 ** 1. It is stored beside the hash, so the
  // second server can check the password whatever its own cost is.
  const give = (email: string) => giveNewPassword({ database, now: Date.now, random: randomBytes }, email, 1);
  // Who has changed an address with a slip finds it here: the app promises so.
  await expect(give('nobody@example.com')).rejects.toThrow(/has the address nobody@.*friend@example\.com/);
  const password = await give(' Owner@Example.com ');
  database.close();

  const { ask, stop } = startServer({ dataFolder });
  const statusOf = async (request: string, body?: object, headers?: Record<string, string>) =>
    (await ask(request, body, headers)).status;
  expect(await statusOf('POST /auth/login', OWNER)).toBe(401);
  expect(await statusOf('POST /auth/login', { ...OWNER, password })).toBe(200);
  expect(await statusOf('GET /me', undefined, before.owner)).toBe(401);
  // The reset deletes sessions by account, so the friend's outlives both it and the restart.
  expect(await statusOf('GET /me', undefined, friend)).toBe(200);
  await stop();
});
