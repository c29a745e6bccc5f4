import { useEffect, useRef, useState } from 'react';
import { isSameContent } from '../../shared/same-content';
import { askToDiscard } from '../../ui/form/ask-to-discard';
import { FORM_TOP, type FormState, useForm } from '../../ui/form/Form';
import type { SaveBarProps } from '../../ui/form/SaveBar';
import { useEvent } from '../../ui/use-event';
import { missingFacts, type NeededFact } from '../forms/needed-facts';
import {
  asNewRecord,
  draftOf,
  type FormChange,
  keptDraft,
  type RecordDraft,
  type RecordSaving,
  saveDraft,
} from '../forms/record-form';
import type { RecordScreenProps } from './record-screen';

export interface RecordForm<Form> {
  draft: RecordDraft<Form>;
  /** What the fields on the screen stand in. */
  form: FormState;
  /** What the firing solution misses of the record. */
  missing: readonly NeededFact<Form>[];
  /** A new record that was begun earlier is back. */
  isResumed: boolean;
  change(form: Form): void;
  /** Takes over what a selection led to, and tells the user what they should know of it. */
  take(change: FormChange<Form>): void;
  edit(form: Form, recordId: string): void;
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
  /** The form of a stored record. */
  formOf?(recordId: string): Form | undefined;
  onSaved?(recordId: string): void;
}

/** The one way in which the record screens keep, save and start over a form. */
export function useRecordForm<Form extends object>(
  saving: RecordSaving<Form>,
  screen: RecordScreenProps,
  { emptyForm, formOf, onSaved }: RecordFormOptions<Form>,
): RecordForm<Form> {
  const { kind, facts } = saving;
  const { unsavedForms, documents, dialogs, request } = screen;

  /** A draft and what it began as: the rest is what the user entered. */
  const begun = (draft: RecordDraft<Form>, baseline = draft.form) => ({
    draft,
    baseline,
    isResumed: draft.form !== baseline,
  });
  function newRecord(previous?: Form) {
    const blank = emptyForm(previous);
    return begun(keptDraft(unsavedForms.read(kind), blank) ?? draftOf(blank), blank);
  }
  const [{ draft, baseline, isResumed }, setState] = useState(() => newRecord());
  const { isStored, recordId } = draft;
  const isChanged = !isSameContent(draft.form, baseline);

  useEffect(() => {
    if (!isStored) unsavedForms.keep(kind, isChanged ? { form: draft.form, recordId } : null);
  }, [unsavedForms, kind, isStored, isChanged, draft.form, recordId]);

  const missing = missingFacts(facts ?? [], draft.form);
  const form = useForm({
    name: kind,
    lines: saving.lines,
    texts: draft.form,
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
    setState((current) => ({
      ...current,
      draft: { ...current.draft, form: next, outcome: saving.keepsOutcome ? current.draft.outcome : null },
    }));
  }

  function take({ form: next, status, notice }: FormChange<Form>) {
    change(next);
    tell(status);
    if (notice) dialogs.show(notice);
  }

  /** A new record's entries are kept; those in a stored one are given up only when the user says so. */
  function leave(then: () => void) {
    if (isStored && isChanged) askToDiscard(dialogs, then);
    else then();
  }

  function show(next: ReturnType<typeof newRecord>, key = FORM_TOP) {
    setState(next);
    tell(undefined);
    form.guide.show([]);
    form.guide.goTo(key);
  }

  const answerRequest = useEvent(() => {
    if (!request) return;
    screen.onRequestAnswered();
    const key = facts?.find(({ fact }) => fact === request.missingFact)?.key ?? FORM_TOP;
    const { id } = request;
    if (id && id === recordId) {
      form.guide.goTo(key);
      return;
    }
    const stored = id ? formOf?.(id) : undefined;
    leave(() => show(id && stored ? begun(draftOf(stored, id)) : newRecord(draft.form), key));
  });
  const isAsked = request?.kind === kind;
  useEffect(() => {
    if (isAsked) answerRequest();
  }, [isAsked, answerRequest]);

  function save(unsaved: RecordDraft<Form>) {
    const document = documents.latest();
    const refusal = saving.refusal(unsaved.form, document);
    if (refusal) {
      dialogs.show({ ...refusal, buttons: [{ label: 'OK', onPress: () => void form.check() }] });
      return;
    }
    if (!form.check()) return;
    const saved = saveDraft(unsaved, saving, documents);
    if (saved.outcome === unsaved.outcome) {
      setState((current) => ({ ...current, draft: saved }));
      return;
    }
    if (!saved.outcome?.saved) {
      show({ draft: saved, baseline, isResumed });
      return;
    }
    if (!isStored) unsavedForms.keep(kind, null);
    show(begun(saved));
    tell(saving.correction?.(unsaved.form, document));
    onSaved?.(saved.recordId);
  }

  function cancel() {
    if (isStored) {
      leave(startNew);
      return;
    }
    const startOver = () => show(begun(draftOf(emptyForm(draft.form))));
    if (isChanged) askToDiscard(dialogs, startOver);
    else startOver();
  }

  const startNew = () => show(newRecord(draft.form));

  return {
    draft,
    form,
    missing,
    isResumed: isResumed && isChanged,
    change,
    take,
    edit: (stored, id) => leave(() => show(begun(draftOf(stored, id)))),
    preset(values) {
      change({ ...draft.form, ...values });
      setState((current) => ({ ...current, baseline: { ...current.baseline, ...values } }));
    },
    startNew: () => leave(startNew),
    saveAsNew: () => save(asNewRecord(draft)),
    bar: ({ label, disabled }, canBeginAgain = false) => ({
      save: { label, disabled, onPress: () => save(draft) },
      cancel: isStored || isChanged || canBeginAgain ? { label: 'CANCEL', onPress: cancel } : undefined,
    }),
  };
}
