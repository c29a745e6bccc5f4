import type { PersonalRecord } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { makeId } from '../../shared/ids';
import { numberValue } from '../../shared/numbers';

export type DocumentChange = (document: LocalData) => LocalData;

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

/** What sets one kind of record apart when its form is saved. */
export interface RecordSaving<Form> {
  idPrefix: string;
  /** How the last save ended stays on the screen while the user types on. */
  keepsOutcome?: boolean;
  nameOf(form: Form): string;
  /** What the user must mend first. */
  refusal(form: Form, document: LocalData): Notice | undefined;
  /** What the save will put right by itself. */
  correction?(form: Form, document: LocalData): string | undefined;
  find(document: LocalData, id: string): PersonalRecord | undefined;
  change(form: Form, id: string): DocumentChange;
}

interface SavePorts {
  latestDocument(): LocalData;
  /** True only when the phone's storage holds the change; it tells the user when not. */
  commitDurably(change: DocumentChange): boolean;
}

/** Saves the form to its record. Whatever happens, the form keeps its texts. */
export function saveDraft<Form>(
  draft: RecordDraft<Form>,
  saving: RecordSaving<Form>,
  ports: SavePorts,
): RecordDraft<Form> {
  const recordId = draft.recordId || makeId(saving.idPrefix);
  const name = saving.nameOf(draft.form).trim();
  const isConfirmed = ports.commitDurably((document) => {
    const isDeleted = draft.isStored && !saving.find(document, recordId);
    return isDeleted ? document : saving.change(draft.form, recordId)(document);
  });
  if (!isConfirmed) return { ...draft, recordId };
  if (!saving.find(ports.latestDocument(), recordId)) {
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

export type TextMember<Form> = {
  [Member in keyof Form]-?: string extends Form[Member] ? Member : never;
}[keyof Form] &
  string;

/** One line of a form, as it is drawn and checked. */
export interface FormField<Form> {
  key: TextMember<Form>;
  label: string;
  placeholder?: string;
  suffix?: string;
  /** Takes a number, with a decimal point or comma. */
  isNumber?: boolean;
  /** Offers the digits first, but takes any text. */
  keyboard?: 'decimal-pad';
  multiline?: boolean;
  /** Has a row to itself where others stand side by side. */
  isWide?: boolean;
}

export const NOTES_FIELD = { key: 'notes', label: 'Notes', multiline: true } as const;

/** A number that is still being typed isn't wrong yet. */
const BEGINNING_OF_NUMBER = /^-?[.,]?$/;

/** What is wrong with a typed text; it is told beside the field at once, so that nobody saves without seeing it. */
export function fieldProblem(field: Pick<FormField<never>, 'isNumber'>, typed: string): string | undefined {
  const isReadable = BEGINNING_OF_NUMBER.test(typed) || Number.isFinite(numberValue(typed, Number.NaN));
  return field.isNumber && !isReadable ? 'Enter a number, such as 29.5.' : undefined;
}

/** A record in the place of the one with its id, or at the end. */
export function withRecord<Item extends { id: string }>(items: readonly Item[], record: Item): Item[] {
  return items.some(({ id }) => id === record.id)
    ? items.map((item) => (item.id === record.id ? record : item))
    : [...items, record];
}
