import { existsSync, mkdirSync, realpathSync, rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openAlone, undoHalfWritten } from '../src/platform/database.node';
import { sha256Text } from '../src/shared/sha256';

const databaseIn = (folder: string) => join(folder, 'tallowvane-server.db');

/**
 * Where one process can listen for a folder. The system frees it with the process, whatever ended that; a note of
 * the process's number would name another one after a restart.
 */
function meetingPoint(folder: string): string {
  const name = `tallowvane-${sha256Text(realpathSync(folder)).slice(0, 16)}`;
  if (process.platform === 'linux') return `\0${name}`;
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`;
  return join(tmpdir(), name);
}

const isAnswered = (address: string) =>
  new Promise<boolean>((resolve) => {
    const visit = connect(address, () => {
      visit.destroy();
      resolve(true);
    }).on('error', () => resolve(false));
  });

const answer = (address: string) =>
  new Promise<void>((resolve, reject) => {
    createServer().on('error', reject).listen(address, resolve).unref();
  });

/** Makes sure that this process alone uses the folder, and mends what a killed one has left in it. */
export async function takeDataFolder(folder: string): Promise<void> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const address = meetingPoint(folder);
  if (await isAnswered(address)) {
    throw new Error(`Another server uses ${folder}. Stop it, or name another folder in TALLOWVANE_DATA.`);
  }
  // On a Mac the address is a file, which outlives its process.
  if (existsSync(address)) rmSync(address);
  await answer(address);
  await undoHalfWritten(databaseIn(folder));
}

export function openDataFolder(folder: string) {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  return openAlone(databaseIn(folder));
}
