/*
 * Runs the copy script as a process of its own while a server has the source folder in use, then
 * starts a second server on the copy. The owner's login there shows that the account came across.
 */
import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { root } from '../scripts/tools.mjs';
import { OWNER, startServer, startServerWithOwner } from './testing';

test('the copy of a running server’s data serves what it had confirmed, and no copy is written over', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'copy-data-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const [data, copy] = [join(folder, 'data'), join(folder, 'copy')];
  // Both runs use the same target, so the second differs only in finding the first one's copy
  // there, and must exit with 1.
  const copyData = () =>
    spawnSync(process.execPath, [join(root, 'scripts/copy-data.mjs'), copy], {
      env: { ...process.env, TALLOWVANE_DATA: data },
      encoding: 'utf8',
    });
  await startServerWithOwner({ dataFolder: data });
  expect(copyData()).toMatchObject({ status: 0, stderr: '' });
  expect(await startServer({ dataFolder: copy }).ask('POST /auth/login', OWNER)).toMatchObject({
    status: 200,
  });
  expect(copyData()).toMatchObject({ status: 1, stderr: expect.stringContaining('is there already') });
});
