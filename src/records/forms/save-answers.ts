import type { DocumentChange, DocumentStore } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import { remembered } from '../../shared/remembered';
import { membersOf, type Stored } from '../../shared/stored-values';
import { publishedIn } from '../charges/published/published-charges';

// Between a save button and the save, somebody may be asked about other records. What they answer becomes so with the save, or not at all.

export interface SaveAnswer {
  /** The part that was asked about, by the name that stood in the form: of another one, nothing is said. */
  part?: { id: string; member: string; name: string };
  change: DocumentChange;
  /** It was given to a question among the fields: until a save, the form has something to be given up. */
  isEntered?: true;
}

/** What a question among the fields of a form is given: its answer is saved, or given up, with what was typed beside it. */
export interface AskedInForm {
  answers: readonly SaveAnswer[];
  answer(given: SaveAnswer): void;
}

export const isAnyEntered = (answers: readonly SaveAnswer[]): boolean =>
  answers.some(({ isEntered }) => isEntered);

/** The document once these are stored. */
export const withAnswers = remembered(
  (answers: readonly SaveAnswer[]): DocumentChange =>
    remembered((document) => {
      const known = answers.reduce((each, { change }) => change(each), document);
      // Another name brings other maxima along.
      return known === document
        ? known
        : { ...known, publishedCharges: publishedIn(known.publishedCharges, known) };
    }),
);

/**
 * The entries of a form whose record says something else by an answer, or doesn't any more: what nobody has typed follows, beside the names
 * that are asked about.
 */
export function withAnswerFollowed<Texts extends object>(
  entries: Record<'untouched' | 'form', Texts>,
  before: Texts,
  now: Texts,
  names: readonly string[],
): Record<'untouched' | 'form', Texts> {
  const [said, says, typed] = [before, now, entries.form].map(membersOf) as [Stored, Stored, Stored];
  const changed = Object.entries(says).filter(
    ([key, text]) => !names.includes(key) && typeof text === 'string' && text !== said[key],
  );
  return {
    untouched: { ...entries.untouched, ...Object.fromEntries(changed) },
    form: { ...entries.form, ...Object.fromEntries(changed.filter(([key]) => typed[key] === said[key])) },
  };
}

/** The record as a form judges and saves it that was given these answers. All else that is changed meanwhile leaves them open. */
export function answeredDocuments<Documents extends Pick<DocumentStore, 'latest' | 'commit'>>(
  documents: Documents,
  answers: readonly SaveAnswer[],
): Documents {
  const answered = withAnswers(answers);
  let isStored = answers.length === 0;
  const seen = (document: LocalData) => (isStored ? document : answered(document));
  return {
    ...documents,
    latest: () => seen(documents.latest()),
    commit(change) {
      const isKept = documents.commit((document) => {
        const before = seen(document);
        const saved = change(before);
        return saved === before ? document : saved;
      });
      isStored ||= isKept;
      return isKept;
    },
  };
}
