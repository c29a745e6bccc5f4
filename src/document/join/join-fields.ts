import { isSameContent } from '../../shared/same-content';
import { membersOf } from '../../shared/stored-values';
import {
  changedFields,
  type FieldsByMember,
  fieldTimeOf,
  fieldTimesOf,
  linesTakenOut,
  meetMember,
  namesOfField,
  saidInFields,
  timesOfFields,
  withFieldsOf,
} from '../items/fields';
import type { PersonalRecord } from '../items/kinds';
import { editedAtOf } from '../items/lifecycle';
import { isMetLineByLine } from '../items/lines';
import { contentMark, markOf } from './lineage';
import { newestTimestamp } from './record-copies';
import type { ChangedBy, Side } from './sides';

/** A field that two copies have differently. */
interface FieldChoice {
  side: Side;
  /** Both phones have changed it, so that one of them gives way. */
  isContested: boolean;
  /** The members that hold what both made of it, where that can stand as one. */
  met?: object;
  /** Those belong together, and only their owner knows whether they fit. */
  isPaired?: boolean;
}

export type FieldChoices = ReadonlyMap<string, FieldChoice>;

/** Settles the choices anew where one field's value decides what another one may say. */
export type SettleChoices<Item> = (
  choices: FieldChoices,
  local: Item,
  remote: Item,
  changedBy: ChangedBy,
) => FieldChoices;

/**
 * Whose version of each differing field counts, for a record that both phones have changed: who changed the field, and
 * only when both did, who did it later. A field's version is known by the mark of the edit that made it.
 */
export function chooseFields<Item extends PersonalRecord>(
  fields: FieldsByMember,
  local: Item,
  remote: Item,
  changedBy: ChangedBy,
  settle: SettleChoices<Item> = (settled) => settled,
): FieldChoices {
  const choices = new Map<string, FieldChoice>();
  if (changedBy(contentMark(local), contentMark(remote)) !== 'both') return choices;
  for (const field of changedFields(fields, local, remote)) {
    const told = namesOfField(field)
      .map((name) => ({ own: fieldTimeOf(local, name), others: fieldTimeOf(remote, name) }))
      .filter(({ own, others }) => own !== others);
    // A release that took it for a part of another field has told of that one.
    const times = told.length > 0 ? told : [{ own: editedAtOf(local), others: editedAtOf(remote) }];
    // Two joined versions of one time may each hold what other phones wrote.
    const same = isMetLineByLine(field) ? 'both' : 'local';
    const [changer, another] = new Set(
      times.map(({ own, others }) => changedBy(markOf(local.id, own), markOf(remote.id, others)) ?? same),
    );
    const ownTime = newestTimestamp(...times.map(({ own }) => own));
    const othersTime = newestTimestamp(...times.map(({ others }) => others));
    const later = othersTime > ownTime ? 'remote' : 'local';
    const isContested = changer === 'both' || another !== undefined;
    const side = isContested ? later : (changer ?? 'local');
    const isMet = isContested && isMetLineByLine(field);
    choices.set(field, isMet ? metChoice(field, local, remote, later) : { side, isContested });
  }
  return settle(choices, local, remote, changedBy);
}

function metChoice(field: string, local: PersonalRecord, remote: PersonalRecord, later: Side): FieldChoice {
  const met = later === 'remote' ? meetMember(field, local, remote) : meetMember(field, remote, local);
  const isAsIn = (version: PersonalRecord) => isSameContent(membersOf(version)[field], met);
  if (isAsIn(local)) return { side: 'local', isContested: false };
  return isAsIn(remote)
    ? { side: 'remote', isContested: false }
    : { side: later, isContested: false, met: { [field]: met } };
}

/** The members that hold what both phones wrote. */
export const metIn = (choices: FieldChoices): object =>
  Object.assign({}, ...[...choices.values()].map(({ met }) => met));

/** The fields of a copy that another phone gave up when it joined them with a later edit. */
export function fieldsGivenUp<Item extends PersonalRecord>(
  fields: FieldsByMember,
  copy: Item,
  joined: Item,
): string[] {
  const { gaveWay = {} } = fieldTimesOf(joined);
  return [...changedFields(fields, copy, joined)].filter((field) =>
    namesOfField(field).every((name) => gaveWay[name] === fieldTimeOf(copy, name)),
  );
}

/** What gave way to a later edit where others joined them, as far as this copy hasn't heard of it, by field. */
export function replacedSince<Item extends PersonalRecord>(copy: Item, joined: Item): [string, object][] {
  const [known, { gaveWay, replaced = {} }] = [fieldTimesOf(copy).gaveWay, fieldTimesOf(joined)];
  return Object.entries(replaced).filter(([field]) =>
    namesOfField(field).some((name) => gaveWay?.[name] !== known?.[name]),
  );
}

/** What a record says after both phones have changed it: a new version, which neither has had before. */
export function joinFields<Item extends PersonalRecord>(
  fields: FieldsByMember,
  local: Item,
  remote: Item,
  changedBy: ChangedBy,
  settle?: SettleChoices<Item>,
): Item {
  const chosen = chooseFields(fields, local, remote, changedBy, settle);
  const choices = [...chosen];
  const met = metIn(chosen);
  const [localTime, remoteTime] = [local, remote].map((copy) => newestTimestamp(editedAtOf(copy)));
  const [later, earlier, earlierSide] =
    remoteTime! > localTime! ? ([remote, local, 'local'] as const) : ([local, remote, 'remote'] as const);
  const taken = choices.filter(([, { side }]) => side === earlierSide).map(([field]) => field);
  const contested = choices.filter(([, { isContested }]) => isContested);
  const isMetByLater = Object.entries(met).every(([member, value]) =>
    isSameContent(membersOf(later)[member], value),
  );
  if (taken.length === 0 && contested.length === 0 && isMetByLater) return later;

  const known = fieldTimesOf(later);
  const lostBy = { local: [] as string[], remote: [] as string[] };
  for (const [field, { side }] of contested) lostBy[side === 'remote' ? 'local' : 'remote'].push(field);
  const gaveWay = {
    ...fieldTimesOf(earlier).gaveWay,
    ...known.gaveWay,
    ...timesOfFields(local, lostBy.local),
    ...timesOfFields(remote, lostBy.remote),
  };
  const replaced = {
    ...fieldTimesOf(earlier).replaced,
    ...known.replaced,
    // What each phone has noted for a record of its own was nobody's correction.
    ...(local.createdAt === remote.createdAt && {
      ...saidInFields(fields, local, lostBy.local),
      ...saidInFields(fields, remote, lostBy.remote),
    }),
  };
  const editedAt = new Date(Math.max(localTime!, remoteTime!) + 1).toISOString();
  const isPaired = choices.some(([, how]) => how.isPaired);
  const pairedAt = isPaired ? editedAt : (known.pairedAt ?? fieldTimesOf(earlier).pairedAt);
  return {
    ...withFieldsOf(fields, later, earlier, new Set(taken)),
    ...met,
    updatedAt: editedAt,
    fieldTimes: {
      ...known,
      editedAt,
      fields: {
        ...linesTakenOut(earlier),
        ...known.fields,
        ...timesOfFields(earlier, taken),
        ...Object.fromEntries(
          choices.flatMap(([field, how]) =>
            how.met ? namesOfField(field).map((name) => [name, editedAt]) : [],
          ),
        ),
      },
      ...(Object.keys(gaveWay).length > 0 && { gaveWay, replaced }),
      ...(pairedAt && { pairedAt }),
      joined: markOf(contentMark(later), contentMark(earlier)),
    },
  };
}
