import { spawnSync } from 'node:child_process';
import { mkdtempSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { takeDataFolder } from './data-folder';
import { OWNER, startServer } from './testing';

function newFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'data-folder-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return folder;
}

test('a data folder belongs to one server at a time, whatever each of them calls it', async () => {
  const folder = newFolder();
  const [here, there] = [join(folder, 'here'), join(folder, 'there'.repeat(30))];
  await takeDataFolder(here);
  await expect(takeDataFolder(here)).rejects.toThrow('Another server uses');
  renameSync(here, there);
  await expect(takeDataFolder(there)).rejects.toThrow('Another server uses');
  await takeDataFolder(here);
});

test('a killed server leaves its data folder free', async () => {
  const folder = newFolder();
  const door = join(folder, 'in-use-00000000');
  const program = `require('net').createServer().listen(${JSON.stringify(door)}, () => process.kill(process.pid, 'SIGKILL'))`;
  spawnSync(process.execPath, ['-e', program]);
  expect(readdirSync(folder)).toHaveLength(1);
  await takeDataFolder(folder);
  expect(readdirSync(folder)).toHaveLength(1);
});

test('a full disk is told to who writes, and named in the window', async () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => error.mockRestore());
  const noSpace = Object.assign(new Error('database or disk is full'), { code: 'SQLITE_FULL' });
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
