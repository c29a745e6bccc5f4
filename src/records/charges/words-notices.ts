import { weighed } from '../../shared/units';
import { answerTo } from '../called-right';
import { maximumNotice, partedNotes } from './charge-doubts';
import type { KnownCharge } from './known-charge';
import { type KnownBesideWords, writtenAbove } from './most-for-rounds';
import { isKept } from './notes/answered-notes';
import type { WordsNotice } from './notes/noted-below';
import {
  aboveMostDoubt,
  heldQuestion,
  NOT_SO,
  namedDoubt,
  ofPowder,
  unexplainedQuestion,
  wholeText,
} from './words-doubts';

// What stands at rounds because of their words until their owner has answered it, be it that nobody was asked when they were written.

/**
 * What stands at rounds whose words name another powder or bullet, of which less is published than they hold, until their owner has said that
 * it is their own: a maximum may become known long after the words were written.
 */
export const namedNotices = (texts: readonly string[], known: KnownBesideWords): WordsNotice[] =>
  texts.flatMap((text) => {
    const words = text.trim();
    const { message, kept } = namedDoubt(partedNotes(words, known).own, known) ?? {};
    const isSaid = (former: string) => former === words || former.startsWith(`${words}: `);
    return message && !isKept(message, known.answers, isSaid) ? { words, message, kept } : [];
  });

/** The same where they give more than was noted elsewhere as the most. */
export const aboveNotedNotices = (texts: readonly string[], known: KnownBesideWords): WordsNotice[] =>
  texts.flatMap((text) => {
    const words = text.trim();
    const { own } = partedNotes(words, known);
    const doubt = writtenAbove([own], known)?.most.noted && aboveMostDoubt(own, known);
    if (!doubt || isKept(doubt.message, known.answers, (former) => former.startsWith(words))) return [];
    const { message, kept } = doubt;
    return {
      words,
      message: wholeText(doubt),
      ...(kept && { answers: [{ label: kept, keeps: [message] }] }),
    };
  });

/** The same of a number above a maximum that nothing explains. What reads like a charge by itself is told of anyway. */
export const unexplainedNotices = (
  texts: readonly string[],
  known: KnownCharge & Pick<KnownBesideWords, 'loaded' | 'ownRifles'>,
): WordsNotice[] =>
  texts.flatMap((text) => {
    const words = text.trim();
    const { ofLoad, loaded = ofLoad } = known;
    const { own } = partedNotes(words, known);
    const isTold = maximumNotice(loaded, known) !== '' || writtenAbove([own], known) !== undefined;
    const told = !isTold && unexplainedQuestion(words, known);
    if (!told) return [];
    const { message, otherwise, kept = '' } = told;
    return { words, message: `${otherwise} ${message}`, answers: [{ label: kept, keeps: [message] }] };
  });

const [HELD = ''] = heldQuestion('\n').split('\n');

/** What stands at rounds of which their owner has said that they hold something else, until they have said it of what is recorded by now. */
export function heldOtherwise(notes: string, known: KnownBesideWords): WordsNotice[] {
  const { ofLoad, loaded = ofLoad, loadedText = weighed(loaded), powder, answers = [] } = known;
  const words = notes.trim();
  const held = `${loadedText}${ofPowder(powder)}`;
  const question = heldQuestion(held);
  const isOpen =
    answers.some((answer) => answer.startsWith(`${words}: ${HELD}`) && answer.endsWith(NOT_SO)) &&
    !answers.includes(answerTo(question, words));
  if (!isOpen) return [];
  const message = `By “${words}”, not each of these rounds held what was recorded. Do not fire them before their record is right. Is it ${held} in each round now?`;
  return [{ words, message, answers: [{ label: `YES, ${held.toUpperCase()}`, keeps: [question] }] }];
}
