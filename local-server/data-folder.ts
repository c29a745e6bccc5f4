import { randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, realpathSync, rmSync, statfsSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { openAlone, undoHalfWritten } from '../src/platform/database.node';
import { sha256Text } from '../src/shared/sha256';

/** The folder that the owner named, else the usual one. */
export const { TALLOWVANE_DATA: DATA_FOLDER = join(homedir(), '.tallowvane') } = process.env;

const databaseIn = (folder: string) => join(folder, 'tallowvane-server.db');

export const hasData = (folder: string): boolean => existsSync(databaseIn(folder));

const isAnswered = (address: string) =>
  new Promise<boolean>((resolve) => {
    const visit = connect(address, () => {
      visit.destroy();
      resolve(true);
    }).on('error', () => resolve(false));
  });

/** The system ends it with the process, whatever ended that; a note of the process's number would name another one. */
const answer = (address: string) =>
  new Promise<Server>((resolve, reject) => {
    const server = createServer();
    server
      .on('error', reject)
      .listen(address, () => resolve(server))
      .unref();
  });

const DOOR = /^in-use-[0-9a-f]{8}$/;

/**
 * Listens in the folder itself, where servers in other containers see it too. Each has a door of its own, and opens it
 * before it looks for others: two that start at once can't miss each other.
 */
async function isTakenInside(folder: string): Promise<boolean> {
  const own = `in-use-${randomBytes(4).toString('hex')}`;
  // An address has room for some hundred characters only, however long the way to the folder is.
  const before = process.cwd();
  process.chdir(folder);
  try {
    const server = await answer(own);
    for (const name of readdirSync('.')) {
      if (name === own || !DOOR.test(name)) continue;
      if (await isAnswered(name)) {
        server.close();
        return true;
      }
      rmSync(name, { force: true }); // a killed process has left it
    }
    return false;
  } finally {
    process.chdir(before);
  }
}

/** Windows and many network drives have no doors inside a folder: there at least this machine's servers meet. */
async function isTakenHere(folder: string): Promise<boolean> {
  const name = `tallowvane-${sha256Text(realpathSync(folder)).slice(0, 16)}`;
  const addresses: Partial<Record<NodeJS.Platform, string>> = {
    linux: `\0${name}`,
    win32: `\\\\.\\pipe\\${name}`,
  };
  const address = addresses[process.platform] ?? join(tmpdir(), name);
  if (await isAnswered(address)) return true;
  // On a Mac the address is a file, which outlives its process.
  if (existsSync(address)) rmSync(address);
  await answer(address);
  return false;
}

/** Makes sure that this process alone uses the folder, and mends what a killed one has left in it. */
export async function takeDataFolder(folder: string): Promise<void> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  if (await isTakenInside(folder).catch(() => isTakenHere(folder))) {
    throw new Error(`Another server uses ${folder}. Stop it, or name another folder in TALLOWVANE_DATA.`);
  }
  await undoHalfWritten(databaseIn(folder));
}

export function openDataFolder(folder: string) {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  return openAlone(databaseIn(folder));
}

/** Less than one large record needs. */
const FULL_BYTES = 100_000_000;

/** What friends' photos leave to the records. */
const RESERVED_BYTES = 1_000_000_000;

function hasRoom(folder: string, bytes: number): boolean {
  if (!existsSync(folder)) return true;
  const { bavail, bsize } = statfsSync(folder);
  return bavail * bsize >= bytes;
}

export const hasRoomForFiles = (folder: string): boolean => hasRoom(folder, RESERVED_BYTES);

/** Says which disk is full, if that is what went wrong. */
export function fullDisk(error: unknown, dataFolder: string): string | null {
  const { code, path = tmpdir() } = error as NodeJS.ErrnoException;
  // The database's engine may say only that it couldn't write.
  const isOfData = code === 'SQLITE_FULL' || (code === 'SQLITE_IOERR' && !hasRoom(dataFolder, FULL_BYTES));
  if (!isOfData && code !== 'ENOSPC') return null;
  return `The disk that holds ${isOfData ? dataFolder : path} is full. Make room on it.`;
}
