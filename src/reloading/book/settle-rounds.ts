import type { DocumentChange } from '../../document/document-store';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import type { Dialogs } from '../../platform/dialogs';
import { maximumNotice } from '../../records/charges/charge-doubts';
import { editedBatch } from '../../records/made-with';
import { asCalledNow } from '../../records/part-names';
import type { LoadProfile } from '../../records/record-types';
import { otherParts, type PartsOfLoad } from '../../records/rounds-as-loaded';
import { roundTo } from '../../shared/numbers';
import { nowIso } from '../../shared/times';
import { listed } from '../../shared/words';
import type { ReloadBatchRow } from '../batch/batch-row';
import { chargeOfAll, greatestCharge, loadedChargeText } from '../batch/charge';
import { editReloadBatchRow } from '../batch/edit-flat-values';
import { knownForRounds } from '../batch/known-rounds';
import { differences, recipeOf } from '../batch/seen-recipe';
import { batchRows, recordBatchOf } from '../batch/stored-batches';
import { batchName } from './card-texts';

// A load gets another bullet, powder, primer or charge. Either it is loaded so from now on, and the rounds that exist keep what they have;
// or its record was wrong, and so is theirs. Only its owner knows.

/** Before a load is saved: goes on with what becomes of its batches. */
export function settleRounds(
  dialogs: Pick<Dialogs, 'show'>,
  document: LocalData,
  now: LoadProfile,
  save: (settled: DocumentChange) => void,
): void {
  const asItIs: DocumentChange = (current) => current;
  const before = document.loads.find(({ id }) => id === now.id);
  const correct = before && correction(before, now);
  const wasWrong: DocumentChange = (current) =>
    correct
      ? {
          ...current,
          reloadBatches: batchRows(current).map(correct),
          loads: current.loads.map((load) =>
            load.id === now.id ? { ...load, recipeCorrectedAt: nowIso() } : load,
          ),
        }
      : current;
  const inDoubt = correct
    ? batchRows(document).filter((row) => isPersonalItemVisible(row) && correct(row) !== row)
    : [];
  if (!before || !correct || inDoubt.length === 0) {
    save(asItIs);
    return;
  }
  // A batch may have been loaded with less or more than its load said.
  const keepsCharge = (row: ReloadBatchRow) => correct(row).powderChargeGrains === row.powderChargeGrains;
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
  const tooMuch = inDoubt.filter((row) => isTooMuch(correct(row), corrected));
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
      { label: 'IT WAS CHANGED', onPress: () => save(asItIs) },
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

type Correct = (row: ReloadBatchRow) => ReloadBatchRow;

/**
 * What a load's batches say once its record was wrong: what they have from it follows, and what was said of them alone stays. Undefined where
 * that can't be in doubt.
 */
function correction(before: LoadProfile, now: LoadProfile): Correct | undefined {
  const parts = otherParts(before, now);
  const [charge, charged] = [before, now].map((load) => roundTo(load.powderChargeGrains, 3));
  const isOtherCharge = Boolean(charge && charged) && charge !== charged;
  // Cases are changed from batch to batch, without a look at the rest.
  if (!isOtherCharge && parts.every((part) => part === 'brass')) return undefined;
  return (row) => {
    if (row.loadId !== before.id) return row;
    const own = otherParts(asCalledNow(row, before), before);
    const batch = isOtherCharge ? recordBatchOf(row) : null;
    // A charge belongs to its powder and bullet.
    const isChargeOfLoad =
      batch !== null && !own.includes('powder') && !own.includes('bullet') && chargeOfAll(batch) === charge;
    const followed: (keyof PartsOfLoad | 'powderChargeGrains')[] = [
      ...parts.filter((part) => !own.includes(part)),
      ...(isChargeOfLoad ? (['powderChargeGrains'] as const) : []),
    ];
    if (followed.length === 0) return row;
    if (followed.includes('bullet')) followed.push('bulletWeightGrains');
    const corrected = Object.fromEntries(followed.map((member) => [member, now[member]]));
    return editedBatch(editReloadBatchRow(row, corrected, row.updatedAt) as ReloadBatchRow) as ReloadBatchRow;
  };
}
