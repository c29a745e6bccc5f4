import { isRecord, membersOf } from '../../shared/stored-values';

export type Check = (value: unknown) => boolean;

/** What members must be that pages and rules read without asking whether they are there. */
export type NeededMembers<Item> = { readonly [Member in keyof Item]?: Check };

/** The first one that isn't what it must be; undefined where all are. */
export function damagedMember<Item>(needed: NeededMembers<Item>, record: unknown): string | undefined {
  const members = membersOf(record);
  return Object.entries(needed as Record<string, Check>).find(
    ([name, isSound]) => !isSound(members[name]),
  )?.[0];
}

export const isText: Check = (value) => typeof value === 'string';

export const isListOf =
  (isSound: Check): Check =>
  (value) =>
    Array.isArray(value) && value.every(isSound);

export const isRecordWith =
  <Item>(needed: NeededMembers<Item>): Check =>
  (value) =>
    isRecord(value) && damagedMember(needed, value) === undefined;

/** For what may be empty, and for what older records lack. */
export const isNothingOr =
  (isSound: Check): Check =>
  (value) =>
    value === undefined || value === null || isSound(value);
