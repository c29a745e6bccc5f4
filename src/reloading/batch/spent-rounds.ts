import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { dayShot } from '../../records/names/session-words';
import { editedBatch } from '../../records/parts/made-with';
import { nameOfBox } from '../../records/rounds/boxes';
import { grouped } from '../../shared/grouped';
import { isReadLater } from '../../shared/read-later';
import { remembered } from '../../shared/remembered';
import { listOf, membersOf, numberOr, textOf } from '../../shared/stored-values';
import { readTypedDate } from '../../ui/form/typed-date';
import type { ReloadBatchRow } from './batch-row';
import { roundsOf } from './round-count';
import { batchRows } from './stored-batches';

// Rounds that are fired or taken apart burst no rifle, whatever they held.

/** What its owner has said of a batch: the same box is filled again, and those rounds are others. */
export interface SaidOfRounds {
  areSpent: boolean;
  /** See `fillingOf`. */
  of: string;
}

/** By which its rounds are known from those that are loaded later. */
const fillingOf = (row: ReloadBatchRow): string =>
  [roundsOf(row) ?? 0, textOf(row.loadedAt), numberOr(row.powderChargeGrains, 0)].join(' ');

type Sessions = LocalData['chronographSessions'];

/** How many rounds of each box were surely measured on each day: two chronographs may have seen the same ones. */
const measuredByBox = remembered((sessions: Sessions) => {
  const fromBoxes = sessions.filter(
    (session) => nameOfBox(session) !== '' && dayShot(session) !== '' && isPersonalItemVisible(session),
  );
  const boxOf = ({ fromBox }: Sessions[number]) => textOf(membersOf(fromBox).id);
  return new Map(
    [...grouped(fromBoxes, boxOf)].map(([id, ofBox]) => {
      const days = [...grouped(ofBox, dayShot)].map(([day, ofDay]) => ({
        day,
        rounds: Math.max(...ofDay.map(({ rawVelocitiesFps }) => listOf(rawVelocitiesFps).length)),
      }));
      return [id, days];
    }),
  );
});

/** Whether none of a batch's rounds are left, as its owner says, or as far as they were all measured since they were loaded. */
export function areRoundsSpent(
  row: ReloadBatchRow,
  { chronographSessions: sessions }: Pick<LocalData, 'chronographSessions'>,
): boolean {
  if (row.saidOfRounds?.of === fillingOf(row)) return row.saidOfRounds.areSpent;
  const rounds = roundsOf(row) ?? 0;
  if (rounds === 0 || isReadLater(sessions)) return false;
  const loadedOn = readTypedDate(textOf(row.loadedAt)) ?? '';
  const measured = (measuredByBox(sessions).get(row.id) ?? []).filter(({ day }) => day >= loadedOn);
  return measured.reduce((sum, ofDay) => sum + ofDay.rounds, 0) >= rounds;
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
          saidOfRounds: { areSpent, of: fillingOf(row) },
        }) as ReloadBatchRow)
      : row,
  ),
});
