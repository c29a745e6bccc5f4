import type { SqlValue } from '../../platform/database-connection';
import { remembered } from '../../shared/remembered';
import { membersOf, textOf } from '../../shared/stored-values';
import type { DevelopmentRevision } from '../model/records/plan-types';
import type { Collection, RecordIn } from '../model/records/snapshot';
import type { Reference } from './kind';
import { kindOf, RECORD_KINDS } from './kinds';
import { damagedMember } from './needed-members';

// What the descriptions of the kinds say, read from a record.

export function valueAt(record: object, path: string): SqlValue {
  const value = path
    .split('.')
    .reduce<unknown>(
      (part, member) => (part as Record<string, unknown> | null | undefined)?.[member],
      record,
    );
  return (value as SqlValue | undefined) ?? null;
}

/** A copy that says something else there. */
export function withValueAt<Item extends object>(record: Item, path: string, value: SqlValue): Item {
  const [name = '', ...inner] = path.split('.');
  const held = record[name as keyof Item] as object;
  return { ...record, [name]: inner.length === 0 ? value : withValueAt(held, inner.join('.'), value) };
}

/** The column by which the kind's records are known. */
export const keyColumn = (name: Collection): string => Object.keys(RECORD_KINDS[name].columns)[0]!;

/** What a column repeats of the record. */
export const columnValue = <Name extends Collection>(
  name: Name,
  record: RecordIn<Name>,
  column: string,
): SqlValue => valueAt(record, kindOf(name).columns[column] ?? '');

/** Whether the record says all that its row repeats of it. */
export function fillsRow(name: Collection, record: object): boolean {
  const { columns, nullable = [] } = RECORD_KINDS[name];
  return Object.entries<string | null>(columns).every(([column, path]) => {
    const value = path === null ? '' : valueAt(record, path);
    return value === null ? nullable.includes(column) : ['string', 'number'].includes(typeof value);
  });
}

/** Whether the record has all that a page needs to show it. */
export const isWhole = (name: Collection, record: unknown): boolean =>
  damagedMember(RECORD_KINDS[name].needs ?? {}, record) === undefined;

/** Whether a page can show it. */
export const isSound = remembered((revision: DevelopmentRevision) => isWhole('revisions', revision));

/** What the owner calls the record, if it has a name. */
export function ownName(record: unknown): string | undefined {
  const { label, title, name, fileName, payload } = membersOf(record);
  return [label, title, name, fileName, membersOf(payload).sourceFileName].map(textOf).find(Boolean);
}

/** The same; the word for its kind where it has none. */
export function givenName(name: Collection, record: object): string {
  const own = ownName(record);
  return own ? `“${own}”` : RECORD_KINDS[name].label;
}

/** What is said of a record from elsewhere that isn't whole, and so stays there. */
export const damageText = (name: Collection, record: object, place: string): string =>
  `${givenName(name, record)} is damaged and can’t be shown. It stays ${place}.`;

export const keyOf = <Name extends Collection>(name: Name, record: RecordIn<Name>): string =>
  String(columnValue(name, record, keyColumn(name)));

export interface NamedReference extends Reference {
  /** The member that names the other record. */
  path: string;
}

/** The other records that a kind's records name. */
export const referencesOf = (name: Collection): NamedReference[] =>
  Object.entries(RECORD_KINDS[name].refersTo as Readonly<Record<string, Reference>>).map(
    ([path, reference]) => ({ path, ...reference }),
  );

/** Whether two versions of a record say that it belongs to different places, or one doesn't say it at all. */
export function isMoved(name: Collection, version: object, other: object): boolean {
  const fixed: readonly string[] = RECORD_KINDS[name].versions?.fixed ?? [];
  return ['accountId', ...fixed].some((path) => {
    const place = valueAt(version, path);
    return place === null || place !== valueAt(other, path);
  });
}
