import type { LocalData } from '../document/local-data';
import type { Stored } from '../document/normalize/values';
import { firstText } from '../shared/first-text';
import { textOf } from '../shared/stored-values';
import { compareText } from '../shared/text-order';
import { countDependencies } from './dependencies';
import { findItem, listedItems, membersOf } from './items';
import {
  type LifecycleState,
  type PersonalItemKind,
  type PersonalItemRef,
  type PersonalRecord,
  personalItemLabel,
} from './kinds';
import { lifecycleOf } from './lifecycle';
import { selectionsLost } from './lifecycle-plans';

export interface CabinetItem {
  ref: PersonalItemRef;
  label: string;
  /** One line of facts, joined by " · ". */
  detail: string;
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

interface SectionRule {
  kind: PersonalItemKind;
  title: string;
  /** What a record says about itself; what it doesn't say is left out. */
  facts(item: Stored, data: LocalData): unknown[];
}

const SECTIONS: readonly SectionRule[] = [
  { kind: 'rifle', title: 'Rifles', facts: ({ make, model, caliber }) => [make, model, caliber] },
  {
    kind: 'load',
    title: 'Loads',
    facts: ({ rifleId, cartridge, bullet }, data) => [nameOf(data, 'rifle', rifleId), cartridge, bullet],
  },
  {
    kind: 'component',
    title: 'Parts and components',
    facts: ({ categoryCode, manufacturer, model }) => [categoryCode, manufacturer, model],
  },
  {
    kind: 'equipment',
    title: 'Reloading equipment',
    facts: ({ category, makeModel }) => [category, makeModel],
  },
  {
    kind: 'equipmentSetting',
    title: 'Equipment settings',
    facts: ({ equipmentId, value, unit }, data) => [nameOf(data, 'equipment', equipmentId), value, unit],
  },
  {
    kind: 'reloadBatch',
    title: 'Reload batches',
    facts: ({ loadedAt, rounds }) => [loadedAt, rounds && `${rounds} rounds`],
  },
  { kind: 'dopeRecord', title: 'DOPE records', facts: ({ observedAt, loadId }) => [observedAt, loadId] },
  {
    kind: 'chronographSession',
    title: 'Chronograph sessions',
    facts: ({ capturedAt, source }) => [capturedAt, source],
  },
];

/** The name of a linked record, whether it is active or not. */
function nameOf(data: LocalData, kind: PersonalItemKind, id: unknown): unknown {
  const item = findItem(data, { kind, id: textOf(id) });
  return item && membersOf(item).name;
}

export interface CabinetOptions {
  states?: readonly LifecycleState[];
  kinds?: readonly PersonalItemKind[];
  query?: string;
}

/** The records that My Workspace lists, by kind, the latest change first. A kind without any has no section. */
export function buildPersonalItemCabinet(
  data: LocalData,
  { states = ['active'], kinds, query = '' }: CabinetOptions = {},
): CabinetSection[] {
  const searched = query.trim().toLowerCase();
  return SECTIONS.filter(({ kind }) => !kinds || kinds.includes(kind))
    .map(({ kind, title, facts }) => {
      const items: CabinetItem[] = [];
      for (const item of listedItems(data, kind)) {
        if (!states.includes(lifecycleOf(item).state)) continue;
        const label = personalItemLabel(kind, membersOf(item));
        const detail = facts(membersOf(item), data).filter(Boolean).join(' · ');
        const isFound = !searched || `${label} ${detail}`.toLowerCase().includes(searched);
        if (isFound) items.push(cabinetItem(data, kind, item, { label, detail }));
      }
      return { kind, title, items: items.sort(latestFirst) };
    })
    .filter(({ items }) => items.length > 0);
}

function cabinetItem(
  data: LocalData,
  kind: PersonalItemKind,
  item: PersonalRecord,
  texts: Pick<CabinetItem, 'label' | 'detail'>,
): CabinetItem {
  const ref = { kind, id: item.id };
  return {
    ref,
    ...texts,
    state: lifecycleOf(item).state,
    createdAt: firstText(item.createdAt),
    updatedAt: firstText(item.updatedAt, item.createdAt),
    ...countDependencies(data, ref),
    isSelected: selectionsLost(data, ref).length > 0,
  };
}

/** Stored times are in order when their characters are, which is much quicker to see. */
function latestFirst(a: CabinetItem, b: CabinetItem): number {
  if (a.updatedAt === b.updatedAt) return compareText(a.label, b.label);
  return a.updatedAt < b.updatedAt ? 1 : -1;
}
