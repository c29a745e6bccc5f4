import type { LocalData } from '../../../document/local-data';
import { immutableSnapshot, recordFingerprint } from '../../../shared/record-integrity';
import { nowAfter } from '../../../shared/times';
import { findShot, observationsOf } from '../../ledger/ledger-lookup';
import { effectiveObservationForShot } from '../../ledger/shot-results';
import { isMistake } from '../../ledger/standing-shots';
import { dopeRecordOf, shotOfRecord, withSavedResult } from './save-result';

/**
 * The document with the result of a shot that was fired after all, and only called a mistake; undefined where nobody did. The history
 * forgets nothing: the result follows there once more, and every phone writes the same.
 */
export function withResultAfterAll(document: LocalData, recordId: string): LocalData | undefined {
  const { calibration, dopeRecords } = document;
  const shot = findShot(calibration, shotOfRecord(document, recordId) ?? '');
  if (!shot || !isMistake(calibration, shot.id)) return undefined;
  const mistake = effectiveObservationForShot(calibration, shot.id)!;
  const former = observationsOf(calibration, shot.id).find(
    ({ id }) => id === mistake.supersedesObservationId,
  );
  if (!former?.observedCorrection) return undefined;
  const { recordFingerprint: _, enteredAt: __, ...said } = former;
  const observedAt = nowAfter(mistake.observedAt, mistake.observedAt);
  const again = { ...said, id: `again-${mistake.id}`, observedAt, supersedesObservationId: mistake.id };
  const observation = { ...again, recordFingerprint: recordFingerprint(again) };
  return {
    ...document,
    calibration: immutableSnapshot(
      { ...calibration, dopeObservations: [...calibration.dopeObservations, observation] },
      'Calibration ledger',
    ),
    dopeRecords: withSavedResult(dopeRecords, {
      dopeRecord: dopeRecordOf(observation, shot),
      earlierRecordIds: [],
      observedAt,
    }),
  };
}
