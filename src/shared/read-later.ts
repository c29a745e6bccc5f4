import type { Steps } from './in-turns';
import { membersOf } from './stored-values';

// A long list that the first screen doesn't ask for is read behind it. Whoever looks into it before gets what it holds at
// once: nobody can take it for a shorter one, and nobody has to know of it.

/** Neighbours in such a list. */
export interface ReadLater {
  length: number;
  /** Fails where they are damaged. */
  read(): readonly unknown[];
}

const unread = new WeakMap<object, number>();

/** Whether looking into the list would take long. */
export const isReadLater = (list: unknown): boolean => unread.has(list as object);

export function listReadLater(stretches: readonly ReadLater[]): unknown[] {
  const list: unknown[] = [];
  const shown = { configurable: true, enumerable: true };
  for (const { length, read } of stretches) {
    const start = list.length;
    const fill = () => {
      const entries = read();
      if (entries.length !== length) throw new Error('A part of the stored record is damaged.');
      for (const [i, value] of entries.entries()) {
        Object.defineProperty(list, start + i, { ...shown, value, writable: true });
      }
      const left = unread.get(list)! - 1;
      if (left > 0) unread.set(list, left);
      else unread.delete(list);
    };
    for (let i = start; i < start + length; i += 1) {
      Object.defineProperty(list, i, {
        ...shown,
        get() {
          fill();
          return list[i];
        },
      });
    }
  }
  unread.set(list, stretches.length);
  return list;
}

/** Reads what is left of such lists among the members, a little at a time. */
export function* readRest(members: unknown): Steps<void> {
  for (const list of Object.values(membersOf(members))) {
    if (isReadLater(list)) for (const _ of list as unknown[]) yield;
  }
}
