import { counted } from '../../shared/words';
import type { ControlledIntake, IntakeRow } from '../model/records/intake-types';
import { intakeRoundId } from '../run-editor/rounds-in-files';
import { ALL_IN_RUNS, type Known, type SettledRounds, settledRounds } from '../run-editor/rounds-so-far';

// A chronograph's session can be in a run already, by this way in or by the other one.

/** Two decimals of a metre per second are less apart. */
const SAME_FPS = 0.005;

/**
 * The place in the file of each velocity that a row still has: some may have been taken out of it. One that somebody has corrected is the next
 * round.
 */
function placesIn(measured: NonNullable<ControlledIntake['measured']>, velocitiesFps: readonly number[]) {
  if (velocitiesFps.length === measured.length) return [...measured.keys()];
  let next = 0;
  return velocitiesFps.map((fps) => {
    const found = measured.findIndex(({ v0Fps }, i) => i >= next && Math.abs(v0Fps! - fps) < SAME_FPS);
    const place = found < 0 ? next : found;
    next = place + 1;
    return place;
  });
}

/** What the shots of a row's velocities name as their rounds. */
export function roundIdsOfRow(
  { measured }: Pick<ControlledIntake, 'measured'>,
  { id, raw, proposed: { velocitiesFps } }: IntakeRow,
  list = id,
): string[] {
  const places = measured && raw.velocitiesFps ? placesIn(measured, velocitiesFps) : velocitiesFps.keys();
  return [...places].map((place) => intakeRoundId(list, place));
}

/** What is settled of the rounds of an intake. Where only velocities are known, nobody can tell. */
export function settledOfIntake(
  { runId, rows, measured = [] }: ControlledIntake,
  snapshot: Known,
): SettledRounds {
  const [row] = rows.filter(({ raw }) => raw.velocitiesFps);
  if (!row || measured.length === 0) return new Map();
  const shots = measured.map((round, i) => ({
    ...{ ...round, physicalRoundId: intakeRoundId(row.id, i) },
    ...{ seriesId: '', shotId: String(i + 1) },
  }));
  return settledRounds({ shots }, runId, snapshot);
}

/** Whether each round of a row is settled: then it has nothing to give. */
export function isRowSettled(intake: ControlledIntake, row: IntakeRow, settled: SettledRounds): boolean {
  const ids = roundIdsOfRow(intake, row);
  return ids.length > 0 && ids.every((id) => settled.has(id));
}

/** The same for its owner; empty where all of its rounds are new. */
export function settledText(intake: ControlledIntake, row: IntakeRow, settled: SettledRounds): string {
  const ids = roundIdsOfRow(intake, row);
  const inRuns = ids.filter((id) => settled.get(id) === 'in runs').length;
  const leftOut = ids.filter((id) => settled.get(id) === 'left out').length;
  if (inRuns + leftOut === 0) return '';
  if (inRuns === ids.length) return ALL_IN_RUNS;
  const told = [
    ...(inRuns > 0 ? [`${inRuns} ${inRuns === 1 ? 'is' : 'are'} in your runs already`] : []),
    ...(leftOut > 0 ? [`${leftOut} ${leftOut === 1 ? 'was' : 'were'} left out of this run`] : []),
  ];
  const others = inRuns + leftOut < ids.length ? ' Only the others are added.' : '';
  return `Of its ${counted(ids.length, 'round')}, ${told.join(', and ')}.${others}`;
}
