/*
 * Words the origin of a load's values: which kind of chronograph source a session has, with its
 * file where one is named, and how a value was applied.
 */
import { textOf } from '../../shared/stored-values';
import type { AppliedValue } from './applied-values';
import { type ChronographSession, type ChronographSource, toldSource } from './chronograph-session';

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
 * A map takes a key of any type and, unlike a plain object, finds nothing under inherited names
 * such as "constructor"; a miss becomes MANUAL CHRONOGRAPH in sessionLabel.
 */
const labelsBySource: ReadonlyMap<unknown, string> = new Map(Object.entries(SOURCE_LABELS));

export function sessionLabel(session: ChronographSession): string {
  const label = labelsBySource.get(toldSource(session)) ?? 'MANUAL CHRONOGRAPH';
  const file = textOf(session.fileName).trim();
  return file ? `${label} · ${file}` : label;
}

export function applyLabel({ legacy }: AppliedValue): string {
  return legacy ? 'Legacy explicit apply' : 'Explicit Apply audit';
}
