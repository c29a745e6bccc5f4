import { placesAmong, untimedRounds } from '../../chronograph/same-rounds';
import { isPlausibleVelocity } from '../../chronograph/velocity-filter';
import { roundTo } from '../../shared/numbers';
import { rememberedBeside } from '../../shared/remembered';
import { weighed } from '../../shared/units';
import { listed } from '../../shared/words';
import { runWithout, sourceOf, takenBackShots } from '../model/evidence/taken-back';
import type { ControlledIntake, IntakeRow, IntakeValues, RowReview } from '../model/records/intake-types';
import type { DevelopmentRun, DevelopmentShot } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { createDevelopmentId, type RandomSource } from '../model/values/ids';
import type { SettledRounds } from '../run-editor/rounds-so-far';
import { isRowStanding } from '../run-editor/without-files';
import { proposalStatus } from './controlled-intake';
import { isRowSettled } from './rounds-in-runs';

/** Keeps the owner's verdict on a row, and what they corrected in it. What was read stays as it was. */
export function reviewDevelopmentIntakeRow(
  intake: ControlledIntake,
  rowId: string,
  review: RowReview,
  correction?: Partial<IntakeValues>,
): ControlledIntake {
  if (!intake.rows.some(({ id }) => id === rowId)) throw new Error('Controlled intake row was not found.');
  const rows = intake.rows.map((row) =>
    row.id === rowId ? { ...row, review, proposed: { ...row.proposed, ...correction } } : row,
  );
  return { ...intake, rows };
}

/** Says of which test point a row really is. A scanned target knows that better. */
export const moveIntakeRow = (
  intake: ControlledIntake,
  rowId: string,
  testPointId: string,
): ControlledIntake => ({
  ...intake,
  rows: intake.rows.map((row) =>
    row.id === rowId && !row.targetAssignmentId ? { ...row, testPointId, review: 'unreviewed' } : row,
  ),
});

interface ManualRowEntry {
  intake: ControlledIntake;
  run: DevelopmentRun;
  testPointId: string;
  randomSource?: RandomSource;
}

/** Where the file gives a charge for rounds that it has no test point for, those typed in at one may have had it. */
function chargesAside({ quarantine }: ControlledIntake): string[] {
  const charges = new Set(quarantine.flatMap(({ chargeGrains }) => chargeGrains ?? []));
  const told = listed([...charges].map((grains) => weighed(roundTo(grains, 1))));
  return told ? [`In the file, rounds that were put aside have ${told}.`] : [];
}

/** An empty row for what only a person can read in the source. */
export function appendManualDevelopmentIntakeRow(entry: ManualRowEntry): ControlledIntake {
  const { intake, run, testPointId, randomSource } = entry;
  const isOfRun =
    intake.runId === run.id &&
    intake.accountId === run.accountId &&
    intake.rifleProjectileProfileId === run.rifleProjectileProfileId &&
    run.results.some((result) => result.testPointId === testPointId);
  if (!isOfRun) {
    throw new Error('Manual intake transcription cannot cross the frozen run or test point.');
  }
  const row: IntakeRow = {
    id: createDevelopmentId('intake_row', randomSource),
    runId: run.id,
    testPointId,
    targetAssignmentId: null,
    targetPrintInstanceId: null,
    scannedQrPayload: null,
    raw: { groupSizeMm: null, groupSizeMoa: null, velocitiesFps: null, notes: null },
    proposed: { groupSizeMm: null, groupSizeMoa: null, velocitiesFps: [], notes: '' },
    confidence: null,
    review: 'unreviewed',
    warnings: [
      'Manually transcribed from the retained source; verify every entered value before approval.',
      ...chargesAside(intake),
    ],
  };
  const rows = [...intake.rows, row];
  return { ...intake, rows, proposalStatus: proposalStatus(rows, intake.quarantine) };
}

export const isAccepted = ({ review }: IntakeRow): boolean => review === 'approved' || review === 'corrected';

/** What a row's capture in the run names as its source. */
export const captureReference = (intake: ControlledIntake, row: Pick<IntakeRow, 'id'>): string =>
  `${intake.id}:${row.id}`;

/** What the run holds is never changed: such a row is closed, unless its file was taken back. */
export function isInRun(
  { results }: DevelopmentRun,
  intake: ControlledIntake,
  row: Pick<IntakeRow, 'id' | 'proposed'>,
): boolean {
  const reference = captureReference(intake, row);
  const isOfIntake = ({ velocitySourceReference }: DevelopmentShot) =>
    sourceOf(velocitySourceReference) === intake.id;
  return (
    results.some(({ captures }) => isRowStanding(captures, reference)) &&
    (row.proposed.velocitiesFps.length === 0 || results.some(({ shots }) => shots.some(isOfIntake)))
  );
}

/** What waits for the button that applies it. */
export const rowsToApply = (
  intake: ControlledIntake,
  run: DevelopmentRun,
  settled: SettledRounds = new Map(),
): IntakeRow[] =>
  intake.rows.filter(
    (row) => isAccepted(row) && !isInRun(run, intake, row) && !isRowSettled(intake, row, settled),
  );

/** What can't be the speed of a bullet among these, as a sentence; undefined when all can. */
function strangeVelocities(velocitiesFps: readonly number[]): string | undefined {
  const strange = velocitiesFps.filter((fps) => !isPlausibleVelocity(fps));
  return strange.length > 0 ? `Not a muzzle velocity in fps: ${strange.join(', ')}.` : undefined;
}

/** Why a row can't enter the run as it stands; undefined when it can. */
export function rowProblem({ proposed }: IntakeRow): string | undefined {
  const sizes = [proposed.groupSizeMm, proposed.groupSizeMoa];
  if (sizes.some((size) => size !== null && size < 0)) return 'A group size can’t be below 0.';
  return strangeVelocities(proposed.velocitiesFps);
}

/** The run that seems to hold shots of the row already: a chronograph gives them out in several files, and each grows. */
export const runWithShots = rememberedBeside(
  ['runs', 'dispositions'],
  (
    { runs, dispositions }: Pick<LoadDevelopmentSnapshot, 'runs' | 'dispositions'>,
    { proposed }: Pick<IntakeRow, 'proposed'>,
  ): DevelopmentRun | undefined => {
    const takenBack = takenBackShots(dispositions);
    const rounds = untimedRounds(proposed.velocitiesFps);
    return runs.find((run) =>
      runWithout(run, takenBack).results.some(({ shots }) => {
        const held = untimedRounds(shots.flatMap(({ velocityFps }) => velocityFps ?? []));
        return placesAmong(held, rounds).some((place) => place !== null);
      }),
    );
  },
);
