import { isRecord, membersOf, type Stored } from '../../shared/stored-values';
import { counted } from '../../shared/words';
import { readNumberOrNull } from '../reading';

// Rows are read as they are stored: lists are drawn often, and to repair the batches of years takes the phone a second.

/** How many rounds a batch has; null while nobody has said so. Its row then has the number of those that were measured. */
export const roundsOf = ({ rounds, recordV2 }: Stored): number | null =>
  readNumberOrNull(isRecord(recordV2) ? recordV2.intendedRoundCount : rounds) || null;

/** "50 rounds"; where only those are known that were measured, "4 measured". Empty where nothing is. */
export function roundsText(row: Stored): string {
  const rounds = roundsOf(row);
  if (rounds) return counted(rounds, 'round');
  const measured = readNumberOrNull(membersOf(membersOf(row.recordV2).aggregate).measuredRoundCount);
  return measured ? `${measured} measured` : '';
}
