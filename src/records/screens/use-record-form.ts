import { useEffect, useRef, useState } from 'react';
import { askToDiscard } from '../../core/asking';
import type { PersonalRecord } from '../../document/items/kinds';
import { isSameContent } from '../../shared/same-content';
import { FORM_TOP, type FormState, useForm } from '../../ui/form/Form';
import type { SaveBarProps } from '../../ui/form/SaveBar';
import { useEvent } from '../../ui/use-event';
import { type MissingFact, missingFacts } from '../forms/needed-facts';
import {
  asNewRecord,
  draftOf,
  draftOfRecord,
  editToKeep,
  type FormChange,
  followRecord,
  keptDraft,
  keptEdit,
  type RecordDraft,
  type RecordSaving,
  saveDraft,
} from '../forms/record-form';
import type { RecordScreenProps } from './record-screen';
import { useLeaveQuestion } from './use-leave-question';

export interface RecordForm<Form, Item = never> {
  draft: RecordDraft<Form>;
  /** What the fields on the screen stand in. */
  form: FormState;
  /** What the firing solution misses of the record. */
  missing: readonly MissingFact[];
  /** A new record that was begun earlier is back. */
  isResumed: boolean;
  change(form: Form): void;
  /** Takes over what a selection led to, and tells the user what they should know of it. */
  take(change: FormChange<Form>): void;
  edit(record: Item): void;
  /** Fills in what the app knows by itself: nothing that the user would lose. */
  preset(values: Partial<Form>): void;
  /** Goes back to the new record that was begun, or begins one. */
  startNew(): void;
  saveAsNew(): void;
  /** The docked buttons. A new record can be begun again where there is something to give up. */
  bar(save: { label: string; disabled?: boolean }, canBeginAgain?: boolean): SaveBarProps;
}

interface RecordFormOptions<Form> {
  /** Given the form that it replaces. */
  emptyForm(previous?: Form): Form;
  onSaved?(recordId: string): void;
}

/** The one way in which the record screens keep, save and start over a form. */
export function useRecordForm<Form extends object, Item extends PersonalRecord>(
  saving: RecordSaving<Form, Item>,
  screen: RecordScreenProps,
  { emptyForm, onSaved }: RecordFormOptions<Form>,
): RecordForm<Form, Item> {
  const { kind, facts } = saving;
  const { unsavedForms, documents, dialogs, request } = screen;
  const editName = `${kind} edit`;

  function newRecord(previous?: Form) {
    const blank = emptyForm(previous);
    return keptDraft(unsavedForms.read(kind), blank) ?? draftOf(blank);
  }
  const [known, setDraft] = useState(
    () => keptEdit(unsavedForms.read(editName), saving, documents.latest()) ?? newRecord(),
  );
  const draft = followRecord(known, saving, documents.latest());
  if (draft !== known) setDraft(draft);
  const { isStored, recordId } = draft;
  const isChanged = !isSameContent(draft.form, draft.untouched);

  useEffect(() => {
    const { form } = draft;
    if (!isStored) unsavedForms.keep(kind, isChanged ? { form, recordId } : null);
    const isEdited = isStored && isChanged;
    unsavedForms.keep(editName, isEdited ? editToKeep(draft, saving, documents.latest()) : null);
  }, [unsavedForms, saving, documents, kind, editName, isStored, isChanged, draft, recordId]);

  const missing = missingFacts(facts ?? [], draft.form);
  const form = useForm({
    name: kind,
    lines: saving.lines,
    texts: draft.form,
    known: draft.untouched,
    marked: new Set(missing.map(({ key }) => key)),
    onEnter(key, text) {
      const entered = saving.enter?.(draft.form, key, text) ?? { form: { ...draft.form, [key]: text } };
      change(entered.form);
      if (entered.status) tell(entered.status);
    },
  });

  /** What was said of an earlier choice ends with the next one. */
  const takeNewsBack = useRef(() => {});
  function tell(status: string | undefined) {
    takeNewsBack.current();
    takeNewsBack.current = status ? screen.showStatus(status) : () => {};
  }

  function change(next: Form) {
    setDraft((current) => ({ ...current, form: next, outcome: null }));
  }

  function take({ form: next, status, notice }: FormChange<Form>) {
    change(next);
    tell(status);
    if (notice) dialogs.show(notice);
  }

  /** A new record's entries wait for it; those in a stored one are given up only when the user says so. */
  function leave(then: () => void) {
    if (isStored && isChanged) askToDiscard(dialogs, then);
    else then();
  }

  function show(next: RecordDraft<Form>, key = FORM_TOP) {
    setDraft(next);
    tell(undefined);
    form.guide.show([]);
    form.guide.goTo(key);
  }

  const answerRequest = useEvent(() => {
    if (!request) return;
    screen.onRequestAnswered();
    const key = facts?.find(({ fact }) => fact === request.missingFact)?.key ?? FORM_TOP;
    const { id, entries } = request;
    if (id && id === recordId) {
      if (entries) change({ ...draft.form, ...entries });
      form.guide.goTo(key);
      return;
    }
    const record = id ? saving.find(documents.latest(), id) : undefined;
    const asked = record ? draftOfRecord(record, saving) : newRecord(draft.form);
    leave(() => show({ ...asked, form: { ...asked.form, ...entries } }, key));
  });
  const isAsked = request?.kind === kind;
  useEffect(() => {
    if (isAsked) answerRequest();
  }, [isAsked, answerRequest]);

  function save(unsaved: RecordDraft<Form>, then?: () => void) {
    const document = documents.latest();
    const refusal = saving.refusal(unsaved.form, document);
    if (refusal) {
      dialogs.show({ ...refusal, buttons: [{ label: 'OK', onPress: () => void form.check() }] });
      return;
    }
    if (!form.check()) return;
    const saved = saveDraft(unsaved, saving, documents);
    if (saved.outcome === unsaved.outcome) {
      setDraft(saved);
      return;
    }
    if (!saved.outcome?.saved) {
      show(saved);
      return;
    }
    unsavedForms.keep(isStored ? editName : kind, null);
    show(saved);
    tell(saving.correction?.(unsaved.form, document));
    onSaved?.(saved.recordId);
    then?.();
  }

  function cancel() {
    if (isStored) {
      leave(startNew);
      return;
    }
    const startOver = () => show(draftOf(emptyForm(draft.form)));
    if (isChanged) askToDiscard(dialogs, startOver);
    else startOver();
  }

  const startNew = () => show(newRecord(draft.form));

  useLeaveQuestion(screen, isStored && isChanged, {
    save: (then) => save(draft, then),
    discard() {
      unsavedForms.keep(editName, null);
      show({ ...draft, form: draft.untouched });
    },
  });

  return {
    draft,
    form,
    missing,
    isResumed: draft.isResumed === true && isChanged,
    change,
    take,
    edit: (record) => leave(() => show(draftOfRecord(record, saving))),
    preset(values) {
      change({ ...draft.form, ...values });
      setDraft((current) => ({ ...current, untouched: { ...current.untouched, ...values } }));
    },
    startNew: () => leave(startNew),
    saveAsNew: () => save(asNewRecord(draft)),
    bar: ({ label, disabled }, canBeginAgain = false) => ({
      save: { label, disabled, onPress: () => save(draft) },
      cancel: isStored || isChanged || canBeginAgain ? { label: 'CANCEL', onPress: cancel } : undefined,
    }),
  };
}
