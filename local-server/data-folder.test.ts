import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { takeDataFolder } from './data-folder';

test('a data folder belongs to one server at a time', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'data-folder-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  await takeDataFolder(folder);
  await expect(takeDataFolder(folder)).rejects.toThrow('Another server uses');
  await takeDataFolder(join(folder, 'another'));
});
