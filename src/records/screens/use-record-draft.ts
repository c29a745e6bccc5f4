import { useEffect, useMemo, useRef, useState } from 'react';
import type { PersonalRecord } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { isSameContent } from '../../shared/same-content';
import { useForm } from '../../ui/form/Form';
import { typedIn } from '../../ui/form/fields';
import { useEvent } from '../../ui/use-event';
import { withCalledRight } from '../called-right';
import { followRecord } from '../forms/follow-record';
import { overtakenIn, textsThen, withHeard, withSavedThen } from '../forms/follow-texts';
import { missingFacts } from '../forms/needed-facts';
import { isMeant, isNamesake, isOtherRecord } from '../forms/next-record';
import {
  answered,
  draftOf,
  enterText,
  type FormChange,
  type RecordDraft,
  type RecordSaving,
  stoodBy,
  unanswered,
  withEntries,
  withNameAnswered,
} from '../forms/record-form';
import { answeredDocuments, isAnyEntered, type SaveAnswer } from '../forms/save-answers';
import { withTrueNews } from '../forms/save-record';
import { keptForms } from './kept-forms';
import type { RecordScreenProps } from './record-screen';

const NO_ANSWERS: readonly SaveAnswer[] = [];

export interface RecordFormOptions<Form> {
  /** Given the form that it replaces, and what the record is for where a page asks for that. */
  emptyForm(previous?: Form, begunFor?: string): Form;
  /** The fields as the page draws them, where only that knows all there is to choose. */
  lines?: RecordSaving<Form, never>['lines'];
}

/** What stands in the fields of a record's form, whose record that is, and what is wrong or doubtful in it by now. */
export function useRecordDraft<Form extends object, Item extends PersonalRecord>(
  saving: RecordSaving<Form, Item>,
  given: RecordScreenProps,
  { emptyForm, lines = saving.lines }: RecordFormOptions<Form>,
) {
  const { kind, facts } = saving;
  const { unsavedForms, dialogs } = given;
  const kept = useMemo(() => keptForms(saving, unsavedForms), [saving, unsavedForms]);

  /** Said once: whichever rifle is chosen later, what is entered stays with the one that the form was opened for. */
  const opened = (
    next: RecordDraft<Form>,
    openedBeside = given.documents.latest().activeRifleId,
  ): RecordDraft<Form> => ({ ...next, openedBeside });

  /** An empty form. What was begun comes back only by the button that names it: nobody would look for it beneath a new one. */
  const newRecord = (previous?: Form, begunFor?: string) =>
    kept.another(draftOf(emptyForm(previous, begunFor)));

  const recorded = given.documents.latest();
  const [begun, setDraft] = useState(() => opened(kept.atLast(recorded) ?? newRecord()));
  const known = withNameAnswered(begun, saving, recorded);
  const { answers = NO_ANSWERS } = known;
  const documents = useMemo(() => answeredDocuments(given.documents, answers), [given.documents, answers]);
  const screen = { ...given, documents };
  // What stood beside a new name as it was typed may be the next record's: what another phone makes of the stored one
  // waits for the save.
  const isItself = isMeant(known, saving) || (isNamesake(known, saving) && !isOtherRecord(known, saving));
  const followed = isItself || !known.isStored ? followRecord(known, saving, documents.latest()) : known;
  const draft = withTrueNews(followed, documents.latest());
  if (draft !== begun) setDraft(draft);
  const { recordId } = draft;
  const unsaved = unanswered(draft, saving, recorded);
  const isTyped = !isSameContent(draft.form, unsaved.untouched);
  const isChanged = isTyped || isAnyEntered(answers);

  useEffect(() => kept.keep(unsaved, isTyped), [kept, unsaved, isTyped]);

  const missing = missingFacts(facts ?? [], draft.form);
  const mayBeNext = isOtherRecord(draft, saving) && !isMeant(draft, saving);
  const judgedIn = (document: LocalData) => ({
    subject: saving.judgedBeside?.(draft, document, mayBeNext),
    knownSubject: saving.judgedBeside?.({ ...draft, form: draft.untouched }, document),
  });
  const { typedBeside, enteredOver } = draft;
  const latest = documents.latest();
  const documentsThen = useMemo(
    () =>
      textsThen({ typedBeside, enteredOver }).flatMap((then) => {
        const typed = saving.asTyped?.(then.texts, recordId);
        return typed ? { ...then, document: withSavedThen(latest, { kind, id: recordId }, typed) } : [];
      }),
    [typedBeside, enteredOver, latest, kind, recordId, saving],
  );
  const asked = [...lines, ...(saving.chosen ?? [])];
  const told = (texts: Form) => saving.told?.(texts, draft.form, latest) ?? texts;
  const form = useForm({
    name: kind,
    lines: asked,
    texts: { ...told(draft.form), ...draft.form },
    known: draft.doubtful ? { ...draft.untouched, [draft.doubtful]: '' } : draft.untouched,
    ...judgedIn(latest),
    subjectsThen: documentsThen.map(({ document, ...then }) => ({ ...then, ...judgedIn(document) })),
    overtaken: overtakenIn(saving, draft, asked, told),
    marked: new Set(missing.map(({ key }) => key)),
    units: screen.document.settings,
    onHeard: (key, isGivenUp) => setDraft((current) => withHeard(saving, current, key, isGivenUp)),
    onStoodBy(_, key) {
      setDraft((current) => stoodBy(current, key));
      // Whoever was led here for this value has nothing to save.
      const isStoredText =
        draft.doubtful === key && typedIn(draft.form, key) === typedIn(draft.untouched, key);
      if (isStoredText) documents.update(withCalledRight({ kind, id: recordId }, form.calledRight()));
    },
    onEnter(key, text) {
      const { form: next, status } = enterText(draft.form, key, text, saving);
      change(next);
      if (status) tell(status);
    },
  });

  /** What was said of an earlier choice ends with the next one. */
  const takeNewsBack = useRef(() => {});
  function tell(status: string | undefined) {
    takeNewsBack.current();
    takeNewsBack.current = status ? screen.showStatus(status) : () => {};
  }

  function change(next: Form) {
    // An answer may come once another phone has changed the record: it was given beside the former one, and follows it.
    const isOutdated = ({ recordId: id, record }: typeof draft) => id === recordId && record !== draft.record;
    setDraft((current) => withEntries(isOutdated(current) ? draft : current, next));
  }

  function take({ form: next, status, notice }: FormChange<Form>) {
    change(next);
    tell(status);
    if (notice) dialogs.show(notice);
  }

  const answer = useEvent((said: SaveAnswer) => setDraft(answered(draft, said, saving, latest)));

  return {
    draft,
    setDraft,
    /** As if nobody had answered anything on the way to a save. */
    unsaved,
    isChanged,
    kept,
    opened,
    newRecord,
    /** What the page was given, over the document in which the answers hold already. */
    screen,
    form,
    missing,
    tell,
    change,
    take,
    answers,
    answer,
  };
}
