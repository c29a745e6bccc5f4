import { grouped } from '../../shared/grouped';
import { remembered } from '../../shared/remembered';
import { localDateOnly } from '../../shared/times';
import { byId } from './ledger-links';
import type {
  CalibrationLedger,
  CalibrationProposal,
  CalibrationRangeDay,
  DopeObservation,
  UsedSolutionShotEvent,
} from './ledger-types';

// A ledger of years is searched at every display, so each list is sorted out only once.
const shotsById = remembered((shots: readonly UsedSolutionShotEvent[]) => byId(shots));
const observationsByShot = remembered((observations: readonly DopeObservation[]) =>
  grouped(observations, ({ shotEventId }) => shotEventId),
);

export function findShot({ shotEvents }: CalibrationLedger, id: string): UsedSolutionShotEvent | undefined {
  return shotsById(shotEvents).get(id);
}

const shotsByDay = remembered((shots: readonly UsedSolutionShotEvent[]) =>
  grouped(shots, ({ usedAt }) => localDateOnly(new Date(usedAt))),
);

/** All that were fired on a day: "2026-05-02". */
export const shotsOfDay = (
  { shotEvents }: CalibrationLedger,
  day: string,
): readonly UsedSolutionShotEvent[] => shotsByDay(shotEvents).get(day) ?? [];

/** Every result entered for a shot, superseded ones included. */
export function observationsOf(
  { dopeObservations }: CalibrationLedger,
  shotEventId: string,
): readonly DopeObservation[] {
  return observationsByShot(dopeObservations).get(shotEventId) ?? [];
}

export function findRangeDay({ rangeDays }: CalibrationLedger, id: string): CalibrationRangeDay | undefined {
  return rangeDays.find((day) => day.id === id);
}

export function requireProposal(
  { calibrationProposals }: CalibrationLedger,
  id: string,
): CalibrationProposal {
  const proposal = calibrationProposals.find((candidate) => candidate.id === id);
  if (!proposal) throw new Error(`Calibration proposal ${id} was not found.`);
  return proposal;
}
