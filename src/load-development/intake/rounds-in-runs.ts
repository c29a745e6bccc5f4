import type { ControlledIntake, IntakeRow } from '../model/records/intake-types';
import { intakeRoundId } from '../run-editor/rounds-in-files';
import { countedAmong, type Known } from '../run-editor/rounds-so-far';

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

/** The rounds of an intake that are shots by now, in whichever run. Where only velocities are known, nobody can tell. */
export function roundsInRuns(
  { rows, measured = [] }: ControlledIntake,
  snapshot: Known,
): ReadonlySet<string> {
  const [row] = rows.filter(({ raw }) => raw.velocitiesFps);
  if (!row || measured.length === 0) return new Set();
  const shots = measured.map((round, i) => ({
    ...{ ...round, physicalRoundId: intakeRoundId(row.id, i) },
    ...{ seriesId: '', shotId: String(i + 1) },
  }));
  return countedAmong({ shots }, snapshot);
}

/** Whether each round of a row is a shot already: then it has nothing to give. */
export function isRowKnown(intake: ControlledIntake, row: IntakeRow, inRuns: ReadonlySet<string>): boolean {
  const ids = roundIdsOfRow(intake, row);
  return ids.length > 0 && ids.every((id) => inRuns.has(id));
}
