import { misreadCode } from '../../shared/search';
import { isRecord, listOf, membersOf, type Stored, textOf } from '../../shared/stored-values';
import { bareName } from '../../shared/words';
import type { ReloadBatchRow } from './batch-row';
import { reloadBatchDisplayNumber } from './create-batch';
import { POWDER_CHARGE_KEY } from './flat-values';

/**
 * What somebody looks for in a batch beside its lot and date: its charge, its numbers on boxes and sheets, and the lots of powder and
 * primers when one is recalled. Other measurements would be found for every charge. It is read as it is stored: to repair the
 * batches of years first takes the phone a second.
 */
export function batchWords({ id, loadedAt, formerNumbers, ...row }: ReloadBatchRow): string[] {
  const { handwrittenBatchNumber, template, cells, pages } = membersOf(row.recordV2);
  const charges = [row.powderChargeGrains, ...charged(listOf(cells))];
  const numbers = [reloadBatchDisplayNumber(loadedAt, id), ...listOf(formerNumbers).map(textOf)];
  const words = [
    ...numbers,
    ...numbers.map(misreadCode),
    // As its card says it.
    handwrittenBatchNumber && `Batch no. ${textOf(handwrittenBatchNumber)}`,
    ...charges.filter(Boolean).map((charge) => `${textOf(charge)} gr`),
    ...written(listOf(membersOf(template).fields), listOf(cells), listOf(pages)),
  ];
  // Rounds repeat their lot.
  return [...new Set(words.map(textOf).filter(Boolean))];
}

/** By what a batch is known on its sheets and boxes where it is called by a name in the app: "Batch no. 7". */
export function numberOnPaper({ recordV2 }: Stored): string {
  const { lot, handwrittenBatchNumber } = membersOf(recordV2);
  const [name, number] = [textOf(lot).trim(), textOf(handwrittenBatchNumber).trim()];
  return name && number && bareName(name) !== bareName(number) ? `Batch no. ${number}` : '';
}

const charged = (cells: readonly unknown[]): unknown[] =>
  cells.map(membersOf).flatMap(({ fieldKey, proposed }) => (fieldKey === POWDER_CHARGE_KEY ? proposed : []));

function written(
  fields: readonly unknown[],
  cells: readonly unknown[],
  pages: readonly unknown[],
): unknown[] {
  const labels = new Map(
    fields
      .map(membersOf)
      .filter(({ kind, source }) => kind === 'text' || source === 'custom')
      .map(({ key, label }) => [key, label]),
  );
  // Most forms only measure, and their rounds needn't be looked through.
  if (labels.size === 0) return [];
  const rounds = pages.flatMap((page) => listOf(membersOf(page).rows)).map(membersOf);
  const said = ({ fieldKey, raw, proposed }: Stored): unknown[] =>
    labels.has(fieldKey) && (textOf(raw) || textOf(proposed)) ? [labels.get(fieldKey), raw, proposed] : [];
  return [...cells, ...rounds.flatMap((round) => listOf(round.cells))].filter(isRecord).flatMap(said);
}
