import { errorText } from '../../../shared/error-text';
import { isRecord, type Stored } from '../../../shared/stored-values';

/** The sound record that a stored value gives, or why there is none. */
export type Restored<Item> = { item: Item } | { reason: string };

/**
 * Restores each stored record only once, and knows what it has restored: so no record costs anything while the user
 * types. The answer holds for the same `context` only.
 */
export function restoring<Item extends object, Context = undefined>(
  restore: (stored: Stored, context: Context | undefined) => Item,
) {
  const known = new WeakMap<object, { context: Context | undefined; restored: Restored<Item> }>();
  return (stored: unknown, context?: Context): Restored<Item> => {
    if (!isRecord(stored)) return { reason: 'Record must be an object.' };
    const earlier = known.get(stored);
    if (earlier && earlier.context === context) return earlier.restored;
    const restored = attempt(() => restore(stored, context));
    known.set(stored, { context, restored });
    if ('item' in restored) known.set(restored.item, { context, restored });
    return restored;
  };
}

function attempt<Item>(restore: () => Item): Restored<Item> {
  try {
    return { item: restore() };
  } catch (error) {
    return { reason: errorText(error, 'The stored record is malformed.') };
  }
}
