import type { DocumentPart } from '../document/document-part';
import { listPart } from '../document/items/item-part';
import { withLifecycleOf } from '../document/items/lifecycle';
import { joinLists } from '../document/join/join-lists';
import { mergeRecordCopies } from '../document/join/record-copies';
import { isRecord, listOf, textOf } from '../shared/stored-values';
import { compareText } from '../shared/text-order';
import { normalizeChronographSessions } from './repair-sessions';
import type { EvidenceSession } from './session/evidence-session';
import { mergeChronographSessionEvents } from './session/session-merge';

const MOST_DEVICE_CAPTURES = 500;

export const chronographSessions = listPart(
  (stored) => normalizeChronographSessions(stored),
  (local, remote) => {
    const merged = mergeChronographSessionEvents(local as EvidenceSession, remote as EvidenceSession);
    return withLifecycleOf(merged, mergeRecordCopies(local, remote));
  },
);

/** Readings of Bluetooth devices; of a long list only the last ones are kept, so the latest must stand at its end. */
export const deviceCaptures: DocumentPart<unknown[]> = {
  belongsTo: 'account',
  empty: () => [],
  repair(stored) {
    const captures = listOf(stored);
    return captures.length > MOST_DEVICE_CAPTURES ? captures.slice(-MOST_DEVICE_CAPTURES) : captures;
  },
  join: (sides) =>
    [...joinLists<unknown>()(sides)].sort((a, b) => compareText(captureTime(a), captureTime(b))),
};

const captureTime = (capture: unknown): string => (isRecord(capture) ? textOf(capture.capturedAt) : '');
