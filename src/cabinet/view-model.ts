import { listedItems } from '../document/items/items';
import {
  type LifecycleState,
  type PersonalItemKind,
  type PersonalItemRef,
  type PersonalRecord,
  personalItemLabel,
} from '../document/items/kinds';
import { lifecycleOf } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import { activeLoad, activeRifle } from '../records/active-pair';
import type { LoadProfile, RifleProfile } from '../records/record-types';
import { firstText } from '../shared/first-text';
import { membersOf, textOf } from '../shared/stored-values';
import { compareText } from '../shared/text-order';
import { CABINET_KINDS } from './cabinet-kinds';
import { countDependencies } from './dependencies';

export interface CabinetItem {
  ref: PersonalItemRef;
  label: string;
  /** One line of facts, joined by " · ". */
  detail: string;
  /** What the search looks through: the label, the facts and the notes. */
  searchText: string;
  state: LifecycleState;
  createdAt: string;
  updatedAt: string;
  /** How many records hang on it, at any depth and in any state. */
  dependencyCount: number;
  activeDependencyCount: number;
  /** It is the active rifle or load. */
  isSelected: boolean;
}

export interface CabinetSection {
  kind: PersonalItemKind;
  title: string;
  items: CabinetItem[];
}

export interface CabinetOptions {
  states?: readonly LifecycleState[];
  kinds?: readonly PersonalItemKind[];
  query?: string;
}

export const searchQuery = (typed: string): string => typed.trim().toLowerCase();

/** The records that My Workspace lists, by kind, the latest change first. A kind without any has no section. */
export function buildPersonalItemCabinet(
  data: LocalData,
  { states = ['active'], kinds, query = '' }: CabinetOptions = {},
): CabinetSection[] {
  const searched = searchQuery(query);
  return CABINET_KINDS.filter(({ kind }) => !kinds || kinds.includes(kind))
    .map(({ kind, title, facts }) => {
      const items: CabinetItem[] = [];
      for (const item of listedItems(data, kind)) {
        if (!states.includes(lifecycleOf(item).state)) continue;
        const members = membersOf(item);
        const label = personalItemLabel(kind, members);
        const detail = facts(members, data).filter(Boolean).map(textOf).join(' · ');
        const searchText = `${label} ${detail} ${textOf(members.notes)}`.toLowerCase();
        if (searchText.includes(searched)) {
          items.push(cabinetItem(data, kind, item, { label, detail, searchText }));
        }
      }
      return { kind, title, items: items.sort(latestFirst) };
    })
    .filter(({ items }) => items.length > 0);
}

function cabinetItem(
  data: LocalData,
  kind: PersonalItemKind,
  item: PersonalRecord,
  texts: Pick<CabinetItem, 'label' | 'detail' | 'searchText'>,
): CabinetItem {
  const ref = { kind, id: item.id };
  return {
    ref,
    ...texts,
    state: lifecycleOf(item).state,
    createdAt: firstText(item.createdAt),
    updatedAt: firstText(item.updatedAt, item.createdAt),
    ...countDependencies(data, ref),
    isSelected: [activeRifle(data), activeLoad(data)].includes(item as RifleProfile & LoadProfile),
  };
}

/** Stored times are in order when their characters are, which is much quicker to see. */
function latestFirst(a: CabinetItem, b: CabinetItem): number {
  if (a.updatedAt === b.updatedAt) return compareText(a.label, b.label);
  return a.updatedAt < b.updatedAt ? 1 : -1;
}
