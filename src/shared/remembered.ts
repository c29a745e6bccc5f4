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

/** Answers again for as long as these parts of the subject are the same: every key typed elsewhere makes a new document. */
export function rememberedFor<Subject extends object, Answer>(
  parts: readonly (keyof Subject)[],
  work: (subject: Subject) => Answer,
): (subject: Subject) => Answer {
  let known: { subject: Subject; answer: Answer } | undefined;
  return (subject) => {
    const { subject: before } = known ?? {};
    if (!known || !before || parts.some((part) => before[part] !== subject[part])) {
      known = { subject, answer: work(subject) };
    }
    return known.answer;
  };
}
