/*
 * Turns a calculated solution into the lasting record of a shot and adds that record to a ledger.
 * Building it first checks that solution, rifle, load and profile belong together, then settles
 * the distance, the recommended correction and the clicks really dialled, and at last freezes a
 * snapshot inside a frozen event. Appending builds the event before it compares it with the shots
 * and planned rows already there. A broken rule throws, so a caller gets either a complete result
 * or none.
 */
import type { Unmeasured } from '../../../ballistics/environment/provenance';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import type { LoadProfile, RifleProfile } from '../../../records/record-types';
import {
  createCalibrationId,
  immutableSnapshot,
  recordFingerprint,
  requireFinite,
  requireIso,
  requireText,
} from '../../../shared/record-integrity';
import { nowIso } from '../../../shared/times';
import { isSameDistance } from '../../ledger/distances';
import { check, type Rule } from '../../ledger/integrity-rule';
import { findShot } from '../../ledger/ledger-lookup';
import type {
  CalibrationLedger,
  CalibrationProfileVersion,
  EvidenceRole,
  InitialDial,
  RecommendedCorrection,
  UsedSolutionShotEvent,
  UsedSolutionSnapshot,
} from '../../ledger/ledger-types';
import { shotOfRow } from '../../ledger/standing-shots';
import { assertFitsLockedRow, requireLockedRow } from '../../range-day/locked-row';

/**
 * What a caller may leave out is filled in on creation: a new id, the present time, and
 * `record_only` as the evidence role. A missing row id and null both mean a shot that was not
 * planned.
 */
export interface UsedSolutionInput {
  id?: string;
  usedAt?: string;
  rangeSessionId: string;
  rangeDayRowId?: string | null;
  targetId: string;
  sequence: number;
  evidenceRole?: EvidenceRole;
  /** By default what the solution was calculated for. */
  target?: Partial<UsedSolutionShotEvent['target']>;
  /** By default the solution's own clicks. */
  actualInitialDial?: Partial<Pick<InitialDial, 'elevationClicks' | 'windClicks' | 'scopeTrackingScale'>>;
  solution: BallisticSolution;
  rifle: RifleProfile;
  load: LoadProfile;
  ballisticProfileVersion: CalibrationProfileVersion;
  calculationId: string;
  unmeasured?: Unmeasured;
  isWindLevel?: boolean;
  fromBox?: UsedSolutionSnapshot['fromBox'];
  writtenDay?: string;
}

/**
 * These texts tell which solver and data gave the solution, and a shot is refused without them.
 * `as const` keeps the names literal, so they can index the solver's fields.
 */
const SOLVER_TEXTS = [
  'semanticVersion',
  'constantsChecksum',
  'dragDataChecksum',
  'optionsFingerprint',
] as const;

/**
 * A test returns true where its rule is broken, and its text is then the error. The rules need no
 * further context, hence the null.
 */
const SAME_SOURCE: readonly Rule<UsedSolutionInput, null>[] = [
  [
    'Solution rifle does not match the snapshotted rifle.',
    ({ solution, rifle }) => solution.rifleId !== rifle.id,
  ],
  ['Solution load does not match the snapshotted load.', ({ solution, load }) => solution.loadId !== load.id],
  [
    'Snapshotted load is not linked to the snapshotted rifle.',
    ({ rifle, load }) => load.rifleId !== rifle.id,
  ],
  [
    'Ballistic profile version does not match the snapshotted rifle and load.',
    ({ ballisticProfileVersion: profile, rifle, load }) =>
      profile.rifleId !== rifle.id || profile.loadId !== load.id,
  ],
];

/** Freezes a solution as it was fired: everything it takes to calculate the shot again years later. */
export function createUsedSolutionShot(input: UsedSolutionInput): UsedSolutionShotEvent {
  const { solution, ballisticProfileVersion: profile, rangeDayRowId } = input;
  const { unmeasured, isWindLevel, fromBox, writtenDay } = input;
  // This has to come first, as the steps below read `inputs` and `solver` without asking again.
  if (!solution.inputs || !solution.solver) {
    throw new Error(
      'I USED THIS SOLUTION requires the complete current input and solver snapshot; a legacy live-only solution cannot be recorded as reproducible evidence.',
    );
  }
  for (const name of SOLVER_TEXTS) requireText(solution.solver[name], `Solver ${name}`);
  check('', input, SAME_SOURCE, null);
  const sequence = requireFinite(input.sequence, 'Shot sequence');
  // Counting starts at 1, so 0, -1 and 1.5 are refused.
  if (!Number.isInteger(sequence) || sequence < 1) {
    throw new Error('Shot sequence must be a positive integer.');
  }
  const distanceM = targetDistance(input);
  // Worked out before the dial, which falls back on its rounded clicks.
  const recommendedCorrection = recommendedCorrectionOf(solution);
  const actualInitialDial = initialDial(input, recommendedCorrection);
  const { environment } = solution.inputs;
  // Optional parts are spread in only where they are given, so an absent one leaves no key in the
  // snapshot or its fingerprint. `isWindLevel` is compared with undefined because false is an
  // answer that must be kept. Of the box, only id and name are taken.
  const snapshot: UsedSolutionSnapshot = immutableSnapshot(
    {
      ballisticProfileVersionId: requireText(profile.id, 'Ballistic profile version ID'),
      ballisticProfileVersion: profile,
      rifle: input.rifle,
      load: input.load,
      calculationId: requireText(input.calculationId, 'Calculation ID'),
      calculation: solution,
      environment,
      ...(unmeasured && { unmeasured }),
      ...(isWindLevel !== undefined && { isWindLevel }),
      ...(fromBox && { fromBox: { id: fromBox.id, name: fromBox.name } }),
      ...(writtenDay && { writtenDay }),
      solverFingerprints: solution.solver,
      recommendedCorrection,
    },
    'Used solution snapshot',
  );
  // The fingerprint is taken of the finished snapshot, so a field added to the snapshot changes
  // it. Bearing and inclination come from the solution's environment unless the caller gives
  // others.
  return immutableSnapshot(
    {
      schemaVersion: 1,
      id: requireText(input.id ?? createCalibrationId('shot'), 'Shot event ID'),
      rangeSessionId: requireText(input.rangeSessionId, 'Range session ID'),
      rangeDayRowId: rangeDayRowId == null ? null : requireText(rangeDayRowId, 'Range-day row ID'),
      targetId: requireText(input.targetId, 'Target ID'),
      sequence,
      usedAt: requireIso(input.usedAt ?? nowIso(), 'Used at'),
      status: 'used_unreviewed',
      evidenceRole: input.evidenceRole ?? 'record_only',
      target: {
        distanceM,
        bearingDeg: requireFinite(input.target?.bearingDeg ?? environment.azimuthDeg, 'Target bearing'),
        inclinationDeg: requireFinite(
          input.target?.inclinationDeg ?? environment.shotAngleDeg,
          'Target inclination',
        ),
      },
      actualInitialDial,
      snapshot,
      snapshotFingerprint: recordFingerprint(snapshot),
    },
    'Used solution shot event',
  );
}

/** Adds a fired solution to the ledger. On a planned row it must be exactly the shot that was planned. */
export function appendUsedSolutionShot(
  ledger: CalibrationLedger,
  input: UsedSolutionInput,
): CalibrationLedger {
  // Built first, so that the checks below see the final id, even one that was just created.
  const shot = createUsedSolutionShot(input);
  const { id, rangeSessionId, sequence, rangeDayRowId } = shot;
  if (findShot(ledger, id)) throw new Error(`Shot event ${id} already exists.`);
  // A sequence number is unique within its session only; another session may use it again.
  const isTaken = (other: UsedSolutionShotEvent) =>
    other.rangeSessionId === rangeSessionId && other.sequence === sequence;
  if (ledger.shotEvents.some(isTaken)) {
    throw new Error(`Range session ${rangeSessionId} already has shot sequence ${sequence}.`);
  }
  // A planned row takes a shot only between the start and the completion of its day, and only one.
  // The comparison with the plan comes last, when the row is known to be open.
  if (rangeDayRowId) {
    const planned = requireLockedRow(ledger, rangeDayRowId);
    const steps = planned.day.events.map(({ type }) => type);
    if (!steps.includes('started') || steps.includes('completed')) {
      throw new Error('A shot can only link to a started, non-completed Range Day.');
    }
    if (shotOfRow(ledger, rangeDayRowId)) {
      throw new Error(`Range-day row ${rangeDayRowId} already has a used solution.`);
    }
    assertFitsLockedRow(shot, planned);
  }
  // The ledger passed in stays as it was; the caller has to keep the one returned. The new shot
  // goes to the end.
  return immutableSnapshot({ ...ledger, shotEvents: [...ledger.shotEvents, shot] }, 'Calibration ledger');
}

/**
 * The distance has to agree both with the solution and with the environment it was calculated in.
 * The one that was given is returned, not the calculated one it was matched to.
 */
function targetDistance({ target, solution }: UsedSolutionInput): number {
  const distanceM = requireFinite(target?.distanceM ?? solution.distanceM, 'Target distance');
  if (distanceM <= 0) throw new Error('Target distance must be positive.');
  const calculatedForM = [solution.distanceM, solution.inputs.environment.targetDistanceM];
  if (calculatedForM.every((calculatedM) => isSameDistance(distanceM, calculatedM))) return distanceM;
  throw new Error('Target distance must match the historical solution and environment snapshot.');
}

/**
 * Direction becomes a sign in the rounded clicks: 12 DOWN is stored as -12 and 3 LEFT as -3, while
 * CENTER gives 0. The angles under `raw` are taken over as the solution has them. A residual that
 * the solver didn't give is null, which keeps it apart from a residual of 0.
 */
function recommendedCorrectionOf(solution: BallisticSolution): RecommendedCorrection {
  const { elevationClicks, elevationDirection, windClicks, windDirection, solver } = solution;
  return {
    raw: {
      elevationMoa: requireFinite(solution.elevationMoa, 'Raw elevation MOA'),
      elevationMil: requireFinite(solution.elevationMil, 'Raw elevation MIL'),
      windMoa: requireFinite(solution.windMoa, 'Raw wind MOA'),
      windMil: requireFinite(solution.windMil, 'Raw wind MIL'),
    },
    rounded: {
      elevationClicks: elevationClicks * (elevationDirection === 'DOWN' ? -1 : 1),
      windClicks: windClicks * { CENTER: 0, LEFT: -1, RIGHT: 1 }[windDirection],
      elevationDirection,
      windDirection,
    },
    residualClicks: {
      elevation: solver.elevationResidualClicks ?? null,
      wind: solver.windResidualClicks ?? null,
    },
  };
}

/**
 * Each value falls back on its own, so someone may give the elevation alone and keep the
 * recommended wind. A dialled 0 counts as given. The source is `user_entered` as soon as an object
 * is passed, even if it holds just one of the values.
 */
function initialDial(
  { actualInitialDial: given, solution }: UsedSolutionInput,
  { rounded }: RecommendedCorrection,
): InitialDial {
  const dial: InitialDial = {
    elevationClicks: requireFinite(
      given?.elevationClicks ?? rounded.elevationClicks,
      'Initial elevation dial',
    ),
    windClicks: requireFinite(given?.windClicks ?? rounded.windClicks, 'Initial wind dial'),
    clickUnit: solution.inputs.clickUnit,
    clickValue: requireFinite(solution.inputs.clickValue, 'Click value'),
    scopeTrackingScale: requireFinite(given?.scopeTrackingScale ?? 1, 'Scope tracking scale'),
    source: given ? 'user_entered' : 'recommended',
  };
  // A click value or tracking scale of 0 passes the checks for finite numbers, so it is refused
  // here.
  if (dial.clickValue > 0 && dial.scopeTrackingScale > 0) return dial;
  throw new Error('Click value and scope tracking scale must be positive.');
}
