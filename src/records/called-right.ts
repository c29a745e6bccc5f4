import type { DocumentChange } from '../document/document-store';
import type { PersonalItemKind } from '../document/items/kinds';

/** What is doubtful in the record with this name: so it is asked about before clicks, and kept once it was called right. */
export const doubtIn = (name: string, doubt: string): string => `${name}: ${doubt}`;

/** Nobody is asked about these again before clicks are calculated. */
export const withConfirmed =
  (confirmed: readonly string[]): DocumentChange =>
  (document) => ({
    ...document,
    confirmedChanges: [...new Set([...document.confirmedChanges, ...confirmed])],
  });

/** The same for what somebody has called right in the form of a record. */
export const withCalledRight = (
  kind: PersonalItemKind,
  name: string,
  doubts: readonly string[],
): DocumentChange =>
  doubts.length > 0 && (kind === 'rifle' || kind === 'load')
    ? withConfirmed(doubts.map((doubt) => doubtIn(name, doubt)))
    : (document) => document;
