import { answerTo } from '../../../records/called-right';
import { heldQuestion, heldText } from '../../../records/charges/words-doubts';
import { grainsOf } from '../values/quantity';
import { chargesText, type RoundCharge } from './round-charge';

/** What is asked of words that may tell of other rounds than these: the same as at a load or batch that holds as much. */
export function questionOfHeld(rounds: readonly RoundCharge[]): string {
  const [held, ...others] = new Set(
    rounds.map(({ charge, powder }) => (charge ? heldText(grainsOf(charge), powder) : '')),
  );
  return heldQuestion(others.length === 0 && held ? held : chargesText(rounds));
}

/** As what the account keeps that these words tell of nothing else: of all these rounds, and of each. */
export const answersOfHeld = (words: string, rounds: readonly RoundCharge[]): string[] =>
  [rounds, ...rounds.map((round) => [round])].map((held) => answerTo(questionOfHeld(held), words.trim()));
