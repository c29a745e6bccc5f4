import type { LocalData } from '../../document/local-data';
import { editedBatch } from '../../records/made-with';
import { asCalledNow } from '../../records/part-names';
import type { LoadProfile } from '../../records/record-types';
import { otherParts, type PartsOfLoad } from '../../records/rounds-as-loaded';
import { roundTo } from '../../shared/numbers';
import { isSameContent } from '../../shared/same-content';
import type { ReloadBatchRow } from './batch-row';
import { chargeOfAll } from './charge';
import { editReloadBatchRow } from './edit-flat-values';
import { differences, loadSaidBy, recipeOf, type SeenRecipe } from './seen-recipe';
import { batchRows, recordBatchOf } from './stored-batches';

// A load gets another bullet, powder, primer or charge. Either it is loaded so from now on, and the rounds that exist keep what they have;
// or its record was wrong, and so is theirs. Only its owner knows.

type Recipe = Partial<PartsOfLoad> & Pick<SeenRecipe, 'powderChargeGrains' | 'partNames'>;
type Followed = keyof PartsOfLoad | 'powderChargeGrains';

/**
 * What a batch has from its load, and would say otherwise if that was only recorded wrongly; what was said of its rounds alone stays.
 * Nothing where that can't be in doubt.
 */
export function followedOf(row: ReloadBatchRow, before: Recipe, now: Recipe): Followed[] {
  const parts = otherParts(before, now);
  const [charge, charged] = [before, now].map((load) => roundTo(load.powderChargeGrains, 3));
  const isOtherCharge = Boolean(charge && charged) && charge !== charged;
  // Cases are changed from batch to batch, without a look at the rest.
  if (!isOtherCharge && parts.every((part) => part === 'brass')) return [];
  const own = otherParts(asCalledNow(row, before), before);
  const batch = isOtherCharge ? recordBatchOf(row) : null;
  // A charge belongs to its powder and bullet.
  const isChargeOfLoad =
    batch !== null && !own.includes('powder') && !own.includes('bullet') && chargeOfAll(batch) === charge;
  const followed = parts.filter((part) => !own.includes(part));
  return [
    ...followed,
    ...(followed.includes('bullet') ? (['bulletWeightGrains'] as const) : []),
    ...(isChargeOfLoad ? (['powderChargeGrains'] as const) : []),
  ];
}

/** The batch once its owner has compared it with its load: with these members of that, where only the record was wrong. */
export function comparedBatch(
  row: ReloadBatchRow,
  load: LoadProfile,
  corrected: readonly Followed[],
): ReloadBatchRow {
  const values = Object.fromEntries(corrected.map((member) => [member, load[member]]));
  const says = corrected.length > 0 ? editReloadBatchRow(row, values, row.updatedAt) : row;
  return editedBatch({ ...(says as ReloadBatchRow), loadSaid: loadSaidBy(load) }) as ReloadBatchRow;
}

/** What the load of a batch had when that was logged, and has by now. */
interface LoadSince {
  former: string;
  latter: string;
  load: LoadProfile;
  followed: Followed[];
}

/**
 * Whoever corrects a load is asked about its batches. This finds those that nobody knew of then, because they came from another phone, or
 * were logged there before it had heard of the correction.
 */
export function loadSince(row: ReloadBatchRow, loads: readonly LoadProfile[]): LoadSince | undefined {
  const { loadSaid, loadId } = row;
  const load = loadSaid?.loadId === loadId && loads.find(({ id }) => id === loadId);
  if (!load || isSameContent(loadSaid, loadSaidBy(load))) return undefined;
  const before: Recipe = { ...asCalledNow(recipeOf({ ...loadSaid }), load), partNames: load.partNames };
  const followed = followedOf(row, before, load);
  const told = (recipe: Recipe) =>
    recipeOf(Object.fromEntries(followed.map((member) => [member, recipe[member]])));
  const [former, latter] = differences(told(before), told(load));
  return former && latter ? { former, latter, load, followed } : undefined;
}

/** The document once somebody has said which of the two is in the rounds of a batch: what its load says by now, or what it said. */
export const withCompared = (document: LocalData, batchId: string, isByNow: boolean): LocalData => ({
  ...document,
  reloadBatches: batchRows(document).map((row) => {
    const since = row.id === batchId ? loadSince(row, document.loads) : undefined;
    return since ? comparedBatch(row, since.load, isByNow ? since.followed : []) : row;
  }),
});
