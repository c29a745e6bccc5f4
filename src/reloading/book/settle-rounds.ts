import type { DocumentChange } from '../../document/document-store';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import type { Dialogs } from '../../platform/dialogs';
import { maximumNotice } from '../../records/charges/charge-doubts';
import type { LoadProfile } from '../../records/record-types';
import { roundTo } from '../../shared/numbers';
import { nowIso } from '../../shared/times';
import { listed } from '../../shared/words';
import type { ReloadBatchRow } from '../batch/batch-row';
import { greatestCharge, loadedChargeText } from '../batch/charge';
import { knownForRounds } from '../batch/known-rounds';
import { comparedBatch, followedOf } from '../batch/load-since';
import { differences, recipeOf } from '../batch/seen-recipe';
import { batchRows, recordBatchOf } from '../batch/stored-batches';
import { batchName } from './card-texts';

/** Before a load is saved: goes on with what becomes of its batches. */
export function settleRounds(
  dialogs: Pick<Dialogs, 'show'>,
  document: LocalData,
  now: LoadProfile,
  save: (settled: DocumentChange) => void,
): void {
  const before = document.loads.find(({ id }) => id === now.id);
  const followed = (row: ReloadBatchRow) =>
    before && row.loadId === now.id ? followedOf(row, before, now) : [];
  const compared =
    (correct: typeof followed): DocumentChange =>
    (current) => ({
      ...current,
      reloadBatches: batchRows(current).map((row) =>
        followed(row).length > 0 ? comparedBatch(row, now, correct(row)) : row,
      ),
    });
  const wasWrong: DocumentChange = (current) => ({
    ...compared(followed)(current),
    loads: current.loads.map((load) =>
      load.id === now.id ? { ...load, recipeCorrectedAt: nowIso() } : load,
    ),
  });
  const inDoubt = batchRows(document).filter((row) => isPersonalItemVisible(row) && followed(row).length > 0);
  if (!before || inDoubt.length === 0) {
    save((current) => current);
    return;
  }
  // A batch may have been loaded with less or more than its load said.
  const keepsCharge = (row: ReloadBatchRow) => !followed(row).includes('powderChargeGrains');
  const keeping = inDoubt.filter((row) => keepsCharge(row) && ownChargeText(row, before));
  const areAllKept = inDoubt.every(keepsCharge);
  const told = (load: LoadProfile) => ({
    ...recipeOf(load),
    ...(areAllKept && { powderChargeGrains: 0 }),
  });
  const [former, latter] = differences(told(before), told(now));
  const nameOf = (rows: readonly ReloadBatchRow[]) =>
    rows.length > MOST_NAMED
      ? `${rows.length} batches`
      : listed(rows.map((row) => `“${batchName(row, document)}”${ownChargeText(row, before)}`));
  const corrected = {
    ...wasWrong(document),
    loads: document.loads.map((load) => (load === before ? now : load)),
  };
  const tooMuch = inDoubt.filter((row) => isTooMuch(comparedBatch(row, now, followed(row)), corrected));
  const warning =
    tooMuch.length > 0
      ? ` Then ${nameOf(tooMuch)} would hold more powder than is published: do not fire any of it.`
      : '';
  const exception = areAllKept || keeping.length === 0 ? '' : `, except for the charge of ${nameOf(keeping)}`;
  dialogs.show({
    title: 'Was this load changed?',
    message: `You loaded ${nameOf(inDoubt)} when this load said ${former}. Now it says ${latter}. If you load it so from now on, those rounds keep what they had. If only the record was wrong, theirs is corrected, too${exception}.${warning}`,
    buttons: [
      { label: 'KEEP EDITING', look: 'cancel' },
      { label: 'IT WAS CHANGED', onPress: () => save(compared(() => [])) },
      { label: 'ONLY THE RECORD WAS WRONG', onPress: () => save(wasWrong) },
    ],
  });
}

const MOST_NAMED = 3;

/** " (42.6 gr)" behind the name of a batch that has another charge than its load had; empty where it has the same. */
function ownChargeText(row: ReloadBatchRow, { powderChargeGrains: ofLoad }: LoadProfile): string {
  const batch = recordBatchOf(row);
  const charge = (batch ? loadedChargeText(batch) : row.powderChargeGrains) || '';
  return charge && String(charge) !== String(roundTo(ofLoad, 3)) ? ` (${charge} gr)` : '';
}

function isTooMuch(row: ReloadBatchRow, document: LocalData): boolean {
  const batch = recordBatchOf(row);
  const grains = (batch ? greatestCharge(batch) : row.powderChargeGrains) ?? 0;
  return maximumNotice(grains, knownForRounds(row, document)) !== '';
}
