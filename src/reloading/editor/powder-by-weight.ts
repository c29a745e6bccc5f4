import { answerTo } from '../../records/called-right';
import type { KnownCharge } from '../../records/charges/known-charge';
import type { WordsNotice } from '../../records/charges/words';
import { median, roundTo } from '../../shared/numbers';
import { remembered, rememberedText } from '../../shared/remembered';
import { numberOr } from '../../shared/stored-values';
import { weighed } from '../../shared/units';
import { capitalized } from '../../shared/words';
import type { Doubt } from '../../ui/form/fields';
import type { ReloadRecordBatch, ReloadRoundRow } from '../batch/batch-types';
import { isCounted } from '../batch/cell';
import { greatestCharge } from '../batch/charge';
import { POWDER_CHARGE_KEY } from '../batch/flat-values';
import { manualReloadCellText } from '../batch/manual-entry';
import { type CellPlace, cellAt, placeKey, roundNumber } from './inputs';

// What a finished round weighs tells how much powder is in it, whatever was written down.

export const FINISHED_WEIGHT_KEY = 'finished_round_weight';
const CASE_WEIGHT_KEY = 'case_weight';

/** Those for large rifles. Some weigh their cases with it. */
const PRIMER_GRAINS = 5.5;

/** Bullets of one box differ by a few tenths, cheap ones by more. */
const scatterOf = (bulletGrains: number): number => Math.max(1, bulletGrains / 100);

/** Cases of one lot differ by up to two percent from the middle one, and weigh half as much as their rounds. */
const CASES_OF_ROUND = 0.01;

type Known = Pick<KnownCharge, 'bulletWeightGrains' | 'answers'>;

interface WeighedRound {
  place: ReloadRoundRow | null;
  /** The whole round. */
  weight: number;
  /** Bullet, primer and powder; 0 where the case wasn't weighed. */
  content: number;
  charge: number;
}

function weighedRounds(batch: ReloadRecordBatch): WeighedRound[] {
  if (!batch.template.fields.some(({ key }) => key === FINISHED_WEIGHT_KEY)) return [];
  return [null, ...batch.pages.flatMap(({ rows }) => rows)].flatMap((place) => {
    const weightOf = (key: string) => numberOr(cellAt(batch, place, key)?.proposed, 0);
    const weight = weightOf(FINISHED_WEIGHT_KEY);
    if (weight <= 0) return [];
    const brass = weightOf(CASE_WEIGHT_KEY);
    const content = brass > 0 && weight > brass ? weight - brass : 0;
    return { place, weight, content, charge: weightOf(POWDER_CHARGE_KEY) || (batch.powderChargeGrains ?? 0) };
  });
}

/**
 * The one round that weighs far more or less than all others, and by how much. Several such hide each other: they have cases of another
 * maker.
 */
function apartIn(
  rounds: readonly WeighedRound[],
  by: 'weight' | 'content',
  scatter: number,
): { round?: WeighedRound; more: number } {
  const all = rounds.filter((round) => round.place && round[by] > 0);
  const middle = median(all.map((round) => round[by]));
  const [round, ...rest] = all.sort((a, b) => Math.abs(b[by] - middle) - Math.abs(a[by] - middle));
  if (!round || rest.length < 2) return { more: 0 };
  const others = rest.map((other) => other[by]);
  const more = roundTo(round[by] - median(others), 1);
  const isChance = Math.abs(more) <= scatter + Math.max(...others) - Math.min(...others);
  return isChance ? { more: 0 } : { round, more };
}

const moreText = (more: number): string =>
  `weighs ${weighed(Math.abs(more))} ${more > 0 ? 'more' : 'less'} than the others`;

interface DoubtfulRound extends WeighedRound {
  /** What it is called in a sentence. */
  name: string;
  fact: string;
  /** What it holds by its weight; nobody knows that without its case's. */
  grains?: number;
}

/** The rounds whose weight speaks of another charge than was written down, or than the others have, by what their bullet weighs. */
const doubtfulRounds = remembered((batch: ReloadRecordBatch) => {
  const rounds = weighedRounds(batch);
  // Each weight of a long sheet is judged beside all others.
  return rememberedText((bulletWeight): readonly DoubtfulRound[] => {
    const bullet = Number(bulletWeight);
    const scatter = scatterOf(bullet);
    const byContent = apartIn(rounds, 'content', scatter);
    const byWeight = apartIn(rounds, 'weight', CASES_OF_ROUND * median(rounds.map(({ weight }) => weight)));
    return rounds.flatMap((round): DoubtfulRound | [] => {
      const { place, content, charge } = round;
      const name = place ? `round ${roundNumber(place)}` : 'these rounds';
      if (!charge) return [];
      if (!content) {
        const fact = `${capitalized(name)} ${moreText(byWeight.more)}, and cases of one lot hardly differ so much.`;
        return byWeight.round === round ? { ...round, name, fact } : [];
      }
      const left = content - bullet;
      if (bullet && (left - PRIMER_GRAINS - scatter > charge || left + scatter < charge)) {
        const grains = Math.max(0, Math.round(left - PRIMER_GRAINS));
        const fact = `Beside its case, its primer and a ${bullet} gr bullet, the weight of ${name} leaves some ${grains} gr for the powder, and ${weighed(charge)} is written down.`;
        return { ...round, name, grains, fact };
      }
      const grains = roundTo(charge + byContent.more, 1);
      const fact = `Without their cases, ${name} ${moreText(byContent.more)}.`;
      return byContent.round === round ? { ...round, name, grains, fact } : [];
    });
  });
});

type WeightNotice = WordsNotice & Pick<WeighedRound, 'place'>;

/** What stands at them until their owner knows why. */
export function weightNotices(
  batch: ReloadRecordBatch,
  { bulletWeightGrains: bullet = 0, answers = [] }: Known,
): WeightNotice[] {
  const rounds = doubtfulRounds(batch)(String(bullet));
  const keeps = `known round of ${batch.id}`;
  return rounds.flatMap(({ place, content, fact }, i) => {
    // Where all rounds say so, the bullet's weight may be wrong: that is asked once.
    const isSaid = rounds
      .slice(0, i)
      .some((other) => content && Math.abs(other.content - content) <= scatterOf(bullet));
    const words = manualReloadCellText(cellAt(batch, place, FINISHED_WEIGHT_KEY)).trim();
    if (isSaid || answers.includes(answerTo(keeps, words))) return [];
    const message = `${fact} Do not fire it before you know what is in it.`;
    return { place, words, message, answers: [{ label: 'I KNOW WHAT IS IN IT', keeps: [keeps] }] };
  });
}

/** The same once such a weight is typed. */
export function powderByWeightDoubt(
  fieldKey: string,
  batch: ReloadRecordBatch,
  place: CellPlace,
  known: Known,
): Doubt | undefined {
  if (fieldKey !== FINISHED_WEIGHT_KEY) return undefined;
  const isHere = (notice: WeightNotice) => placeKey(notice.place, '') === placeKey(place, '');
  const notice = weightNotices(batch, known).find(isHere);
  return (
    notice && {
      message: `${notice.message} Is its weight right?`,
      answers: notice.answers,
      kept: `KEEP ${notice.words}`,
      isFault: true,
    }
  );
}

interface MostHeld {
  grains: number;
  /** The round that tells so by its weight. */
  byWeight?: string;
}

/** The most powder that any round of a batch holds, as it was written down, or by a weight that its owner has called right. */
export function mostHeld(batch: ReloadRecordBatch, bulletWeightGrains = 0): MostHeld {
  const recorded = greatestCharge(batch) ?? 0;
  const [heaviest] = doubtfulRounds(batch)(String(bulletWeightGrains))
    .filter(({ place }) => isCounted(cellAt(batch, place, FINISHED_WEIGHT_KEY)!))
    .sort((a, b) => (b.grains ?? 0) - (a.grains ?? 0));
  return heaviest?.grains && heaviest.grains > recorded
    ? { grains: heaviest.grains, byWeight: heaviest.name }
    : { grains: recorded };
}
