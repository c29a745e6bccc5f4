import { type KnownBesideWords, notesDoubt, writtenAbove } from '../../../records/charges/words';
import { textOf } from '../../../shared/stored-values';
import { weighed } from '../../../shared/units';
import type { Doubt } from '../../../ui/form/fields';
import type { DevelopmentStep } from '../records/plan-types';
import { mostPublished, type RoundCharge } from './round-charge';

// What the owner writes of a step is printed beside the charge of its rounds, and whoever stands at the bench may load by either.

export interface WrittenAbove {
  /** As it is written: "47 gr". */
  charge: string;
  /** "45.5 gr" */
  most: string;
  /** In which words. */
  text: string;
}

/** What in these words reads like more powder than the rounds may have that they are printed with. */
export function printedAbove(
  words: readonly unknown[],
  knownOf: (said: string) => Partial<KnownBesideWords>,
): WrittenAbove | undefined {
  for (const text of words.map(textOf).filter(Boolean)) {
    const above = writtenAbove([text], knownOf(text));
    if (above) return { charge: above.charge, most: weighed(above.most.mostGrains), text };
  }
  return undefined;
}

/** The same question of rounds with several charges: only where all have one, a button can say which. */
export function askedOfAll(doubt: Doubt, rounds: readonly RoundCharge[]): Doubt {
  const charges = new Set(rounds.map(({ mayHold }) => mayHold?.canonicalDecimal));
  return doubt.isFault && charges.size > 1 ? { ...doubt, kept: 'THE PLANNED CHARGES ARE RIGHT' } : doubt;
}

/** Why somebody who writes so is asked: it reads like more than is published for the powder that it is about. */
export function publishedDoubt(
  words: string,
  rounds: readonly RoundCharge[],
  beside: Pick<KnownBesideWords, 'onlyWithUnit'> = {},
): Doubt | undefined {
  const known = mostPublished(rounds, words);
  const doubt = known && notesDoubt(words, { ...known, ...beside });
  return doubt && askedOfAll(doubt, rounds);
}

/** All that stands above the rounds of a step. */
export const wordsOfStep = ({ name, customVariable, instructions }: DevelopmentStep): unknown[] => [
  name,
  customVariable,
  instructions,
];
