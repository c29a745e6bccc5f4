import { COLLECTIONS } from '../kinds/kinds';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';

/** Lists never change, and one without news stays the same object: so a number tells whether there are any. */
const numbers = new WeakMap<object, number>();
let given = 0;

function numberOf(list: object): number {
  const known = numbers.get(list);
  if (known !== undefined) return known;
  given += 1;
  numbers.set(list, given);
  return given;
}

/** Changes whenever there may be something to send or to read. */
export function loadDevelopmentProjectionSyncToken(snapshot: LoadDevelopmentSnapshot, cursor = 0): string {
  const position = Math.max(0, Math.trunc(cursor));
  return `${position}:${COLLECTIONS.map((name) => numberOf(snapshot[name])).join('.')}`;
}
