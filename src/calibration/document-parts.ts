import type { AccountPart, DocumentPart } from '../document/document-part';
import { fieldwiseListPart, phoneList } from '../document/items/item-part';
import type { StoredRecord } from '../document/local-data';
import { personalListNormalizer } from '../document/repair/item-list';
import { withId } from '../document/repair/values';
import { joinAnswers } from '../records/called-right';
import { RECORD_FIELDS } from '../records/join/record-fields';
import { settleResult } from '../records/join/settle-result';
import { droppedSessions } from './ledger/dropped-sessions';
import {
  checkedLedger,
  createEmptyCalibrationLedger,
  normalizeCalibrationLedger,
  openedLedger,
  proveLedger,
} from './ledger/ledger';
import { joinCalibrationLedgers } from './ledger/ledger-merge';
import type { CalibrationLedger } from './ledger/ledger-types';
import { ledgerRecordIds, readablePart } from './ledger/readable-part';

/** DOPE of older releases, as it is stored; only what isn't a record at all goes. */
const normalizeDopeRecords = personalListNormalizer((stored) => withId(stored, 'dope') as StoredRecord);
export const dopeRecords = fieldwiseListPart(
  (stored) => normalizeDopeRecords(stored),
  RECORD_FIELDS.dopeRecord,
  settleResult,
);

/** Its history is never repaired by guessing: a ledger that breaks one of its rules is refused. */
export const calibration: DocumentPart<CalibrationLedger> = {
  belongsTo: 'account',
  empty: createEmptyCalibrationLedger,
  repair: (ledger, document, { stored, documentTime, provenLater }) =>
    normalizeCalibrationLedger(
      ledger,
      {
        dopeRecords: document.dopeRecords,
        chronographSessions: document.chronographSessions,
        droppedSessions: droppedSessions(document.chronographSessions, stored.chronographSessions),
        fallbackCapturedAt: documentTime,
      },
      provenLater ? openedLedger : checkedLedger,
    ),
  proof: proveLedger,
  readable: readablePart,
  recordIds: ledgerRecordIds,
  join: ({ local, remote }) => joinCalibrationLedgers(local, remote),
};

/**
 * What the shooter was asked about before his clicks, and calls right: doubtful values, and changes since a calibration. Asked
 * again on another phone, he might press the other button.
 */
export const confirmedChanges: AccountPart<string[]> = {
  ...phoneList((stored) => typeof stored === 'string'),
  belongsTo: 'account',
  join: ({ local, remote }) => joinAnswers(local, remote),
};
