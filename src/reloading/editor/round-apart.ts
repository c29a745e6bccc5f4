import { answerTo } from '../../records/called-right';
import type { KnownCharge } from '../../records/charges/known-charge';
import type { WordsNotice } from '../../records/charges/words';
import { median } from '../../shared/numbers';
import { remembered } from '../../shared/remembered';
import type { Doubt } from '../../ui/form/fields';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { manualReloadCellText } from '../batch/manual-entry';
import { type CellPlace, cellAt, roundNumber, roundOnPaper } from './inputs';
import {
  besideOthers,
  contentOf,
  FINISHED_WEIGHT_KEY,
  moreText,
  UNKNOWN,
  weightAt,
} from './powder-by-weight';

// Whoever looks for a round that was charged twice weighs the finished ones, and mostly no case before.

/** Cases of one lot differ by up to two percent from the middle one, and weigh half as much as their rounds. */
const CASES_OF_ROUND = 0.01;

/** The one round that weighs far more or less than all others. Those with cases of several makers hide each other. */
const roundApart = remembered((batch: ReloadRecordBatch) => {
  const rounds = batch.pages
    .flatMap(({ rows }) => rows)
    .map((place) => ({ place, weight: weightAt(batch, place, FINISHED_WEIGHT_KEY) }))
    .filter(({ weight }) => weight > 0);
  const middle = median(rounds.map(({ weight }) => weight));
  const [farthest, ...others] = rounds.sort(
    (a, b) => Math.abs(b.weight - middle) - Math.abs(a.weight - middle),
  );
  if (!farthest || contentOf(batch, farthest.place)) return undefined;
  const { place, weight } = farthest;
  const more = besideOthers(
    weight,
    others.map((other) => other.weight),
    weight * CASES_OF_ROUND,
  );
  return more
    ? { place, more, text: manualReloadCellText(cellAt(batch, place, FINISHED_WEIGHT_KEY)) }
    : undefined;
});

/** What is said of it until its owner knows why: by its weight alone, it may hold anything. */
export function roundApartNotices(
  batch: ReloadRecordBatch,
  { answers = [] }: Pick<KnownCharge, 'answers'>,
): (WordsNotice & { place: CellPlace })[] {
  const apart = roundApart(batch);
  if (!apart) return [];
  const { place, more, text } = apart;
  const keeps = `known round of ${batch.id}`;
  const message = `Round ${roundOnPaper(place)} ${moreText(more)} Cases of one lot hardly differ so much. ${UNKNOWN}`;
  return answers.includes(answerTo(keeps, text.trim()))
    ? []
    : [{ place, words: text.trim(), message, answers: [{ label: 'I KNOW WHAT IS IN IT', keeps: [keeps] }] }];
}

/** The same once its weight is typed. */
export function roundApartDoubt(
  fieldKey: string,
  batch: ReloadRecordBatch,
  place: CellPlace,
  known: Pick<KnownCharge, 'answers'>,
): Doubt | undefined {
  if (fieldKey !== FINISHED_WEIGHT_KEY || !place) return undefined;
  const [apart] = roundApartNotices(batch, known);
  return apart?.place && roundNumber(apart.place) === roundNumber(place)
    ? {
        message: `${apart.message} Is its weight right?`,
        answers: apart.answers,
        kept: `KEEP ${apart.words}`,
        isFault: true,
      }
    : undefined;
}
