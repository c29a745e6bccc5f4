import type { DocumentChange } from '../document/document-store';
import type { PersonalItemRef } from '../document/items/kinds';
import { checksum } from '../shared/checksum';
import { compareText } from '../shared/text-order';
import { nowAfter } from '../shared/times';
import { bulletsContradictedBy } from './charges/names/bullet-question';
import { powdersContradictedBy } from './charges/names/powder-question';
import { lookedUpContradictedBy } from './charges/published/looked-up';

/** As what it is kept that somebody has called a doubtful value of a record right. */
export const answerTo = (doubt: string, recordId: string): string => `${recordId}: ${doubt}`;

/** Whether its owner has kept a value of a record knowing this of it, whatever else was said then. */
export const isCalledRight = (said: string, recordId: string, answers: readonly string[]): boolean =>
  // Behind a space: “12 gr” ends with “2 gr”.
  answers.some((answer) => answer.startsWith(answerTo('', recordId)) && answer.includes(` ${said}`));

/** Nobody is asked about these again before clicks are calculated. What they contradict is taken back. */
export const withConfirmed =
  (confirmed: readonly string[]): DocumentChange =>
  (document) => {
    const { confirmedChanges: answers } = document;
    const wrong = [powdersContradictedBy, bulletsContradictedBy, lookedUpContradictedBy].flatMap((find) =>
      find(confirmed, answers),
    );
    const open = wrong.length > 0 ? withLastWord(answers, wrong, false) : answers;
    return { ...document, confirmedChanges: withLastWord(open, confirmed, true) };
  };

/** As if they had never been confirmed, also once another phone comes that still knows them so. */
export const withUnconfirmed =
  (wrong: readonly string[]): DocumentChange =>
  (document) => ({ ...document, confirmedChanges: withLastWord(document.confirmedChanges, wrong, false) });

/** Among the answers, when one was taken back or given anew. Its own words would be read for an answer. */
const LAST_WORD = /^last word: (\S+) (yes|no) (\S+)$/;

function withLastWord(answers: readonly string[], said: readonly string[], isYes: boolean): string[] {
  const marks = lastWords(answers);
  const told = said.flatMap((answer) => {
    const id = checksum(answer);
    const before = marks.get(id);
    // Most are given once, and never taken back.
    if (isYes ? !before || before.isYes : !answers.includes(answer)) return [];
    return `last word: ${nowAfter(before?.at ?? '')} ${isYes ? 'yes' : 'no'} ${id}`;
  });
  return joinAnswers([...answers, ...(isYes ? said : [])], told);
}

function lastWords(
  answers: readonly string[],
): ReadonlyMap<string, { at: string; isYes: boolean; mark: string }> {
  const marks = answers.flatMap((mark) => {
    const [, at = '', word, id = ''] = LAST_WORD.exec(mark) ?? [];
    return word ? [[id, { at, isYes: word === 'yes', mark }] as const] : [];
  });
  return new Map(marks.sort(([, one], [, other]) => compareText(one.mark, other.mark)));
}

/** What was answered on either phone, but for what was taken back since. */
export function joinAnswers(local: readonly string[], remote: readonly string[]): string[] {
  const all = [...new Set([...remote, ...local])];
  const marks = lastWords(all);
  if (marks.size === 0) return all;
  const last = new Set([...marks.values()].map(({ mark }) => mark));
  return all.filter((each) =>
    LAST_WORD.test(each) ? last.has(each) : marks.get(checksum(each))?.isYes !== false,
  );
}

/** The same for what somebody has called right in the form of a record. */
export const withCalledRight = ({ kind, id }: PersonalItemRef, doubts: readonly string[]): DocumentChange =>
  doubts.length > 0 && (kind === 'rifle' || kind === 'load')
    ? withConfirmed(doubts.map((doubt) => answerTo(doubt, id)))
    : (document) => document;
