import { isZeroing, joinZeroings, type Zeroing } from '../calibration/shots/zero/zeroing';
import type { AccountPart } from '../document/document-part';
import { phoneList } from '../document/items/item-part';
import { isSeenClicks } from './seen-clicks';

export const seenClicks = phoneList(isSeenClicks);

/** With which loads the owner has zeroed his rifles, each of which has one scope, whatever phone is at hand. */
export const zeroings: AccountPart<Zeroing[]> = {
  ...phoneList(isZeroing),
  belongsTo: 'account',
  join: ({ local, remote }) => joinZeroings(local, remote),
};
