import { answerTo } from '../../../records/called-right';
import { isKept } from '../../../records/charges/notes/answered-notes';
import { heldQuestion, heldText } from '../../../records/charges/words-doubts';
import { grainsOf } from '../values/quantity';
import { chargesText, inEachRound, type RoundCharge } from './round-charge';

/** What is asked of words that may tell of other rounds than these: the same as at a load or batch that holds as much. */
export function questionOfHeld(rounds: readonly RoundCharge[]): string {
  const [held, ...others] = new Set(
    rounds.map(({ charge, powder }) => (charge ? heldText(grainsOf(charge), powder) : '')),
  );
  if (others.length === 0 && held) return heldQuestion(held);
  const charges = chargesText(rounds);
  return inEachRound(charges, rounds) === charges
    ? `Whatever is noted here: is it ${charges}?`
    : heldQuestion(charges);
}

/** Whether its owner has answered for such words already: of these rounds, or of all that are loaded with them. */
export const isSaidOfHeld = (
  rounds: readonly RoundCharge[],
  ofStep: readonly RoundCharge[],
  answers: readonly string[] | undefined,
  covers: (former: string) => boolean,
): boolean =>
  [rounds, ofStep.filter(({ limits }) => limits.publishedMaxCharge)].some((held) =>
    isKept(questionOfHeld(held), answers, covers),
  );

/** As what the account keeps that these words tell of nothing else: of all these rounds, and of each. */
export const answersOfHeld = (words: string, rounds: readonly RoundCharge[]): string[] =>
  [rounds, ...rounds.map((round) => [round])].map((held) => answerTo(questionOfHeld(held), words.trim()));
