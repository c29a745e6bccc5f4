import { isPersonalItemVisible, lifecycleOf } from '../../document/items/lifecycle';
import { copiesIn } from '../../document/join/open-copies';
import type { LocalData } from '../../document/local-data';
import { dayShot } from '../../records/names/session-words';
import { editedBatch } from '../../records/parts/made-with';
import { nameOfBox } from '../../records/rounds/boxes';
import { grouped } from '../../shared/grouped';
import { isReadLater } from '../../shared/read-later';
import { remembered } from '../../shared/remembered';
import { listOf, membersOf, numberOr, textOf } from '../../shared/stored-values';
import { daysOf } from '../../ui/form/typed-date';
import type { ReloadBatchRow } from './batch-row';
import { knownRoundsOf, roundsOf } from './round-count';
import { batchRows, findBatchRow } from './stored-batches';

// Rounds that are fired or taken apart burst no rifle, whatever they held.

/** What its owner has said of a batch: the same box is filled again, and those rounds are others. */
export interface SaidOfRounds {
  areSpent: boolean;
  /** See `fillingOf`. */
  of: string;
  /** How many there were at least: more of them were loaded since. Earlier releases didn’t keep it. */
  knownRounds?: number;
  /** Said by moving the batch to Trash: once it is back, nobody has said so. */
  inTrash?: true;
}

/** By which its rounds are known from those that are loaded later. */
const fillingOf = (row: ReloadBatchRow): string =>
  [
    roundsOf(row) ?? 0,
    textOf(row.loadedAt),
    numberOr(row.powderChargeGrains, 0),
    ...(row.grainsOfSome ? [row.grainsOfSome] : []),
  ].join(' ');

/** Whether that was said of all rounds that are known by now. */
const isOfAll = ({ of, knownRounds = Infinity }: SaidOfRounds, row: ReloadBatchRow): boolean =>
  of === fillingOf(row) && knownRoundsOf(row) <= knownRounds;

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

/** Whether the record goes on telling of the same box: its owner has thrown away one of two accounts. */
const isToldElsewhere = (
  { id, copyOf }: ReloadBatchRow,
  { reloadBatches }: Pick<LocalData, 'reloadBatches'>,
): boolean =>
  [
    findBatchRow({ reloadBatches }, copyOf ?? null),
    ...copiesIn(reloadBatches).filter((copy) => copy.copyOf === id),
  ].some((other) => other && lifecycleOf(other).state !== 'trashed');

/**
 * Whether none of a batch's rounds are left, as its owner says, or as far as they were all measured since they were loaded. Whoever
 * only clears away its record has said nothing of them.
 */
export function areRoundsSpent(
  row: ReloadBatchRow,
  document: Pick<LocalData, 'chronographSessions' | 'reloadBatches'>,
): boolean {
  const { saidOfRounds: said } = row;
  const { chronographSessions: sessions } = document;
  const isInTrash = lifecycleOf(row).state === 'trashed';
  if (said && isOfAll(said, row) && (isInTrash || !said.inTrash)) return said.areSpent;
  if (isInTrash && isToldElsewhere(row, document)) return true;
  if (roundsOf(row) === null || isReadLater(sessions)) return false;
  const [loadedOn = ''] = daysOf(textOf(row.loadedAt)) ?? [];
  const measured = (measuredByBox(sessions).get(row.id) ?? []).filter(({ day }) => day >= loadedOn);
  return measured.reduce((sum, ofDay) => sum + ofDay.rounds, 0) >= knownRoundsOf(row);
}

/** The document once its owner has said whether rounds of these batches are left. */
export const withRoundsSpent = (
  document: LocalData,
  batchIds: readonly string[],
  said: Omit<SaidOfRounds, 'of' | 'knownRounds'> = { areSpent: true },
): LocalData => ({
  ...document,
  reloadBatches: batchRows(document).map((row) =>
    batchIds.includes(row.id)
      ? (editedBatch({
          ...row,
          saidOfRounds: { ...said, of: fillingOf(row), knownRounds: knownRoundsOf(row) },
        }) as ReloadBatchRow)
      : row,
  ),
});
