import { atOnce } from '../shared/in-turns';
import { longJson } from '../shared/long-json';
import { newEntries } from './join/new-entries';
import type { LocalData } from './local-data';
import { PART_NAMES, partOf } from './parts';

/** The members of a document that are others than when it was opened, each of them whole. */
export function changedSince(opened: LocalData, entered: LocalData): Partial<LocalData> {
  const isChanged = ([name, value]: [string, unknown]) => value !== opened[name as keyof LocalData];
  return Object.fromEntries(Object.entries(entered).filter(isChanged));
}

/**
 * What an empty document can go on with when the opened one turns out to be damaged: of lists only the new entries, of a
 * history all that stands without the damaged records.
 */
export function addedSince(opened: LocalData, entered: LocalData): Partial<LocalData> {
  const changed = PART_NAMES.filter((name) => entered[name] !== opened[name]);
  return Object.fromEntries(
    changed.map((name) => {
      const [before, now] = [opened[name], entered[name]];
      const added = Array.isArray(before) ? [...newEntries(now, before)].flat() : now;
      // The history's register looks into the damaged lists; as text, it only mentions them.
      const written = JSON.parse(longJson(added));
      const { readable } = partOf(name);
      return [name, readable ? atOnce(readable(written)).value : written];
    }),
  );
}
