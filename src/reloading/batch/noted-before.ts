import { lifecycleOf } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { ownNote } from '../../records/app-notes';
import { holdsForRounds, type Recipe } from '../../records/charges/known-charge';
import { isQuoted, type NotedCharge } from '../../records/charges/noted-rounds';
import { withFormerRounds } from '../../records/names/former-rounds';
import { asCalledNow } from '../../records/parts/part-names';
import { grouped } from '../../shared/grouped';
import { rememberedFor } from '../../shared/remembered';
import { numberOr, textOf } from '../../shared/stored-values';
import type { ReloadBatchRow } from './batch-row';
import { asLoaded } from './charge';
import { recipeOfRounds } from './loaded-with';
import { batchRows } from './stored-batches';

// What a loader has noted of a box or a load is heard again by whoever loads as much: a rifle won't hide with more what it has shown there.

type Written = Pick<LocalData, 'loads' | 'reloadBatches' | 'formerRecords' | 'components'>;

interface NotedRounds extends NotedCharge {
  /** Of the batch or load. */
  id: string;
  rounds: Pick<Recipe, 'rifleId' | 'cartridge' | 'bullet' | 'bulletWeightGrains' | 'powder'>;
}

/** Also of loads that name no powder or bullet. */
const keyOf = ({ rifleId, cartridge, bullet, bulletWeightGrains, powder }: NotedRounds['rounds']): string =>
  JSON.stringify([rifleId, cartridge, bullet, bulletWeightGrains, powder].map(textOf));

const isKept = (item: object): boolean => lifecycleOf(item).state !== 'trashed';

/** The least in any of its rounds: nobody has said which of them the note is about. */
const leastCharge = (row: ReloadBatchRow): number =>
  asLoaded(row).powderChargeGrains ||
  (row.isChargeUnknown ? 0 : numberOr(row.loadSaid?.powderChargeGrains, 0));

/** Years of boxes have few recipes. */
const notedByRecipe = rememberedFor(
  ['loads', 'reloadBatches', 'formerRecords', 'components'],
  (document: Written) => {
    const { loads } = withFormerRounds(document);
    const loadsById = new Map(loads.map((load) => [load.id, load]));
    const ofBoxes = batchRows(document).flatMap((row): NotedRounds[] => {
      const note = ownNote(textOf(row.notes));
      const load = note && isKept(row) && loadsById.get(row.loadId);
      if (!load) return [];
      const rounds = recipeOfRounds({ ...load, powderChargeGrains: 0 }, asCalledNow(row, load));
      return [{ id: row.id, at: textOf(row.lot), rounds, grains: leastCharge(row), note }];
    });
    const ofLoads = document.loads.flatMap((load): NotedRounds[] => {
      // What an accepted load quotes is told of its plan.
      const note = ownNote(textOf(load.notes))
        .split('\n')
        .filter((line) => !isQuoted(line))
        .join('\n');
      return note && isKept(load)
        ? [{ id: load.id, at: load.name, rounds: load, grains: load.powderChargeGrains, note }]
        : [];
    });
    const noted = [...ofBoxes, ...ofLoads].filter(({ grains }) => grains > 0);
    return [...grouped(noted, (each) => keyOf(each.rounds))];
  },
);

/** What stands at the boxes and loads that have the same powder behind the same bullet, but for the one that is being written. */
export const notedBefore = (rounds: Recipe & { id?: string }, document: Written): NotedCharge[] =>
  notedByRecipe(document)
    .filter(([key, [first]]) => key === keyOf(rounds) || holdsForRounds(first!.rounds, rounds))
    .flatMap(([, alike]) => alike)
    .filter(({ id }) => id !== rounds.id)
    .map(({ grains, note, at }) => ({ grains, note, at }));
