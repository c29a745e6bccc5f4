/** Stands for what was not measured. */
export const NONE = '—';

export const decimals = (value: number | null | undefined, places: number): string =>
  Number.isFinite(value) ? value!.toFixed(places) : NONE;

/** Enough of a digest to compare it by eye. */
export const shortHash = (hash: string | null | undefined): string =>
  hash ? `${hash.slice(0, 12)}…${hash.slice(-8)}` : NONE;
