import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { nameOfBox } from '../../records/boxes';
import { editedBatch } from '../../records/made-with';
import { dayShot } from '../../records/session-words';
import { grouped } from '../../shared/grouped';
import { isReadLater } from '../../shared/read-later';
import { remembered } from '../../shared/remembered';
import { listOf, membersOf, textOf } from '../../shared/stored-values';
import type { ReloadBatchRow } from './batch-row';
import { roundsOf } from './round-count';
import { batchRows } from './stored-batches';

// Rounds that are fired or taken apart burst no rifle, whatever they held.

/** What its owner has said of a batch while it had so many rounds: those that are loaded later are others. */
export interface SaidOfRounds {
  areSpent: boolean;
  ofRounds: number;
}

type Sessions = LocalData['chronographSessions'];

/** How many rounds of each box were surely measured: two chronographs may have seen the same ones on one day. */
const measuredByBox = remembered((sessions: Sessions) => {
  const fromBoxes = sessions.filter(
    (session) => nameOfBox(session) !== '' && dayShot(session) !== '' && isPersonalItemVisible(session),
  );
  const boxOf = ({ fromBox }: Sessions[number]) => textOf(membersOf(fromBox).id);
  return new Map(
    [...grouped(fromBoxes, boxOf)].map(([id, ofBox]) => {
      const days = [...grouped(ofBox, dayShot).values()];
      const most = days.map((ofDay) =>
        Math.max(...ofDay.map(({ rawVelocitiesFps }) => listOf(rawVelocitiesFps).length)),
      );
      return [id, most.reduce((sum, rounds) => sum + rounds, 0)];
    }),
  );
});

/** Whether none of a batch's rounds are left, as its owner says, or as far as they were all measured. */
export function areRoundsSpent(
  row: ReloadBatchRow,
  { chronographSessions: sessions }: Pick<LocalData, 'chronographSessions'>,
): boolean {
  const rounds = roundsOf(row) ?? 0;
  if (row.saidOfRounds?.ofRounds === rounds) return row.saidOfRounds.areSpent;
  return rounds > 0 && !isReadLater(sessions) && (measuredByBox(sessions).get(row.id) ?? 0) >= rounds;
}

/** The document once its owner has said whether rounds of these batches are left. */
export const withRoundsSpent = (
  document: LocalData,
  batchIds: readonly string[],
  areSpent = true,
): LocalData => ({
  ...document,
  reloadBatches: batchRows(document).map((row) =>
    batchIds.includes(row.id)
      ? (editedBatch({
          ...row,
          saidOfRounds: { areSpent, ofRounds: roundsOf(row) ?? 0 },
        }) as ReloadBatchRow)
      : row,
  ),
});
