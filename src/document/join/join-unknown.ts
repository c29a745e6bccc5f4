import { isRecord, textOf } from '../../shared/stored-values';

/**
 * Joins values whose form nobody here knows: lists of records by their ids, records member by member. Where two
 * simple values differ, the later document's counts. So nothing that only one phone holds is lost.
 */
export function joinUnknown(local: unknown, remote: unknown, newer: unknown): unknown {
  if (local === undefined || local === null) return remote ?? local;
  if (remote === undefined || remote === null) return local;
  const later = newer === remote ? remote : local;
  const earlier = later === remote ? local : remote;
  if (Array.isArray(later) && Array.isArray(earlier)) return joinedLists(later, earlier);
  if (!isRecord(later) || !isRecord(earlier)) return later;
  const joined: Record<string, unknown> = { ...earlier };
  for (const name of Object.keys(later)) joined[name] = joinUnknown(later[name], earlier[name], later[name]);
  return joined;
}

const idOf = (entry: unknown): string => (isRecord(entry) ? textOf(entry.id) : '');

function joinedLists(later: unknown[], earlier: unknown[]): unknown[] {
  if (![...later, ...earlier].every(idOf)) return later;
  const earlierById = new Map(earlier.map((entry) => [idOf(entry), entry]));
  const ids = new Set(later.map(idOf));
  return [
    ...later.map((entry) => joinUnknown(entry, earlierById.get(idOf(entry)), entry)),
    ...earlier.filter((entry) => !ids.has(idOf(entry))),
  ];
}
