import type { UnsavedForms } from '../../core/unsaved-forms';
import type { PersonalRecord } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { isRecord, membersOf, textOf } from '../../shared/stored-values';
import {
  draftOf,
  editToKeep,
  keptDraft,
  keptEdit,
  nameOfForm,
  type RecordDraft,
  type RecordSaving,
} from '../forms/record-form';

/** What was entered in one kind's form and not saved. It outlives the app's end. */
export function keptForms<Form extends object, Item extends PersonalRecord>(
  saving: RecordSaving<Form, Item>,
  unsavedForms: UnsavedForms,
) {
  const { kind } = saving;
  const editName = `${kind} edit`;
  /** For what the new record on the screen was begun: the app's next life goes on with it. */
  const begunName = `${kind} begun`;
  const nameOf = (form: Form) => [kind, saving.begunFor?.(form)].filter(Boolean).join(' ');

  /** An older release kept one new record of a kind, whatever it was begun for. */
  function partFormer() {
    const former = unsavedForms.read(kind);
    const { form } = membersOf(former);
    if (!isRecord(former) || !isRecord(form) || nameOf(form as Form) === kind) return;
    unsavedForms.keep(nameOf(form as Form), former);
    unsavedForms.keep(kind, null);
  }

  return {
    /** The new record that was begun with this blank form, or the blank itself. */
    begunAs: (blank: Form): RecordDraft<Form> =>
      keptDraft(unsavedForms.read(nameOf(blank)), blank) ?? draftOf(blank),

    /** What the new record is called that was begun for this; undefined where none waits. */
    nameBegunFor(begunFor: string): string | undefined {
      const { form } = membersOf(unsavedForms.read(`${kind} ${begunFor}`));
      return isRecord(form) ? nameOfForm(form as Form, saving) : undefined;
    },

    /** What was on the screen when the app ended: changes of a stored record, or for what a new one was begun. */
    atLast(document: LocalData) {
      partFormer();
      const { begunFor, openedBeside } = membersOf(unsavedForms.read(begunName));
      const edit = keptEdit(unsavedForms.read(editName), saving, document);
      return { edit, begunFor: textOf(begunFor), openedBeside: textOf(openedBeside) };
    },

    keep(draft: RecordDraft<Form>, isChanged: boolean): void {
      const { form, recordId, isStored, openedBeside } = draft;
      const begunFor = !isStored && isChanged && saving.begunFor?.(form);
      if (!isStored) unsavedForms.keep(nameOf(form), isChanged ? { form, recordId } : null);
      unsavedForms.remember(begunName, begunFor ? { begunFor, openedBeside } : null);
      unsavedForms.keep(editName, isStored && isChanged ? editToKeep(draft) : null);
    },

    forget: ({ form, isStored }: RecordDraft<Form>): void =>
      unsavedForms.keep(isStored ? editName : nameOf(form), null),
  };
}
