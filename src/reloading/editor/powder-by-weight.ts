import type { KnownCharge } from '../../records/charges/known-charge';
import { median, roundTo } from '../../shared/numbers';
import { numberOr } from '../../shared/stored-values';
import { weighed } from '../../shared/units';
import type { Doubt } from '../../ui/form/fields';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { POWDER_CHARGE_KEY } from '../batch/flat-values';
import { type CellPlace, cellAt, roundNumber } from './inputs';

// What a finished round weighs tells how much powder is in it, whatever was written down.

export const FINISHED_WEIGHT_KEY = 'finished_round_weight';
const CASE_WEIGHT_KEY = 'case_weight';

/** Those for large rifles. Some weigh their cases with it. */
const PRIMER_GRAINS = 5.5;

/** Bullets of one box differ by a few tenths, cheap ones by more. */
const scatterOf = (bulletGrains: number): number => Math.max(1, bulletGrains / 100);

const UNKNOWN = 'Do not fire it before you know what is in it. Is its weight right?';

/** Bullet, primer and powder. */
function contentOf(batch: ReloadRecordBatch, place: CellPlace): number | undefined {
  const [round, brass] = [FINISHED_WEIGHT_KEY, CASE_WEIGHT_KEY].map((key) =>
    numberOr(cellAt(batch, place, key)?.proposed, 0),
  ) as [number, number];
  return round > brass && brass > 0 ? round - brass : undefined;
}

/** Why a round's weight speaks of another charge than was written down, or than the others of its batch have. */
export function powderByWeightDoubt(
  fieldKey: string,
  batch: ReloadRecordBatch,
  place: CellPlace,
  { bulletWeightGrains: bullet = 0, ofLoad }: Pick<KnownCharge, 'bulletWeightGrains' | 'ofLoad'>,
): Doubt | undefined {
  const content = fieldKey === FINISHED_WEIGHT_KEY ? contentOf(batch, place) : undefined;
  const charge =
    numberOr(cellAt(batch, place, POWDER_CHARGE_KEY)?.proposed, 0) || batch.powderChargeGrains || ofLoad;
  if (!content || !charge) return undefined;
  const scatter = scatterOf(bullet);
  const isOff = (other: number) =>
    other - bullet - PRIMER_GRAINS - scatter > charge || other - bullet + scatter < charge;
  const rows = place ? batch.pages.flatMap((page) => page.rows) : [];
  const contentsOf = (isMeant: (apart: number) => boolean) =>
    rows
      .filter((row) => isMeant(roundNumber(row) - roundNumber(place!)))
      .flatMap((row) => contentOf(batch, row) ?? []);
  // Where all rounds say so, the bullet's weight may be wrong: that is asked once.
  const isSaid = contentsOf((apart) => apart < 0).some(
    (other) => isOff(other) && Math.abs(other - content) <= scatter,
  );
  if (bullet && isOff(content) && !isSaid) {
    const left = Math.max(0, Math.round(content - bullet - PRIMER_GRAINS));
    return {
      message: `Beside its case, its primer and a ${bullet} gr bullet, this weight leaves some ${left} gr for the powder, and ${weighed(charge)} is written down. ${UNKNOWN}`,
    };
  }
  const others = contentsOf((apart) => apart !== 0);
  const more = roundTo(content - median(others), 1);
  return others.length > 1 && Math.abs(more) > scatter + Math.max(...others) - Math.min(...others)
    ? {
        message: `Without their cases, this round weighs ${weighed(Math.abs(more))} ${more > 0 ? 'more' : 'less'} than the others. ${UNKNOWN}`,
      }
    : undefined;
}
