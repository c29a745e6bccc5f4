import type { KnownCharge } from '../../records/charges/known-charge';
import { median, roundTo } from '../../shared/numbers';

import { numberOr } from '../../shared/stored-values';
import { weighed } from '../../shared/units';
import type { Doubt } from '../../ui/form/fields';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { isCounted } from '../batch/cell';
import { greatestCharge } from '../batch/charge';
import { POWDER_CHARGE_KEY } from '../batch/flat-values';
import { type CellPlace, cellAt, roundNumber, roundOnPaper } from './inputs';

// What a finished round weighs tells how much powder is in it, whatever was written down.

export const FINISHED_WEIGHT_KEY = 'finished_round_weight';
const CASE_WEIGHT_KEY = 'case_weight';

/** Those for large rifles. Some weigh their cases with it. */
const PRIMER_GRAINS = 5.5;

/** Bullets of one box differ by a few tenths, cheap ones by more. */
const scatterOf = (bulletGrains: number): number => Math.max(1, bulletGrains / 100);

export const UNKNOWN = 'Do not fire it before you know what is in it.';

type Known = Pick<KnownCharge, 'bulletWeightGrains' | 'ofLoad'>;

export const weightAt = (batch: ReloadRecordBatch, place: CellPlace, key: string): number =>
  numberOr(cellAt(batch, place, key)?.proposed, 0);

/** Bullet, primer and powder. */
export function contentOf(batch: ReloadRecordBatch, place: CellPlace): number | undefined {
  const [round, brass] = [FINISHED_WEIGHT_KEY, CASE_WEIGHT_KEY].map((key) => weightAt(batch, place, key)) as [
    number,
    number,
  ];
  return round > brass && brass > 0 ? round - brass : undefined;
}

/** What such a round weighs more or less than the others, where that is more than chance. */
export function besideOthers(own: number, others: readonly number[], scatter: number): number {
  const more = roundTo(own - median(others), 1);
  return others.length > 1 && Math.abs(more) > scatter + Math.max(...others) - Math.min(...others) ? more : 0;
}

export const moreText = (more: number): string =>
  `weighs ${weighed(Math.abs(more))} ${more > 0 ? 'more' : 'less'} than the others.`;

const othersOf = ({ pages }: ReloadRecordBatch, place: CellPlace) =>
  place ? pages.flatMap(({ rows }) => rows).filter((row) => roundNumber(row) !== roundNumber(place)) : [];

/** What a round holds by its weight, where that is another charge than was written down, or than the others have. */
function powderByWeight(
  batch: ReloadRecordBatch,
  place: CellPlace,
  { bulletWeightGrains: bullet = 0, ofLoad }: Known,
): { grains: number; fact: string } | undefined {
  const content = contentOf(batch, place);
  const charge = weightAt(batch, place, POWDER_CHARGE_KEY) || batch.powderChargeGrains || ofLoad;
  if (!content || !charge) return undefined;
  const scatter = scatterOf(bullet);
  const isOff = content - bullet - PRIMER_GRAINS - scatter > charge || content - bullet + scatter < charge;
  if (bullet && isOff) {
    const grains = Math.max(0, Math.round(content - bullet - PRIMER_GRAINS));
    return {
      grains,
      fact: `Beside its case, its primer and a ${bullet} gr bullet, this weight leaves some ${grains} gr for the powder, and ${weighed(charge)} is written down.`,
    };
  }
  const others = othersOf(batch, place).flatMap((row) => contentOf(batch, row) ?? []);
  const more = besideOthers(content, others, scatter);
  return more
    ? { grains: roundTo(charge + more, 1), fact: `Without their cases, this round ${moreText(more)}` }
    : undefined;
}

/** Where all rounds say so, the bullet's weight may be wrong: that is asked once. */
const isSaidBefore = (batch: ReloadRecordBatch, place: CellPlace, known: Known): boolean =>
  othersOf(batch, place).some(
    (other) =>
      roundNumber(other) < roundNumber(place!) &&
      Math.abs((contentOf(batch, other) ?? 0) - contentOf(batch, place)!) <=
        scatterOf(known.bulletWeightGrains ?? 0) &&
      powderByWeight(batch, other, known) !== undefined,
  );

/** Why a round's weight speaks of another charge than was written down, or than the others of its batch have. */
export function powderByWeightDoubt(
  fieldKey: string,
  batch: ReloadRecordBatch,
  place: CellPlace,
  known: Known,
): Doubt | undefined {
  if (fieldKey !== FINISHED_WEIGHT_KEY) return undefined;
  const held = powderByWeight(batch, place, known);
  return held && !isSaidBefore(batch, place, known)
    ? { message: `${held.fact} ${UNKNOWN} Is its weight right?` }
    : undefined;
}

/** The most powder that any round of a batch holds, as it was written down, or by a weight that its owner has called right. */
export function mostHeld(
  batch: ReloadRecordBatch,
  bulletWeightGrains: number | undefined,
): { grains: number; byWeight?: string } {
  const recorded = greatestCharge(batch) ?? 0;
  const places = [null, ...batch.pages.flatMap(({ rows }) => rows)].filter((place) => {
    const cell = cellAt(batch, place, FINISHED_WEIGHT_KEY);
    return cell && isCounted(cell) && contentOf(batch, place);
  });
  const [heaviest] = places.sort((a, b) => contentOf(batch, b)! - contentOf(batch, a)!);
  if (heaviest === undefined) return { grains: recorded };
  const { grains = 0 } = powderByWeight(batch, heaviest, { bulletWeightGrains, ofLoad: 0 }) ?? {};
  return grains > recorded
    ? { grains, byWeight: heaviest ? `round ${roundOnPaper(heaviest)}` : 'these rounds' }
    : { grains: recorded };
}
