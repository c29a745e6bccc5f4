/*
 * Builds a new document by asking each part in the table for its empty value; the parts get the
 * same stamp that the document itself carries.
 */
import { nowIso } from '../shared/times';
import type { DocumentParts, LocalData } from './local-data';
import { PART_NAMES, partOf } from './parts';
import { SCHEMA_VERSION } from './schema';

/** The document of somebody who has entered nothing yet. */
export function createDefaultData(): LocalData {
  const updatedAt = nowIso();
  const parts = Object.fromEntries(PART_NAMES.map((name) => [name, partOf(name).empty(updatedAt)]));
  return {
    schemaVersion: SCHEMA_VERSION,
    updatedAt,
    pendingSync: false,
    ...(parts as unknown as DocumentParts),
  };
}
