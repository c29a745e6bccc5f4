import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import type { LocalData, StoredRecord } from '../../../document/local-data';
import type { LoadProfile, RifleProfile } from '../../../records/record-types';
import { remembered } from '../../../shared/remembered';
import { isRecord, membersOf, textOf } from '../../../shared/stored-values';
import { compareText } from '../../../shared/text-order';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { shotOfRecord } from '../entry/save-result';
import { withScopesAsKnown } from '../scope/scope-then';
import { laterBy, resultOf, timeOf } from './sent-shot';

// A rifle in a file brings its sender's results as flat records. How its bullets fly is true for whoever fires them: each is read as
// a shot from the zero that the rifle came with. None enters the ledger, from which calibrations are made.

/** The ledger with what the sender of this rifle and load had shot; the very same without any. */
export function withSentResults(
  document: Pick<LocalData, 'calibration' | 'dopeRecords' | 'rifles' | 'zeroings'>,
  ledger: CalibrationLedger,
  rifle: RifleProfile | undefined,
  load: LoadProfile,
): CalibrationLedger {
  if (!rifle) return ledger;
  const sent = document.dopeRecords
    .filter((record) => isSentWith(record, rifle, load) && shotOfRecord(document, record.id) === undefined)
    // The latest record stands first, and a day alone tells no order.
    .reverse()
    .sort((a, b) => compareText(timeOf(a), timeOf(b)))
    .slice(-MOST_RECORDS)
    .flatMap((record) => resultWith(rifle)(load)(record) ?? []);
  if (sent.length === 0) return ledger;
  const known = withScopesAsKnown(document, {
    ...ledger,
    shotEvents: sent.map(({ shot }, index) => ({ ...shot, usedAt: laterBy(index, shot.usedAt) })),
    dopeObservations: sent.map(({ observation }) => observation),
  });
  return {
    ...ledger,
    shotEvents: [...known.shotEvents, ...ledger.shotEvents],
    dopeObservations: [...known.dopeObservations, ...ledger.dopeObservations],
  };
}

/** Each has to be solved anew once rifle or load are edited, and the latest tell enough. */
const MOST_RECORDS = 30;

const resultWith = remembered((rifle: RifleProfile) =>
  remembered((load: LoadProfile) => remembered((record: StoredRecord) => resultOf(record, rifle, load))),
);

/** The shot that a record of this rifle’s and load’s sender is read as; undefined for any other record. */
export const sentShotOf = (
  record: StoredRecord,
  rifle: RifleProfile | undefined,
  load: LoadProfile | undefined,
): UsedSolutionShotEvent | undefined =>
  rifle && load && isSentWith(record, rifle, load) ? resultWith(rifle)(load)(record)?.shot : undefined;

/** Other ammunition tells nothing here, nor does what counted from a former zero of which nothing is known. */
function isSentWith(record: StoredRecord, rifle: RifleProfile, load: LoadProfile): boolean {
  const { rifleId, loadId, confirmed, createdAt, firedFor } = record;
  const { formerZero, zeroThen, isOtherRound } = membersOf(firedFor);
  return (
    rifleId === rifle.id &&
    loadId === load.id &&
    textOf(createdAt) <= load.createdAt &&
    confirmed === true &&
    (!formerZero || isRecord(zeroThen)) &&
    !isOtherRound &&
    isPersonalItemVisible(record)
  );
}
