import { useEffect, useRef, useState } from 'react';
import type { View } from 'react-native';
import type { PersonalItemKind } from '../../document/items/kinds';
import { useEvent } from '../../ui/use-event';
import {
  asNewRecord,
  draftOf,
  type FormChange,
  type RecordDraft,
  type RecordSaving,
  saveDraft,
  type TextMember,
} from '../forms/record-form';
import type { RecordScreenProps } from './record-screen';

export interface RecordForm<Form> {
  draft: RecordDraft<Form>;
  /** The form's place on the screen. */
  section: React.RefObject<View | null>;
  change(form: Form): void;
  /** Takes a typed text into its member. */
  enter(text: string, member: TextMember<Form>): void;
  /** Takes over what an entry or a selection led to, and tells the user what they should know of it. */
  take(change: FormChange<Form>): void;
  edit(form: Form, recordId: string): void;
  startNew(): void;
  save(): void;
  saveAsNew(): void;
}

/** The one way in which the record screens keep, save and start over a form. */
export function useRecordForm<Form>(
  kind: PersonalItemKind,
  saving: RecordSaving<Form>,
  /** Given the form it replaces. */
  emptyForm: (previous?: Form) => Form,
  screen: RecordScreenProps,
  onSaved?: (recordId: string) => void,
): RecordForm<Form> {
  const [draft, setDraft] = useState(() => draftOf(emptyForm()));
  const section = useRef<View>(null);

  function bringIntoView() {
    requestAnimationFrame(() => section.current && screen.scrollTo(section.current));
  }

  function startNew() {
    setDraft(({ form }) => draftOf(emptyForm(form)));
  }

  const answerRequest = useEvent(() => {
    screen.onRecordCreateHandled();
    startNew();
    // The pane was hidden until now: it is laid out within the first frame.
    requestAnimationFrame(bringIntoView);
  });
  const isAsked = screen.recordCreateRequest === kind;
  useEffect(() => {
    if (isAsked) answerRequest();
  }, [isAsked, answerRequest]);

  function save(unsaved: RecordDraft<Form>) {
    const document = screen.latestDocument();
    const refusal = saving.refusal(unsaved.form, document);
    if (refusal) {
      screen.dialogs.show(refusal);
      return;
    }
    const correction = saving.correction?.(unsaved.form, document);
    if (correction) screen.showStatus(correction);
    const saved = saveDraft(unsaved, saving, screen);
    setDraft(saved);
    if (saved.outcome === unsaved.outcome) return;
    bringIntoView();
    if (saved.outcome?.saved) onSaved?.(saved.recordId);
  }

  function change(form: Form) {
    setDraft((current) => ({ ...current, form, outcome: saving.keepsOutcome ? current.outcome : null }));
  }

  return {
    draft,
    section,
    change,
    enter: (text, member) => change({ ...draft.form, [member]: text }),
    take({ form, status, notice }) {
      change(form);
      if (status) screen.showStatus(status);
      if (notice) screen.dialogs.show(notice);
    },
    edit(form, recordId) {
      setDraft(draftOf(form, recordId));
      bringIntoView();
    },
    startNew,
    save: () => save(draft),
    saveAsNew: () => save(asNewRecord(draft)),
  };
}
