/*
 * Words the labels that tell where a load's value comes from: a chronograph session or an apply.
 */
import { textOf } from '../shared/stored-values';
import type { AppliedValue } from './applied-values';
import type { ChronographSession, ChronographSource } from './chronograph-session';

/** Where a value of a load comes from, as its badge tells it. */
export interface LoadValueProvenance {
  badge: string;
  detail: string;
}

export const USER_ENTERED = 'USER ENTERED · EDITABLE';

const SOURCE_LABELS: Readonly<Record<ChronographSource, string>> = {
  labradar: 'LABRADAR',
  garmin: 'GARMIN SHOTVIEW',
  csv: 'CSV IMPORT',
};
/**
 * Keys are unknown so that any stored source can be looked up; "manual", a missing one or a
 * strange one finds nothing and gets the fallback.
 */
const labelsBySource: ReadonlyMap<unknown, string> = new Map(Object.entries(SOURCE_LABELS));

export function sessionLabel({ source, fileName }: ChronographSession): string {
  const label = labelsBySource.get(source) ?? 'MANUAL CHRONOGRAPH';
  const file = textOf(fileName).trim();
  // A "garmin" session with the file "a.csv" gives "GARMIN SHOTVIEW · a.csv"; a blank name leaves
  // no separator.
  return file ? `${label} · ${file}` : label;
}

export function applyLabel({ legacy }: AppliedValue): string {
  return legacy ? 'Legacy explicit apply' : 'Explicit Apply audit';
}
