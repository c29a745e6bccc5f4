import type { UnsavedForms } from '../../core/unsaved-forms';
import type { PersonalRecord } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { makeId } from '../../shared/ids';
import { isRecord, membersOf, textOf } from '../../shared/stored-values';
import {
  draftOf,
  editToKeep,
  keptDraft,
  keptEdit,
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
  const keptAs = ({ keptAs: name, form }: RecordDraft<Form>) => name ?? nameOf(form);

  /** An older release kept one new record of a kind, whatever it was begun for. */
  function partFormer() {
    const former = unsavedForms.read(kind);
    const { form } = membersOf(former);
    if (!isRecord(former) || !isRecord(form) || nameOf(form as Form) === kind) return;
    unsavedForms.keep(nameOf(form as Form), former);
    unsavedForms.keep(kind, null);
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
    /** The new record that was begun last with this blank form, or the blank itself. */
    begunAs(blank: Form): RecordDraft<Form> {
      const name = nameOf(blank);
      const known = begun(() => blank).findLast(({ form }) => nameOf(form) === name);
      return known ?? readBegun(name, () => blank) ?? draftOf(blank);
    },

    /** Those that wait while this one is on the screen. */
    besides: (draft: RecordDraft<Form>, blankFor: (begunFor: string) => Form): RecordDraft<Form>[] =>
      begun(blankFor).filter((other) => draft.isStored || keptAs(other) !== keptAs(draft)),

    /** A new record beside all that were begun: it takes no place of theirs. */
    another(draft: RecordDraft<Form>): RecordDraft<Form> {
      const name = nameOf(draft.form);
      return { ...draft, keptAs: unsavedForms.read(name) ? `${name} ${makeId('begun')}` : name };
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
      if (!isStored) unsavedForms.keep(keptAs(draft), isChanged ? { form, recordId } : null);
      unsavedForms.remember(begunName, begunFor ? { begunFor, openedBeside } : null);
      unsavedForms.keep(editName, isStored && isChanged ? editToKeep(draft) : null);
    },

    forget: (draft: RecordDraft<Form>): void =>
      unsavedForms.keep(draft.isStored ? editName : keptAs(draft), null),
  };
}
