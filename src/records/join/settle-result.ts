import type { PersonalRecord } from '../../document/items/kinds';
import type { SettleChoices } from '../../document/join/join-fields';

/** A result's record that nobody has edited since it was saved. */
const isAsSaved = ({ createdAt, updatedAt }: PersonalRecord): boolean => createdAt === updatedAt;

/** Of two phones' results for one shot, that counts which reached the server first: its record says the same. */
export const settleResult: SettleChoices<PersonalRecord> = (choices, local, remote) =>
  [local, remote].every(isAsSaved)
    ? new Map([...choices.keys()].map((field) => [field, { side: 'remote', isContested: false }]))
    : choices;
