import type { LocalData } from '../../document/local-data';
import { isSameCartridge } from '../../records/cartridges/same-cartridge';
import { earlierRounds } from '../../records/charges/earlier-rounds';
import {
  besideBullets,
  type KnownCharge,
  knownCharge,
  NOTHING_KNOWN,
} from '../../records/charges/known-charge';
import { knownWhileEdited } from '../../records/charges/known-while-edited';
import { lowest } from '../../records/charges/published/left-by-others';
import { formerLoad } from '../../records/names/former-records';
import { bulletsAmong } from '../../records/parts/part-values';
import { calledAsSaid } from '../../records/rounds/called-as-said';
import { rememberedText } from '../../shared/remembered';
import { textOf } from '../../shared/stored-values';
import type { ReloadBatchRow } from './batch-row';
import type { ReloadRecordBatch } from './batch-types';
import { type LoadedWith, recipeOfRounds } from './loaded-with';
import { notedBefore } from './noted-before';
import { roundsNamedIn } from './rounds-named';
import { findBatchRow } from './stored-batches';
import { touchingLengths } from './touching-lengths';
import { usualLengths } from './usual-lengths';

// What is known of the rounds in a batch, which outlive their load.

export type Held = Pick<
  LocalData,
  'loads' | 'publishedCharges' | 'formerRecords' | 'reloadBatches' | 'components'
> &
  Partial<Pick<LocalData, 'confirmedChanges'>>;

/** What the charges of rounds are held to that were loaded with this. They outlive their load. */
export const knownForRounds = (
  rounds: LoadedWith & Pick<ReloadRecordBatch, 'loadId'> & { id?: string },
  document: Held,
): KnownCharge => {
  const known = chargeOfRounds(rounds, document);
  return {
    ...besideBullets(known, bulletsAmong(document.components)),
    answers: document.confirmedChanges,
    loadId: rounds.loadId,
    roundsNamed: roundsNamedIn(document, rounds, textOf(known.cartridge)),
  };
};

/** The same for years of boxes: those with the same rounds are held to the same, and each is worked out once. */
export function knownForAlike<Known>(work: (rounds: Parameters<typeof knownForRounds>[0]) => Known) {
  const known = rememberedText((rounds) => work(JSON.parse(rounds)));
  return ({ loadId, cartridge, powder, bullet, bulletWeightGrains }: ReloadBatchRow): Known =>
    known(JSON.stringify({ loadId, cartridge, powder, bullet, bulletWeightGrains }));
}

function chargeOfRounds(
  { loadId, ...rounds }: Parameters<typeof knownForRounds>[0],
  document: Held,
): KnownCharge {
  const { loads, publishedCharges } = document;
  const load = loads.find(({ id }) => id === loadId);
  const former = load ?? formerLoad(document, loadId);
  if (!former) return NOTHING_KNOWN;
  const made = { ...NO_RECIPE, ...former };
  const recipe = recipeOfRounds(made, rounds);
  const known = load
    ? // Their owner may have said that both names mean one.
      knownWhileEdited(recipe, calledAsSaid(made, recipe, document.confirmedChanges), publishedCharges)
    : knownCharge(recipe, publishedCharges);
  const cartridge = textOf(rounds.cartridge);
  if (cartridge === '' || isSameCartridge(cartridge, recipe.cartridge)) return known;
  // What is published for the cartridge that they were loaded for holds, whatever their load is called by now.
  const { published, remarks = [] } = knownCharge({ ...recipe, cartridge }, publishedCharges);
  return {
    ...known,
    remarks: [...(known.remarks ?? []), ...remarks],
    published: lowest([known.published, published].filter((said) => said !== undefined)),
  };
}

const NO_RECIPE = { bullet: '', bulletWeightGrains: 0, powder: '', powderChargeGrains: 0 };

type Batch = Pick<ReloadRecordBatch, 'id' | 'loadId'> & LoadedWith;

/** The same for a batch that may be stored already, and how long the rounds of its load usually are. */
export const knownForBatch = (batch: Batch, document: Held): KnownCharge =>
  knownForHeld(findBatchRow(document, batch.id) ?? batch, document);

/** The same for rounds of which the record doesn't say yet what is in them. */
export function knownForHeld(rounds: Batch, document: Held): KnownCharge {
  const known = knownForRounds(rounds, document);
  const load = document.loads.find(({ id }) => id === rounds.loadId);
  return {
    ...known,
    remarks: [
      ...(known.remarks ?? []),
      ...(known.of ? notedBefore({ ...known.of.recipe, id: rounds.id }, document) : []),
    ],
    earlier: () =>
      findBatchRow(document, rounds.id) ? '' : earlierRounds(known.powder ?? '', document, rounds.loadId),
    lengths: known.of && usualLengths(rounds, known.of.recipe, load, document),
    touching: known.of && touchingLengths(known.of.recipe, load, document.publishedCharges),
  };
}
