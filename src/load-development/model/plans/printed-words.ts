import { writtenAbove } from '../../../records/charges/charge-doubts';
import { textOf } from '../../../shared/stored-values';
import { weighed } from '../../../shared/units';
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

/** What in these words reads like more powder than is published for the rounds that they are printed with. */
export function printedAbove(
  words: readonly unknown[],
  rounds: readonly RoundCharge[],
  bulletWeightGrains: number | undefined,
): WrittenAbove | undefined {
  for (const text of words.map(textOf).filter(Boolean)) {
    const known = mostPublished(rounds, text);
    const above = known && writtenAbove([text], { ...known, bulletWeightGrains });
    if (above) return { charge: above.charge, most: weighed(above.published.mostGrains), text };
  }
  return undefined;
}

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
