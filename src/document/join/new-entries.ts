import { listOf } from '../../shared/stored-values';

const ONCE = 50;

/** What a list that has just arrived holds beside the entries known already, a few at a time. */
export function* newEntries(list: unknown, held: readonly unknown[]): Generator<unknown[]> {
  const known = new Set(held);
  const strangers = listOf(list).filter((entry) => !known.has(entry));
  for (let i = 0; i < strangers.length; i += ONCE) yield strangers.slice(i, i + ONCE);
}
