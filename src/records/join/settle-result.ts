import type { PersonalRecord } from '../../document/items/kinds';
import type { SettleChoices } from '../../document/join/join-fields';

/** A result's record that nobody has edited or moved since it was saved. */
export const isAsSaved = ({
  createdAt,
  updatedAt,
}: Pick<PersonalRecord, 'createdAt' | 'updatedAt'>): boolean => createdAt === updatedAt;

/** Of two phones' results for one shot, that counts which reached the server first: its record says the same. */
export const settleResult: SettleChoices<PersonalRecord> = (choices, local, remote) =>
  [local, remote].every(isAsSaved)
    ? new Map([...choices.keys()].map((field) => [field, { side: 'remote', isContested: false }]))
    : choices;
