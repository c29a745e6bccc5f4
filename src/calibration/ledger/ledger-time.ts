import type { LocalData } from '../../document/local-data';
import { remembered } from '../../shared/remembered';
import { localDateOnly, nowAfter, nowIso } from '../../shared/times';
import type { CalibrationLedger } from './ledger-types';

const lastTimeIn = remembered(
  ({ rangeDays, shotEvents, dopeObservations, calibrationWorkflowEvents }: CalibrationLedger): string => {
    const times = [
      ...rangeDays.flatMap(({ events }) => events.map(({ at }) => at)),
      ...shotEvents.map(({ usedAt }) => usedAt),
      ...dopeObservations.map(({ observedAt }) => observedAt),
      ...calibrationWorkflowEvents.map(({ at }) => at),
    ];
    return times.reduce((last, time) => (time > last ? time : last), '');
  },
);

/**
 * Now, or just after the last step: the history goes by its times, and the clock that gave the last one may have been
 * ahead.
 */
export const timeOfNextStep = (ledger: CalibrationLedger, now = nowIso()): string =>
  nowAfter(lastTimeIn(ledger), now);

/** The same behind every word on a zero that this phone knows: what is shot or said after one is never taken for earlier. */
export const timeOfNextEntry = (
  { calibration, zeroings }: Pick<LocalData, 'calibration'> & { zeroings: readonly { at: string }[] },
  now = nowIso(),
): string =>
  timeOfNextStep(
    calibration,
    zeroings.reduce((time, { at }) => nowAfter(at, time), now),
  );

/** Between two of them, the scope may have been zeroed. */
const APART_MS = 10;

/** Of a shot that is recorded on a later day than it was fired: the end of that day, behind all else that was done then. */
export function timeOfEarlierShot({ shotEvents }: CalibrationLedger, day: string): string {
  const ofThatDay = shotEvents.flatMap(({ usedAt }) =>
    localDateOnly(new Date(usedAt)) === day ? usedAt : [],
  );
  const last = ofThatDay.sort().at(-1);
  const next = last ? new Date(Date.parse(last) + APART_MS).toISOString() : '';
  return nowAfter(next, new Date(`${day}T23:59`).toISOString());
}

export const isOfToday = (time: string): boolean => localDateOnly(new Date(time)) === localDateOnly();
