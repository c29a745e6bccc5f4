/*
 * Compares this phone's own document with the joined one and turns the differences into sentences
 * for the user. rangeDaysMet finds the day in use on both sides, then reports in a fixed order:
 * days that go on although they were ended here, distances shot twice, and a change of the day in
 * use. The helpers read the same two calibrations, and an empty list means there is nothing to
 * tell.
 */
import type { LocalData } from '../../document/local-data';
import { listed } from '../../shared/words';
import { findRangeDay, findShot } from '../ledger/ledger-lookup';
import type { CalibrationRangeDay, UsedSolutionShotEvent } from '../ledger/ledger-types';
import { isBesideFilledRow, shotOfRow } from '../ledger/standing-shots';
import { begunRangeDays, nameWithTime, rangeDayInUse } from './lifecycle';

type Days = Pick<LocalData, 'calibration' | 'rangeDayId'>;

const PLACE = 'DOPE in MY WORKSPACE';

/** What another phone has made of this one's Range Days, for whoever expects them as they were. */
export function rangeDaysMet(local: Days, joined: Days): string[] {
  const [before, now] = [local, joined].map((document) =>
    rangeDayInUse(document.calibration, document.rangeDayId),
  );
  const begun = begunRangeDays(joined.calibration);
  // A day missing from the local document gives undefined here and is left out, because nobody on
  // this phone had ended it.
  const outlived = begun.filter(({ id }) =>
    findRangeDay(local.calibration, id)?.events.some(({ type }) => type === 'completed'),
  );
  const told = outlived.map((day) => {
    // This compares objects, not ids, so it relies on both lookups handing out the same day object
    // from the joined calibration.
    const next =
      day === now
        ? `${PLACE} shows its shots. If it is over, end it there.`
        : 'It waits until the one in use has ended.';
    return `The Range Day ${nameWithTime(day)} was ended while another phone was still shooting it, so it goes on. ${next}`;
  });
  // Stays silent when the day in use kept its id, when neither side has one, or when the sentences
  // above already explain the new one.
  const isAsTold = before?.id === now?.id || outlived.some((day) => day === now);
  const change = before && !isAsTold ? changeText(joined, before, now, begun) : [];
  return [...told, ...shotTwice(local, joined), ...change];
}

/** Both had their result called a part of the calibration. */
function shotTwice({ calibration: before }: Days, { calibration }: Days): string[] {
  // Looks at the shot as it stood in the local ledger: if it was already beside a filled row
  // there, joining brought no news about it.
  const wasTold = (shot: UsedSolutionShotEvent) =>
    findShot(before, shot.id) && isBesideFilledRow(before, shot);
  const beside = calibration.shotEvents.filter(
    (shot) => isBesideFilledRow(calibration, shot) && !wasTold(shot),
  );
  return calibration.rangeDays.flatMap((day) => {
    const ofDay = beside.filter(({ rangeDayRowId }) => day.rows.some(({ id }) => id === rangeDayRowId));
    if (ofDay.length === 0) return [];
    // The set names a distance once however many shots share it: extra shots at 300, 300 and 500 m
    // give "300 m" and "500 m".
    const placesM = [...new Set(ofDay.map(({ target }) => `${target.distanceM} m`))];
    return `Two phones shot ${listed(placesM)} for the Range Day ${nameWithTime(day)}. It goes by one result of each distance: the history in ${PLACE} says which. The other tells only of later clicks.`;
  });
}

function changeText(
  { calibration }: Days,
  before: CalibrationRangeDay,
  now: CalibrationRangeDay | null | undefined,
  begun: readonly CalibrationRangeDay[],
): string[] {
  const name = nameWithTime(before);
  // The former day is still begun in the joined ledger, so it was displaced and not ended. This
  // must be asked before the texts below, which speak of an early end.
  if (now && begun.some(({ id }) => id === before.id)) {
    return [
      `The Range Day ${nameWithTime(now)} was begun on another phone and has shots with the same load, so it is in use here, too. Nothing was shot on ${name}: that one waits until the other has ended.`,
    ];
  }
  // With a shot for every row the day had run its course, so its end is no surprise.
  if (before.rows.every(({ id }) => shotOfRow(calibration, id))) return [];
  const next = now
    ? `The one in use is now ${nameWithTime(now)}.`
    : `To shoot the rest, plan a new one: ${PLACE}.`;
  return [`Another phone has ended the Range Day ${name} early. What was shot on it is kept. ${next}`];
}
