import { greaterOf, NOT_KNOWN } from '../../records/charges/held-rounds';
import { powderKinship } from '../../records/charges/names/powder-names';
import { asCalledNow } from '../../records/parts/part-names';
import { remembered } from '../../shared/remembered';
import { numberOr } from '../../shared/stored-values';
import { weighed } from '../../shared/units';
import type { ReloadBatchRow } from '../batch/batch-row';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { withoutSome } from '../batch/charge';
import { UNDATED } from '../batch/create-batch';
import { bulletText, type LoadedWith } from '../batch/loaded-with';
import { recordBatchOf } from '../batch/stored-batches';
import { mostHeld } from './powder-by-weight';

// How much powder the rounds of a stored batch may hold, and who says so.

function recordedIn(row: ReloadBatchRow, batch: ReloadRecordBatch | null): ReturnType<typeof mostHeld> {
  return batch
    ? mostHeld(batch, numberOr(row.bulletWeightGrains, 0))
    : { grains: greaterOf(numberOr(row.powderChargeGrains, 0), row.grainsOfSome) };
}

interface HeldIn extends ReturnType<typeof mostHeld> {
  isOfLoad?: boolean;
  /** Nothing was recorded but what some of them hold, if that. */
  isUntold: boolean;
}

/** Whoever fires has the batches of years read again after each change of a load. */
export const heldIn = remembered((row: ReloadBatchRow): HeldIn => {
  const batch = recordBatchOf(row);
  const held = recordedIn(row, batch);
  const ofAll = row.grainsOfSome ? recordedIn(withoutSome(row), batch && withoutSome(batch)) : held;
  const isUntold = ofAll.grains <= 0;
  const ofLoad = isUntold && !row.isChargeUnknown ? chargeOfLoadThen(row) : 0;
  return ofLoad > held.grains ? { grains: ofLoad, isOfLoad: true, isUntold } : { ...held, isUntold };
});

/** Whether rounds may have the powder that their load had, whatever the two are called by `now`. */
export const mayHavePowderOf = (ofLoad: LoadedWith, row: LoadedWith, now = row): boolean =>
  powderKinship(asCalledNow(row, now).powder, asCalledNow(ofLoad, now).powder) !== 'other';

/** What the load had when these were loaded, and whether with the powder that they have. Nobody knows that of an undated one. */
function loadThen(row: ReloadBatchRow) {
  const { loadSaid, loadId, loadedAt } = row;
  const said = loadSaid?.loadId === loadId && loadedAt !== UNDATED ? loadSaid : undefined;
  return { grains: numberOr(said?.powderChargeGrains, 0), isOfPowder: !!said && mayHavePowderOf(said, row) };
}

const isOfOtherPowder = (row: ReloadBatchRow): boolean => {
  const { grains, isOfPowder } = loadThen(row);
  return grains > 0 && !isOfPowder;
};

/** Whoever leaves out a charge may mean the load's, as far as the powder may be that one's. */
const chargeOfLoadThen = (row: ReloadBatchRow): number => {
  const { grains, isOfPowder } = loadThen(row);
  return isOfPowder ? grains : 0;
};

/** What tells of a charge that nobody has written down. */
export function sourceText(row: ReloadBatchRow): string {
  const { grains, byWeight, isOfLoad } = heldIn(row);
  if (isOfLoad) {
    const ofWhich = row.grainsOfSome ? ' of the others' : '';
    return `No charge was recorded${ofWhich}, and their load had ${weighed(grains)}.`;
  }
  return byWeight
    ? `By its weight, with ${bulletText(row)}, ${byWeight} holds some ${weighed(grains)} of powder.`
    : '';
}

/**
 * Which charges of a batch nobody knows, that of all its rounds or of some: its owner has said so, or named another powder than their load had,
 * and no charge.
 */
export function unknownCharges(row: ReloadBatchRow): readonly (keyof ReloadBatchRow)[] {
  const isOfAll = heldIn(row).isUntold && (row.isChargeUnknown || isOfOtherPowder(row));
  return [
    ...(isOfAll ? (['powderChargeGrains'] as const) : []),
    ...(row.grainsOfSome === NOT_KNOWN ? (['grainsOfSome'] as const) : []),
  ];
}

/** Whether its rounds aren't to be fired, because nobody can say how much powder that would be. */
export const isUnknown = (row: ReloadBatchRow): boolean => unknownCharges(row).length > 0;
