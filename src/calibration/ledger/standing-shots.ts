import { APP_NOTES } from '../../records/app-notes';
import { grouped } from '../../shared/grouped';
import { remembered } from '../../shared/remembered';
import { localDateOnly } from '../../shared/times';
import { findShot, observationsOf, shotsOfDay } from './ledger-lookup';
import type {
  CalibrationLedger,
  DopeObservation,
  UsedSolutionShotEvent,
  UsedSolutionSnapshot,
} from './ledger-types';
import { effectiveObservationForShot, isOfOtherRounds, type ShotResult } from './shot-results';

/** The result of a shot that was never fired as it was recorded says so: the history forgets nothing. */
export const saysMistake = ({ rawEvidence, notes }: DopeObservation): boolean =>
  rawEvidence.method === 'not_inspected' && notes === APP_NOTES.mistake;

export function isMistake(ledger: CalibrationLedger, shotEventId: string): boolean {
  const result = effectiveObservationForShot(ledger, shotEventId);
  return result !== null && saysMistake(result);
}

/**
 * What was recorded last for the day of that time, by its own rifle or load: it tells of the others of that day, and of no other day. A shot
 * of a half-known day may be of any.
 */
export function lastOfDay(
  ledger: CalibrationLedger,
  at: string,
  isOfThis: (snapshot: UsedSolutionSnapshot) => boolean,
): UsedSolutionShotEvent | undefined {
  return shotsOfDay(ledger, localDateOnly(new Date(at))).findLast(
    ({ id, snapshot }) => isOfThis(snapshot) && !snapshot.writtenDay && !isMistake(ledger, id),
  );
}

/** Also one that is noted with another load was calculated once. */
const isOneShot = (one: UsedSolutionShotEvent, other: UsedSolutionShotEvent): boolean =>
  one.usedAt === other.usedAt &&
  one.snapshot.calculation.calculatedAt === other.snapshot.calculation.calculatedAt;

/**
 * How a shot stands there once more that is no mistake but for its sheet, plan, load, dial or air: with the sheet that its photo showed, beside its
 * Range Day, with the load that was fired, with the dial that was set, or in the air of that place.
 */
export const notedAnew = (
  ledger: CalibrationLedger,
  shot: UsedSolutionShotEvent,
): UsedSolutionShotEvent | undefined =>
  isMistake(ledger, shot.id)
    ? ledger.shotEvents.find((later) => isOneShot(later, shot) && later.sequence > shot.sequence)
    : undefined;

/** The same shot as it is known by now, however often it was noted anew. */
export function notedLast(ledger: CalibrationLedger, shot: UsedSolutionShotEvent): UsedSolutionShotEvent {
  const anew = notedAnew(ledger, shot);
  return anew ? notedLast(ledger, anew) : shot;
}

/** Under which id a shot is known by now that was noted anew, by each that it had before: what was said of it names that one. */
export const notedAnewIds = remembered(
  (ledger: CalibrationLedger): ReadonlyMap<string, string> =>
    new Map(
      ledger.dopeObservations.filter(saysMistake).flatMap(({ shotEventId }) => {
        const shot = findShot(ledger, shotEventId);
        const last = shot && notedLast(ledger, shot);
        return last && last !== shot ? [[shotEventId, last.id] as const] : [];
      }),
    ),
);

/** What counts by now of the shot that this result was entered for, however often either was put right. */
export function resultByNow(ledger: CalibrationLedger, observationId: string): ShotResult | undefined {
  const named = ledger.dopeObservations.find(({ id }) => id === observationId);
  const first = named && findShot(ledger, named.shotEventId);
  const shot = first && notedLast(ledger, first);
  const observation = shot && effectiveObservationForShot(ledger, shot.id);
  return observation ? { shot, observation } : undefined;
}

/** Whether its turrets stood elsewhere than its shooter had first said. */
export const hadForgottenDial = (
  { shotEvents }: Pick<CalibrationLedger, 'shotEvents'>,
  shot: UsedSolutionShotEvent,
): boolean =>
  shotEvents.some(
    (first) =>
      isOneShot(first, shot) &&
      first.sequence < shot.sequence &&
      (['elevationClicks', 'windClicks'] as const).some(
        (turret) => first.actualInitialDial[turret] !== shot.actualInitialDial[turret],
      ),
  );

const shotsByRow = remembered((shots: readonly UsedSolutionShotEvent[]) =>
  grouped(shots, ({ rangeDayRowId }) => rangeDayRowId),
);
const shotsBySheet = remembered((shots: readonly UsedSolutionShotEvent[]) =>
  grouped(shots, ({ targetId }) => targetId),
);

/** The shot that fills a planned row, unless its rounds were others. After a mistake the row was open, and whoever shot it then did so for good. */
export function shotOfRow(ledger: CalibrationLedger, rowId: string): UsedSolutionShotEvent | undefined {
  const standing = (shotsByRow(ledger.shotEvents).get(rowId) ?? []).filter(
    ({ id }) => !isMistake(ledger, id) && !isOfOtherRounds(ledger, id),
  );
  return standing.find(({ id }) => !observationsOf(ledger, id).some(saysMistake)) ?? standing[0];
}

/** Two phones may each have shot a planned distance: only one of their shots is the plan’s. */
export function isBesideFilledRow(
  ledger: CalibrationLedger,
  { id, rangeDayRowId }: UsedSolutionShotEvent,
): boolean {
  if (!rangeDayRowId || isMistake(ledger, id) || isOfOtherRounds(ledger, id)) return false;
  return shotOfRow(ledger, rangeDayRowId)?.id !== id;
}

export const lastShotAtSheet = (
  ledger: CalibrationLedger,
  targetId: string,
): UsedSolutionShotEvent | undefined =>
  shotsBySheet(ledger.shotEvents)
    .get(targetId)
    ?.findLast(({ id }) => !isMistake(ledger, id));

/** Whether nobody prints a sheet once more: what hit it is known, or it was planned for the shot that has been fired at it. */
export function isSheetDone(ledger: CalibrationLedger, targetId: string): boolean {
  const shot = lastShotAtSheet(ledger, targetId);
  if (!shot) return false;
  const result = effectiveObservationForShot(ledger, shot.id);
  return (
    (result !== null && result.rawEvidence.method !== 'not_inspected') ||
    ledger.rangeDays.some(({ rows }) => rows.some((row) => row.targetId === targetId))
  );
}
