import type { LocalData } from '../../document/local-data';
import type { Entered } from '../../shared/ids';
import { preferStored } from '../../shared/prefer-stored';
import { remembered } from '../../shared/remembered';
import { localDateOnly, nowAfter, nowIso } from '../../shared/times';
import { shotsOfDay } from './ledger-lookup';
import type { CalibrationLedger } from './ledger-types';

/** Everything that was done, at its sealed time. */
export const entriesIn = remembered((ledger: CalibrationLedger): (Entered & { at: string })[] => [
  ...ledger.rangeDays.flatMap(({ events }) => events),
  ...ledger.shotEvents.map(({ id, usedAt: at, enteredAt }) => ({ id, at, enteredAt })),
  ...ledger.dopeObservations.map(({ id, observedAt: at, enteredAt }) => ({ id, at, enteredAt })),
  ...ledger.calibrationWorkflowEvents,
]);

/** The same ledger, which knows when these of its entries really were: the time that is sealed in them only tells the order. */
export function withEntered(
  ledger: CalibrationLedger,
  known: ReadonlyMap<string, string>,
): CalibrationLedger {
  const told = <Sealed extends Entered>(entries: readonly Sealed[]): readonly Sealed[] =>
    preferStored(
      entries,
      entries.map((entry) =>
        preferStored(entry, { ...entry, enteredAt: known.get(entry.id) ?? entry.enteredAt }),
      ),
    );
  const days = ledger.rangeDays.map((day) => preferStored(day, { ...day, events: told(day.events) }));
  return preferStored(ledger, {
    ...ledger,
    rangeDays: preferStored(ledger.rangeDays, days),
    shotEvents: told(ledger.shotEvents),
    dopeObservations: told(ledger.dopeObservations),
    calibrationWorkflowEvents: told(ledger.calibrationWorkflowEvents),
  });
}

const lastTimeIn = remembered(
  (ledger: CalibrationLedger): string =>
    entriesIn(ledger)
      .map(({ at }) => at)
      .sort()
      .at(-1) ?? '',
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
export function timeOfEarlierShot(ledger: CalibrationLedger, day: string): string {
  const ofThatDay = shotsOfDay(ledger, day).map(({ usedAt }) => usedAt);
  const last = ofThatDay.sort().at(-1);
  const next = last ? new Date(Date.parse(last) + APART_MS).toISOString() : '';
  return nowAfter(next, new Date(`${day}T23:59`).toISOString());
}

export const isOfToday = (time: string): boolean => localDateOnly(new Date(time)) === localDateOnly();
