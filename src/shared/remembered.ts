import { isReadLater } from './read-later';

/**
 * Answers again what it answered before for the same list or record: nothing in the document is changed in place,
 * so the answer holds for as long as that object exists.
 */
export function remembered<Subject extends object, Answer>(
  work: (subject: Subject) => Answer,
): (subject: Subject) => Answer {
  const answers = new WeakMap<Subject, { answer: Answer }>();
  return (subject) => {
    const known = answers.get(subject) ?? { answer: work(subject) };
    answers.set(subject, known);
    return known.answer;
  };
}

/**
 * Answers again for as long as these parts of the subject are the same: every key typed elsewhere makes a new document. A list that was still
 * to be read is another one once it is.
 */
export function rememberedFor<Subject extends object, Answer>(
  parts: readonly (keyof Subject)[],
  work: (subject: Subject) => Answer,
): (subject: Subject) => Answer {
  let known: { seen: readonly unknown[]; unread: readonly unknown[]; answer: Answer } | undefined;
  return (subject) => {
    const seen = known?.seen;
    if (!known?.unread.every(isReadLater) || parts.some((part, i) => seen?.[i] !== subject[part])) {
      const now = parts.map((part) => subject[part]);
      known = { seen: now, unread: now.filter(isReadLater), answer: work(subject) };
    }
    return known.answer;
  };
}

/** What these parts of a subject say of each of many records, worked out again only once one of them has changed. */
export function rememberedBeside<Subject extends object, Item extends object, Answer>(
  parts: readonly (keyof Subject)[],
  work: (subject: Subject, item: Item) => Answer,
): (subject: Subject, item: Item) => Answer {
  const answers = remembered((item: Item) =>
    rememberedFor<Subject, Answer>(parts, (subject) => work(subject, item)),
  );
  return (subject, item) => answers(item)(subject);
}

const MOST_TEXTS = 1000;

/** The same for texts: a record of years has few names, each many times, and reads its notes for several reasons. */
export function rememberedText<Answer>(
  work: (text: string) => Answer,
  mostTexts = MOST_TEXTS,
): (text: string) => Answer {
  const answers = new Map<string, { answer: Answer }>();
  return (text) => {
    const known = answers.get(text) ?? { answer: work(text) };
    if (answers.size >= mostTexts) answers.clear();
    answers.set(text, known);
    return known.answer;
  };
}
