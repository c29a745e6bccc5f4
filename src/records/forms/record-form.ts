import type { Notice } from '../../core/asking';
import type { DocumentChange, DocumentStore } from '../../document/document-store';
import { changedFields, type FieldsByMember, withFieldsOf } from '../../document/items/fields';
import type { PersonalItemKind, PersonalRecord } from '../../document/items/kinds';
import { withOverruled } from '../../document/join/overruled-edits';
import type { LocalData } from '../../document/local-data';
import { makeId } from '../../shared/ids';
import { isRecord, listOf, membersOf, textOf } from '../../shared/stored-values';
import { type FormField, type FormLine, mayBeBlank, numberField, textField } from '../../ui/form/fields';
import { fieldsOfKind } from '../record-fields';
import { replacedValues } from '../replaced-values';
import type { NeededFact } from './needed-facts';

/** What an entry or a selection made of a form, and what the user should know of it. */
export interface FormChange<Form> {
  form: Form;
  status?: string;
  notice?: Notice;
}

/** A record form on the screen: its texts, and the record that they are saved to. */
export interface RecordDraft<Form> {
  form: Form;
  /** What it would be had nobody entered anything: the rest is what the user entered. */
  untouched: Form;
  /** The stored record as the form knows it. */
  record?: PersonalRecord;
  /** The fields in which the record was changed elsewhere while the user had entered something in them. */
  contested: ReadonlySet<string>;
  /** The edited record's, or reserved by the first try to save: trying again must not make a second record. */
  recordId: string;
  /** The record is, or was, in the document; a new one isn't yet. */
  isStored: boolean;
  /** A new record that was begun earlier is back. */
  isResumed?: boolean;
  /** How the last save ended, until the next key. */
  outcome: { saved: boolean; message: string } | null;
}

export function draftOf<Form>(form: Form, recordId = ''): RecordDraft<Form> {
  const isStored = recordId !== '';
  return { form, untouched: form, contested: new Set(), recordId, isStored, outcome: null };
}

export const draftOfRecord = <Form, Item extends PersonalRecord>(
  record: Item,
  { formOf }: Pick<RecordSaving<Form, Item>, 'formOf'>,
): RecordDraft<Form> => ({ ...draftOf(formOf(record), record.id), record });

/** The draft of a new record that was kept; what an older release's form had otherwise is left out. */
export function keptDraft<Form extends object>(kept: unknown, blank: Form): RecordDraft<Form> | null {
  if (!isRecord(kept) || !isRecord(kept.form)) return null;
  const { form: texts } = kept;
  const members = Object.entries(blank).map(([name, value]) => {
    const known = texts[name];
    const isAlike = typeof known === typeof value && Array.isArray(known) === Array.isArray(value);
    return [name, isAlike && known !== null ? known : value];
  });
  const form = Object.fromEntries(members) as Form;
  return { ...draftOf(blank), form, isResumed: true, recordId: textOf(kept.recordId) };
}

/**
 * The changes of a stored record, to be kept. What the form had otherwise is told as the record has it: an empty measure
 * that counts as 0 would later pass for another phone's change.
 */
export function editToKeep<Form extends object, Item extends PersonalRecord>(
  draft: RecordDraft<Form>,
  saving: RecordSaving<Form, Item>,
  document: LocalData,
): object | null {
  const { form, untouched, contested, recordId } = followRecord(draft, saving, document);
  const record = saving.find(document, recordId);
  if (!record) return null;
  const stored = saving.formOf(record);
  const entered = changedFields(saving.fields, untouched, form);
  return {
    form: withFieldsOf(saving.fields, stored, form, entered),
    untouched: stored,
    contested: [...contested],
    recordId,
  };
}

/** The changes of a stored record that were kept, on top of what the record says now. */
export function keptEdit<Form extends object, Item extends PersonalRecord>(
  kept: unknown,
  saving: RecordSaving<Form, Item>,
  document: LocalData,
): RecordDraft<Form> | null {
  const { form: typed, untouched: before, contested, recordId } = membersOf(kept);
  const record = saving.find(document, textOf(recordId));
  if (!record) return null;
  const draft = draftOfRecord(record, saving);
  const formOf = (texts: unknown) => keptDraft({ form: texts }, draft.form)?.form ?? draft.form;
  const [form, untouched] = [formOf(typed), formOf(before)];
  const entered = changedFields(saving.fields, untouched, form);
  const changed = changedFields(saving.fields, untouched, draft.form);
  return {
    ...draft,
    form: withFieldsOf(saving.fields, draft.form, form, entered),
    contested: new Set([
      ...listOf(contested).map(textOf),
      ...[...entered].filter((field) => changed.has(field)),
    ]),
  };
}

/** What sets one kind of record apart when its form is filled and saved. */
export interface RecordSaving<Form, Item extends PersonalRecord> {
  kind: PersonalItemKind;
  /** To which field of the record each member of the form belongs. */
  fields: { readonly [Member in keyof Form]: FieldsByMember[string] };
  formOf(record: Item): Form;
  idPrefix: string;
  /** The fields from the top of the form down. */
  lines: readonly FormLine[];
  /** What the firing solution needs of the record. */
  facts?: readonly NeededFact<Form>[];
  /** What a typed text changes beside its own member. */
  enter?(form: Form, key: string, text: string): FormChange<Form>;
  nameOf(form: Form): string;
  /** What the user must mend first. */
  refusal(form: Form, document: LocalData): Notice | undefined;
  /** What the save will put right by itself. */
  correction?(form: Form, document: LocalData): string | undefined;
  find(document: LocalData, id: string): Item | undefined;
  /**
   * Given a form whose every field can be read. What follows from a field in which nothing was entered stays as it is:
   * written anew, it would pass for this phone's change of it.
   */
  change(form: Form, id: string, isEntered: (field: string) => boolean): DocumentChange;
}

/**
 * The draft beside its record as that is now: another phone may have changed it. What the user entered stays, and every
 * other field follows the record, so that a save writes only what was entered.
 */
export function followRecord<Form extends object, Item extends PersonalRecord>(
  draft: RecordDraft<Form>,
  saving: RecordSaving<Form, Item>,
  document: LocalData,
): RecordDraft<Form> {
  const record = draft.record && saving.find(document, draft.recordId);
  if (!record || record === draft.record) return draft;
  const changed = changedFields(fieldsOfKind(saving.kind) ?? {}, draft.record!, record);
  if (changed.size === 0) return { ...draft, record };

  const entered = changedFields(saving.fields, draft.untouched, draft.form);
  const arrived = new Set([...changed].filter((field) => !entered.has(field)));
  const contested = [...changed].filter((field) => entered.has(field));
  const now = saving.formOf(record);
  return {
    ...draft,
    record,
    form: withFieldsOf(saving.fields, draft.form, now, arrived),
    untouched: withFieldsOf(saving.fields, draft.untouched, now, changed),
    contested: new Set([...draft.contested, ...contested]),
    outcome: null,
  };
}

/** Saves the form to its record. Whatever happens, the form keeps its texts. */
export function saveDraft<Form extends object, Item extends PersonalRecord>(
  unsaved: RecordDraft<Form>,
  saving: RecordSaving<Form, Item>,
  documents: Pick<DocumentStore, 'latest' | 'commit'>,
): RecordDraft<Form> {
  const draft = followRecord(unsaved, saving, documents.latest());
  const recordId = draft.recordId || makeId(saving.idPrefix);
  const name = saving.nameOf(draft.form).trim();
  const entered = draft.record && changedFields(saving.fields, draft.untouched, draft.form);
  const isEntered = (field: string) => entered?.has(field) ?? true;
  const wasActive = isActive(documents.latest(), recordId);
  const isConfirmed = documents.commit((document) => {
    const before = saving.find(document, recordId);
    if (draft.isStored && !before) return document;
    const saved = saving.change(draft.form, recordId, isEntered)(document);
    const now = saving.find(saved, recordId);
    return before && now
      ? withOverruled(saved, replacedValues(saving.kind, before, now, draft.contested, saved.settings))
      : saved;
  });
  if (!isConfirmed) return { ...draft, recordId };
  const record = saving.find(documents.latest(), recordId);
  if (!record) {
    const message = `${name} was deleted for good while this form was open, so it was not saved. Your entries are still here.`;
    return { ...draft, recordId, outcome: { saved: false, message } };
  }
  const saved = `${name} saved on this device. Server sync is tracked separately.`;
  // Whoever only corrected a note would otherwise calculate for another load.
  const isNews = draft.record && !wasActive && isActive(documents.latest(), recordId);
  const message = isNews ? `${saved} Solutions are calculated for it from now on.` : saved;
  const form = { ...saving.formOf(record), ...textsOf(draft.form) };
  return { ...draftOf(form, recordId), record, outcome: { saved: true, message } };
}

const isActive = ({ activeRifleId, activeLoadId }: LocalData, id: string): boolean =>
  id === activeRifleId || id === activeLoadId;

/** What was typed or chosen. The rest of a form, such as attached parts, is as the save left it. */
const textsOf = <Form extends object>(form: Form): Partial<Form> =>
  Object.fromEntries(Object.entries(form).filter(([, value]) => typeof value === 'string')) as Partial<Form>;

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
