import { checksum } from '../../shared/checksum';
import { isSameContent } from '../../shared/same-content';
import { isRecord, listOf, membersOf, type Stored, textOf } from '../../shared/stored-values';
import { itemsById } from './items';
import type { FieldTimes, PersonalRecord } from './kinds';
import { editedAtOf } from './lifecycle';
import { isMetLineByLine, linesLackedBy, meetLines } from './lines';

/**
 * Tells to which field a member belongs. What means something only together is one field: of two people's changes both
 * stay as long as their fields differ. Of what a record is put together of, each part may belong to another field, by
 * its role. A member that isn't named is a field of its own, and one without a name follows from the others.
 *
 * A field that older releases take for several has all their names, with blanks between. Its time is kept under each,
 * so that those releases leave it whole, too.
 */
export type FieldsByMember = { readonly [member: string]: string | { readonly [role: string]: string } };

export const namesOfField = (field: string): string[] => field.split(' ');

/** What the app notes of every record isn't said by anybody. */
const NOTED: Readonly<Record<keyof PersonalRecord, true>> = {
  id: true,
  lifecycle: true,
  archivedAt: true,
  trashedAt: true,
  createdAt: true,
  updatedAt: true,
  logged: true,
  copyOf: true,
  fieldTimes: true,
};

export const fieldOfRole = (roles: object, role: string): string => textOf(membersOf(roles)[role]) || role;

/** The parts of a list that name their role themselves, or of a record that names them by it. */
const partsOf = (member: unknown): [role: string, part: unknown][] =>
  isRecord(member)
    ? Object.entries(member)
    : listOf(member).map((part) => [textOf(membersOf(part).role), part]);

const partsInRole = (member: unknown, role: string): unknown[] =>
  partsOf(member).flatMap(([name, part]) => (name === role ? [part] : []));

const membersOfBoth = (a: object, b: object): string[] =>
  Object.keys({ ...a, ...b }).filter((member) => !Object.hasOwn(NOTED, member));

/** When something within a record was entered, which nobody says of it. */
const STAMPS = new Set(['updatedAt', 'attachedAt', 'selectedAt']);

function withoutStamps(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutStamps);
  if (!isRecord(value)) return value;
  const said = Object.entries(value).filter(([name]) => !STAMPS.has(name));
  return Object.fromEntries(said.map(([name, member]) => [name, withoutStamps(member)]));
}

/** Whether two values of a member say the same, whenever each was entered. */
export const isSaidAlike = (a: unknown, b: unknown): boolean =>
  isSameContent(a, b) || isSameContent(withoutStamps(a), withoutStamps(b));

/** The fields in which two versions of a record, or of its form, differ. */
export function changedFields(fields: FieldsByMember, before: object, after: object): Set<string> {
  const changed = new Set<string>();
  for (const member of membersOfBoth(before, after)) {
    const [old, now] = [membersOf(before)[member], membersOf(after)[member]];
    const field = fields[member] ?? member;
    if (field === '' || isSaidAlike(old, now)) continue;
    if (typeof field === 'string') {
      changed.add(field);
      continue;
    }
    for (const [role] of [...partsOf(old), ...partsOf(now)]) {
      if (!isSaidAlike(partsInRole(old, role), partsInRole(now, role))) changed.add(fieldOfRole(field, role));
    }
  }
  return changed;
}

/** What a version says in some fields, by field. */
export const saidInFields = (
  fields: FieldsByMember,
  version: object,
  names: readonly string[],
): Record<string, object> =>
  Object.fromEntries(
    names.map((name) => {
      const said = Object.entries(version).filter(([member]) => (fields[member] ?? member) === name);
      return [name, Object.fromEntries(said)];
    }),
  );

/** One version, with some fields as the other has them. */
export function withFieldsOf<Version extends object>(
  fields: FieldsByMember,
  version: Version,
  other: Version,
  taken: ReadonlySet<string>,
): Version {
  if (taken.size === 0) return version;
  const joined = { ...version } as Record<string, unknown>;
  for (const member of membersOfBoth(version, other)) {
    const [own, others] = [membersOf(version)[member], membersOf(other)[member]];
    const field = fields[member] ?? member;
    if (typeof field === 'string') {
      if (taken.has(field)) joined[member] = others;
      continue;
    }
    const parts = [
      ...partsOf(own).filter(([role]) => !taken.has(fieldOfRole(field, role))),
      ...partsOf(others).filter(([role]) => taken.has(fieldOfRole(field, role))),
    ];
    if (parts.length > 0 || own !== undefined) {
      joined[member] = Array.isArray(own ?? others)
        ? parts.map(([, part]) => part)
        : Object.fromEntries(parts);
    }
  }
  return joined as Version;
}

const TAKEN_OUT = '-';

/** Stands among the times of fields, where older releases leave it. */
const nameOfLine = (member: string, line: unknown): string =>
  `${TAKEN_OUT}${member}/${checksum(textOf(line))}`;

/** When lines were taken out of a record. That holds whatever was edited since. */
export const linesTakenOut = (item: PersonalRecord): Readonly<Record<string, string>> =>
  Object.fromEntries(
    Object.entries(membersOf(membersOf(item.fieldTimes).fields) as FieldTimes['fields']).filter(([name]) =>
      name.startsWith(TAKEN_OUT),
    ),
  );

/** A member that was changed in both versions of a record, line by line. */
export function meetMember(member: string, earlier: PersonalRecord, later: PersonalRecord): unknown {
  const [first, second] = [earlier, later].map(linesTakenOut);
  const versionOf = (item: PersonalRecord, own = first, others = second) => ({
    value: membersOf(item)[member],
    hasTakenOut(line: unknown) {
      const name = nameOfLine(member, line);
      // What both know to be gone was written anew.
      return own?.[name] !== undefined && own[name] !== others?.[name];
    },
  });
  return meetLines(versionOf(earlier), versionOf(later, second, first));
}

/**
 * When each field was last changed, by its names. Of an edit that doesn't say which field it was, every one may have
 * been.
 */
export function fieldTimesOf(item: PersonalRecord): Omit<FieldTimes, 'editedAt'> {
  const { editedAt, others, fields, gaveWay, replaced, pairedAt } = membersOf(item.fieldTimes);
  const isOfThisEdit = editedAt === editedAtOf(item);
  return isOfThisEdit && isRecord(fields)
    ? {
        others: textOf(others),
        fields: fields as FieldTimes['fields'],
        ...(isRecord(gaveWay) && { gaveWay: gaveWay as FieldTimes['fields'] }),
        ...(isRecord(replaced) && { replaced: replaced as FieldTimes['replaced'] }),
        ...(pairedAt !== undefined && { pairedAt: textOf(pairedAt) }),
      }
    : { others: editedAtOf(item), fields: linesTakenOut(item) };
}

/** Tells a joined version from all others of its time; empty for one that somebody wrote. */
export function joinNameOf(item: PersonalRecord): string {
  const { editedAt, joined } = membersOf(item.fieldTimes);
  return editedAt === editedAtOf(item) ? textOf(joined) : '';
}

export function fieldTimeOf(item: PersonalRecord, name: string): string {
  const { others, fields } = fieldTimesOf(item);
  return fields[name] ?? others;
}

/** The same by all names of some fields. */
export const timesOfFields = (item: PersonalRecord, fields: readonly string[]): Record<string, string> =>
  Object.fromEntries(fields.flatMap(namesOfField).map((name) => [name, fieldTimeOf(item, name)]));

/** The edited record, which tells the other phones that it replaced what was entered in some fields. */
export const withGivenUp = <Item extends PersonalRecord>(
  fields: FieldsByMember,
  edited: Item,
  before: Item,
  names: readonly string[],
): Item => ({
  ...edited,
  fieldTimes: {
    editedAt: editedAtOf(before),
    ...fieldTimesOf(before),
    gaveWay: timesOfFields(before, names),
    replaced: saidInFields(fields, before, names),
  },
});

/**
 * The edited list, whose records know when each of their fields was last changed. `versions` gives two versions of a record
 * that says by other members what was changed in it.
 */
export const withFieldTimes =
  <Item extends PersonalRecord>(
    fields: FieldsByMember,
    versions: (old: Item, now: Item) => readonly [object, object] = (...both) => both,
  ) =>
  (before: readonly Item[], after: Item[]): Item[] => {
    let isStamped = false;
    const items = after.map((item, i) => {
      if (item === before[i]) return item;
      const old = itemsById(before).get(item.id) as Item | undefined;
      const editedAt = editedAtOf(item);
      if (!old || old === item || editedAt === editedAtOf(old)) return item;
      isStamped = true;
      const known = fieldTimesOf(old);
      const [was, is] = versions(old, item).map(membersOf) as [Stored, Stored];
      const names = [...changedFields(fields, was, is)].flatMap(namesOfField);
      const gone = names
        .filter(isMetLineByLine)
        .flatMap((member) => linesLackedBy(is[member], was[member]).map((line) => nameOfLine(member, line)));
      const changed = [...names, ...gone].map((name) => [name, editedAt]);
      const news = item.fieldTimes === old.fieldTimes ? undefined : item.fieldTimes;
      const gaveWay = { ...known.gaveWay, ...news?.gaveWay };
      const replaced = { ...known.replaced, ...news?.replaced };
      const fieldTimes = {
        ...known,
        editedAt,
        fields: { ...known.fields, ...Object.fromEntries(changed) },
        ...(Object.keys(gaveWay).length > 0 && { gaveWay, replaced }),
      };
      return { ...item, fieldTimes };
    });
    return isStamped ? items : after;
  };
