import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { isSameCartridge } from '../../records/cartridges/same-cartridge';
import { NOT_KNOWN } from '../../records/charges/held-rounds';
import { loadsNamedIn } from '../../records/charges/named-loads';
import type { FindRounds, NamedRounds } from '../../records/charges/named-rounds';
import { phrasesIn } from '../../records/charges/names/powders-in-words';
import { plainName } from '../../records/charges/names/words-of-name';
import { grouped } from '../../shared/grouped';
import { remembered } from '../../shared/remembered';
import { numberOr, textOf } from '../../shared/stored-values';
import { bareName } from '../../shared/words';
import type { ReloadBatchRow } from './batch-row';
import { asLoaded } from './charge';
import { partsInRounds } from './loaded-with';
import { batchRows } from './stored-batches';

// Which boxes and loads somebody names in their notes.

/** "T442", "MK-001" and "Creed 13 Jan"; a box that is only called "Sunday" or "7" is named by many other notes. */
const isTelling = (name: string): boolean => /\p{L}/u.test(name) && /\d/.test(name);

const LONGEST_NAME = 4;

/** Empty where notes can't surely mean it. Each save of a batch asks for those of years. */
const nameOf = remembered((row: ReloadBatchRow): string =>
  isTelling(textOf(row.lot)) && isPersonalItemVisible(row) ? bareName(plainName(row.lot)) : '',
);

const byName = remembered((reloadBatches: LocalData['reloadBatches']) =>
  grouped(batchRows({ reloadBatches }), nameOf),
);

/** What in some words may be the name of a box. */
export const namesOfBoxesIn = (words: string): string[] =>
  phrasesIn(words, LONGEST_NAME).flatMap(({ bare }) => (isTelling(bare) ? bare : []));

/** Whether one of these names is that of another box than their own. */
export const areOfOtherBox = (
  names: readonly string[],
  reloadBatches: LocalData['reloadBatches'],
  ownId: string,
): boolean =>
  names.some((name) =>
    byName(reloadBatches)
      .get(name)
      ?.some(({ id }) => id !== ownId),
  );

const heldIn = (row: ReloadBatchRow): NamedRounds['held'] => {
  const { upToGrains, powderChargeGrains } = asLoaded(row);
  return row.isChargeUnknown || row.grainsOfSome === NOT_KNOWN
    ? NOT_KNOWN
    : (upToGrains ?? powderChargeGrains);
};

/** `own`: the rounds that the words are about. Their own name is often that of others, too, and says nothing of these. */
export const roundsNamedIn =
  (
    { reloadBatches, loads }: Pick<LocalData, 'reloadBatches' | 'loads'>,
    own: { id?: string; loadId: string; lot?: string },
    cartridge: string,
  ): FindRounds =>
  (words) => {
    if (own.lot && bareName(words) === bareName(own.lot)) return [];
    const ofCartridge = (rounds: { cartridge?: string }) =>
      isSameCartridge(textOf(rounds.cartridge), cartridge);
    const boxes = namesOfBoxesIn(words).flatMap((name) =>
      (byName(reloadBatches).get(name) ?? []).flatMap((row) => {
        const parts = partsInRounds(
          row,
          loads.find(({ id }) => id === row.loadId),
        );
        return row.id !== own.id && ofCartridge(parts) ? asNamed(row.lot, parts, heldIn(row)) : [];
      }),
    );
    const named = loadsNamedIn(words, loads).filter(
      (load) => load.id !== own.loadId && isTelling(load.name) && ofCartridge(load),
    );
    return [...boxes, ...named.map((load) => asNamed(load.name, load, load.powderChargeGrains))];
  };

const asNamed = (
  name: string,
  { powder, bullet, bulletWeightGrains }: ReturnType<typeof partsInRounds>,
  held: NamedRounds['held'],
): NamedRounds => ({
  name,
  powder: textOf(powder),
  bullet: textOf(bullet),
  bulletWeightGrains: numberOr(bulletWeightGrains, 0),
  held,
});
