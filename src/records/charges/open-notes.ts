import { weighed } from '../../shared/units';
import { answerTo, isCalledRight } from '../called-right';
import { doubtBesideHeld, heldByWords } from './held-instead';
import { knownGrains, type PerhapsHeld } from './held-rounds';
import { mishapIn } from './numbers/mishaps';
import { type KnownBesideWords, notesDoubt, type WordsNotice } from './words';

// A maximum may be entered or lowered long after something was written of rounds. So their words are read again by the rules of the forms, and
// whoever tells of which rounds somebody is warned counts what these leave open.

/** Words that may mean more than is published by now, until their owner has answered that. */
export interface OpenNote extends WordsNotice {
  /** They are the lot of its powder, which may be another one's name. */
  isLot?: boolean;
  /** What the rounds hold if the words are true. */
  held: PerhapsHeld;
}

/** What came of a scale that was off, its owner has said whatever is published. */
function isMishapAnswered(words: string, message: string, answers: readonly string[]): boolean {
  const told = `“${mishapIn(words)}” is written here, which may mean another charge`;
  return message.startsWith(told) && isCalledRight(told, words, answers);
}

export const openNotes = (texts: readonly string[], known: KnownBesideWords): OpenNote[] =>
  [...new Set(texts.map((text) => text.trim()))].filter(Boolean).flatMap((words) => {
    const doubt = (known.isFound ? doubtBesideHeld : notesDoubt)(words, known);
    const held = doubt && heldByWords(words, known, doubt);
    const { answers = [] } = known;
    if (!doubt || !held) return [];
    const { message, kept } = doubt;
    const isAnswered =
      answers.includes(answerTo(message, words)) || isMishapAnswered(words, message, answers);
    return isAnswered ? [] : { words, message, kept, held };
  });

/** What its rounds may hold by such a note: "45.1 gr", "Harrier". */
export function heldByNote({
  held: { heldGrains, heldPowder, otherBullet },
}: Pick<OpenNote, 'held'>): string {
  const grains = knownGrains(heldGrains);
  return grains ? weighed(grains) : heldPowder || otherBullet || 'something else';
}
