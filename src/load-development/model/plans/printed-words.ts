import { type KnownBesideWords, writtenAbove } from '../../../records/charges/most-for-rounds';
import { notesDoubt } from '../../../records/charges/words-doubts';
import { textOf } from '../../../shared/stored-values';
import { weighed } from '../../../shared/units';
import type { Doubt } from '../../../ui/form/fields';
import type { DevelopmentStep } from '../records/plan-types';
import { mostPublished, type RoundCharge, saidByPowder } from './round-charge';

// What the owner writes of a step is printed beside the charge of its rounds, and whoever stands at the bench may load by either.

export interface WrittenAbove {
  /** As it is written: "47 gr". */
  charge: string;
  /** "45.5 gr", or "“max 45.5”" where that was only noted. */
  most: string;
  isNoted?: boolean;
  /** In which words. */
  text: string;
}

/** What in these words reads like more powder than the rounds may have that they are printed with. */
export function printedAbove(
  words: readonly unknown[],
  rounds: readonly RoundCharge[],
  knownOf: (said: string) => Partial<KnownBesideWords>,
): WrittenAbove | undefined {
  for (const text of words.map(textOf).filter(Boolean)) {
    const above = saidByPowder(text, rounds)
      .map((said) => writtenAbove([said], knownOf(said)))
      .find(Boolean);
    if (!above) continue;
    const { mostGrains, noted } = above.most;
    const most = noted ? `“${noted.words}”` : weighed(mostGrains);
    return { charge: above.charge, most, isNoted: noted !== undefined, text };
  }
  return undefined;
}

/** Why somebody who writes so is asked: it reads like more than is published for the powder that it is about. */
export const publishedDoubt = (
  words: string,
  rounds: readonly RoundCharge[],
  beside: Pick<KnownBesideWords, 'onlyWithUnit'> = {},
): Doubt | undefined =>
  saidByPowder(words, rounds)
    .map((said) => {
      const known = mostPublished(rounds, said);
      return known && notesDoubt(said, { ...known, ...beside });
    })
    .find(Boolean);

/** A step with what its notes say of its own rounds, and not of another rifle's. */
export const withOwnNotes = (step: DevelopmentStep, ownNote: (note: string) => string): DevelopmentStep => ({
  ...step,
  instructions: ownNote(textOf(step.instructions)),
  testPoints: step.testPoints.map((point) => ({ ...point, notes: ownNote(textOf(point.notes)) })),
});

/** All that stands above the rounds of a step. */
export const wordsOfStep = ({ name, customVariable, instructions }: DevelopmentStep): unknown[] => [
  name,
  customVariable,
  instructions,
];
