import { createStore } from 'zustand/vanilla';
import { type AllUnits, onTargetText } from '../../shared/units';
import type { LoadProfile } from '../record-types';

/** The group that a load was chosen by, where it was corrected since. Of several groups, both are their mean. */
export interface RetoldGroup {
  thenMm: number;
  /** Null where none of them counts any more. */
  nowMm: number | null;
  groups: number;
}

/** Load development tells them; by the load's id. */
export const createRetoldGroups = () =>
  createStore<{ byLoad: ReadonlyMap<string, RetoldGroup> }>(() => ({ byLoad: new Map() }));

export function retoldGroupText(
  { name }: Pick<LoadProfile, 'name'>,
  { thenMm, nowMm, groups }: RetoldGroup,
  units: AllUnits,
): string {
  const isOne = groups === 1;
  const then = isOne
    ? `a group of ${onTargetText(thenMm, units)}`
    : `groups of ${onTargetText(thenMm, units)} on average`;
  const now =
    nowMm === null
      ? `${isOne ? 'counts' : 'count'} no more`
      : `${isOne ? 'is' : 'are'} ${onTargetText(nowMm, units)} by now`;
  return `“${name}” was chosen by ${then}, which ${now}.`;
}
