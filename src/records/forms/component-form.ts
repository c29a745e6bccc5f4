import type { DocumentChange } from '../../document/document-store';
import { nowIso } from '../../shared/times';
import { textField } from '../../ui/form/fields';
import type { CatalogItemDetailReply } from '../catalog/catalog-types';
import { CATALOG_CATEGORY_BY_ROLE } from '../catalog/categories';
import { catalogReferenceFromDetail } from '../catalog/references';
import {
  type ComponentValueTexts,
  catalogComponentTexts,
  componentValueTexts,
  ensureManualComponent,
  mergeComponentEditorValues,
  publishedComponentValues,
} from '../components';
import { RECORD_FIELDS } from '../record-fields';
import type { ComponentRecord } from '../record-types';
import { NOTES, type RecordSaving, withRecord } from './record-form';

/** A part of the user's own as it is typed, with the first of its values. */
interface ComponentForm
  extends ComponentValueTexts,
    Pick<ComponentRecord, 'categoryCode' | 'name' | 'manufacturer' | 'model' | 'partNumber' | 'notes'> {}

/** The kinds of part, and where the catalogue keeps them; it has none of the others yet. */
export const PART_TYPES: readonly { value: string; label: string; catalogCategory?: string }[] = [
  { value: 'projectile', label: 'Projectile', catalogCategory: CATALOG_CATEGORY_BY_ROLE.projectile },
  { value: 'powder', label: 'Powder' },
  { value: 'primer', label: 'Primer' },
  { value: 'brass', label: 'Brass' },
  { value: 'barrel', label: 'Barrel', catalogCategory: CATALOG_CATEGORY_BY_ROLE.barrel },
  { value: 'scope', label: 'Scope', catalogCategory: CATALOG_CATEGORY_BY_ROLE.scope },
  { value: 'mount', label: 'Mount', catalogCategory: CATALOG_CATEGORY_BY_ROLE.mount },
  { value: 'ring', label: 'Rings', catalogCategory: CATALOG_CATEGORY_BY_ROLE.ring },
  { value: 'base', label: 'Base', catalogCategory: CATALOG_CATEGORY_BY_ROLE.base },
  { value: 'other', label: 'Other' },
];

export const COMPONENT_FIELDS = [
  textField('name', 'Part name', {
    placeholder: 'Enter the part name or model',
    missing: 'Enter the part name.',
  }),
  textField('manufacturer', 'Manufacturer'),
  textField('model', 'Model / variant'),
  textField('partNumber', 'Part / SKU'),
  textField('specification', 'One key specification', {
    placeholder: 'Specification or reference label',
  }),
  textField('value', 'Specification value', { keyboard: 'decimal' }),
  textField('unit', 'Unit'),
  NOTES,
];

export function emptyComponentForm(): ComponentForm {
  return {
    categoryCode: 'projectile',
    name: '',
    manufacturer: '',
    model: '',
    partNumber: '',
    specification: '',
    value: '',
    unit: '',
    notes: '',
  };
}

function componentFormOf(component: ComponentRecord): ComponentForm {
  const { categoryCode, name, manufacturer, model, partNumber, notes, values } = component;
  return { categoryCode, name, manufacturer, model, partNumber, notes, ...componentValueTexts(values[0]) };
}

export const componentSaving: RecordSaving<ComponentForm, ComponentRecord> = {
  kind: 'component',
  fields: { ...RECORD_FIELDS.component, specification: 'values', value: 'values', unit: 'values' },
  formOf: componentFormOf,
  idPrefix: 'component',
  lines: COMPONENT_FIELDS,
  nameOf: (form) => form.name,
  refusal: (form) =>
    form.name.trim()
      ? undefined
      : { title: 'Part name required', message: 'Give the custom part a make/model or a clear name.' },
  find: (document, id) => document.components.find((component) => component.id === id),
  change: (form, id) => (document) => {
    const stored = document.components.find((component) => component.id === id);
    return { ...document, components: withRecord(document.components, componentRecord(form, id, stored)) };
  },
};

/** A saved part is active again, even if it was put away while its form was open. */
function componentRecord(form: ComponentForm, id: string, stored?: ComponentRecord): ComponentRecord {
  const now = nowIso();
  return {
    id,
    categoryCode: form.categoryCode,
    name: form.name.trim(),
    manufacturer: form.manufacturer.trim(),
    model: form.model.trim(),
    partNumber: form.partNumber.trim(),
    notes: form.notes.trim(),
    ...(stored?.catalogReference && { catalogReference: stored.catalogReference }),
    values: mergeComponentEditorValues(stored?.values ?? [], form, now),
    archivedAt: null,
    createdAt: stored?.createdAt ?? now,
    updatedAt: now,
  };
}

/** Copies a catalogue item into the user's own parts. */
export function addCatalogComponent(categoryCode: string, reply: CatalogItemDetailReply): DocumentChange {
  const reference = catalogReferenceFromDetail(reply);
  return (document) => ({
    ...document,
    components: ensureManualComponent(document, {
      categoryCode,
      name: reference.canonicalName,
      ...catalogComponentTexts(reference),
      notes: 'Selected from published catalog; values are an immutable personal snapshot.',
      values: publishedComponentValues(reference),
    }).components,
  });
}
