import { readText, readTextOrNull } from '../reading';
import { BUILT_IN_RELOAD_FIELD_KEYS, type ReloadFieldKind, type ReloadWorksheetField } from './fields';
import { INDIVIDUAL_ROUNDS_RELOAD_TEMPLATE } from './own-templates';
import {
  createReloadWorksheetTemplate,
  MOST_RELOAD_FIELDS,
  type ReloadWorksheetLayout,
  type ReloadWorksheetTemplate,
} from './template';

/** A measurement that the builder offers. */
export interface CatalogueEntry {
  field: ReloadWorksheetField;
  description: string;
}

const offered = (key: string, label: string, unit: string, description: string): CatalogueEntry => ({
  field: { key, label, unit, kind: 'number', source: 'built_in' },
  description,
});

export const WORKSHEET_CATALOGUE: readonly CatalogueEntry[] = [
  offered('cbto', 'Base-to-Ogive (CBTO)', 'mm', 'Cartridge base to bullet ogive'),
  offered('case_length', 'Case length', 'mm', 'Trim and fired-case measurement'),
  offered('case_weight', 'Case weight', 'gr', 'Prepared case weight'),
  offered('finished_round_weight', 'Finished round weight', 'gr', 'Complete loaded-cartridge weight'),
  offered('coal', 'COAL', 'mm', 'Cartridge overall length'),
  offered('powder_charge', 'Powder charge', 'gr', 'Per-round charge verification'),
];

type Fields = readonly ReloadWorksheetField[];

/** A form as it is being put together; its fields stand in the order in which they are printed. */
export interface WorksheetBuilderSelection {
  /** Of the form that it began as. */
  id: string;
  revision: number;
  name: string;
  layout: ReloadWorksheetLayout;
  fields: Fields;
}

/** What the builder hands over. */
export interface WorksheetBuilderResult {
  template: ReloadWorksheetTemplate;
  copies: number;
}

export const initialWorksheetSelection = ({
  id,
  revision,
  name,
  layout,
  fields,
}: ReloadWorksheetTemplate): WorksheetBuilderSelection => ({
  id,
  revision,
  name,
  layout,
  fields: initialWorksheetFields(fields),
});

/** What the catalogue offers as a number is measured as one, whatever an older form made of it. */
export const initialWorksheetFields = (fields: Fields): Fields =>
  fields
    .slice(0, MOST_RELOAD_FIELDS)
    .map((field) => (BUILT_IN_RELOAD_FIELD_KEYS.includes(field.key) ? { ...field, kind: 'number' } : field));

export const isFieldSelected = (fields: Fields, key: string): boolean =>
  fields.some((field) => field.key === key);

export const withoutField = (fields: Fields, key: string): Fields =>
  fields.filter((field) => field.key !== key);

export function withFieldToggled(fields: Fields, field: ReloadWorksheetField): Fields {
  if (isFieldSelected(fields, field.key)) return withoutField(fields, field.key);
  return fields.length < MOST_RELOAD_FIELDS ? [...fields, field] : fields;
}

/** Moves a field one place up (-1) or down (1). */
export function withFieldMoved(fields: Fields, place: number, by: -1 | 1): Fields {
  const [moved, neighbour] = [fields[place], fields[place + by]];
  if (!moved || !neighbour) return fields;
  return fields.map((field) => (field === moved ? neighbour : field === neighbour ? moved : field));
}

const LONGEST_CUSTOM_KEY = 40;

/** The fields with a measurement of the user's own; unchanged when its label gives no name to file it under. */
export function withCustomField(
  fields: Fields,
  custom: { label: string; unit: string; kind: ReloadFieldKind },
): Fields {
  const label = readText(custom.label);
  const slug = label
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '_')
    .replace(/^_/, '')
    .slice(0, LONGEST_CUSTOM_KEY)
    .replace(/_$/, '');
  if (!slug || fields.length >= MOST_RELOAD_FIELDS) return fields;
  let key = slug;
  let number = fields.filter((field) => field.key.startsWith(slug)).length;
  while (isFieldSelected(fields, key)) {
    number += 1;
    key = `${slug}_${number}`;
  }
  return [...fields, { key, label, unit: readTextOrNull(custom.unit), kind: custom.kind, source: 'custom' }];
}

const MOST_COPIES = 50;

/** Whoever types more sees how many they get: three slips into thirty soon. */
export const copiesNote = (typed: string): string | undefined =>
  Number.parseInt(typed, 10) > MOST_COPIES
    ? `One file holds ${MOST_COPIES} forms: you get ${MOST_COPIES}, not ${typed}.`
    : undefined;

export const readCopies = (typed: string): number =>
  Math.min(MOST_COPIES, Math.max(1, Number.parseInt(typed, 10) || 1));

const UNNAMED: Readonly<Record<ReloadWorksheetLayout, string>> = {
  basic_summary: 'Basic reloading batch',
  individual_rounds: 'Individual-round reloading worksheet',
};

const OWN_NAMES = [INDIVIDUAL_ROUNDS_RELOAD_TEMPLATE.name, ...Object.values(UNNAMED)];

/**
 * The form in another layout, as that was last put together: nobody measures of each round what is noted of a batch. Where it never was,
 * the measurements stay. A name that the app gave the form speaks of the layout, and goes with it.
 */
export function withLayout(
  selection: WorksheetBuilderSelection,
  layout: ReloadWorksheetLayout,
  earlier: readonly Pick<WorksheetBuilderSelection, 'layout' | 'name' | 'fields'>[] = [],
): WorksheetBuilderSelection {
  if (layout === selection.layout) return selection;
  const last = earlier.findLast((form) => form.layout === layout);
  if (last) return { ...selection, layout, name: last.name, fields: initialWorksheetFields(last.fields) };
  const name = OWN_NAMES.includes(selection.name) ? UNNAMED[layout] : selection.name;
  return { ...selection, layout, name };
}

export function reloadTemplateFromBuilderSelection({
  fields,
  name,
  ...selection
}: WorksheetBuilderSelection): ReloadWorksheetTemplate {
  const { layout } = selection;
  const template = createReloadWorksheetTemplate({ ...selection, name: readText(name) || UNNAMED[layout] });
  return { ...template, fields };
}
