import { phoneList } from '../document/items/item-part';
import { isSeenClicks } from './seen-clicks';
import { isZeroing } from './zeroing';

export const seenClicks = phoneList(isSeenClicks);

/** With which loads the owner has zeroed his rifles. */
export const zeroings = phoneList(isZeroing);
