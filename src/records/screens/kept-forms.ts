import type { UnsavedForms } from '../../core/unsaved-forms';
import type { PersonalRecord } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { makeId } from '../../shared/ids';
import { isRecord, membersOf } from '../../shared/stored-values';
import { editToKeep, keptDraft, keptEdit, type RecordDraft, type RecordSaving } from '../forms/record-form';

/** What was entered in one kind's form and not saved. It outlives the app's end. */
export function keptForms<Form extends object, Item extends PersonalRecord>(
  saving: RecordSaving<Form, Item>,
  unsavedForms: UnsavedForms,
) {
  const { kind } = saving;
  const editName = `${kind} edit`;
  const nameOf = (form: Form) => [kind, saving.begunFor?.(form)].filter(Boolean).join(' ');
  const keptAs = ({ keptAs: name, form }: RecordDraft<Form>) => name ?? nameOf(form);

  /** An older release kept one new record of a kind, whatever it was begun for, and didn’t say that it waits. */
  function partFormer() {
    const former = unsavedForms.read(kind);
    const { form } = membersOf(former);
    if (!isRecord(former) || !isRecord(form)) return;
    const name = nameOf(form as Form);
    if (name === kind && unsavedForms.begun().includes(kind)) return;
    unsavedForms.keep(kind, null);
    unsavedForms.keep(name, former);
  }

  /** The new records that were begun and not saved, at last the one that was worked on last. */
  const begun = (blankFor: (begunFor: string) => Form): RecordDraft<Form>[] =>
    unsavedForms
      .begun()
      .filter((name) => name !== editName && (name === kind || name.startsWith(`${kind} `)))
      .flatMap((name) => readBegun(name, blankFor) ?? []);

  function readBegun(name: string, blankFor: (begunFor: string) => Form): RecordDraft<Form> | null {
    const kept = unsavedForms.read(name);
    const { form } = membersOf(kept);
    const draft = isRecord(form) && keptDraft(kept, blankFor(saving.begunFor?.(form as Form) ?? ''));
    return draft ? { ...draft, keptAs: name } : null;
  }

  return {
    /** Those that wait while this one is on the screen. */
    besides: (draft: RecordDraft<Form>, blankFor: (begunFor: string) => Form): RecordDraft<Form>[] =>
      begun(blankFor).filter((other) => draft.isStored || keptAs(other) !== keptAs(draft)),

    /** A new record beside all that were begun: it takes no place of theirs. */
    another(draft: RecordDraft<Form>): RecordDraft<Form> {
      const name = nameOf(draft.form);
      return { ...draft, keptAs: unsavedForms.read(name) ? `${name} ${makeId('begun')}` : name };
    },

    /** The changes of a stored record that were on the screen when the app ended. */
    atLast(document: LocalData): RecordDraft<Form> | null {
      partFormer();
      return keptEdit(unsavedForms.read(editName), saving, document);
    },

    keep(draft: RecordDraft<Form>, isChanged: boolean): void {
      const { form, recordId, madeOf, isStored } = draft;
      if (!isStored) unsavedForms.keep(keptAs(draft), isChanged ? { form, recordId, madeOf } : null);
      unsavedForms.keep(editName, isStored && isChanged ? editToKeep(draft) : null);
    },

    forget: (draft: RecordDraft<Form>): void =>
      unsavedForms.keep(draft.isStored ? editName : keptAs(draft), null),
  };
}
