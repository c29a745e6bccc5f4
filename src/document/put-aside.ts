import { checksum } from '../shared/checksum';
import type { Steps } from '../shared/in-turns';
import { preferStored } from '../shared/prefer-stored';
import { listOf, membersOf, type Stored, textOf } from '../shared/stored-values';
import { COLLECTION_OF_KIND, type PersonalRecord, personalItemKinds } from './items/kinds';
import { readableTombstones } from './items/tombstones';
import { copyOf } from './join/keep-both';
import { idIn, ownIdOf, type UnreadableRecord, unreadableRecord } from './join/unreadable';
import type { LocalData } from './local-data';
import { PART_NAMES, partOf } from './parts';

const DELETIONS = 'personalItemTombstones';

/** A document that was refused, with what breaks the rules put beside the rest. */
export function* withUnreadableAside(document: Stored, accountId: string): Steps<Stored> {
  const { tombstones, unreadable } = readableTombstones(document.personalItemTombstones, accountId);
  const aside = unreadable.map((value) => unreadableRecord(DELETIONS, value));
  const sound: Record<string, unknown> = { personalItemTombstones: tombstones };
  for (const name of PART_NAMES) {
    const { readable } = partOf(name);
    if (!readable) continue;
    const part = yield* readable(document[name]);
    aside.push(...part.unreadable);
    sound[name] = part.value;
  }
  for (const kind of personalItemKinds()) {
    const collection = COLLECTION_OF_KIND[kind];
    sound[collection] = withOwnIds(listOf(document[collection]));
  }
  return { ...document, ...sound, unreadable: [...listOf(document.unreadable), ...aside] };
}

/** Of two records with one id, the later one becomes a copy, which the user can compare and throw away. */
function withOwnIds(items: readonly unknown[]): unknown[] {
  const known = new Map<string, string>();
  return items.flatMap((item) => {
    const id = textOf(membersOf(item).id).trim();
    if (!id) return [item];
    const said = JSON.stringify(item);
    const copy = known.has(id) ? copyOf(item as PersonalRecord, checksum(said)) : null;
    if (copy && [id, copy.id].some((other) => known.get(other) === said)) return [];
    known.set(copy?.id ?? id, said);
    return [copy ?? item];
  });
}

/** Everything in the document that is only ever added, deletions too. */
export const historyIds = (document: LocalData): ReadonlySet<string> =>
  new Set([
    ...PART_NAMES.flatMap((name) => [...(partOf(name).recordIds?.(document[name]) ?? [])]),
    ...(document.personalItemTombstones ?? []).map(({ idHash }) => idIn(DELETIONS, idHash)),
  ]);

/** What is still unreadable: of the rest, the document holds a sound copy by now. */
export function stillUnreadable(document: LocalData): UnreadableRecord[] {
  const { unreadable } = document;
  if (unreadable.length === 0) return unreadable;
  const sound = historyIds(document);
  return preferStored(
    unreadable,
    unreadable.filter((record) => !sound.has(ownIdOf(record))),
  );
}
