import type { DocumentChange } from '../document/document-store';
import type { PersonalItemRef } from '../document/items/kinds';

/** As what it is kept that somebody has called a doubtful value of a record right. */
export const answerTo = (doubt: string, recordId: string): string => `${recordId}: ${doubt}`;

/** Whether its owner has kept a value of a record knowing this of it, whatever else was said then. */
export const isCalledRight = (said: string, recordId: string, answers: readonly string[]): boolean =>
  // Behind a space: “12 gr” ends with “2 gr”.
  answers.some((answer) => answer.startsWith(answerTo('', recordId)) && answer.includes(` ${said}`));

/** Nobody is asked about these again before clicks are calculated. */
export const withConfirmed =
  (confirmed: readonly string[]): DocumentChange =>
  (document) => ({
    ...document,
    confirmedChanges: [...new Set([...document.confirmedChanges, ...confirmed])],
  });

/** The same for what somebody has called right in the form of a record. */
export const withCalledRight = ({ kind, id }: PersonalItemRef, doubts: readonly string[]): DocumentChange =>
  doubts.length > 0 && (kind === 'rifle' || kind === 'load')
    ? withConfirmed(doubts.map((doubt) => answerTo(doubt, id)))
    : (document) => document;
