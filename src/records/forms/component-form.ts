/*
 * Defines the form for a part of the user's own: its fields, the doubts raised while typing, and
 * the way from stored record to form and back. The form shows one value of a part; the fields are
 * judged against what judgedBeside gathers, and saving merges that value into the stored ones. The
 * checks and the saving build their record with the same function, so they judge the part as it
 * would be stored. Catalogue items take another way and are copied in without a form.
 */
import type { DocumentChange } from '../../document/document-store';
import { membersOf } from '../../shared/stored-values';
import { nowIso } from '../../shared/times';
import { chosenField, type Doubt, textField } from '../../ui/form/fields';
import { readTypedNumber } from '../../ui/form/typed-number';
import { APP_NOTES } from '../app-notes';
import type { CatalogItemDetailReply } from '../catalog/catalog-types';
import { CATALOG_CATEGORY_BY_ROLE, partKind } from '../catalog/categories';
import { catalogReferenceFromDetail } from '../catalog/references';
import { lotIn } from '../charges/names/words-of-name';
import { heldToPublished, type SeenWords, writtenValueDoubt } from '../charges/written-charges';
import { RECORD_FIELDS } from '../join/record-fields';
import {
  type ComponentValueTexts,
  catalogComponentTexts,
  componentValueTexts,
  ensureManualComponent,
  mergeComponentEditorValues,
  publishedComponentValues,
  valueInForm,
} from '../parts/components';
import { partToComplete, renamedAlong, renamedPart, secondRecordDoubt } from '../parts/part-questions';
import { withPartFollowed } from '../parts/renamed-part';
import { namedMeasureDoubt } from '../plausible/named-measure';
import { clickDoubt } from '../plausible/plausible-click';
import type { ComponentRecord } from '../record-types';
import { ABOUT } from '../record-words';
import { readClickUnit } from '../rifle/scope-click';
import { notesOfIt } from './next-record';
import type { Measured, RecordSaving } from './record-form';
import { linesOf, membersOfTexts, NOTES_LOOK, type TextsOf, textsOfRecord } from './record-lines';
import { withRecord } from './save-record';

/** The kinds of part, and where the catalogue keeps them; it has none of the others yet. */
export const PART_TYPES: readonly { value: string; label: string; catalogCategory?: string }[] = [
  { value: 'projectile', label: 'Projectile', catalogCategory: CATALOG_CATEGORY_BY_ROLE.projectile },
  { value: 'powder', label: 'Powder' },
  { value: 'primer', label: 'Primer' },
  { value: 'brass', label: 'Brass' },
  { value: 'barrel', label: 'Barrel', catalogCategory: CATALOG_CATEGORY_BY_ROLE.barrel },
  { value: 'scope', label: 'Scope', catalogCategory: CATALOG_CATEGORY_BY_ROLE.scope },
  { value: 'reticle', label: 'Reticle', catalogCategory: CATALOG_CATEGORY_BY_ROLE.reticle },
  { value: 'turret', label: 'Turret', catalogCategory: CATALOG_CATEGORY_BY_ROLE.turret },
  { value: 'mount', label: 'Mount', catalogCategory: CATALOG_CATEGORY_BY_ROLE.mount },
  { value: 'ring', label: 'Rings', catalogCategory: CATALOG_CATEGORY_BY_ROLE.ring },
  { value: 'base', label: 'Base', catalogCategory: CATALOG_CATEGORY_BY_ROLE.base },
  { value: 'other', label: 'Other' },
];

const { text } = linesOf<ComponentRecord>(heldToPublished);

const NAME = text('name', 'Part name', {
  placeholder: 'Enter the part name or model',
  missing: 'Enter the part name.',
});

const IDENTITY = [
  {
    ...NAME,
    // The name's own doubt goes first; a possible second record is asked about only if there is
    // none.
    doubt: (typed: string, part: SeenPart) => NAME.doubt?.(typed, part) ?? part.secondRecordDoubt(typed),
  },
  text('manufacturer', 'Manufacturer'),
  text('model', 'Model / variant'),
  text('partNumber', 'Part / SKU'),
];
const REMARKS = [text('notes', ...NOTES_LOOK)];
/**
 * Serves both directions: textsOfRecord reads these members into the form and membersOfTexts
 * writes them back, so a field added here is loaded and saved alike.
 */
const TOLD = [...IDENTITY, ...REMARKS];

/** A part of the user's own as it is typed, with one of its values. */
interface ComponentForm extends ComponentValueTexts, TextsOf<(typeof TOLD)[number]> {
  categoryCode: string;
}

/** What a part's texts are judged beside. */
interface SeenPart extends SeenWords, ComponentForm {
  /** What its value is called. */
  title: string;
  /** The value as it is stored. */
  before: ComponentValueTexts;
  secondRecordDoubt(name: string): Doubt | undefined;
}

/** Half of a specification isn't kept. Whoever only empties the other half loses nothing: the stored one stays. */
const neededBy = (other: 'specification' | 'value', missing: string) => ({
  // There is no problem if this half is filled in, if the other half is empty too, or if the other
  // half is still as stored. With “Length” and “1.35” stored, emptying the value alone passes;
  // changing the specification to “Width” as well brings the message.
  problem: (typed: string, { [other]: beside, before }: SeenPart) =>
    typed.trim() || !beside.trim() || beside === before[other] ? undefined : missing,
});

const VALUE = heldToPublished(
  {
    ...textField('value', 'Specification value', { keyboard: 'decimal' }),
    ...neededBy('specification', 'Enter the value, too: a specification is kept only with one.'),
  },
  writtenValueDoubt,
);

/** Its unit stands in a field of its own, so that no text of this one alone would be right. */
function clickOfPartDoubt(typed: string, { specification, unit }: SeenPart): Doubt | undefined {
  const clickUnit = readClickUnit(unit);
  // Both conditions must hold: a unit that reads as a click unit, and “click” somewhere in the
  // specification, in any case. A “Height” in the same unit raises nothing here.
  const doubt =
    clickUnit && /click/i.test(specification)
      ? clickDoubt(readTypedNumber(typed) ?? 0, clickUnit)
      : undefined;
  return doubt && { message: doubt.message };
}

/** Drawn above what there is to say of such a part. */
export const PART_TYPE = chosenField(
  'categoryCode',
  'Part type',
  PART_TYPES,
  'Choose what kind of part it is.',
);

export const COMPONENT_FIELDS = [
  ...IDENTITY,
  heldToPublished({
    ...textField('specification', 'One key specification', {
      placeholder: 'Specification or reference label',
    }),
    ...neededBy('value', 'Enter what this is the value of.'),
  }),
  {
    ...VALUE,
    // The first doubt wins, so one value never brings several questions: first what is published,
    // then the click, then whether the number suits the measure that is named.
    doubt: (typed: string, part: SeenPart) =>
      VALUE.doubt?.(typed, part) ??
      clickOfPartDoubt(typed, part) ??
      // Of a bullet, “Weight” says enough.
      namedMeasureDoubt(`${part.categoryCode} ${part.specification}`, typed, part.unit),
  },
  textField('unit', 'Unit'),
  ...REMARKS,
];

/**
 * Has the same value texts as the form of a record without values, whose first value is undefined,
 * too.
 */
export const emptyComponentForm = (): ComponentForm => ({
  ...textsOfRecord(TOLD),
  ...componentValueTexts(undefined),
  categoryCode: '',
});

/** Of several values it shows the first, and goes on with the one that it is about. */
const componentFormOf = (component: ComponentRecord, form?: ComponentForm): ComponentForm => ({
  ...textsOfRecord(TOLD, component),
  ...componentValueTexts(
    form?.shown || form?.specification ? valueInForm(component.values, form) : component.values[0],
  ),
  // One that came with a rifle has the catalogue's own code.
  categoryCode: partKind(component.categoryCode),
});

/** What is true of one product, and hardly of the next. */
function toldOfPart(form: ComponentForm, stored: ComponentForm): Measured<ComponentForm>[] {
  // As long as kind, name and model are the same but for outer spaces, this is still the same
  // product and nothing is listed.
  const isSame = (['categoryCode', 'name', 'model'] as const).every(
    (key) => form[key].trim() === stored[key].trim(),
  );
  if (isSame) return [];
  // Empty pieces are left out, so “Length”, “1.35” and no unit read “Length 1.35”.
  const value = [form.specification, form.value, form.unit].filter(Boolean).join(' ');
  return [
    { told: `the part number ${form.partNumber}`, members: ['partNumber'] },
    { told: `“${value}”`, members: ['value', 'specification', 'unit'] },
    notesOfIt(form),
  ];
}

/**
 * Tells the shared saving how to handle parts. In fields, four members of the form point to the
 * one record member 'values', because together they stand for a single entry of it. Judging,
 * renaming and changing look up the stored part by its id in the document they are given, and so
 * work with its state in that document.
 */
export const componentSaving: RecordSaving<ComponentForm, ComponentRecord> = {
  kind: 'component',
  fields: {
    ...RECORD_FIELDS.component,
    ...{ shown: 'values', specification: 'values', value: 'values', unit: 'values' },
  },
  formOf: componentFormOf,
  idPrefix: 'component',
  lines: [PART_TYPE, ...COMPONENT_FIELDS],
  identity: ['name', 'model', 'partNumber'],
  // Going from lot 7 to lot 8 makes it the next part. Entering a lot for the first time, or
  // removing it, doesn't, as both sides need one.
  isNext(form, stored) {
    // Specification and value are read as one text, so a lot is found even if its word stands in
    // one and its number in the other.
    const [now, before] = [form, stored].map(({ specification, value }) =>
      lotIn(` ${specification} ${value}`),
    );
    return Boolean(now && before && now !== before);
  },
  measured: toldOfPart,
  judgedBeside({ form, recordId }, document): SeenPart {
    const stored = document.components.find(({ id }) => id === recordId);
    // The stored value in before is the one that this form shows, not simply the first, so that
    // neededBy compares the halves of the same entry.
    return {
      ...form,
      title: form.specification,
      before: componentValueTexts(stored && valueInForm(stored.values, form)),
      // The name comes in as an argument and replaces the one in the form, so the search for a
      // second record uses the text being judged.
      secondRecordDoubt: (name) =>
        secondRecordDoubt(document, componentRecord({ ...form, name }, recordId, stored)),
      about: ABOUT.component(membersOf(componentRecord(form, recordId, stored))),
      maxima: document,
    };
  },
  completes: (form, document) => partToComplete(document, componentRecord(form, '')),
  renamed({ form, recordId }, document) {
    const stored = document.components.find(({ id }) => id === recordId);
    return renamedPart(document, recordId, form.name, componentRecord(form, recordId, stored));
  },
  renamedAlong: ({ form, recordId }, document) => renamedAlong(document, recordId, form.name),
  // A name of nothing but spaces counts as none. Half a specification isn't refused here; the
  // problem of its field reports it.
  refusal: (form) =>
    form.name.trim()
      ? undefined
      : { title: 'Part name required', message: 'Give the custom part a make/model or a clear name.' },
  find: (document, id) => document.components.find((component) => component.id === id),
  // Gives back a function of the document, so the stored part is looked up when the change is
  // applied and not when it is prepared.
  change: (form, id) => (document) => {
    const stored = document.components.find((component) => component.id === id);
    const components = withRecord(document.components, componentRecord(form, id, stored));
    // Gets the document with the new record already in it, and beside it the part as it was
    // before. For a new part the latter is undefined.
    return withPartFollowed({ ...document, components }, stored);
  },
};

/** A saved part is active again, even if it was put away while its form was open. */
function componentRecord(form: ComponentForm, id: string, stored?: ComponentRecord): ComponentRecord {
  // Taken once, so that a new part has equal createdAt and updatedAt, and its merged values get
  // the same time.
  const now = nowIso();
  // The form knows only the kind, as componentFormOf has put the stored code through partKind.
  // While the kind is unchanged, the stored code is kept; otherwise any saving would replace the
  // catalogue's own code with the general one.
  const isSameKind = stored && partKind(stored.categoryCode) === form.categoryCode;
  // The catalogue reference isn't in the form and has to be carried over from the stored part;
  // where there is none, the member is left out altogether. Values are merged, not replaced,
  // because the form holds just one of them.
  return {
    ...membersOfTexts(TOLD, form),
    id,
    categoryCode: isSameKind ? stored.categoryCode : form.categoryCode,
    ...(stored?.catalogReference && { catalogReference: stored.catalogReference }),
    values: mergeComponentEditorValues(stored?.values ?? [], form, now),
    archivedAt: null,
    createdAt: stored?.createdAt ?? now,
    updatedAt: now,
  };
}

/** Copies a catalogue item into the user's own parts. */
export function addCatalogComponent(categoryCode: string, reply: CatalogItemDetailReply): DocumentChange {
  // Built outside the returned change, so that applying it needs only the reference and the
  // document.
  const reference = catalogReferenceFromDetail(reply);
  return (document) => ({
    ...document,
    components: ensureManualComponent(document, {
      categoryCode,
      name: reference.canonicalName,
      ...catalogComponentTexts(reference),
      remark: APP_NOTES.part,
      values: publishedComponentValues(reference),
    }).components,
  });
}
