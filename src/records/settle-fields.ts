/*
 * Looks up by kind how fields of a record that hang together are settled between two changed
 * copies; loads and dope records have such a function, other kinds get `undefined`.
 */
import type { PersonalItemKind, PersonalRecord } from '../document/items/kinds';
import type { SettleChoices } from '../document/join/join-fields';
import { settleLoad } from './settle-load';
import { settleResult } from './settle-result';

const SETTLES: Readonly<Partial<Record<PersonalItemKind, SettleChoices<PersonalRecord>>>> = {
  load: settleLoad as SettleChoices<PersonalRecord>,
  dopeRecord: settleResult,
};

/** None for a kind whose fields each go by themselves. */
export const settleOfKind = (kind: PersonalItemKind): SettleChoices<PersonalRecord> | undefined =>
  SETTLES[kind];
