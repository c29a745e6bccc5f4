import type { LifecycleState, PersonalItemKind, PersonalItemRef } from '../../document/items/kinds';
import { CABINET_KINDS, type CabinetKind } from '../cabinet-kinds';
import { type CabinetItem, type CabinetSection, foundBy } from '../view-model';

import { STATE_ROWS } from './cabinet-states';

export interface CabinetFilter {
  state: LifecycleState;
  kind: PersonalItemKind | 'all';
  search: string;
}

/** One section of the list; also a kind without records has one, unless somebody searches them all. */
export interface ListedKind extends CabinetKind {
  data: readonly CabinetItem[];
}

export const itemKey = ({ kind, id }: PersonalItemRef): string => `${kind}:${id}`;

export function listCabinet(sections: readonly CabinetSection[], filter: CabinetFilter): ListedKind[] {
  const isFound = foundBy(filter.search);
  const isListed = (item: CabinetItem) => item.state === filter.state && isFound(item);
  const listed = CABINET_KINDS.filter(({ kind }) => filter.kind === 'all' || kind === filter.kind).map(
    (row) => ({
      ...row,
      data: (sections.find(({ kind }) => kind === row.kind)?.items ?? []).filter(isListed),
    }),
  );
  const isSearch = filter.kind === 'all' && filter.search.trim() !== '';
  return isSearch ? listed.filter(({ data }) => data.length > 0) : listed;
}

/** Where else something matches a search: who looks for a recalled lot must not take an empty list for the answer. */
export function foundElsewhere(sections: readonly CabinetSection[], filter: CabinetFilter): string {
  if (filter.search.trim() === '') return '';
  const countIn = (state: LifecycleState) =>
    listCabinet(sections, { ...filter, state }).flatMap(({ data }) => data).length;
  const places = STATE_ROWS.filter(({ state }) => state !== filter.state).flatMap(({ state, place }) => {
    const count = countIn(state);
    return count > 0 ? `${count} ${place}` : [];
  });
  if (places.length === 0) return '';
  return `${countIn(filter.state) > 0 ? 'Also found' : 'Found only'}: ${places.join(', ')}.`;
}

export type CabinetCounts = Record<
  LifecycleState,
  { all: number } & Partial<Record<PersonalItemKind, number>>
>;

/** How many records there are in each state, together and by kind. */
export function countCabinet(sections: readonly CabinetSection[]): CabinetCounts {
  const counts: CabinetCounts = { active: { all: 0 }, archived: { all: 0 }, trashed: { all: 0 } };
  for (const { kind, items } of sections) {
    for (const { state } of items) {
      counts[state].all += 1;
      counts[state][kind] = (counts[state][kind] ?? 0) + 1;
    }
  }
  return counts;
}
