import { atOnce, type Steps } from '../../shared/in-turns';
import { immutableSnapshot, recordFingerprint } from '../../shared/record-integrity';
import { remembered } from '../../shared/remembered';
import { listOf, membersOf } from '../../shared/stored-values';
import { testLedger } from './ledger-rules';
import type { CalibrationLedger, CalibrationProfileVersion, CalibrationRangeDay } from './ledger-types';
import { type LegacySources, normalizeLegacyEvidenceRecords } from './legacy-evidence';
import { isSameProfileVersion } from './profile-versions';

export function createEmptyCalibrationLedger(): CalibrationLedger {
  return snapshot({
    schemaVersion: 1,
    shotEvents: [],
    dopeObservations: [],
    rangeDays: [],
    calibrationProposals: [],
    calibrationWorkflowEvents: [],
    profileVersions: [],
    legacyEvidence: [],
  });
}

/** Ledgers that have passed every rule. They can't change any more, so they needn't pass again. */
const verified = new WeakSet<object>();
/** Those that have yet to be proven: see `openedLedger`. */
const opened = new WeakSet<object>();
/** The records in them, whose seals are still to be compared. */
const unproven = new WeakSet<object>();
const isUnproven = (record: object) => unproven.has(record);

const recordsIn = (ledger: CalibrationLedger) => Object.values(ledger).flatMap(listOf) as object[];

/**
 * Refuses a ledger that breaks a rule: its records are evidence, so nothing in them is repaired. `accepted` says how
 * much of that is done at once.
 */
export function normalizeCalibrationLedger(
  value: unknown,
  sources?: LegacySources,
  accepted: (ledger: CalibrationLedger) => CalibrationLedger = checkedLedger,
): CalibrationLedger {
  const stored = membersOf(value);
  const legacyEvidence = normalizeLegacyEvidenceRecords(stored.legacyEvidence, sources);
  const isKnown = verified.has(stored) || opened.has(stored);
  if (isKnown && legacyEvidence === stored.legacyEvidence) return value as CalibrationLedger;
  const ledger = {
    schemaVersion: 1,
    shotEvents: listOf(stored.shotEvents),
    dopeObservations: listOf(stored.dopeObservations),
    rangeDays: listOf(stored.rangeDays),
    calibrationProposals: listOf(stored.calibrationProposals),
    calibrationWorkflowEvents: listOf(stored.calibrationWorkflowEvents),
    profileVersions: listOf(stored.profileVersions),
    legacyEvidence,
  } as CalibrationLedger;
  return accepted(ledger);
}

/**
 * The ledger itself, once it has passed every rule; refused with the message of the first that it breaks. Who fires a shot
 * before the history is proven doesn't wait for that: only the seals of new records are compared at once.
 */
export function checkedLedger(ledger: CalibrationLedger): CalibrationLedger {
  if (recordsIn(ledger).some(isUnproven)) {
    atOnce(testLedger(ledger, { isSealLeft: isUnproven }));
    opened.add(ledger);
  } else {
    atOnce(proveLedger(ledger));
  }
  return ledger;
}

/** Tests all of it, a little at a time. */
export function* proveLedger(ledger: CalibrationLedger): Steps<void> {
  if (verified.has(ledger)) return;
  for (const record of recordsIn(ledger)) {
    immutableSnapshot(record);
    yield;
  }
  yield* testLedger(snapshot(ledger));
  for (const record of recordsIn(ledger)) unproven.delete(record);
  verified.add(ledger);
}

/** A ledger that the phone has kept, before its history is proven: that would hold up the first screen for seconds. */
export function openedLedger(ledger: CalibrationLedger): CalibrationLedger {
  try {
    for (const record of recordsIn(ledger)) unproven.add(record);
    return checkedLedger(ledger);
  } catch {
    // Of all the rules that it breaks, the first is told.
    atOnce(proveLedger(ledger));
    return ledger;
  }
}

/**
 * The same for ledgers that say the same. What is sealed counts as its seal: a phone takes seconds to digest the shots of
 * years once more.
 */
export const ledgerFingerprint = remembered((ledger: CalibrationLedger): string =>
  recordFingerprint({
    ...ledger,
    shotEvents: ledger.shotEvents.map((shot) => ({ ...shot, snapshot: undefined })),
    dopeObservations: ledger.dopeObservations.map((observation) => observation.recordFingerprint),
  }),
);

export function appendCalibrationRangeDay(
  ledger: CalibrationLedger,
  day: CalibrationRangeDay,
): CalibrationLedger {
  if (ledger.rangeDays.some(({ id }) => id === day.id))
    throw new Error(`Range Day ${day.id} already exists.`);
  if (ledger.rangeDays.some(({ planFingerprint }) => planFingerprint === day.planFingerprint)) {
    throw new Error('This exact Range Day plan is already stored.');
  }
  return snapshot({ ...ledger, rangeDays: [...ledger.rangeDays, day] });
}

export function appendCalibrationProfileVersion(
  ledger: CalibrationLedger,
  version: CalibrationProfileVersion,
): CalibrationLedger {
  const stored = ledger.profileVersions.find(({ id }) => id === version.id);
  if (!stored) return snapshot({ ...ledger, profileVersions: [...ledger.profileVersions, version] });
  if (isSameProfileVersion(stored, version)) return ledger;
  throw new Error(`Calibration profile ${version.id} has conflicting immutable content.`);
}

/** Puts the next state of a Range Day in the place of the state it was prepared from. */
export function replaceCalibrationRangeDay(
  ledger: CalibrationLedger,
  expectedDay: CalibrationRangeDay,
  nextDay: CalibrationRangeDay,
): CalibrationLedger {
  const stored = ledger.rangeDays.find(({ id }) => id === expectedDay.id);
  if (!stored) throw new Error(`Range Day ${expectedDay.id} was not found.`);
  if (nextDay.id !== expectedDay.id || nextDay.planFingerprint !== expectedDay.planFingerprint) {
    throw new Error('A Range Day transition cannot rewrite the locked plan identity.');
  }
  if (recordFingerprint(stored) !== recordFingerprint(expectedDay)) {
    throw new Error('Range Day changed since this transition was prepared.');
  }
  return snapshot({ ...ledger, rangeDays: ledger.rangeDays.map((day) => (day === stored ? nextDay : day)) });
}

function snapshot(ledger: CalibrationLedger): CalibrationLedger {
  return immutableSnapshot(ledger, 'Calibration ledger');
}
