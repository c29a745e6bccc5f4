/*
 * Brings an intake into its run and returns the run that results. Ownership and scanned targets
 * are checked first; then the accepted rows are folded in one at a time, each starting from the
 * run that the row before it returned. An error in any step ends the whole call without a result,
 * so no half-applied run reaches the caller. Rounds get ids that stay the same when the same
 * record comes again, and these ids tell what the run already holds.
 */
import { type DevelopmentTargetPack, resolveDevelopmentTargetPayload } from '../documents/targets/pack';
import { timeOfCapture } from '../model/analysis/captures';
import { appendDevelopmentShotObservations, holdsObservation } from '../model/evidence/run-collections';
import { NONE_TAKEN_BACK, openReference, runWithout, type TakenBack } from '../model/evidence/taken-back';
import type { ControlledIntake, IntakeRow } from '../model/records/intake-types';
import type { DevelopmentRun, DevelopmentShot, SummaryCapture } from '../model/records/run-types';
import { NOTHING_MEASURED, updateDevelopmentPointResult } from '../model/runs/runs';
import { importedShot } from '../model/runs/shot-with-velocity';
import { createDevelopmentId, type RandomSource } from '../model/values/ids';
import type { SettledRounds } from '../run-editor/rounds-so-far';
import { withNotes, withRounds } from '../run-editor/without-files';
import { captureReference, rowProblem, rowsToApply } from './review';
import { roundIdsOfRow } from './rounds-in-runs';

export interface ApplicationOptions {
  /** All that were printed for the run. */
  targetPacks?: readonly DevelopmentTargetPack[];
  /**
   * When left out, nothing counts as taken back. It is used to choose the rows and again when the
   * rounds of a point are put together.
   */
  takenBack?: TakenBack;
  /**
   * Rounds whose ids are in here get no shot of their own, even when their row is applied.
   */
  settled?: SettledRounds;
  randomSource?: RandomSource;
}

/** The run with the rows that its owner accepted, each once. All of them enter it, or none. */
export function applyReviewedDevelopmentIntake(
  run: DevelopmentRun,
  intake: ControlledIntake,
  options: ApplicationOptions = {},
): DevelopmentRun {
  const isOfRun =
    intake.runId === run.id &&
    intake.accountId === run.accountId &&
    intake.rifleProjectileProfileId === run.rifleProjectileProfileId &&
    intake.revisionId === run.revisionId;
  if (!isOfRun) throw new Error('Controlled intake does not belong to this frozen run.');
  // Looks at the intake's rows whether accepted or not, and before the first is folded in, so a
  // bad target stops the call early.
  assertTargets(run, intake, options.targetPacks ?? []);
  // The choice of rows sees the run without what was taken back, but the fold below starts from
  // the full run. Starting from the reduced one would lose the record of those observations.
  const standing = runWithout(run, options.takenBack ?? NONE_TAKEN_BACK);
  return rowsToApply(intake, standing, options.settled).reduce(
    (applied, row) => withRow(applied, intake, row, options),
    run,
  );
}

/** A printed target counts once, and only for the row that it was scanned for. */
function assertTargets(
  run: DevelopmentRun,
  { rows }: ControlledIntake,
  packs: readonly DevelopmentTargetPack[],
): void {
  // Grows with each row that passes and goes to the resolver with the next payload, which is how a
  // print used by an earlier row is recognized.
  const resolved: string[] = [];
  for (const { targetAssignmentId, targetPrintInstanceId, scannedQrPayload } of rows) {
    if (!targetAssignmentId) continue;
    if (!targetPrintInstanceId || !scannedQrPayload) {
      throw new Error(
        'A target-mapped intake row requires its physical print-instance ID and scanned QR payload.',
      );
    }
    const pack = packs.find(({ printInstances }) =>
      printInstances.some(({ id }) => id === targetPrintInstanceId),
    );
    if (!pack) {
      throw new Error('The physical target instance was not retained before intake; quarantine this row.');
    }
    const { error, printInstance, assignment } = resolveDevelopmentTargetPayload({
      pack,
      payload: scannedQrPayload,
      expectedAccountId: run.accountId,
      expectedRifleProjectileProfileId: run.rifleProjectileProfileId,
      expectedRunId: run.id,
      alreadyResolvedPrintInstanceIds: resolved,
    });
    if (error !== null) throw new Error(error);
    // A payload can resolve well and still be that of another sheet in the same pack, so both ids
    // are compared with what the row claims.
    if (printInstance.id !== targetPrintInstanceId || assignment.id !== targetAssignmentId) {
      throw new Error('The scanned target QR does not match this controlled intake row.');
    }
    resolved.push(printInstance.id);
  }
}

function withRow(
  run: DevelopmentRun,
  intake: ControlledIntake,
  row: IntakeRow,
  options: ApplicationOptions,
): DevelopmentRun {
  const { testPointId, proposed } = row;
  const point = run.results.find((result) => result.testPointId === testPointId);
  if (!point) throw new Error('Approved intake row no longer maps to a frozen test point.');
  const problem = rowProblem(row);
  if (problem) throw new Error(`${point.testPointLabel}: ${problem} Correct this row or reject it.`);
  const { shots } = appendDevelopmentShotObservations(
    point,
    shotsOf(run, intake, row, point.shots, options.settled),
  );
  // A group size that the row leaves null keeps the earlier one; a proposed 0 would replace it, as
  // ?? passes over null and undefined alone. Captures and notes stand after the spread, so they
  // win over members of the same name in it.
  return updateDevelopmentPointResult(run, testPointId, {
    groupSizeMm: proposed.groupSizeMm ?? point.groupSizeMm,
    groupSizeMoa: proposed.groupSizeMoa ?? point.groupSizeMoa,
    ...withRounds(point, shots, options.takenBack),
    captures: [...point.captures, captureOf(intake, row, point.captures, options)],
    notes: withNotes(point.notes, proposed.notes),
  });
}

function shotsOf(
  run: DevelopmentRun,
  intake: ControlledIntake,
  row: IntakeRow,
  held: readonly DevelopmentShot[],
  settled?: SettledRounds,
): DevelopmentShot[] {
  const { id: intakeId, source, firedAt = null } = intake;
  const { raw, proposed } = row;
  // A row with raw velocity text names its rounds by the row id. One without it has its velocities
  // typed in later, and typedList derives a name from the velocities themselves.
  const list = raw.velocitiesFps ? row.id : typedList(intakeId, row, held);
  const ids = roundIdsOfRow(intake, row, list);
  return proposed.velocitiesFps.flatMap((velocityFps, i) => {
    const sourceObservationId = ids[i]!;
    // The index runs on past a settled round, so the others keep their number and id: of three
    // velocities with the second settled, shots 1 and 3 remain.
    if (settled?.has(sourceObservationId)) return [];
    const sourceReference = openReference(run, intakeId, sourceObservationId);
    const measured = { shotNumber: i + 1, velocityFps, source, sourceReference, sourceObservationId };
    return importedShot(measured, { firedAt });
  });
}

/**
 * Both phones of an owner may be used to type a sheet before they hear of each other: the same lines, or each a part of them.
 * What was typed is known by the two velocities that it begins with.
 */
function typedList(
  intakeId: string,
  { testPointId, proposed }: IntakeRow,
  held: readonly DevelopmentShot[],
): string {
  // For point p1 and velocities 2801, 2805 and 2799 the first name is "p1:2801 2805:1". If the run
  // holds "p1:2801 2805:1:1" from this intake, place 2 is tried, and so on until a name is free.
  // The held shots are finite, so the loop ends.
  const beginning = proposed.velocitiesFps.slice(0, 2).join(' ');
  for (let place = 1; ; place += 1) {
    const list = `${testPointId}:${beginning}:${place}`;
    if (!holdsObservation(held, 'velocity', intakeId, `${list}:1`)) return list;
  }
}

/**
 * The row's group sizes follow NOTHING_MEASURED because they must override it. Here a null stays
 * null, unlike in the point's result: the capture tells what this row said, not what the point had
 * before.
 */
const captureOf = (
  intake: ControlledIntake,
  row: IntakeRow,
  earlier: readonly SummaryCapture[],
  { randomSource }: ApplicationOptions,
): SummaryCapture => ({
  id: createDevelopmentId('controlled_intake_capture', randomSource),
  source: intake.source,
  sourceReference: captureReference(intake, row),
  capturedAt: timeOfCapture(earlier),
  ...NOTHING_MEASURED,
  groupSizeMm: row.proposed.groupSizeMm,
  groupSizeMoa: row.proposed.groupSizeMoa,
  notes: row.proposed.notes,
});
