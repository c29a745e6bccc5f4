// `npm run copy-data -- FOLDER`: copies the local server's data, also while the server runs.
import {
  closeSync,
  copyFileSync,
  cpSync,
  existsSync,
  lstatSync,
  mkdirSync,
  openSync,
  readSync,
  renameSync,
  rmSync,
} from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { fail } from './tools.mjs';

const { TALLOWVANE_DATA: data = join(homedir(), '.tallowvane'), INIT_CWD: calledIn = '.' } = process.env;
const LOG = 'tallowvane-server.db-wal';
const LOG_HEAD_BYTES = 32;

/** Another one with every log that the database begins. */
function logHead() {
  if (!existsSync(join(data, LOG))) return '';
  const log = openSync(join(data, LOG));
  const head = Buffer.alloc(LOG_HEAD_BYTES);
  readSync(log, head);
  closeSync(log);
  return head.toString('hex');
}

/**
 * The log is taken last: it holds all that the server wrote into the database meanwhile, so pages that were copied half
 * old, half new don't matter. False when a new log was begun, which no longer holds it.
 */
function copyTo(folder) {
  const before = logHead();
  rmSync(folder, { recursive: true, force: true });
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  cpSync(data, folder, { recursive: true, filter: (path) => !lstatSync(path).isSocket() });
  if (before) copyFileSync(join(data, LOG), join(folder, LOG));
  return logHead() === before;
}

if (!process.argv[2]) fail('Name a new folder for the copy: npm run copy-data -- FOLDER');
const copy = resolve(calledIn, process.argv[2]);
if (existsSync(copy)) fail(`${copy} is there already. Name a new folder.`);
if (!existsSync(data)) fail(`There is no data in ${data}. Name its folder in TALLOWVANE_DATA.`);

const unfinished = `${copy}.unfinished`;
try {
  while (!copyTo(unfinished)) console.log('The server has written much meanwhile. Copying again…');
  renameSync(unfinished, copy);
} catch (error) {
  rmSync(unfinished, { recursive: true, force: true });
  fail(`The data could not be copied: ${error.message}`);
}
console.log(`The data is copied to ${copy}.`);
