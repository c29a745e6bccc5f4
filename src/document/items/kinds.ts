import { firstText } from '../../shared/first-text';
import { grouped } from '../../shared/grouped';
import { rememberedBeside, rememberedText } from '../../shared/remembered';
import { membersOf, numberOrNull, textOf } from '../../shared/stored-values';
import { paperTime } from '../../shared/times';
import { distanceFirst } from '../../shared/units';
import { withoutMark } from './copies';
import { lifecycleOf } from './lifecycle';
import { type NamedIn, type Owners, toldApartIn } from './told-apart';

/** The kinds of personal record, each with the list of the document that holds it, in processing order. */
export const COLLECTION_OF_KIND = {
  rifle: 'rifles',
  load: 'loads',
  component: 'components',
  equipment: 'reloadingEquipment',
  equipmentSetting: 'equipmentSettings',
  reloadBatch: 'reloadBatches',
  reloadPhotoDraft: 'reloadPhotoDrafts',
  dopeRecord: 'dopeRecords',
  chronographSession: 'chronographSessions',
} as const;

export type PersonalItemKind = keyof typeof COLLECTION_OF_KIND;
export type PersonalItemCollection = (typeof COLLECTION_OF_KIND)[PersonalItemKind];

export interface PersonalItemRef {
  kind: PersonalItemKind;
  id: string;
}

export type LifecycleState = 'active' | 'archived' | 'trashed';

export interface PersonalItemLifecycle {
  state: LifecycleState;
  archivedAt: string | null;
  trashedAt: string | null;
  restoredAt: string | null;
  /** The empty text when no time is known. */
  changedAt: string;
  restoreTo: 'active' | 'archived';
  /** When somebody last changed what the record says: moving it stamps its `updatedAt` too. */
  editedAt?: string;
  /** Another phone's edit, by its time, that whoever archived the record or moved it to Trash hadn't seen. */
  unseen?: string;
  /** The app has put it away, because nothing needed it any more. */
  byItself?: true;
  /** Its double or other version, where each of two phones had put away the one that the other one kept: this one stays. */
  staysFor?: string;
}

/** The same for a record that keeps a log: an entry in it stamps `updatedAt`, and changes nothing that was said. */
export type LogTime = Required<Pick<PersonalItemLifecycle, 'changedAt' | 'editedAt'>>;

/** When each field of a record was last changed, as far as it was told; the others were at `others`. */
export interface FieldTimes {
  /** The edit that this holds for: releases that tell no fields apart edit the record without a word here. */
  editedAt: string;
  others: string;
  fields: Readonly<Record<string, string>>;
  /** The edits that last gave way where two phones' were joined: the phone that made one learns of it here. */
  gaveWay?: Readonly<Record<string, string>>;
  /** What they said, by field: the phone whose own edit stands has never seen it. */
  replaced?: Readonly<Record<string, object>>;
  /** When values of two phones came together that belong together, and that nobody has entered so. */
  pairedAt?: string;
  /** Names the two versions that were joined into this one: other phones join others at the same time. */
  joined?: string;
}

/** What every personal record carries beside its own members. */
export interface PersonalRecord {
  id: string;
  lifecycle?: PersonalItemLifecycle;
  archivedAt?: string | null;
  trashedAt?: string | null;
  createdAt?: string;
  updatedAt?: string;
  logged?: LogTime;
  fieldTimes?: FieldTimes;
  /** The record that two phones changed at the same time: this is what the second one made of it. */
  copyOf?: string;
}

export function personalItemKinds(): PersonalItemKind[] {
  return Object.keys(COLLECTION_OF_KIND) as PersonalItemKind[];
}

/** The kinds that the cabinet lists; a photo review in progress belongs to its own screen. */
export const CABINET_PERSONAL_ITEM_KINDS: readonly PersonalItemKind[] = personalItemKinds().filter(
  (kind) => kind !== 'reloadPhotoDraft',
);

export function personalItemCollectionKey(kind: string): PersonalItemCollection | undefined {
  return Object.hasOwn(COLLECTION_OF_KIND, kind) ? COLLECTION_OF_KIND[kind as PersonalItemKind] : undefined;
}

type Members = { readonly [member: string]: unknown };

/**
 * A record's name. Two versions that two phones have left of one record share it: until one of them is renamed or put in Trash, the second
 * one says what it is. Without the other records, nobody knows whether the first one is still there.
 */
function nameOfVersion(
  kind: PersonalItemKind,
  item: Members,
  nameOf: (item: Members) => string,
  among?: PersonalItemLists,
): string {
  const name = nameOf(item);
  if (!item.copyOf) return name;
  const original = among && getPersonalItem(among, { kind, id: textOf(item.copyOf) });
  const isInTrash = (each: Members) => lifecycleOf(each).state === 'trashed';
  const isNamesake = (other: Members) => isInTrash(other) === isInTrash(item) && nameOf(other) === name;
  return !among || (original && isNamesake({ ...original })) ? `${name} (other version)` : name;
}

/**
 * What a record is called: its own words for itself, with what tells it from its namesakes, else its kind and id. Beside the whole
 * document that is first whose it is: every question about a record names it so. Where rifles, loads, tools or parts are chosen,
 * `nameAmong` asks here.
 */
export function personalItemLabel(kind: PersonalItemKind, item: Members, among?: PersonalItemLists): string {
  const label = labelOfVersion(kind, item, among);
  const records = among?.[COLLECTION_OF_KIND[kind]] ?? [];
  return besideName(label, among ? namesakesIn(among, records)(kind)(label)(item) : []);
}

const labelOfVersion = (kind: PersonalItemKind, item: Members, among?: PersonalItemLists): string =>
  nameOfVersion(kind, item, (version) => ownLabel(kind, version, among?.settings), among);

/** By each label in a list, what tells a record from the others that share it. A list holds one kind. */
const namesakesIn = rememberedBeside(
  ['rifles', 'loads', 'settings'],
  ({ rifles, loads, settings }: PersonalItemLists, records: readonly PersonalRecord[]) => {
    let told: ReturnType<typeof toldByLabel> | undefined;
    return (kind: PersonalItemKind) => {
      // Nothing else of the document goes along: this lives as long as the list does.
      told ??= toldByLabel(kind, records, { rifles, loads, settings, [COLLECTION_OF_KIND[kind]]: records });
      return told;
    };
  },
);

function toldByLabel(kind: PersonalItemKind, records: readonly PersonalRecord[], among: PersonalItemLists) {
  const beside = { ...among.settings, ...ownersIn(among) };
  const alike = grouped(records.map(membersOf), (record) => labelOfVersion(kind, record, among));
  // Most names of a long list are never asked for.
  return rememberedText((label) => toldApartIn(kind, alike.get(label) ?? [], beside));
}

/** What is of a load is of that one's rifle, too. */
function ownersIn(among: PersonalItemLists): Owners {
  const find = (kind: 'rifle' | 'load', id: unknown) =>
    membersOf(getPersonalItem(among, { kind, id: textOf(id) }));
  return {
    rifleOf({ rifleId, loadId }) {
      const rifle = find('rifle', find('load', loadId).rifleId ?? rifleId);
      return rifle.id ? personalItemLabel('rifle', rifle, among) : '';
    },
    loadOf: ({ loadId }) => bareLabel('load', find('load', loadId)),
  };
}

export const besideName = (name: string, told: readonly string[]): string =>
  told.length > 0 ? `${name} (${told.join(' · ')})` : name;

const named = ({ name }: Members): unknown => name;

/** The name or number that its owner gave it, else the app's own, which stands in place of a missing lot. */
function batchName({ id, lot, loadedAt, recordV2 }: Members): unknown {
  const own = membersOf(recordV2);
  const name = firstText(own.lot, own.handwrittenBatchNumber, lot);
  return withoutMark(name, textOf(id)) || loadedAt;
}

/** What a record says that it is called, and what it is where it says nothing. */
const NAMES: Readonly<
  Record<PersonalItemKind, readonly [nameOf: (item: Members, units?: NamedIn) => unknown, what: string]>
> = {
  rifle: [named, 'rifle'],
  load: [named, 'load'],
  component: [named, 'component'],
  equipment: [named, 'equipment'],
  equipmentSetting: [({ title }) => title, 'Setting'],
  reloadBatch: [batchName, 'Batch'],
  reloadPhotoDraft: [
    ({ createdAt }) => createdAt && `Reloading photo of ${paperTime(textOf(createdAt))}`,
    'Photo review',
  ],
  dopeRecord: [
    ({ distanceM }, { distanceUnit = 'm' } = {}) =>
      `${distanceFirst(`${textOf(distanceM) || 'Recorded'} m`, numberOrNull(distanceM) ?? [], { distanceUnit })} DOPE`,
    'DOPE',
  ],
  chronographSession: [({ fileName, capturedAt }) => textOf(fileName) || capturedAt, 'Chronograph'],
};

const bareLabel = (kind: PersonalItemKind, item: Members): string => textOf(NAMES[kind][0](item)).trim();

function ownLabel(kind: PersonalItemKind, item: Members, units?: NamedIn): string {
  const [nameOf, what] = NAMES[kind];
  return textOf(nameOf(item, units)) || `${what} ${textOf(item.id)}`;
}

export type PersonalItemLists = {
  readonly [Collection in PersonalItemCollection]?: readonly PersonalRecord[];
} & { readonly settings?: NamedIn };

export function getPersonalItem(
  data: PersonalItemLists,
  { kind, id }: PersonalItemRef,
): PersonalRecord | null {
  const collection = personalItemCollectionKey(kind);
  const items = collection && data[collection];
  return (Array.isArray(items) && items.find((item) => item.id === id)) || null;
}
