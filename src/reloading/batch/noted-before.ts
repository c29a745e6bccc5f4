import { lifecycleOf } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { ownNote } from '../../records/app-notes';
import { holdsForRounds, type Recipe } from '../../records/charges/known-charge';
import { isQuoted, type NotedCharge } from '../../records/charges/noted-rounds';
import { withFormerRounds } from '../../records/names/former-rounds';
import { asCalledNow } from '../../records/parts/part-names';
import type { LoadProfile } from '../../records/record-types';
import { notedOfOthers } from '../../records/rounds/noted-lines';
import { grouped } from '../../shared/grouped';
import { remembered, rememberedFor } from '../../shared/remembered';
import { numberOr, textOf } from '../../shared/stored-values';
import type { ReloadBatchRow } from './batch-row';
import { asLoaded } from './charge';
import { recipeOfRounds } from './loaded-with';
import { batchRows } from './stored-batches';

// What a loader has noted of a box or a load is heard again by whoever loads as much: a rifle won't hide with more what it has shown there.

type Written = Pick<LocalData, 'loads' | 'reloadBatches' | 'formerRecords' | 'components'>;

type Rounds = Pick<Recipe, 'rifleId' | 'cartridge' | 'bullet' | 'bulletWeightGrains' | 'powder'>;

/** Of a box or load. */
interface Note extends NotedCharge {
  id: string;
}

interface NotedRounds {
  rounds: Rounds;
  notes: readonly Note[];
}

const isKept = (item: object): boolean => lifecycleOf(item).state !== 'trashed';

/** The least in any of its rounds: nobody has said which of them the note is about. */
function leastCharge(row: ReloadBatchRow): number {
  const { isChargeUnknown, loadSaid, notedWith, notes } = row;
  const least =
    asLoaded(row).powderChargeGrains || (isChargeUnknown ? 0 : numberOr(loadSaid?.powderChargeGrains, 0));
  const isStillThere = notedWith && textOf(notes).includes(notedWith.notes);
  return isStillThere ? Math.min(least, notedWith.powderChargeGrains) : least;
}

const madeAlike = ({ loadId, powder, bullet, bulletWeightGrains, loadSaid }: ReloadBatchRow): string =>
  JSON.stringify([loadId, powder, bullet, bulletWeightGrains, loadSaid?.powder, loadSaid?.bullet]);

/** Years of boxes have few recipes, and a load is changed with every key. */
const notedBoxes = remembered((reloadBatches: LocalData['reloadBatches']) => {
  const noted = batchRows({ reloadBatches }).flatMap((row) => {
    const [note, grains] = [ownNote(textOf(row.notes)), leastCharge(row)];
    return note && grains > 0 && isKept(row)
      ? { row, note: { id: row.id, at: textOf(row.lot), grains, note } }
      : [];
  });
  return [...grouped(noted, ({ row }) => madeAlike(row)).values()];
});

/** With each line, the rounds that it was written of. */
function notedAtLoad(load: LoadProfile): NotedRounds[] {
  const others = notedOfOthers(load);
  const ofOthers = new Set(others.map(({ line }) => line));
  const ofNow = textOf(load.notes)
    .split('\n')
    .filter((line) => !ofOthers.has(line))
    .join('\n');
  return [{ ...load, line: ofNow }, ...others.map((then) => ({ ...load, ...then }))].flatMap((rounds) => {
    // What an accepted load quotes is told of its plan.
    const note = ownNote(rounds.line)
      .split('\n')
      .filter((line) => !isQuoted(line))
      .join('\n');
    const { id, name: at, powderChargeGrains: grains, cameFrom } = rounds;
    const told = { id, at, grains, note, isOfCopy: !!cameFrom };
    return note && grains > 0 ? [{ rounds, notes: [told] }] : [];
  });
}

const notedByRecipe = rememberedFor(
  ['loads', 'reloadBatches', 'formerRecords', 'components'],
  (document: Written): NotedRounds[] => {
    const { loads } = withFormerRounds(document);
    const ofBoxes = notedBoxes(document.reloadBatches).flatMap((alike): NotedRounds[] => {
      const [{ row }] = alike as [(typeof alike)[number]];
      const load = loads.find(({ id }) => id === row.loadId);
      if (!load) return [];
      const rounds = recipeOfRounds({ ...load, powderChargeGrains: 0 }, asCalledNow(row, load));
      return [{ rounds, notes: alike.map(({ note }) => note) }];
    });
    return [...ofBoxes, ...document.loads.filter(isKept).flatMap(notedAtLoad)];
  },
);

/** Also of loads that name no powder or bullet. */
const areAlike = (...made: [Rounds, Rounds]): boolean => {
  const [one, other] = made.map(({ rifleId, cartridge, bullet, bulletWeightGrains, powder }) =>
    [rifleId, cartridge, bullet, bulletWeightGrains, powder].map(textOf).join('\n'),
  );
  return one === other;
};

/** What stands at the boxes and loads that have the same powder behind the same bullet, but for the one that is being written. */
export const notedBefore = (rounds: Recipe & { id?: string }, document: Written): NotedCharge[] =>
  notedByRecipe(document)
    .filter((noted) => areAlike(noted.rounds, rounds) || holdsForRounds(noted.rounds, rounds))
    .flatMap(({ notes }) => notes)
    .filter(({ id }) => id !== rounds.id)
    .map(({ id: _, ...noted }) => noted);
