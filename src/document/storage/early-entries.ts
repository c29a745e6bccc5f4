import type { Steps } from '../../shared/in-turns';
import { longJson, readLongJson } from '../../shared/long-json';
import { isReadLater } from '../../shared/read-later';
import { isRecord, membersOf } from '../../shared/stored-values';
import { changedSince } from '../entered-since';
import type { LocalData } from '../local-data';
import { normalizePersonalItemData } from '../normalize';

// A record of years takes a phone seconds to prove, and nothing is written over it before. What is entered meanwhile lies
// beside it until the first save: the app may be gone by then.

/** What somebody has entered since the record was opened. */
export function earlyEntries(opened: LocalData, entered: LocalData): string {
  return longJson({ since: opened.updatedAt, entered: changedSince(opened, entered) });
}

function withEntered(record: LocalData, early: unknown): LocalData {
  const { since, entered } = membersOf(early);
  // An older release may have gone on with the record since.
  if (since !== record.updatedAt || !isRecord(entered)) return record;
  // Nobody proves these parts later. Those that the record keeps still are.
  return normalizePersonalItemData({ ...record, ...entered });
}

/**
 * The record with what was entered before the app ended; the record itself when that can't be read. What is the same in both
 * stays the record's own: it needn't be proven twice.
 */
export function* withEarlyEntries(record: LocalData, text: string): Steps<LocalData> {
  const own = Object.fromEntries(Object.entries(record).filter(([, part]) => !isReadLater(part)));
  for (const held of [[{ entered: own }], []]) {
    try {
      return withEntered(record, yield* readLongJson(text, held));
    } catch {
      // The record's own may lean on a list that is yet to be read, and can't be. What was entered stands without it.
    }
  }
  return record;
}
