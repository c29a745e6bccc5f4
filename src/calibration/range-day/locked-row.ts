/*
 * Holds a shot to the planned row it names. The shot is looked up first, then its row across the
 * Range Days, then the day's events, and only then are the two compared, so the first failure
 * decides which error is thrown. Nothing is changed in the ledger.
 */
import { isSameDistance } from '../ledger/distances';
import { check, type Rule } from '../ledger/integrity-rule';
import { findShot } from '../ledger/ledger-lookup';
import type {
  CalibrationLedger,
  CalibrationRangeDay,
  RangeDayRow,
  UsedSolutionShotEvent,
} from '../ledger/ledger-types';

interface LockedRow {
  day: CalibrationRangeDay;
  row: RangeDayRow;
}

/** The planned row with this id, whichever Range Day it belongs to. */
export function requireLockedRow({ rangeDays }: CalibrationLedger, rowId: string): LockedRow {
  // Searches every day instead of stopping at the first hit, so an id that occurs twice is refused
  // just like one that is absent.
  const planned = rangeDays.flatMap((day) =>
    day.rows.filter(({ id }) => id === rowId).map((row) => ({ day, row })),
  );
  if (planned.length === 1) return planned[0]!;
  throw new Error(`Range-day row ${rowId} must exist exactly once.`);
}

/**
 * Each test is true when its rule is broken. Rifle, load and profile are compared with the day,
 * target and role with the row, which is why both travel together. Distance goes through
 * `isSameDistance`, as the duplicate check in the draft does.
 */
const LOCKED: readonly Rule<UsedSolutionShotEvent, LockedRow>[] = [
  [
    'Shot rifle/load/profile snapshot does not match its locked Range Day.',
    ({ snapshot }, { day }) =>
      day.rifleId !== snapshot.rifle.id ||
      day.loadId !== snapshot.load.id ||
      day.profileVersionId !== snapshot.ballisticProfileVersionId,
  ],
  [
    'Shot target, distance and evidence role must match its locked Range Day row.',
    (shot, { row }) =>
      row.targetId !== shot.targetId ||
      row.evidenceRole !== shot.evidenceRole ||
      !isSameDistance(row.distanceM, shot.target.distanceM),
  ],
];

export function assertFitsLockedRow(shot: UsedSolutionShotEvent, planned: LockedRow): void {
  check(shot.id, shot, LOCKED, planned);
}

/** Refuses a shot that isn't the one planned for its row. A shot outside any plan passes. */
export function assertShotMatchesRangeDay(ledger: CalibrationLedger, shotEventId: string): void {
  const shot = findShot(ledger, shotEventId);
  if (!shot) throw new Error(`Shot event ${shotEventId} was not found.`);
  if (!shot.rangeDayRowId) return;
  const planned = requireLockedRow(ledger, shot.rangeDayRowId);
  // A day without events still has the status planned. One event of any type is enough here, so
  // shots of a completed day can be checked too.
  if (planned.day.events.length === 0) {
    throw new Error('A shot cannot be linked before its Range Day is started and roles are locked.');
  }
  assertFitsLockedRow(shot, planned);
}
