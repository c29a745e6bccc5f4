import { listPart } from '../../document/items/item-part';
import { findItem, requireItem } from '../../document/items/items';
import { type PersonalItemKind, type PersonalItemRef, personalItemLabel } from '../../document/items/kinds';
import { editedAtOf } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { soundEntries } from '../../shared/prefer-stored';
import { remembered } from '../../shared/remembered';
import { membersOf, textOf } from '../../shared/stored-values';
import type { EquipmentRecord, LoadProfile, RifleProfile } from '../record-types';
import { loggedIds } from '../velocity/chronograph-session';
import { type FormerRounds, formerRounds } from './former-rounds';
import { nameAmong } from './name-among';

/** What is still known of a record that was deleted for good; a few live on, because another phone had changed them. */
export interface FormerRecord extends FormerRounds {
  /** Its kind and id. */
  id: string;
  /** What it was called, and its cartridge: whoever was made for it outlives it. Empty for a kind that nobody names. */
  name: string;
  /** The rifle that a load was for. */
  rifleId?: string;
  /** Its last edit that was known where it was deleted. */
  editedAt: string;
  /** What had been logged of a chronograph session there. Older releases don't tell. */
  logged?: readonly string[];
  /** When it was deleted for good. */
  updatedAt: string;
}

const isFormerRecord = (stored: unknown): stored is FormerRecord => {
  const { id, name, editedAt, updatedAt, logged = [] } = membersOf(stored);
  const isWritten = [id, name, editedAt, updatedAt].every((text) => typeof text === 'string');
  return textOf(id) !== '' && isWritten && Array.isArray(logged);
};

export const formerRecords = listPart<FormerRecord>((stored) => soundEntries(stored, isFormerRecord));

const keyOf = ({ kind, id }: PersonalItemRef): string => `${kind}:${id}`;

export function refOf({ id }: FormerRecord): PersonalItemRef {
  const [kind] = id.split(':', 1);
  return { kind: kind as PersonalItemKind, id: id.slice(kind!.length + 1) };
}

const byId = remembered(
  (records: readonly FormerRecord[]): ReadonlyMap<string, FormerRecord> =>
    new Map(records.map((record) => [record.id, record])),
);

type Known = Pick<LocalData, 'formerRecords'>;

export const formerRecord = (document: Known, record: PersonalItemRef): FormerRecord | undefined =>
  byId(document.formerRecords).get(keyOf(record));

/** The kinds that others are made for, and what tells one from its namesakes. */
const CARTRIDGES: Readonly<Partial<Record<PersonalItemKind, string>>> = {
  rifle: 'caliber',
  load: 'cartridge',
  equipment: '',
};

function nameOf(document: LocalData, record: PersonalItemRef): string {
  const item = findItem(document, record);
  if (!item) return '';
  if (record.kind === 'load') return nameAmong('load', item as LoadProfile, document);
  if (record.kind === 'equipment') return nameAmong('equipment', item as EquipmentRecord, document);
  const name = textOf(membersOf(item).name);
  return name && record.kind === 'rifle' ? nameAmong('rifle', item as RifleProfile, document) : name;
}

/** The document that still knows of a record once it is deleted for good. */
export function withFormer(document: LocalData, record: PersonalItemRef, deletedAt: string): LocalData {
  const item = requireItem(document, record);
  const cartridge = CARTRIDGES[record.kind];
  const names =
    cartridge === undefined
      ? []
      : [
          nameOf(document, record) || personalItemLabel(record.kind, { ...item }, document),
          textOf(membersOf(item)[cartridge]),
        ];
  const former = {
    id: keyOf(record),
    name: names.filter(Boolean).join(' · '),
    ...(record.kind === 'load' && { rifleId: textOf(membersOf(item).rifleId) }),
    editedAt: editedAtOf(item),
    ...(record.kind === 'chronographSession' && { logged: loggedIds(item) }),
    ...formerRounds(document, record),
    updatedAt: deletedAt,
  };
  const others = document.formerRecords.filter(({ id }) => id !== former.id);
  return { ...document, formerRecords: [...others, former] };
}

/** What a record is called that another one was made for, whatever became of it; empty when nobody knows. */
export function linkedName(document: LocalData, kind: PersonalItemKind, id: unknown): string {
  const record = { kind, id: textOf(id) };
  const former = formerRecord(document, record)?.name;
  return nameOf(document, record) || (former ? `${former} (deleted)` : '');
}

/** What the rifle is called that a load is for, whatever became of either. */
export function rifleOfLoad(document: LocalData, loadId: unknown): string {
  const record = { kind: 'load', id: textOf(loadId) } as const;
  const load = findItem(document, record) ?? formerRecord(document, record);
  return linkedName(document, 'rifle', membersOf(load).rifleId);
}

/** For which rounds a load was that was deleted for good. Its name ends with its cartridge. */
export function formerLoad(
  document: Known,
  loadId: unknown,
): Pick<LoadProfile, 'rifleId' | 'cartridge'> | undefined {
  const former = formerRecord(document, { kind: 'load', id: textOf(loadId) });
  return former && { rifleId: former.rifleId ?? '', cartridge: former.name.split(' · ').at(-1) ?? '' };
}

/** What a tool's setting is for; empty for one that holds for every load. */
export const purposeOf = (
  document: LocalData,
  { loadId, rifleId }: { loadId?: unknown; rifleId?: unknown },
): string => linkedName(document, 'load', loadId) || linkedName(document, 'rifle', rifleId);
