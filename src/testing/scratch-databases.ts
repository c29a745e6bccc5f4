import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import type { Databases } from '../platform/database';
import { nodeDatabases } from '../platform/database.node';

/** Real databases that end with the test which asks for them. */
export function scratchDatabases(): Databases {
  const folder = mkdtempSync(join(tmpdir(), 'tallowvane-test-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return nodeDatabases(folder);
}
