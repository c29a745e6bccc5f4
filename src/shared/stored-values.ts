/** A stored member is "set" when it is neither absent nor null; 0, false and the empty text are set. */
export function firstSet(...values: unknown[]): unknown {
  for (const value of values) if (value !== undefined && value !== null) return value;
  return undefined;
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** What a value holds by name; nothing when it is no record. */
export const membersOf = (value: unknown): Readonly<Record<string, unknown>> =>
  isRecord(value) ? value : {};

export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

/** The value as text; the empty text when it is not set. An object is none, and a list says what its entries say. */
export function textOf(value: unknown): string {
  if (typeof value === 'string') return value;
  if (value === undefined || value === null) return '';
  if (typeof value === 'object') return Array.isArray(value) ? value.map(textOf).join() : '';
  return String(value);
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
