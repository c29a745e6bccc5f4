import { isAboveMaximum } from '../../records/charges/known-charge';
import { writtenAbove } from '../../records/charges/words';
import { weighed } from '../../shared/units';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { unreviewedText } from '../batch/charge';
import { mostHeld } from '../editor/powder-by-weight';

/** What its charge is judged by. */
export interface KnownOfCharge {
  /** By its name alone: the notes are read beside it. */
  powder?: string;
  /** Published for the powder of the load, in grains, where a development plan says so. */
  publishedMaxGrains?: number;
  bulletWeightGrains?: number;
  /** What the app says of its charge, as a sentence. */
  chargeNotice?: string;
  /** What another phone's version of the batch says in place of this one. */
  toldByOthers?: string;
}

/** Where it isn't surely above what is published, and a warning stands in the app. */
export const CHECK_FIRST = 'CHECK THIS CHARGE BEFORE YOU LOAD OR FIRE';

/** What stands beside the charge: who reads the paper doesn't see the app's warnings. */
export function chargeRemarks(batch: ReloadRecordBatch, context: KnownOfCharge): string[] {
  const { toldByOthers: others, chargeNotice: notice } = context;
  const above = aboveMaximum(batch, context) || (notice ? CHECK_FIRST : '');
  const disputed = others ? `ANOTHER PHONE SAYS ${others}` : '';
  return [above, disputed, unreviewedText(batch)].filter(Boolean);
}

export const aboveText = (grains: number | null, most: number | undefined): string =>
  most !== undefined && isAboveMaximum(grains ?? 0, most) ? `ABOVE THE PUBLISHED ${weighed(most)}` : '';

function aboveMaximum(
  batch: ReloadRecordBatch,
  { publishedMaxGrains: most, ...context }: KnownOfCharge,
): string {
  const { grains, byWeight } = mostHeld(batch, context.bulletWeightGrains);
  const above = aboveText(grains, most);
  if (above || most === undefined) {
    return above && byWeight ? `${above} BY THE WEIGHT OF ${byWeight.toUpperCase()}` : above;
  }
  const known = { ...context, published: { mostGrains: most } };
  const written = writtenAbove([batch.lot, batch.notes], known);
  return written ? `“${written.charge}” IN LOT OR NOTES IS ABOVE THE PUBLISHED ${weighed(most)}` : '';
}
