import { findItem } from '../../document/items/items';
import type { PersonalItemKind, PersonalItemRef } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import type { Stored } from '../../shared/stored-values';
import type { FormField, FormLine } from '../../ui/form/fields';
import type { Draft, EditField } from './fields';
import { EDIT_KINDS, type EditKind, PHOTO_REVIEW_REFUSAL } from './form-table';

/** One item's new values, read and not yet checked. */
export interface PersonalItemEdit {
  kind: PersonalItemKind;
  values: Stored;
}

/** What the editor shows for an item. */
export interface EditForm {
  title: string;
  /** The link that stays as it is. */
  context?: { label: string; value: string };
  lines: readonly FormLine[];
  note?: string;
  /** The record can only be looked at here, and why. */
  readOnlyReason?: string;
}

const linesOf = ({ lines }: EditKind, item: Stored) => (typeof lines === 'function' ? lines(item) : lines);

function fieldsOf(kind: PersonalItemKind, item: Stored): EditField[] {
  return linesOf(EDIT_KINDS[kind], item)
    .flat()
    .filter((line) => typeof line !== 'string');
}

/** The fields in the order in which their faults are told: `first`, then from the top of the form. */
export function fieldsInOrder(kind: PersonalItemKind, item: Stored, first: readonly string[] = []) {
  const place = ({ key }: EditField) => (first.includes(key) ? first.indexOf(key) : first.length);
  return fieldsOf(kind, item).sort((a, b) => place(a) - place(b));
}

const storedItem = (document: LocalData, target: PersonalItemRef) =>
  findItem(document, target) as Stored | undefined;

/** The form of an item with what the user entered; null when the item is gone. */
export function editForm(document: LocalData, target: PersonalItemRef, draft: Draft): EditForm | null {
  const item = storedItem(document, target);
  if (!item) return null;
  const kind = EDIT_KINDS[target.kind];
  const drawn = ({ optionsFrom, problem, ...field }: EditField): FormField => ({
    ...field,
    options: optionsFrom?.(document, draft) ?? field.options,
    problem: (value) => problem?.(value, item[field.key]),
  });
  const { title, context } = kind;
  return {
    title,
    context: context && { label: context.label, value: context.value(item, document) },
    lines: linesOf(kind, item)
      .map((line) =>
        typeof line === 'string'
          ? line
          : [line]
              .flat()
              .filter(({ isShown }) => !isShown || isShown(draft))
              .map(drawn),
      )
      .filter((line) => line.length > 0),
    note: kind.note?.(item),
    readOnlyReason: kind.readOnlyReason?.(item),
  };
}

/** The texts that an item's form begins with; none for an item that is gone. */
export function baselineOf(document: LocalData, target: PersonalItemRef): Draft {
  const item = storedItem(document, target);
  if (!item) return {};
  return Object.fromEntries(fieldsOf(target.kind, item).map((field) => [field.key, field.load(item)]));
}

/** The draft after an entry or a choice, with what the choice changes in other fields. */
export function withEntry(
  document: LocalData,
  { kind }: PersonalItemRef,
  draft: Draft,
  key: string,
  entered: string,
): Draft {
  const field = fieldsOf(kind, {}).find((candidate) => candidate.key === key);
  return { ...draft, [key]: entered, ...field?.alsoSets?.(entered, document) };
}

export function editorFieldsChanged(baseline: Draft, draft: Draft): boolean {
  return Object.keys({ ...baseline, ...draft }).some((key) => (baseline[key] ?? '') !== (draft[key] ?? ''));
}

/** Reads the draft into values of their own types; fails with the sentence for the first that can't be read. */
export function editFor({ kind }: PersonalItemRef, item: Stored, draft: Draft): PersonalItemEdit {
  if (kind === 'reloadPhotoDraft') throw new Error(PHOTO_REVIEW_REFUSAL);
  const read: Record<string, unknown> = {};
  const { readFirst, complete } = EDIT_KINDS[kind];
  for (const field of fieldsInOrder(kind, item, readFirst)) {
    read[field.key] = field.read(draft[field.key] ?? '');
  }
  return { kind, values: complete?.(read, item) ?? read };
}
