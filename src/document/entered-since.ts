import { newEntries } from './join/new-entries';
import type { LocalData } from './local-data';
import { PART_NAMES } from './parts';

/** The lists of `current` with what `entered` holds beyond `opened`; null when that is nothing. */
export function withEnteredSince(
  current: LocalData,
  opened: LocalData,
  entered: LocalData,
): LocalData | null {
  const lists = PART_NAMES.flatMap((name) => {
    const [before, own] = [opened[name], current[name]];
    if (!Array.isArray(before) || !Array.isArray(own)) return [];
    const added = [...newEntries(entered[name], before)].flat();
    return added.length > 0 ? [[name, [...added, ...own]]] : [];
  });
  return lists.length > 0 ? { ...current, ...Object.fromEntries(lists) } : null;
}
