/*
 * Checks how the server treats its notice file: a missing one stops the start, and a later change
 * shows in the next answer without a restart.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startServer, startServerWithOwner } from './testing';

test('the notice must be readable at the start, and holds while its file is written anew', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tallowvane-notice-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const noticeFile = join(folder, 'notice.json');
  // The folder is still empty, so there is no file to read.
  expect(() => startServer({ noticeFile })).toThrow('can’t be read as a notice');

  const publish = (version: string) =>
    writeFileSync(noticeFile, JSON.stringify({ version, title: 'Copyright', bodyText: 'Yours to use.' }));
  publish('1');
  const { ask, owner } = await startServerWithOwner({ noticeFile });
  const { body } = await ask('GET /auth/load-development-session', undefined, owner);
  const session = { Authorization: `Bearer ${body.accessToken}` };
  const versionNow = async () =>
    (await ask('GET /legal-access/current', undefined, session)).body.notice.version;

  const warned = vi.spyOn(console, 'warn').mockReturnValue();
  onTestFinished(() => warned.mockRestore());
  // The text is cut off in the middle, as a reader may find it during a write. The last good
  // notice must stay in force, with one warning.
  writeFileSync(noticeFile, '{"version":');
  expect(await versionNow()).toBe('1');
  expect(warned).toHaveBeenCalledOnce();
  publish('2');
  expect(await versionNow()).toBe('2');
});
