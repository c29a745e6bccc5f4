import { remembered } from '../shared/remembered';
import { bareName } from '../shared/words';
import type { ComponentRecord, LoadProfile } from './record-types';

// A part may have several names: a nickname, until somebody reads its label.

/** All that a part was ever called, its present name first. */
export const namesOf = ({ name, names = [] }: Pick<ComponentRecord, 'name' | 'names'>): string[] => [
  ...new Set([name, ...names]),
];

/** The parts that somebody gave another name. */
export const renamedParts = remembered((parts: readonly ComponentRecord[]): readonly ComponentRecord[] =>
  parts.filter(({ names }) => names),
);

export const isAmong = (names: readonly string[], wanted: string): boolean =>
  names.some((name) => bareName(name) === bareName(wanted));

/** Whether a load's part was only renamed from one to the other. That stays true of the names, whatever the load is made of since. */
export const isOnePart = (
  { partNames = [] }: Partial<Pick<LoadProfile, 'partNames'>>,
  one: string,
  other: string,
): boolean => partNames.some((names) => isAmong(names, one) && isAmong(names, other));
