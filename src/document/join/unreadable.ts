import { checksum } from '../../shared/checksum';
import { membersOf, textOf } from '../../shared/stored-values';
import { listPart } from '../items/item-part';
import { listNormalizer } from '../repair/item-list';

/** Something in the server's record that breaks a rule. It counts for nothing, and is kept and sent as it came. */
export interface UnreadableRecord {
  id: string;
  /** The list that it came in. */
  from: string;
  value: unknown;
}

/** Far more than any record of ours has. */
const DEEPEST = 50;

const isDeeperThan = (levels: number, value: unknown): boolean =>
  typeof value === 'object' &&
  value !== null &&
  (levels === 0 || Object.values(value).some((member) => isDeeperThan(levels - 1, member)));

export function unreadableRecord(from: string, value: unknown): UnreadableRecord {
  const text = JSON.stringify(value) ?? '';
  const { id, idHash } = membersOf(value);
  // It lies deeper here than where it came from, and servers take only so many levels: as a text it has none.
  const kept = isDeeperThan(DEEPEST, value) ? { id: textOf(id), idHash: textOf(idHash), text } : value;
  return { id: `${from}-${checksum(text)}`, from, value: kept };
}

/** Records of different lists may have the same id. */
export const idIn = (list: string, id: unknown): string => `${list} ${textOf(id)}`;

/** By which a sound copy of it would be known. */
export const ownIdOf = ({ from, value }: UnreadableRecord): string => {
  const { id, idHash } = membersOf(value);
  return idIn(from, id || idHash);
};

const normalize = listNormalizer<UnreadableRecord>(({ id, from, value }) =>
  textOf(id) ? { id: textOf(id), from: textOf(from), value } : null,
);

export const unreadable = listPart((stored) => normalize(stored));
