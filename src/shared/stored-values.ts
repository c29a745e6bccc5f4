/** A stored member is "set" when it is neither absent nor null; 0, false and the empty text are set. */
export function firstSet(...values: unknown[]): unknown {
  for (const value of values) if (value !== undefined && value !== null) return value;
  return undefined;
}

/** The members of a record as some release stored them, or as a server sent them. */
export type Stored = Readonly<Record<string, unknown>>;

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** What a value holds by name; nothing when it is no record. */
export const membersOf = (value: unknown): Stored => (isRecord(value) ? value : {});

export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

/** The value as text; the empty text when it is not set. What is stored where a text belongs stays readable. */
export function textOf(value: unknown): string {
  if (typeof value === 'string') return value;
  if (value === undefined || value === null) return '';
  if (Array.isArray(value)) return value.map(textOf).join();
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}

const DECIMAL_NUMBER = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i;

/** The finite number a stored value gives, also when it was stored as text; null when it gives none. */
export function numberOrNull(value: unknown): number | null {
  const number = typeof value === 'number' ? value : convertedNumber(value);
  return Number.isFinite(number) ? number : null;
}

function convertedNumber(value: unknown): number {
  if (typeof value === 'boolean') return Number(value);
  if (typeof value !== 'string') return Number.NaN;
  const text = value.trim();
  return DECIMAL_NUMBER.test(text) ? Number(text) : Number.NaN;
}

export function numberOr<Fallback>(value: unknown, fallback: Fallback): number | Fallback {
  return numberOrNull(value) ?? fallback;
}

/**
 * The stored members over the defaults. One of another kind than its default counts as missing; a number may have been
 * stored as text, and null stands for a text that isn't set yet.
 */
export function overDefaults<Members extends object>(stored: object, defaults: Members): Members {
  const members = Object.entries(defaults).map(([name, standard]) => {
    const value = (stored as Record<string, unknown>)[name];
    if (typeof standard === 'number') return [name, numberOr(value, standard)];
    return [name, typeof value === typeof (standard ?? '') ? value : standard];
  });
  return { ...stored, ...Object.fromEntries(members) };
}
