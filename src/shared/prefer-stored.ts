import { listOf } from './stored-values';

/**
 * The stored record or list itself when the repaired one says the same: what didn't change keeps its identity,
 * and whoever remembers things about it needn't look again. A member without a value counts as absent.
 */
export function preferStored<T extends object>(stored: unknown, repaired: T): T {
  if (typeof stored !== 'object' || stored === null) return repaired;
  const isList = Array.isArray(repaired);
  if (isList !== Array.isArray(stored)) return repaired;
  const isSame = isList ? haveSameEntries(stored as unknown[], repaired) : haveSameMembers(stored, repaired);
  return isSame ? (stored as T) : repaired;
}

function haveSameEntries(a: readonly unknown[], b: readonly unknown[]): boolean {
  if (a.length !== b.length) return false;
  for (let i = 0; i < a.length; i += 1) if (!Object.is(a[i], b[i])) return false;
  return true;
}

function haveSameMembers(a: object, b: object): boolean {
  const left = a as Record<string, unknown>;
  const right = b as Record<string, unknown>;
  let difference = 0;
  for (const name of Object.keys(right)) {
    if (!Object.is(left[name], right[name])) return false;
    if (right[name] !== undefined) difference += 1;
  }
  for (const name of Object.keys(left)) if (left[name] !== undefined) difference -= 1;
  return difference === 0;
}

/** The sound entries of a stored list: the very list where all of them are. */
export const soundEntries = <Entry>(stored: unknown, isSound: (entry: unknown) => entry is Entry): Entry[] =>
  preferStored(stored, listOf(stored).filter(isSound));
