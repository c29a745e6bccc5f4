/** Rounds with halves going up, toward positive infinity: -0.25 to one decimal is -0.2. */
export function roundTo(value: number, decimals: number): number {
  const scale = 10 ** decimals;
  return Math.round(value * scale) / scale;
}

/** The same for what was calculated: a mean of 2700.05 that became 2700.0499999999997 still goes up. */
export function roundCalculated(value: number, decimals: number): number {
  const scale = 10 ** decimals;
  return Math.round(roundTo(value * scale, 6)) / scale;
}

/** A measured value with all its decimals, never "-0.0", for whoever reads it: `toFixed` alone makes 846.0 of 846.05, and 812.4 of 812.35. */
export const fixedText = (value: number, decimals: number): string =>
  (roundCalculated(value, decimals) + 0).toFixed(decimals);

/** Whether a number is the one that somebody wrote, as finely as they did: 55.1996 is their 55.2. */
export function isAsWritten(written: number, exact: number): boolean {
  const decimals = /\.(\d+)$/.exec(String(written))?.[1]?.length ?? 0;
  return roundCalculated(exact, decimals) === written;
}

/** What is converted from another unit, where more would be too much. */
export function roundDown(value: number, decimals: number): number {
  const scale = 10 ** decimals;
  return Math.floor(roundTo(value * scale, 3)) / scale;
}

/** The middle value, or the mean of the two middle ones; 0 for an empty list. */
export function median(values: readonly number[]): number {
  const sorted = [...values].sort((a, b) => a - b);
  const upper = sorted[sorted.length >> 1] ?? 0;
  if (sorted.length % 2 === 1) return upper;
  return (upper + (sorted[(sorted.length >> 1) - 1] ?? 0)) / 2;
}

export type SpeedClass = 'Subsonic' | 'Transonic' | 'Supersonic' | 'Hypersonic';

export function classifySpeed(mach: number): SpeedClass {
  if (mach < 0.8) return 'Subsonic';
  if (mach < 1.2) return 'Transonic';
  return mach < 5 ? 'Supersonic' : 'Hypersonic';
}

const TYPED_NUMBER = /^[+-]?(?:\d+(?:[.,]\d*)?|[.,]\d+)$/;

/** Digits with a decimal point or comma, and nothing else: "1 200" is none, which `readTypedNumber` would take for 1200. */
export function readNumber(typed: string): number | null {
  const text = typed.trim();
  if (!TYPED_NUMBER.test(text)) return null;
  const value = Number(text.replace(',', '.'));
  return Number.isFinite(value) ? value : null;
}

/** The number in a form field whose blank counts as 0; the fallback when the field holds no number. */
export function numberValue(value: unknown, fallback = 0): number {
  const number = Number(String(value).replace(',', '.'));
  return Number.isFinite(number) ? number : fallback;
}
