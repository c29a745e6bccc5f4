import { preferStored } from '../../shared/prefer-stored';
import { remembered } from '../../shared/remembered';
import { isRecord } from '../../shared/stored-values';
import { readNumberOrNull, readText, readTextOrNull } from '../reading';
import {
  BUILT_IN_RELOAD_FIELD_KEYS,
  BUILT_IN_RELOAD_FIELDS,
  builtInField,
  type ReloadFieldKind,
  type ReloadWorksheetField,
  reloadFieldKey,
} from './fields';

export const RELOAD_WORKSHEET_ROWS_PER_PAGE = 12;
/** As many columns as handwriting fits into. */
export const MOST_RELOAD_FIELDS = 8;

/** One line of values for the whole batch, or one for each round on pages of twelve. */
export type ReloadWorksheetLayout = 'individual_rounds' | 'basic_summary';

/** One revision of a reloading form. Its id names the family of forms; id and revision name one structure for ever. */
export interface ReloadWorksheetTemplate {
  id: string;
  revision: number;
  name: string;
  layout: ReloadWorksheetLayout;
  orientation: 'landscape';
  blankRowsPerPage: number;
  /** The numbers that may be written on a paper form by hand. */
  handwrittenIdentifiers: readonly string[];
  fields: readonly ReloadWorksheetField[];
}

const CONSTANT_MEMBERS = {
  orientation: 'landscape',
  blankRowsPerPage: RELOAD_WORKSHEET_ROWS_PER_PAGE,
  handwrittenIdentifiers: ['batch_number', 'page_number', 'round_number'],
} as const;

export interface ReloadWorksheetSpecification {
  id?: string;
  revision?: number;
  name?: string;
  layout: ReloadWorksheetLayout;
  builtInFieldKeys?: readonly string[];
  customFields?: readonly {
    key?: string;
    label: string;
    unit?: string | null;
    kind?: ReloadFieldKind;
  }[];
}

/** Defines a template of the app's own. */
export function createReloadWorksheetTemplate({
  builtInFieldKeys = BUILT_IN_RELOAD_FIELD_KEYS,
  customFields = [],
  layout,
  ...identity
}: ReloadWorksheetSpecification): ReloadWorksheetTemplate {
  const fields = builtInFieldKeys.map(builtInField).filter((field) => field !== undefined);
  for (const custom of customFields) {
    const key = reloadFieldKey(custom.key || custom.label);
    const label = readText(custom.label);
    if (!key || !label || fields.some((field) => field.key === key)) continue;
    const kind = custom.kind === 'text' ? 'text' : 'number';
    fields.push({ key, label, unit: readTextOrNull(custom.unit), kind, source: 'custom' });
  }
  return { ...identityOf(identity), layout, ...CONSTANT_MEMBERS, fields };
}

/** The sound template that any value gives; a sound one comes back as the same object. */
export function normalizeReloadWorksheetTemplate(value: unknown): ReloadWorksheetTemplate {
  return normalTemplate(isRecord(value) ? value : NOTHING);
}

const NOTHING = {};

const normalTemplate = remembered((stored: Readonly<Record<string, unknown>>): ReloadWorksheetTemplate => {
  const { handwrittenIdentifiers } = CONSTANT_MEMBERS;
  return preferStored(stored, {
    ...identityOf(stored),
    layout: stored.layout === 'basic_summary' ? 'basic_summary' : 'individual_rounds',
    ...CONSTANT_MEMBERS,
    handwrittenIdentifiers: preferStored(stored.handwrittenIdentifiers, [...handwrittenIdentifiers]),
    fields: normalFields(stored.fields),
  });
});

function identityOf({ id, revision, name }: Readonly<Record<string, unknown>>) {
  return {
    id: readText(id) || 'reload-worksheet',
    revision: Math.max(1, Math.trunc(readNumberOrNull(revision) ?? 1)),
    name: readText(name) || 'Reload worksheet',
  };
}

function normalFields(stored: unknown): readonly ReloadWorksheetField[] {
  const fields: ReloadWorksheetField[] = [];
  for (const entry of Array.isArray(stored) ? stored : []) {
    const field = isRecord(entry) && normalField(entry);
    if (field && !fields.some(({ key }) => key === field.key)) fields.push(field);
  }
  return fields.length > 0
    ? preferStored(stored, fields.slice(0, MOST_RELOAD_FIELDS))
    : BUILT_IN_RELOAD_FIELDS;
}

function normalField(stored: Readonly<Record<string, unknown>>): ReloadWorksheetField | null {
  const key = reloadFieldKey(readText(stored.key) || stored.label);
  const builtIn = builtInField(key);
  const label = readText(stored.label) || builtIn?.label;
  if (!key || !label) return null;
  return preferStored(stored, {
    key,
    label,
    unit: readText(stored.unit) || builtIn?.unit || null,
    kind: stored.kind === 'text' ? 'text' : (builtIn?.kind ?? 'number'),
    source: builtIn ? 'built_in' : 'custom',
  });
}

/** Whether two templates make the same form, whatever they are called. */
export function sameReloadWorksheetStructure(a: unknown, b: unknown): boolean {
  const left = normalizeReloadWorksheetTemplate(a);
  const right = normalizeReloadWorksheetTemplate(b);
  return (
    left.layout === right.layout &&
    left.fields.length === right.fields.length &&
    left.fields.every((field, i) => {
      const { key, label, unit, kind } = right.fields[i]!;
      return field.key === key && field.label === label && field.unit === unit && field.kind === kind;
    })
  );
}

/**
 * Whether both are the same revision of the same form. Two phones without reception may each have numbered another
 * structure alike, so the numbers alone don't say.
 */
export function isSameReloadWorksheet(a: ReloadWorksheetTemplate, b: ReloadWorksheetTemplate): boolean {
  return a.id === b.id && a.revision === b.revision && sameReloadWorksheetStructure(a, b);
}
