/*
 * Makes the record of all that is printed at once for a run, and later finds the cell whose code
 * was scanned. An assignment says what is shot at a test point and keeps its id over reprints,
 * while a print instance is one cell on paper, with a new id and new codes at each print. Making a
 * pack checks the scope first, then builds the assignments, and from these the instances in the
 * same order. A scan goes the other way, from code to instance to assignment, and tests the
 * fingerprints as it goes.
 */
import { checksum } from '../../../shared/checksum';
import type { AimingMark } from '../../../targets/library/aiming-marks';
import type { DevelopmentRevision, RifleProjectileProfile } from '../../model/records/plan-types';
import type { RunScope } from '../../model/records/record-scopes';
import { isOfRun, scopeOfRun } from '../../model/records/run-scope';
import type { DevelopmentBatch, DevelopmentRun } from '../../model/records/run-types';
import { batchesOfRun, roundsToFire } from '../../model/runs/reload-batches';
import { codeOnBox } from '../../model/runs/taken-over';
import { type Instant, isoTime } from '../../model/values/creation';
import { fingerprinted, isIntact } from '../../model/values/fingerprint';
import { createDevelopmentId, type RandomSource } from '../../model/values/ids';
import {
  assertDevelopmentTargetLabelFit,
  type DevelopmentTargetDensity,
  type DevelopmentTargetGeometry,
  developmentTargetGeometry,
} from './geometry';
import { type CellTexts, cellTexts, type SaidOfRounds, workspaceLabels } from './labels';
import { type ChosenLook, type DevelopmentTargetVisualSettings, printedLook } from './visual-settings';

/**
 * Stored in the pack and in its instances, so that a printed sheet can be told from one of another
 * layout.
 */
const LAYOUT_REVISION = '2026-08-16.3';

/** What is shot at one test point of a run; it stays the same on every reprint. */
export interface DevelopmentTargetAssignment extends RunScope, CellTexts {
  readonly id: string;
  readonly stepId: string;
  readonly testPointId: string;
  readonly testPointLabel: string;
  readonly plannedShots: number;
  readonly notes: string;
  /** What stands on the box whose rounds are for it. Packs of older releases have none. */
  readonly boxCode?: string;
}

/** One cell on one sheet of paper: no other one has its code. */
export interface DevelopmentTargetPrintInstance extends RunScope {
  readonly id: string;
  readonly printBatchId: string;
  readonly assignmentId: string;
  /**
   * Counts from 0, as cellIndex does; both follow from the place of the assignment in the pack.
   */
  readonly pageIndex: number;
  readonly cellIndex: number;
  readonly density: DevelopmentTargetDensity;
  readonly aimingMark: AimingMark;
  readonly visualSettings: DevelopmentTargetVisualSettings;
  readonly layoutRevision: string;
  /**
   * The cell of the earlier pack that had the same assignment; null on a first print, or when that
   * pack had no such cell.
   */
  readonly reprintOfId: string | null;
  readonly qrPayload: string;
  /** For the eye, where the code was shot to pieces. */
  readonly backupCode: string;
  readonly createdAt: string;
  readonly fingerprint: string;
}

/** All targets that were printed at once for a run. */
export interface DevelopmentTargetPack {
  readonly printBatchId: string;
  readonly density: DevelopmentTargetDensity;
  readonly aimingMark: AimingMark;
  readonly visualSettings: DevelopmentTargetVisualSettings;
  readonly geometry: DevelopmentTargetGeometry;
  readonly layoutRevision: string;
  readonly reprintOfBatchId: string | null;
  readonly assignments: readonly DevelopmentTargetAssignment[];
  readonly printInstances: readonly DevelopmentTargetPrintInstance[];
  readonly rifleLabel: string;
  readonly projectileLabel: string;
  readonly planLabel: string;
  /** Packs of older releases have neither. */
  readonly revisionNumber?: number;
  readonly runLabel?: string;
  readonly createdAt: string;
  readonly fingerprint: string;
}

export interface TargetPackEntry extends ChosenLook, SaidOfRounds {
  profile: RifleProjectileProfile;
  revision: DevelopmentRevision;
  run: DevelopmentRun;
  /** What was loaded by now: nobody fires more at a target than its box holds, nor fewer. */
  boxes?: readonly DevelopmentBatch[];
  /** The pack that was printed before for the same run. */
  reprintOf?: DevelopmentTargetPack | null;
  randomSource?: RandomSource;
  createdAt?: Instant;
}

/**
 * Revision and run must both be of the profile's account and workspace, and the run must be of
 * this very revision and plan. Without that, a target could carry the texts of one plan and the
 * ids of another.
 */
const isInOneScope = ({ profile, revision, run }: TargetPackEntry): boolean =>
  [revision, run].every(
    ({ accountId, rifleProjectileProfileId }) =>
      accountId === profile.accountId && rifleProjectileProfileId === profile.id,
  ) &&
  revision.id === run.revisionId &&
  revision.planId === run.planId;

/** What the code of a cell says, and the shorter one beside it. */
function printedCodes(instanceId: string, assignmentId: string) {
  // The instance id goes into both codes, so a reprint gets other codes although its assignment id
  // stays. The words PRINT and BACKUP keep the two checksums apart: the short code is not simply
  // the end of the long one.
  const ids = `${instanceId}|${assignmentId}`;
  return {
    qrPayload: `LD1|${checksum(`PRINT|${ids}`)}|${checksum(assignmentId).slice(-3)}`,
    backupCode: checksum(`BACKUP|${ids}`).slice(-6),
  };
}

/** Whether somebody has typed the code for the eye, of whichever target. */
export const isBackupCode = (text: string): boolean => /^[0-9A-Z]{6}$/i.test(text.trim());

/** Gives every test point of a run's step a target of its own. */
export function createDevelopmentTargetPack(entry: TargetPackEntry): DevelopmentTargetPack {
  const { profile, revision, run, density, reprintOf, randomSource } = entry;
  const look = printedLook(entry);
  if (!isInOneScope(entry)) {
    throw new Error('Target pack inputs cross a rifle/projectile, plan, or revision boundary.');
  }
  // Both lists are empty on a first print, so the check below then passes.
  const earlier = [...(reprintOf?.assignments ?? []), ...(reprintOf?.printInstances ?? [])];
  if (earlier.some((record) => !isOfRun(run, record))) {
    throw new Error('A reprint must retain the exact original run scope.');
  }
  // A run belongs to one step, and only the test points of that step get targets.
  const step = revision.steps.find(({ id }) => id === run.stepId);
  if (!step) throw new Error('Target run step is absent from its frozen revision.');

  const scope = scopeOfRun(run);
  const createdAt = isoTime(entry.createdAt);
  const printBatchId = createDevelopmentId('target_batch', randomSource);
  const textsOf = cellTexts(revision, step, entry, run.results);
  const boxes = batchesOfRun(entry.boxes ?? [], run);
  const assignments = step.testPoints.map((point): DevelopmentTargetAssignment => {
    // Looked up by test point, not by position: the old id is kept wherever the earlier pack had
    // this point, and a point that is new to it gets a new id.
    const known = reprintOf?.assignments.find(({ testPointId }) => testPointId === point.id);
    const box = boxes.find(({ testPointId }) => testPointId === point.id);
    // The planned shots come from the box, else from the count of the run, else from the plan.
    // Because of `??` a count of 0 stands and isn't replaced by the next one: a box with 0 rounds
    // to fire prints 0, even if the plan says 5.
    return {
      id: known?.id ?? createDevelopmentId('target_assignment', randomSource),
      ...scope,
      stepId: run.stepId,
      testPointId: point.id,
      testPointLabel: point.label,
      plannedShots:
        (box && roundsToFire(box)) ?? run.intendedSampleCountsByTestPoint[point.id] ?? point.shotsPlanned,
      notes: point.notes,
      ...(box && { boxCode: codeOnBox(box, entry.boxes!) }),
      ...textsOf(point),
    };
  });
  // One label that doesn't fit stops the whole pack, before any instance is made.
  for (const { purposeLabel } of assignments) assertDevelopmentTargetLabelFit(purposeLabel, density);

  // The position decides the place: with 4 to a page, index 5 gives page 1 and cell 1, the second
  // cell of the second sheet. targetDocument divides the assignments in the same way, so their
  // order must stay as it is, or pageIndex and cellIndex would no longer tell where a cell was
  // printed.
  const printInstances = assignments.map(({ id: assignmentId }, index) => {
    const id = createDevelopmentId('target_instance', randomSource);
    const before = reprintOf?.printInstances.find((instance) => instance.assignmentId === assignmentId);
    return fingerprinted({
      id,
      printBatchId,
      assignmentId,
      ...scope,
      pageIndex: Math.floor(index / density),
      cellIndex: index % density,
      ...look,
      layoutRevision: LAYOUT_REVISION,
      reprintOfId: before?.id ?? null,
      ...printedCodes(id, assignmentId),
      createdAt,
    });
  });
  // The instances have their own fingerprints by now, and these are part of what the pack's
  // fingerprint is made from. Changing an instance afterwards would therefore break both.
  return fingerprinted({
    printBatchId,
    ...look,
    geometry: developmentTargetGeometry(density),
    layoutRevision: LAYOUT_REVISION,
    reprintOfBatchId: reprintOf?.printBatchId ?? null,
    assignments,
    printInstances,
    ...workspaceLabels(profile),
    planLabel: revision.title,
    revisionNumber: revision.revisionNumber,
    runLabel: run.label,
    createdAt,
  });
}

/**
 * Either both records are there and the error is null, or both are null and the error says why.
 * Testing the error is enough for the compiler to know which.
 */
export type DevelopmentTargetPayloadResolution =
  | {
      readonly assignment: DevelopmentTargetAssignment;
      readonly printInstance: DevelopmentTargetPrintInstance;
      readonly error: null;
    }
  | { readonly assignment: null; readonly printInstance: null; readonly error: string };

export interface ScannedTarget {
  pack: DevelopmentTargetPack;
  payload: string;
  expectedAccountId: string;
  expectedRifleProjectileProfileId: string;
  /**
   * When it is left out, a target of any run in the expected workspace is accepted.
   */
  expectedRunId?: string;
  alreadyResolvedPrintInstanceIds?: readonly string[];
}

/**
 * Members in which an instance and its assignment must agree.
 */
const SCOPE = ['accountId', 'rifleProjectileProfileId', 'planId', 'revisionId', 'runId'] as const;

/** Finds the cell whose code was scanned, or says why it can't count. Never fails. */
export function resolveDevelopmentTargetPayload(scanned: ScannedTarget): DevelopmentTargetPayloadResolution {
  const { pack, payload, expectedRunId, alreadyResolvedPrintInstanceIds = [] } = scanned;
  const refused = (error: string) => ({ assignment: null, printInstance: null, error });

  // The digest of a pack takes long, and an account has many packs: first comes whether the code is one of its own.
  const printInstance = pack.printInstances.find(({ qrPayload }) => qrPayload === payload);
  if (!printInstance) return refused('Target code was not found in this physical print batch.');
  if (!isIntact(pack)) return refused('Target pack integrity failed; quarantine this intake.');
  // What counts as a duplicate is the cell on paper, not the assignment. A reprint has instance
  // ids of its own, so scanning it isn't stopped here because the first print was scanned.
  if (alreadyResolvedPrintInstanceIds.includes(printInstance.id)) {
    return refused(
      'This physical target was already scanned. Stop intake and use reconciliation/review; no duplicate evidence was applied.',
    );
  }
  const isExpected =
    printInstance.accountId === scanned.expectedAccountId &&
    printInstance.rifleProjectileProfileId === scanned.expectedRifleProjectileProfileId &&
    (expectedRunId === undefined || printInstance.runId === expectedRunId);
  if (!isExpected) {
    return refused('Target instance belongs to another account, rifle/projectile workspace, or run.');
  }
  const assignment = pack.assignments.find(({ id }) => id === printInstance.assignmentId);
  if (!assignment) return refused('Target assignment is missing; quarantine this intake.');
  // The pack's own digest is tested above; this looks at the single cell, and at whether its scope
  // is that of the assignment it points to.
  if (!isIntact(printInstance) || SCOPE.some((member) => assignment[member] !== printInstance[member])) {
    return refused('Target instance integrity or full scope failed; quarantine this intake.');
  }
  return { assignment, printInstance, error: null };
}
