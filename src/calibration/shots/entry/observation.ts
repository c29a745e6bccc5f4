/*
 * Builds the record of what was seen of a fired shot and adds it to the ledger.
 * createDopeObservation has readEvidence work out the correction, checks the remaining entries and
 * ties the record to the shot by ID and snapshot fingerprint. appendDopeObservation comes before
 * it with the questions that need the whole ledger: whether the shot exists, the ID is free, the
 * right predecessor is named and the result is unsealed. A broken rule throws, and a success
 * returns a new ledger that the caller must go on with.
 */
import {
  immutableSnapshot,
  recordFingerprint,
  requireFinite,
  requireIso,
  requireText,
} from '../../../shared/record-integrity';
import { findShot } from '../../ledger/ledger-lookup';
import type {
  CalibrationLedger,
  DopeObservation,
  MeasurementSource,
  ObservedGroup,
  RoundsShot,
  UsedSolutionShotEvent,
} from '../../ledger/ledger-types';
import { effectiveObservationForShot } from '../../ledger/shot-results';
import { type ObservedEvidence, readEvidence } from './observed-evidence';

export interface ObservedGroupInput {
  /**
   * A whole number of at least 1.
   */
  shotCount: number;
  /** Null: known to be unknown. Left out: the measured impact, where there is one. */
  centre?: { verticalMm: number; horizontalMm: number; source?: MeasurementSource } | null;
  size?: {
    /**
     * Null or left out means not measured, while 0 is a valid measurement.
     */
    extremeSpreadMm?: number | null;
    meanRadiusMm?: number | null;
    source?: MeasurementSource;
  } | null;
}

export interface ObservationInput {
  id: string;
  shotEventId: string;
  observedAt: string;
  /**
   * Needed as soon as the shot has a current observation, and then it must be that one's ID.
   */
  supersedesObservationId?: string | null;
  /**
   * The level is required. The value is an optional share from 0 to 1, stored as null when absent.
   */
  confidence: { level: DopeObservation['confidence']['level']; value?: number | null };
  notes?: string;
  wasCalm?: boolean;
  /** Its rounds, where they weren't those of its load. */
  rounds?: RoundsShot;
  /** Every inspected result has one. */
  group?: ObservedGroupInput;
  evidence: ObservedEvidence;
}

/** What the paper, or the turret that centred the shot, says about the solution it was fired with. */
export function createDopeObservation(shot: UsedSolutionShotEvent, input: ObservationInput): DopeObservation {
  // Shot and input arrive separately. Without this check, the dial and fingerprint of one shot
  // could end up in the result of another.
  if (input.shotEventId !== shot.id) {
    throw new Error('Observation does not reference the supplied historical shot event.');
  }
  // Has to come before the group, whose centre falls back to the impact found here.
  const { rawEvidence, observedCorrection, impact } = readEvidence(shot, input.evidence);
  // Without an inspection a given group is ignored. With one, a missing group is refused for want
  // of a shot count.
  const group =
    rawEvidence.method === 'not_inspected'
      ? { shotCount: null, centre: null, size: null }
      : readGroup(input.group, impact);
  const { supersedesObservationId } = input;
  // The evidence role is copied from the shot, so the input can't change what the result counts
  // as. wasCalm is written only when true: false and left out give the same record, and so the
  // same fingerprint.
  const observation = {
    schemaVersion: 1 as const,
    id: requireText(input.id, 'Observation ID'),
    shotEventId: shot.id,
    shotSnapshotFingerprint: shot.snapshotFingerprint,
    observedAt: requireIso(input.observedAt, 'Observed at'),
    evidenceRole: shot.evidenceRole,
    confirmed: true as const,
    supersedesObservationId:
      supersedesObservationId == null
        ? null
        : requireText(supersedesObservationId, 'Superseded observation ID'),
    confidence: readConfidence(input.confidence),
    group,
    notes: input.notes?.trim() ?? '',
    ...(input.wasCalm && { wasCalm: true }),
    ...input.rounds,
    rawEvidence,
    observedCorrection,
  };
  // The fingerprint is taken before it is itself added. Whoever computes it again must leave the
  // recordFingerprint field out.
  return immutableSnapshot(
    { ...observation, recordFingerprint: recordFingerprint(observation) },
    'DOPE observation',
  );
}

/** Adds a result. Nothing is overwritten: a correction names the result that it takes the place of. */
export function appendDopeObservation(ledger: CalibrationLedger, input: ObservationInput): CalibrationLedger {
  const shot = findShot(ledger, input.shotEventId);
  if (!shot) throw new Error(`Historical shot event ${input.shotEventId} was not found.`);
  if (ledger.dopeObservations.some(({ id }) => id === input.id)) {
    throw new Error(`Observation ${input.id} already exists.`);
  }
  // The result that stands now, after earlier corrections. If b has replaced a, a third entry must
  // name b. This keeps two results from both claiming to be the latest.
  const current = effectiveObservationForShot(ledger, shot.id);
  if (current && input.supersedesObservationId !== current.id) {
    throw new Error(
      `Append-only correction must explicitly supersede the current observation ${current.id}.`,
    );
  }
  if (!current && input.supersedesObservationId) {
    throw new Error('There is no current observation to supersede.');
  }
  // Asked before the evidence is read, so a sealed shot is refused as sealed whatever was typed
  // for it.
  requireUnsealed(ledger, shot);
  const observation = createDopeObservation(shot, input);
  return immutableSnapshot(
    { ...ledger, dopeObservations: [...ledger.dopeObservations, observation] },
    'Calibration ledger',
  );
}

/**
 * Concerns blind hold-outs that belong to a row; other shots pass at once. A shot noted with
 * besidePlan has neither that role nor a row, and so isn't held back.
 */
function requireUnsealed({ rangeDays }: CalibrationLedger, shot: UsedSolutionShotEvent): void {
  const { evidenceRole, rangeDayRowId } = shot;
  if (evidenceRole !== 'blind_holdout' || !rangeDayRowId) return;
  const day = rangeDays.find(({ rows }) => rows.some(({ id }) => id === rangeDayRowId));
  // Without its day nobody can tell whether the seal is broken, so the result is refused and not
  // let through.
  if (!day) throw new Error(`Blind shot ${shot.id} has no Range Day.`);
  // On a day that another phone has ended, no candidate can follow that the result could shape.
  if (!day.events.some(({ type }) => type === 'candidate_frozen' || type === 'completed')) {
    throw new Error('Blind hold-out results remain sealed until the calibration candidate is frozen.');
  }
}

function readConfidence({ level, value }: ObservationInput['confidence']): DopeObservation['confidence'] {
  // Checked at run time too, because an empty choice from a form can get past the type.
  if (!['low', 'medium', 'high'].includes(level)) {
    throw new Error('Observation confidence level is required.');
  }
  if (value == null) return { level, value: null };
  const share = requireFinite(value, 'Observation confidence');
  // Both ends are allowed: 0 and 1 pass, 1.2 is refused.
  if (share < 0 || share > 1) throw new Error('Observation confidence must be from 0 to 1.');
  return { level, value: share };
}

/**
 * Anything but a confirmed photo counts as measured by hand, also when no source is given.
 */
const sourceOf = (source: MeasurementSource | undefined): MeasurementSource =>
  source === 'photo_confirmed' ? source : 'manual';

function readGroup(given: ObservedGroupInput | undefined, impact: ObservedGroup['centre']): ObservedGroup {
  const shotCount = requireFinite(given?.shotCount, 'Shot count');
  if (!Number.isInteger(shotCount) || shotCount < 1) {
    throw new Error('Shot count must be a positive integer.');
  }
  // Compares with undefined on purpose: null must reach readCentre and stay null, or a centre
  // known to be unknown would be replaced by the impact.
  const centre = given?.centre === undefined ? impact : readCentre(given.centre);
  return { shotCount, centre, size: readSize(given?.size) };
}

/**
 * Null passes straight through. Negative offsets are fine here, since they mean low or left.
 */
function readCentre(given: NonNullable<ObservedGroupInput['centre']> | null): ObservedGroup['centre'] {
  return (
    given && {
      verticalMm: requireFinite(given.verticalMm, 'Group centre vertical offset'),
      horizontalMm: requireFinite(given.horizontalMm, 'Group centre horizontal offset'),
      source: sourceOf(given.source),
    }
  );
}

function readSize(given: ObservedGroupInput['size']): ObservedGroup['size'] {
  if (!given) return null;
  const measured = (value: number | null | undefined, label: string) =>
    value == null ? null : requireFinite(value, label);
  const extremeSpreadMm = measured(given.extremeSpreadMm, 'Extreme spread');
  const meanRadiusMm = measured(given.meanRadiusMm, 'Mean radius');
  // A measure that wasn't taken counts as 0 for this comparison alone; it is stored as null.
  if ((extremeSpreadMm ?? 0) < 0 || (meanRadiusMm ?? 0) < 0) {
    throw new Error('Group-size measurements cannot be negative.');
  }
  return { extremeSpreadMm, meanRadiusMm, source: sourceOf(given.source) };
}
