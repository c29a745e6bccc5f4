import type { LocalData } from '../../document/local-data';
import { asOfLotThen, lotIn } from '../../records/charges/names/words-of-name';
import { editedBatch } from '../../records/parts/made-with';
import { asCalledNow, type PartNames } from '../../records/parts/part-names';
import type { LoadProfile } from '../../records/record-types';
import { asFiredThen } from '../../records/rounds/fired-brass';
import {
  isLeftOpen,
  isUnsaid,
  otherParts,
  otherPartsOrLots,
  PARTS,
  type PartsOfLoad,
} from '../../records/rounds/rounds-as-loaded';
import { roundTo } from '../../shared/numbers';
import { isSameContent } from '../../shared/same-content';
import { textOf } from '../../shared/stored-values';
import type { ReloadBatchRow } from './batch-row';
import { chargeOfAll } from './charge';
import { editReloadBatchRow } from './edit-flat-values';
import { differences, loadSaidBy, recipeOf, type SeenRecipe } from './seen-recipe';
import { batchRows, recordBatchOf } from './stored-batches';

// A load gets another bullet, powder, primer or charge, or another lot of them. Either it is loaded so from now on, and the rounds that exist
// keep what they have; or its record was wrong, and so is theirs. Only its owner knows.

type Recipe = Partial<PartsOfLoad> & PartNames & Pick<SeenRecipe, 'powderChargeGrains'>;
type Followed = keyof PartsOfLoad | 'powderChargeGrains';

/**
 * What a batch has from its load, and would say otherwise if that was only recorded wrongly; what was said of its rounds alone stays.
 * Nothing where that can't be in doubt.
 */
export function followedOf(row: ReloadBatchRow, before: Recipe, now: Recipe): Followed[] {
  const others = otherParts(before, now);
  // A lot that the load doesn't tell any more may be the same.
  const parts = otherPartsOrLots(before, now).filter(
    (part) => others.includes(part) || lotIn(textOf(now[part])) !== '',
  );
  const [charge, charged] = [before, now].map((load) => roundTo(load.powderChargeGrains, 3));
  const isOtherCharge = Boolean(charge && charged) && charge !== charged;
  // Cases are changed from batch to batch, without a look at the rest.
  if (!isOtherCharge && parts.every((part) => part === 'brass' && others.includes(part))) return [];
  const says = asCalledNow(row, before);
  const own = otherParts(says, before);
  const ownLots = otherPartsOrLots(says, before);
  const batch = isOtherCharge ? recordBatchOf(row) : null;
  // A charge belongs to its powder and bullet.
  const isChargeOfLoad =
    batch !== null && !own.includes('powder') && !own.includes('bullet') && chargeOfAll(batch) === charge;
  const followed = parts.filter(
    (part) => !(others.includes(part) ? own : ownLots).includes(part) && !isLeftOpen(row, part),
  );
  return [
    ...followed,
    ...(followed.includes('bullet') ? (['bulletWeightGrains'] as const) : []),
    ...(isChargeOfLoad ? (['powderChargeGrains'] as const) : []),
  ];
}

/** A name was wrong, and neither the lot that only these rounds tell nor how often their cases were fired. */
function calledInRounds(row: ReloadBatchRow, part: 'powder' | 'primer' | 'brass', load: LoadProfile): string {
  const said = textOf(row[part]);
  const isLotOfRounds = lotIn(said) !== '' && lotIn(said) !== lotIn(textOf(row.loadSaid?.[part]));
  const name = isLotOfRounds ? asOfLotThen(load[part], said) : load[part];
  return part === 'brass' && said ? asFiredThen(name, said) : name;
}

/** The batch once its owner has compared it with its load: with these members of that, where only the record was wrong. */
export function comparedBatch(
  row: ReloadBatchRow,
  load: LoadProfile,
  corrected: readonly Followed[],
): ReloadBatchRow {
  const values = Object.fromEntries(
    corrected.map((member) => [
      member,
      member === 'powder' || member === 'primer' || member === 'brass'
        ? calledInRounds(row, member, load)
        : load[member],
    ]),
  );
  const says = corrected.length > 0 ? editReloadBatchRow(row, values, row.updatedAt) : row;
  const unsaid = PARTS.filter((part) => isUnsaid(says, part)).map((part) => [part, '']);
  const loadSaid = { ...loadSaidBy(load), ...Object.fromEntries(unsaid) };
  return editedBatch({ ...(says as ReloadBatchRow), loadSaid }) as ReloadBatchRow;
}

/** What is in doubt of a batch: what it was loaded with, as far as that is known, and what its load says of that by now. */
export function doubtAbout(row: ReloadBatchRow, before: LoadProfile, now: LoadProfile): [string, string] {
  const followed = followedOf(row, before, now);
  const isCharge = followed.includes('powderChargeGrains');
  const told = (batch: ReloadBatchRow, load: LoadProfile) =>
    recipeOf(
      Object.fromEntries([
        // A charge is one of its powder.
        ...[...followed, ...(isCharge ? (['powder'] as const) : [])].map((part) => [
          part,
          batch[part] || load[part],
        ]),
        ['powderChargeGrains', isCharge ? load.powderChargeGrains : 0],
      ]),
    );
  return differences(told(row, before), told(comparedBatch(row, now, followed), now));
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
  const { partNames, namesTakenBack } = load;
  const before: Recipe = { ...asCalledNow(recipeOf({ ...loadSaid }), load), partNames, namesTakenBack };
  const followed = followedOf(row, before, load);
  // The next can is no news of rounds that were loaded from the last one, unless the record of their load was wrong since.
  const others: readonly Followed[] = [...otherParts(before, load), 'powderChargeGrains'];
  const isOfLots = !followed.some((part) => others.includes(part));
  const correctedUntil = loadSaid.correctedAt ?? textOf(row.createdAt);
  if (isOfLots && (load.recipeCorrectedAt ?? '') <= correctedUntil) return undefined;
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
