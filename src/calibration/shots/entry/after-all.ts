import { inUseAgain, lifecycleOf } from '../../../document/items/lifecycle';
import type { LocalData, StoredRecord } from '../../../document/local-data';
import { grouped } from '../../../shared/grouped';
import { preferStored } from '../../../shared/prefer-stored';
import { immutableSnapshot, recordFingerprint } from '../../../shared/record-integrity';
import { nowAfter } from '../../../shared/times';
import { findShot, observationsOf } from '../../ledger/ledger-lookup';
import type { CalibrationLedger, DopeObservation, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { contradictedResults, disputedResults, effectiveObservationForShot } from '../../ledger/shot-results';
import { isMistake, notedAnew, notedLast } from '../../ledger/standing-shots';
import { isRecordOf, shotOfRecord } from './save-result';

// Of one shot that stands twice, each of two phones may call the one a mistake that the other one keeps: then one was fired after all. The
// history forgets nothing, so it stands there once more, and every phone writes the same.

/**
 * The document in which this restored record tells a result again: its shot was fired after all, where somebody had only called it a
 * mistake. What counts of a shot is its result in the ledger, not the record.
 */
export function withResultAfterAll(document: LocalData, recordId: string, since?: string): LocalData {
  const { calibration, dopeRecords } = document;
  const shot = findShot(calibration, shotOfRecord(document, recordId) ?? '');
  // What stands there once more, with another load or sheet, would count twice.
  if (!shot || !isMistake(calibration, notedLast(calibration, shot).id)) return document;
  const mistake = effectiveObservationForShot(calibration, shot.id)!;
  const former = observationsOf(calibration, shot.id).find(
    ({ id }) => id === mistake.supersedesObservationId,
  );
  if (!former?.observedCorrection) return document;
  const { recordFingerprint: _, enteredAt: __, ...said } = former;
  const observedAt = nowAfter(mistake.observedAt, since ?? mistake.observedAt);
  const again = { ...said, id: `again-${mistake.id}`, observedAt, supersedesObservationId: mistake.id };
  const observation = { ...again, recordFingerprint: recordFingerprint(again) };
  const dopeObservations = [...calibration.dopeObservations, observation];
  return {
    ...document,
    calibration: immutableSnapshot({ ...calibration, dopeObservations }, 'Calibration ledger'),
    dopeRecords: dopeRecords.map((record) =>
      record.id === recordId
        ? // By that time, it is known as the record of this result.
          { ...record, createdAt: observedAt, lifecycle: { ...lifecycleOf(record), editedAt: observedAt } }
        : record,
    ),
  };
}

/**
 * The document after it has met another phone's: of two results for one shot, the one that counts has its record again, which the other one,
 * such as a mistake, had put away.
 */
export function withCountingRecords(document: LocalData): LocalData {
  const { calibration, dopeRecords } = document;
  const others = contradictedResults(calibration.legacyEvidence);
  if (others.length === 0) return document;
  const records = dopeRecords.map((record) => {
    const by = resultThatPutAway(document, record, others);
    const counting = by && effectiveObservationForShot(calibration, by.shotEventId);
    return counting && isRecordOf(counting, record)
      ? inUseAgain(record, nowAfter(by.observedAt, by.observedAt))
      : record;
  });
  return { ...document, dopeRecords: preferStored(dopeRecords, records) };
}

/** A record that is in Trash because of what was entered for its shot: nobody has moved it there. */
function resultThatPutAway(
  document: LocalData,
  record: StoredRecord,
  results: readonly DopeObservation[],
): DopeObservation | undefined {
  const { state, trashedAt } = lifecycleOf(record);
  if (state !== 'trashed') return undefined;
  const shotId = shotOfRecord(document, record.id);
  return results.find(({ shotEventId, observedAt }) => shotEventId === shotId && observedAt === trashedAt);
}

/** The records of which their shooter is asked by the results of their shots: what became of a record follows from the answer. */
export const recordsAskedAbout = (document: LocalData): string[] => {
  const disputed = disputedResults(document.calibration).map(({ observation }) => observation);
  return disputed.length === 0
    ? []
    : document.dopeRecords
        .filter((record) => resultThatPutAway(document, record, disputed))
        .map(({ id }) => id);
};

/** What was fired with one rifle and load at one distance on one day may be one shot: at worst, one more waits for a result. */
const shotKey = ({ usedAt, target, snapshot: { rifle, load } }: UsedSolutionShotEvent): string =>
  `${rifle.id} ${load.id} ${target.distanceM} ${usedAt.slice(0, 10)}`;

/**
 * The shots that one phone has called mistakes while they wait for their results on the other one. A planned row is open again then, and
 * what was noted at another sheet stands there already.
 */
const onlyMistakenIn = (ledger: CalibrationLedger, other: CalibrationLedger): UsedSolutionShotEvent[] =>
  ledger.shotEvents.filter(
    (shot) =>
      !shot.rangeDayRowId &&
      observationsOf(ledger, shot.id).length === 1 &&
      isMistake(ledger, shot.id) &&
      !notedAnew(ledger, shot) &&
      findShot(other, shot.id) &&
      observationsOf(other, shot.id).length === 0,
  );

/** This phone’s document with the shots that wait for their results after all, because the other phone has kept them. */
export function withShotsAfterAll(document: LocalData, { calibration: others }: LocalData): LocalData {
  const { calibration } = document;
  const theirs = calibration === others ? [] : onlyMistakenIn(others, calibration);
  if (theirs.length === 0) return document;
  const own = grouped(onlyMistakenIn(calibration, others), shotKey);
  const fired = [...grouped(theirs, shotKey)].flatMap(([key, shots]) =>
    (own.get(key) ?? []).slice(0, shots.length).map((shot) => {
      const [mistake] = observationsOf(calibration, shot.id);
      return { ...shot, id: `again-${mistake!.id}` };
    }),
  );
  if (fired.length === 0) return document;
  const shotEvents = [...calibration.shotEvents, ...fired];
  return {
    ...document,
    calibration: immutableSnapshot({ ...calibration, shotEvents }, 'Calibration ledger'),
  };
}
