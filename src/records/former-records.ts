import { listPart } from '../document/items/item-part';
import { findItem } from '../document/items/items';
import type { PersonalItemKind, PersonalItemRef } from '../document/items/kinds';
import type { LocalData } from '../document/local-data';
import { preferStored } from '../shared/prefer-stored';
import { remembered } from '../shared/remembered';
import { listOf, membersOf, textOf } from '../shared/stored-values';
import { nameAmong } from './load-words';
import type { LoadProfile } from './record-types';

/** What others were made for, and nobody can look up any more. Whoever names it outlives it. */
export interface FormerRecord {
  /** Its kind and id. */
  id: string;
  /** What it was called, and its cartridge. */
  name: string;
  /** When it was deleted for good. */
  updatedAt: string;
}

const isFormerRecord = (stored: unknown): stored is FormerRecord => {
  const { id, name, updatedAt } = membersOf(stored);
  return [id, name, updatedAt].every((text) => typeof text === 'string' && text !== '');
};

export const formerRecords = listPart<FormerRecord>((stored) =>
  preferStored(stored, listOf(stored).filter(isFormerRecord)),
);

const keyOf = ({ kind, id }: PersonalItemRef): string => `${kind}:${id}`;

const namesIn = remembered(
  (records: readonly FormerRecord[]): ReadonlyMap<string, string> =>
    new Map(records.map(({ id, name }) => [id, name])),
);

type Known = Pick<LocalData, 'formerRecords'>;

export const isFormer = (document: Known, record: PersonalItemRef): boolean =>
  namesIn(document.formerRecords).has(keyOf(record));

/** The kinds that others are made for, and what tells one from its namesakes. */
const CARTRIDGES: Readonly<Partial<Record<PersonalItemKind, string>>> = {
  rifle: 'caliber',
  load: 'cartridge',
  equipment: '',
};

function nameOf(document: LocalData, record: PersonalItemRef): string {
  const item = findItem(document, record);
  if (!item) return '';
  return record.kind === 'load'
    ? nameAmong(document.loads, item as LoadProfile)
    : textOf(membersOf(item).name);
}

/** The document that still knows what a record was called once it is deleted for good. */
export function withFormer(document: LocalData, record: PersonalItemRef, deletedAt: string): LocalData {
  const cartridge = CARTRIDGES[record.kind];
  const name = nameOf(document, record);
  if (cartridge === undefined || name === '') return document;
  const of = textOf(membersOf(findItem(document, record))[cartridge]);
  const former = {
    id: keyOf(record),
    name: [name, of].filter(Boolean).join(' · '),
    updatedAt: deletedAt,
  };
  return { ...document, formerRecords: [...document.formerRecords, former] };
}

/** What a record is called that another one was made for, whatever became of it; empty when nobody knows. */
export function linkedName(document: LocalData, kind: PersonalItemKind, id: unknown): string {
  const record = { kind, id: textOf(id) };
  const former = namesIn(document.formerRecords).get(keyOf(record));
  return nameOf(document, record) || (former ? `${former} (deleted)` : '');
}

/** What a tool's setting is for; empty for one that holds for every load. */
export const purposeOf = (
  document: LocalData,
  { loadId, rifleId }: { loadId?: unknown; rifleId?: unknown },
): string => linkedName(document, 'load', loadId) || linkedName(document, 'rifle', rifleId);
