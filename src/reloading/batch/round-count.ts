import { isRecord, membersOf, type Stored } from '../../shared/stored-values';
import { counted } from '../../shared/words';
import type { Doubt } from '../../ui/form/fields';
import { readNumberOrNull } from '../reading';

// Rows are read as they are stored: lists are drawn often, and to repair the batches of years takes the phone a second.

/** How many rounds a batch has; null while nobody has said so. Its row then has the number of those that were measured. */
export const roundsOf = ({ rounds, recordV2 }: Stored): number | null =>
  readNumberOrNull(isRecord(recordV2) ? recordV2.intendedRoundCount : rounds) || null;

const measuredIn = ({ recordV2 }: Stored): number =>
  readNumberOrNull(membersOf(membersOf(recordV2).aggregate).measuredRoundCount) ?? 0;

/** How many there are at least: somebody may have loaded more into the box than they first said, and measured those. */
export const knownRoundsOf = (row: Stored): number => Math.max(roundsOf(row) ?? 0, measuredIn(row));

/** Nobody loads so many in one go. */
const TOO_MANY = 10_000;

/** Why a number of rounds looks like a slip. */
export function roundsDoubt(rounds: number, row: Stored = {}): Doubt | undefined {
  const measured = measuredIn(row);
  if (rounds > 0 && rounds < measured) {
    return { message: `${measured} of its rounds were measured. Were only ${rounds} loaded?` };
  }
  return rounds >= TOO_MANY ? { message: `Are there ${rounds} rounds in this batch?` } : undefined;
}

/** "50 rounds"; where only those are known that were measured, "4 measured". Empty where nothing is. */
export function roundsText(row: Stored): string {
  const rounds = roundsOf(row);
  if (rounds) return counted(rounds, 'round');
  const measured = measuredIn(row);
  return measured ? `${measured} measured` : '';
}
