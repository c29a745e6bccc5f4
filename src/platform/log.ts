/**
 * Hands warnings on to the console as they come, all parts unchanged.
 */
export interface Log {
  warn(...parts: unknown[]): void;
}

export const log: Log = { warn: (...parts) => console.warn(...parts) };
