import type { Collection, LoadDevelopmentSnapshot, RecordIn } from '../model/records/snapshot';
import type { Find } from './kind';
import { keyOf, type NamedReference, valueAt } from './record-members';

/** The records of each list by their ids. A list never changes, and most stay from one snapshot to the next. */
const indexes = new WeakMap<readonly RecordIn<Collection>[], ReadonlyMap<string, RecordIn<Collection>>>();

function indexOf(name: Collection, records: readonly RecordIn<Collection>[]) {
  const known = indexes.get(records);
  if (known) return known;
  const index = new Map(records.map((record) => [keyOf(name, record), record]));
  indexes.set(records, index);
  return index;
}

export const findIn =
  (snapshot: LoadDevelopmentSnapshot): Find =>
  <Name extends Collection>(name: Name, id: string | null) =>
    indexOf(name, snapshot[name]).get(id ?? '') as RecordIn<Name> | undefined;

/** Whether the other record is there, and both say alike where they belong. */
export function isReferenceMet(
  record: object,
  { path, to, common, isOptional }: NamedReference,
  find: Find,
): boolean {
  // One that says nothing at all isn't whole.
  if (isOptional && (record as Record<string, unknown>)[path] === null) return true;
  const target = find(to, valueAt(record, path) as string);
  // A plan is its own plan.
  const named = { planId: valueAt(record, 'id'), ...record };
  return target !== undefined && common.every((member) => valueAt(target, member) === valueAt(named, member));
}
