import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';

const PREFIX = 'tallowvane-run-';

/**
 * One folder for all that a run of tests leaves on the disk. Its workers are killed when they have done their part, and
 * a killed process clears nothing away: a few days of runs filled the disk. Each project calls this; the first one
 * opens it. Its path stays short, because Chromium makes sockets in it, whose paths are limited.
 */
export default function openScratchFolder() {
  if (basename(tmpdir()).startsWith(PREFIX)) return;
  const folder = mkdtempSync(join(tmpdir(), PREFIX));
  for (const name of ['TMPDIR', 'TEMP', 'TMP']) process.env[name] = folder;
  return () => rmSync(folder, { recursive: true, force: true });
}
