import type { PersonalItemKind, PersonalRecord } from '../../document/items/kinds';
import type { SettleChoices } from '../../document/join/join-fields';
import type { RifleProfile } from '../record-types';
import { RECORD_FIELDS } from './record-fields';
import { withBelongings } from './settle-belongings';
import { settleLoad } from './settle-load';
import { settleNames } from './settle-names';
import { settleResult } from './settle-result';

const settleRifleNames = settleNames<RifleProfile>(RECORD_FIELDS.rifle);
const withOwnSight = withBelongings<RifleProfile>('rifle');

/** What two phones changed on one rifle, without putting one scope at the height of another one. */
export const settleMounted: SettleChoices<RifleProfile> = (choices, ...both) =>
  withOwnSight(settleRifleNames(choices, ...both), ...both);

const SETTLES: Readonly<Partial<Record<PersonalItemKind, SettleChoices<PersonalRecord>>>> = {
  rifle: settleMounted as SettleChoices<PersonalRecord>,
  load: settleLoad as SettleChoices<PersonalRecord>,
  dopeRecord: settleResult,
};

/** None for a kind whose fields each go by themselves. */
export const settleOfKind = (kind: PersonalItemKind): SettleChoices<PersonalRecord> | undefined =>
  SETTLES[kind];
