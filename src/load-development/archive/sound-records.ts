import { COLLECTIONS } from '../kinds/kinds';
import { damageText, isWhole, keyOf, valueAt } from '../kinds/record-members';
import type { Collection, LoadDevelopmentSnapshot, RecordIn } from '../model/records/snapshot';

/** The plan of a record; what belongs to none stands for itself. */
const unitOf = (name: Collection, record: RecordIn<Collection>): unknown =>
  valueAt(record, 'planId') ?? valueAt(record, 'provenance.planId') ?? keyOf(name, record);

/**
 * What of an archive can be shown, and a sentence for each plan that can't. The records of a plan need each other: a damaged
 * one keeps them all in the archive.
 */
export function soundRecords(archived: LoadDevelopmentSnapshot): {
  snapshot: LoadDevelopmentSnapshot;
  putAside: string[];
} {
  const damaged = new Set(
    COLLECTIONS.flatMap((name) =>
      archived[name].filter((record) => !isWhole(name, record)).map((record) => unitOf(name, record)),
    ),
  );
  if (damaged.size === 0) return { snapshot: archived, putAside: [] };
  const lists = COLLECTIONS.map((name) => [
    name,
    archived[name].filter((record) => !damaged.has(unitOf(name, record))),
  ]);
  const putAside = COLLECTIONS.flatMap((name) =>
    archived[name]
      .filter((record) => damaged.has(keyOf(name, record)))
      .map((record) => damageText(name, record, 'in the archive')),
  );
  return { snapshot: Object.fromEntries(lists), putAside };
}
