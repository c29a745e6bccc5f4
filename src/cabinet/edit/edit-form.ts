import type { Question } from '../../core/asking';
import { changedFields, type FieldsByMember } from '../../document/items/fields';
import { findItem } from '../../document/items/items';
import type { PersonalItemKind, PersonalItemRef } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { misfitText } from '../../records/cartridges/load-fit';
import type { WordsNotice } from '../../records/charges/words';
import {
  type Entered,
  fieldsReplaced,
  followTexts,
  overtakenIn,
  textsThen,
  withHeard,
  withSavedThen,
} from '../../records/forms/follow-texts';
import { enteredAsOne, fieldsOfKind } from '../../records/join/record-fields';
import { withNamesFollowed } from '../../records/parts/part-names';
import { type RenamedPart, renamedAlong, renamedPart } from '../../records/parts/part-questions';
import { remembered } from '../../shared/remembered';
import { isRecord, listOf, membersOf, type Stored, textOf } from '../../shared/stored-values';
import { listed } from '../../shared/words';
import type { FormField, FormLine } from '../../ui/form/fields';
import type { Overtaken } from '../../ui/form/overtaken';
import { askedWith, chargeWarning } from '../charge-limits';
import type { Draft, EditField } from './fields';
import { EDIT_KINDS, PHOTO_REVIEW_REFUSAL } from './form-table';
import type { EditKind } from './kinds/edit-kind';
import { tellingOfNewName } from './other-part';
import { nameOfSpecification, readSpecifications } from './specifications';
import { toldInClicks } from './told-in-clicks';

/** One item's new values, read and not yet checked. */
export interface PersonalItemEdit {
  kind: PersonalItemKind;
  values: Stored;
}

/** What the editor shows for an item. */
export interface EditForm {
  title: string;
  /** The link that stays as it is. */
  context?: { label: string; value: string; isGone: boolean };
  lines: readonly FormLine[];
  note?: string;
  warning: string;
  /** What its owner can answer of that. */
  asked: readonly WordsNotice[];
  /** The record can only be looked at here, and why. */
  readOnlyReason?: string;
  changedBy?: string;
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

const UNIT_IN_LABEL = /\(([^)]+)\)$/;

/** The fields with the unit that their label names. Each stays the same object, so that a key draws only its own field. */
const withUnit = remembered((field: EditField): EditField => {
  const [, unit] = UNIT_IN_LABEL.exec(field.label) ?? [];
  return unit ? { ...field, unit } : field;
});

/** What the record never said may stay so. */
const withoutMark = remembered((field: EditField): EditField => ({ ...field, required: false }));

/** What the editor's fields are judged beside. */
export interface EditedItem {
  stored: Stored;
  /** With all that was typed and can be read. */
  typed: Stored;
  document: LocalData;
}

const judgedAsTyped = remembered(({ wordsDoubt, counted }: EditKind) =>
  remembered((field: EditField): FormField<string, unknown, EditedItem> => {
    const doubtAmong =
      field.doubtAmong ?? ((value, typed, document) => wordsDoubt(writtenIn(value), typed, document));
    return {
      ...field,
      problem: (value, { stored, typed }: EditedItem) =>
        field.problem?.(value, stored) ?? field.problemAmong?.(value, typed, stored),
      doubt: (value, { typed, document }: EditedItem) =>
        field.doubt?.(value, typed) ?? doubtAmong(value, typed, document),
      counted: ({ typed, document }: EditedItem) =>
        field.isWords ? counted?.(typed, document, field) : undefined,
    };
  }),
);

/** The text of a value, or its lines; numbers are none. */
const writtenIn = (value: unknown): string =>
  [value]
    .flat()
    .filter((each) => typeof each === 'string')
    .join('\n');

/** The item as its form shows it. */
export function editedItem(
  document: LocalData,
  target: PersonalItemRef,
  draft: Draft,
): EditedItem | undefined {
  const stored = storedItem(document, target);
  if (!stored) return undefined;
  const typed: Record<string, unknown> = { ...stored };
  for (const field of fieldsOf(target.kind, stored)) {
    try {
      typed[field.key] = field.read(draft[field.key] ?? '');
    } catch {
      // Its own field says so.
    }
  }
  return { stored, typed, document };
}

/** The form of an item with what the user entered; null when the item is gone. */
export function editForm(document: LocalData, target: PersonalItemRef, draft: Draft): EditForm | null {
  const item = storedItem(document, target);
  if (!item) return null;
  const kind = EDIT_KINDS[target.kind];
  const rifle = document.rifles.find(({ id }) => id === item.rifleId);
  const told = (field: EditField) => {
    const isNeeded = !field.required || field.load(item, document) !== '';
    const marked = isNeeded ? field : withoutMark(field);
    const inUnit = withUnit(tellingOfNewName(item)(marked));
    return rifle ? toldInClicks(rifle)(inUnit) : inUnit;
  };
  const drawn = (field: EditField): FormField => {
    if (field.optionsFrom) return { ...field, options: field.optionsFrom(document, draft) };
    const judged = judgedAsTyped(kind)(told(field));
    const said = field.saidBeside?.(editedItem(document, target, draft)?.typed ?? item, document);
    return said ? { ...judged, hint: [judged.hint, said].filter(Boolean).join('\n') } : judged;
  };
  const { title, context } = kind;
  return {
    title,
    context: context && {
      label: context.label,
      value: context.value(item, document),
      isGone: context.isGone?.(item, document) ?? false,
    },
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
    note: kind.note?.(item, document),
    warning: chargeWarning(target.kind, item, document),
    asked: askedWith(target.kind, item, document),
    readOnlyReason: kind.readOnlyReason?.(item, document),
    changedBy: kind.changedBy?.(item, document),
  };
}

const textsOf = (fields: readonly EditField[], item: Stored, document: LocalData): Draft =>
  Object.fromEntries(fields.map((field) => [field.key, field.load(item, document)]));

/** The texts that an item's form begins with; none for an item that is gone. */
export function baselineOf(document: LocalData, target: PersonalItemRef): Draft {
  const item = storedItem(document, target);
  return item ? textsOf(fieldsOf(target.kind, item), item, document) : {};
}

/** What the user typed into an item, and what would stand there had nobody typed anything. */
export interface Entries {
  baseline: Draft;
  draft: Draft;
  overtaken: Entered<Draft>['overtaken'];
  typedBeside: Entered<Draft>['typedBeside'];
  enteredOver?: Entered<Draft>['enteredOver'];
}

export const untouched = (baseline: Draft): Entries => ({
  baseline,
  draft: baseline,
  overtaken: new Set(),
  typedBeside: [],
});

/** What is kept of entries for when the app ends; null where there are none. */
export const entriesToKeep = ({ overtaken, ...entries }: Entries): object | null =>
  editorFieldsChanged(entries.baseline, entries.draft) ? { ...entries, overtaken: [...overtaken] } : null;

/** The entries that were kept. Fields that an older release's form didn't have are as the item has them. */
export function keptEntries(document: LocalData, target: PersonalItemRef, kept: unknown): Entries | null {
  if (!isRecord(kept) || !storedItem(document, target)) return null;
  const now = baselineOf(document, target);
  const textsIn = (texts: unknown): Draft => ({ ...now, ...(membersOf(texts) as Draft) });
  return {
    baseline: textsIn(kept.baseline),
    draft: textsIn(kept.draft),
    overtaken: new Set(listOf(kept.overtaken).map(textOf)),
    typedBeside: listOf(kept.typedBeside).map(textsIn),
    enteredOver: isRecord(kept.enteredOver) ? textsIn(kept.enteredOver) : undefined,
  };
}

/** The fields of the item to which those of its editor belong that have other names. */
const MEMBER_OF: Readonly<Record<string, string>> = {
  componentValue: 'values',
  componentUnit: 'values',
  linkMode: 'rifleId',
};

function fieldsOfDraft(
  kind: PersonalItemKind,
  draft: Draft,
  fields = fieldsOfKind(kind) ?? {},
): FieldsByMember {
  const fieldOf = (key: string) => {
    const [name = key] = key.split('.');
    const member = MEMBER_OF[name] ?? name;
    return fields[member] ?? key.replace(name, member);
  };
  return Object.fromEntries(Object.keys(draft).map((key) => [key, fieldOf(key)]));
}

/** The entries over the item as it is now: another phone may have changed it. Every field without one follows it. */
export function followItem(document: LocalData, target: PersonalItemRef, entries: Entries): Entries {
  const now = baselineOf(document, target);
  const [baseline, draft] = withNamesFollowed(entries.baseline, entries.draft, {
    ...storedItem(document, target),
    ...now,
  });
  if (!storedItem(document, target)) return entries;
  const texts = { ...baseline, ...now };
  const followed = followTexts(
    draftFields(target.kind, texts),
    { ...entries, untouched: baseline, form: draft },
    baseline,
    now,
  );
  return followed.untouched === entries.baseline && followed.form === entries.draft
    ? entries
    : asEntries(followed);
}

const draftFields = (kind: PersonalItemKind, draft: Draft) => ({
  kind,
  fields: fieldsOfDraft(kind, draft),
  enteredAsOne: fieldsOfDraft(kind, draft, enteredAsOne(kind)),
});

const asEntered = ({ baseline, draft, ...known }: Entries): Entered<Draft> => ({
  ...known,
  untouched: baseline,
  form: draft,
});
const asEntries = ({ untouched: baseline, form, ...known }: Entered<Draft>): Entries => ({
  ...known,
  baseline,
  draft: form,
});

/** What to ask because the item was changed after something else had been entered here. */
export const overtakenEntries = (
  { kind }: PersonalItemRef,
  entries: Entries,
  lines: readonly FormLine[],
): Overtaken[] => overtakenIn(draftFields(kind, entries.baseline), asEntered(entries), lines);

/** The entries once their owner has said which one is right. */
export const heardEntries = (
  { kind }: PersonalItemRef,
  entries: Entries,
  key: string,
  isGivenUp: boolean,
): Entries => asEntries(withHeard(draftFields(kind, entries.baseline), asEntered(entries), key, isGivenUp));

/** The item's fields in which these entries take the place of what was entered elsewhere meanwhile. */
export const fieldsReplacedBy = ({ kind }: PersonalItemRef, entries: Entries): Set<string> =>
  fieldsReplaced(draftFields(kind, entries.baseline), asEntered(entries));

/** The document as it would be, had the entries been saved whenever another phone changed the item. */
export const documentsThen = (
  document: LocalData,
  target: PersonalItemRef,
  entries: Pick<Entries, 'typedBeside' | 'enteredOver'>,
): { texts: Draft; wasSaved: boolean; document: LocalData }[] =>
  textsThen<Draft>(entries).map((then) => ({
    ...then,
    document: withSavedThen(document, target, editedItem(document, target, then.texts)?.typed ?? {}),
  }));

/** The draft after an entry or a choice, with what that changes in other fields. */
export function withEntry(
  document: LocalData,
  target: PersonalItemRef,
  draft: Draft,
  key: string,
  entered: string,
  earlier?: Draft,
): Draft {
  const item = storedItem(document, target) ?? {};
  const fields = fieldsOf(target.kind, item);
  const field = fields.find((candidate) => candidate.key === key);
  /** What the other fields say by themselves beside this name. */
  const textsBeside = (name = '') =>
    field?.namedAnew ? textsOf(fields, field.namedAnew(item, name).item, document) : {};
  const [before, now] = [draft[key], entered].map(textsBeside) as [Draft, Draft];
  const followed = Object.entries(now).filter(
    ([other, text]) => text !== before[other] && draft[other] === before[other],
  );
  return {
    ...draft,
    ...Object.fromEntries(followed),
    [key]: entered,
    ...field?.alsoSets?.(entered, document, { draft, item, earlier }),
  };
}

export function editorFieldsChanged(baseline: Draft, draft: Draft): boolean {
  return Object.keys({ ...baseline, ...draft }).some((key) => (baseline[key] ?? '') !== (draft[key] ?? ''));
}

/** The entries without those for which the item has no field any more, and what to say of these. */
export function withoutLostEntries(
  document: LocalData,
  target: PersonalItemRef,
  { baseline, draft, ...entries }: Entries,
): { entries: Entries; told: string } | null {
  const shown = new Set(fieldsOf(target.kind, storedItem(document, target) ?? {}).map(({ key }) => key));
  const lost = Object.entries(draft).filter(
    ([key, text = '']) => !shown.has(key) && text !== (baseline[key] ?? ''),
  );
  if (lost.length === 0) return null;
  const kept = Object.entries(draft).filter(([key]) => shown.has(key));
  const told = lost.flatMap(([key, text]) => {
    const name = nameOfSpecification(key);
    return name ? `${name} ${text}` : [];
  });
  return { entries: { ...entries, baseline, draft: Object.fromEntries(kept) }, told: listed(told) };
}

/** What tells a record from its neighbours. */
const NAMED_BY: Partial<Record<PersonalItemRef['kind'], string>> = {
  equipmentSetting: 'title',
  reloadBatch: 'lot',
};

/** What to ask of the new name or weight of a part, where other records go by it. */
export function renamedIn(
  document: LocalData,
  target: PersonalItemRef,
  draft: Draft,
): RenamedPart | undefined {
  const part = target.kind === 'component' && editedItem(document, target, draft);
  return part
    ? renamedPart(document, target.id, draft.name ?? '', readSpecifications(part.typed, part.stored))
    : undefined;
}

/** With another name and other values, the record may have been meant to become a second one. */
export function otherRecordQuestion(
  document: LocalData,
  target: PersonalItemRef,
  baseline: Draft,
  draft: Draft,
): Question | null {
  const { kind } = target;
  const [name, now] = [baseline, draft].map((texts) => (texts[NAMED_BY[kind] ?? 'name'] ?? '').trim()) as [
    string,
    string,
  ];
  const changed = changedFields(fieldsOfDraft(kind, { ...baseline, ...draft }), baseline, draft);
  // A setting's title and value are one field.
  const isMore = changed.size > 1 || (kind === 'equipmentSetting' && draft.value !== baseline.value);
  if (name === '' || name === now || !isMore) return null;
  // Typed over a load for its rifle's former barrel, the next one would be for that, too.
  const { rifleId } = storedItem(document, target) ?? {};
  const made = { rifleId: textOf(rifleId), cartridge: draft.cartridge ?? '' };
  const misfit = kind === 'load' ? misfitText(made, document) : '';
  const along = kind === 'component' ? renamedAlong(document, target.id, draft.name ?? '') : '';
  return {
    title: `Change “${name}”?`,
    message: `It becomes “${now}”, with the other values that you entered. Its own page can add a new one instead.${[misfit, along].map((told) => told && ` ${told}`).join('')}`,
    confirm: 'CHANGE IT',
    cancel: 'KEEP EDITING',
  };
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
