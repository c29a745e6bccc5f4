/*
 * Tells the account document how to repair, join and edit its chronograph sessions and its device
 * captures. Stored sessions are normalized first and then matched with the boxes that the document
 * has now. Captures are sorted by time when copies are joined, and repair cuts the list from its
 * front, so the two steps together drop the oldest.
 */
import type { AccountPart, DocumentPart } from '../document/document-part';
import { withFieldTimes } from '../document/items/fields';
import { listPart } from '../document/items/item-part';
import { joinLists } from '../document/join/join-lists';
import { RECORD_FIELDS } from '../records/join/record-fields';
import type { ChronographSession } from '../records/velocity/chronograph-session';
import { withBoxesByNow } from '../reloading/book/boxes';
import { isRecord, listOf, textOf } from '../shared/stored-values';
import { compareText } from '../shared/text-order';
import { normalizeChronographSessions } from './repair-sessions';
import { joinSessionCopies } from './session/join-copies';

const MOST_DEVICE_CAPTURES = 500;

export const chronographSessions: AccountPart<ChronographSession[]> = {
  ...listPart(
    (stored, document) => withBoxesByNow(normalizeChronographSessions(stored), document),
    joinSessionCopies,
  ),
  edited: withFieldTimes(RECORD_FIELDS.chronographSession),
  isReadLater: true,
};

/** Readings of Bluetooth devices; of a long list only the last ones are kept, so the latest must stand at its end. */
export const deviceCaptures: DocumentPart<unknown[]> = {
  belongsTo: 'account',
  empty: () => [],
  repair(stored) {
    const captures = listOf(stored);
    // Of 620 captures the first 120 go.
    return captures.length > MOST_DEVICE_CAPTURES ? captures.slice(-MOST_DEVICE_CAPTURES) : captures;
  },
  // Spread into a new array first, because sort changes its array in place.
  join: (sides) =>
    [...joinLists<unknown>()(sides)].sort((a, b) => compareText(captureTime(a), captureTime(b))),
};

const captureTime = (capture: unknown): string => (isRecord(capture) ? textOf(capture.capturedAt) : '');
