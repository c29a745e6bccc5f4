import type { EvidenceRole, RangeDayRow } from '../ledger/ledger-types';

// What a row was planned for is settled before the first shot and never changes afterwards.

export function effectiveRangeRowRole(_day: unknown, row: RangeDayRow): EvidenceRole {
  return row.evidenceRole;
}

export function removeBlindStatusForFit(..._request: unknown[]): never {
  throw new Error(
    'A BLIND HOLDOUT result is permanently excluded from fitting. Start a new Range Day with new CALIBRATION FIT rows.',
  );
}

export function rangeDayRequiresNewHoldoutSet(_day: unknown): false {
  return false;
}
