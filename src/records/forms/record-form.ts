import type { DocumentChange, DocumentStore } from '../../document/document-store';
import type { PersonalItemKind, PersonalRecord } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { makeId } from '../../shared/ids';
import { isRecord, textOf } from '../../shared/stored-values';
import { type FormField, type FormLine, mayBeBlank, numberField, textField } from '../../ui/form/fields';
import type { NeededFact } from './needed-facts';

export interface Notice {
  title: string;
  message: string;
}

/** What an entry or a selection made of a form, and what the user should know of it. */
export interface FormChange<Form> {
  form: Form;
  status?: string;
  notice?: Notice;
}

/** A record form on the screen: its texts, and the record that they are saved to. */
export interface RecordDraft<Form> {
  form: Form;
  /** The edited record's, or reserved by the first try to save: trying again must not make a second record. */
  recordId: string;
  /** The record is, or was, in the document; a new one isn't yet. */
  isStored: boolean;
  /** How the last save ended, until the next form. */
  outcome: { saved: boolean; message: string } | null;
}

export function draftOf<Form>(form: Form, recordId = ''): RecordDraft<Form> {
  return { form, recordId, isStored: recordId !== '', outcome: null };
}

/** The draft of a new record that was kept; what an older release's form had otherwise is left out. */
export function keptDraft<Form extends object>(kept: unknown, blank: Form): RecordDraft<Form> | null {
  if (!isRecord(kept) || !isRecord(kept.form)) return null;
  const { form } = kept;
  const members = Object.entries(blank).map(([name, value]) => {
    const known = form[name];
    const isAlike = typeof known === typeof value && Array.isArray(known) === Array.isArray(value);
    return [name, isAlike && known !== null ? known : value];
  });
  return { ...draftOf(Object.fromEntries(members) as Form), recordId: textOf(kept.recordId) };
}

/** What sets one kind of record apart when its form is filled and saved. */
export interface RecordSaving<Form> {
  kind: PersonalItemKind;
  idPrefix: string;
  /** The fields from the top of the form down. */
  lines: readonly FormLine[];
  /** What the firing solution needs of the record. */
  facts?: readonly NeededFact<Form>[];
  /** What a typed text changes beside its own member. */
  enter?(form: Form, key: string, text: string): FormChange<Form>;
  /** How the last save ended stays on the screen while the user types on. */
  keepsOutcome?: boolean;
  nameOf(form: Form): string;
  /** What the user must mend first. */
  refusal(form: Form, document: LocalData): Notice | undefined;
  /** What the save will put right by itself. */
  correction?(form: Form, document: LocalData): string | undefined;
  find(document: LocalData, id: string): PersonalRecord | undefined;
  /** Given a form whose every field can be read. */
  change(form: Form, id: string): DocumentChange;
}

/** Saves the form to its record. Whatever happens, the form keeps its texts. */
export function saveDraft<Form>(
  draft: RecordDraft<Form>,
  saving: RecordSaving<Form>,
  documents: Pick<DocumentStore, 'latest' | 'commit'>,
): RecordDraft<Form> {
  const recordId = draft.recordId || makeId(saving.idPrefix);
  const name = saving.nameOf(draft.form).trim();
  const isConfirmed = documents.commit((document) => {
    const isDeleted = draft.isStored && !saving.find(document, recordId);
    return isDeleted ? document : saving.change(draft.form, recordId)(document);
  });
  if (!isConfirmed) return { ...draft, recordId };
  if (!saving.find(documents.latest(), recordId)) {
    const message = `${name} was deleted for good while this form was open, so it was not saved. Your entries are still here.`;
    return { ...draft, recordId, outcome: { saved: false, message } };
  }
  const message = `${name} saved on this device. Server sync is tracked separately.`;
  return { ...draft, recordId, isStored: true, outcome: { saved: true, message } };
}

/** The same entries for a new record, after the old one was deleted. */
export function asNewRecord<Form>({ form }: RecordDraft<Form>): RecordDraft<Form> {
  return draftOf(form);
}

/** A measure that the user may still have to take: it counts as 0 until then. */
export const measure = <Key extends string>(
  key: Key,
  label: string,
  suffix?: string,
): FormField<Key, number> => mayBeBlank(numberField(key, label, { suffix }), 0);

export const NOTES = textField('notes', 'Notes', { multiline: true });

/** A record in the place of the one with its id, or at the end. */
export function withRecord<Item extends { id: string }>(items: readonly Item[], record: Item): Item[] {
  return items.some(({ id }) => id === record.id)
    ? items.map((item) => (item.id === record.id ? record : item))
    : [...items, record];
}
