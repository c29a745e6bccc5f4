import type { LocalData } from '../../document/local-data';
import { normalizeData } from '../../document/normalize';
import { maximumIsFor, withMaximumOfBook } from '../../records/charges/published/entered-maximum';
import type { RifleMaximum } from '../../records/charges/published/rifle-maxima';
import type { StatedMaximum } from '../../records/charges/published/stated-maxima';
import { NO_ROUNDS, unwarnedBy } from '../../records/charges/warned-rounds';
import { BATCHES } from '../../reloading/book/rounds-at-hand';
import { preferStored } from '../../shared/prefer-stored';
import { nowAfter } from '../../shared/times';
import { weighed } from '../../shared/units';

const recipeOf = (said: StatedMaximum) => ({ ...said, powderChargeGrains: 0 });

/** All that a maximum warns of in a document, also where it is deleted. */
function warnedBy(said: StatedMaximum, document: LocalData): string[] {
  const others = document.statedMaxima.filter(({ id }) => id !== said.id);
  const held = normalizeData({ ...document, statedMaxima: [...others, said] }, true);
  return unwarnedBy(withMaximumOfBook(recipeOf(said), 0), held, { batches: BATCHES, runs: NO_ROUNDS });
}

const copyOf =
  ({ id }: StatedMaximum) =>
  ({ statedMaxima }: LocalData): StatedMaximum | undefined =>
    statedMaxima.find((each) => each.id === id);

/** Whoever says something of a line for one rifle has read what it gives for all: who raised it on another phone meanwhile didn't know. */
function withLineForOthers(said: StatedMaximum, sides: readonly LocalData[]): StatedMaximum {
  const isNewsIn = (other: LocalData) => (own: RifleMaximum) =>
    own.maximumId === said.id &&
    own.mostGrains > 0 &&
    !other.rifleMaxima.some(({ id, updatedAt }) => id === own.id && updatedAt >= own.updatedAt);
  const holding = sides.find(({ rifleMaxima }, i) => rifleMaxima.some(isNewsIn(sides[1 - i]!)));
  const line = holding && copyOf(said)(holding);
  if (!line || line.mostGrains === 0 || line.mostGrains >= said.mostGrains) return said;
  // Both phones give it the same time of its own.
  const updatedAt = nowAfter(said.updatedAt, said.updatedAt);
  return { ...line, besideGrains: said.mostGrains, updatedAt };
}

/**
 * The document after it has met another phone's. Whoever deletes a maximum reads which rounds nobody is warned of any more: with others that
 * were recorded elsewhere meanwhile, it holds until they have read of those, too.
 */
export function withOutlivedMaxima(document: LocalData, sides: readonly LocalData[]): LocalData {
  const statedMaxima = document.statedMaxima.map((said) => {
    if (said.mostGrains > 0) return withLineForOthers(said, sides);
    const copyIn = copyOf(said);
    const held = sides.map(copyIn).find((copy) => copy && copy.mostGrains > 0);
    const deleting = sides.find((side) => copyIn(side)?.mostGrains === 0);
    if (!held || !deleting) return said;
    const told = warnedBy(held, deleting);
    if (warnedBy(held, document).every((line) => told.includes(line))) return said;
    // Both phones give it the same time of its own.
    const updatedAt = nowAfter(said.updatedAt, said.updatedAt);
    return { ...held, tookBackGrains: held.mostGrains, updatedAt };
  });
  return preferStored(document, {
    ...document,
    statedMaxima: preferStored(document.statedMaxima, statedMaxima),
  });
}

/** Tells of them on each phone when it first hears of it, and of two that were entered meanwhile for the same. */
export const outlivedMaxima = (local: LocalData, joined: LocalData): string[] =>
  joined.statedMaxima.flatMap((said) => {
    const own = local.statedMaxima.find(({ id }) => id === said.id);
    const isNews = own && own.updatedAt !== said.updatedAt && said.mostGrains > 0;
    if (!isNews) return [];
    const { tookBackGrains, besideGrains } = said;
    const rounds = maximumIsFor(recipeOf(said));
    return [
      ...(tookBackGrains
        ? [
            `One phone has deleted ${weighed(said.mostGrains)} as the most for ${rounds}, and didn’t know that another one had recorded more powder than that. It still holds. If it is wrong, delete it again: you then read which rounds hold more.`,
          ]
        : []),
      ...(besideGrains && besideGrains !== own.besideGrains
        ? [
            `Two phones have entered what your book gives for ${rounds}: ${weighed(said.mostGrains)} and ${weighed(besideGrains)}. The lower one was taken. Look it up once more, and correct it at a load if the other one is right.`,
          ]
        : []),
    ];
  });
