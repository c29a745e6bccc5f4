import { textOf } from '../../shared/stored-values';

export type ReloadFieldKind = 'number' | 'text';

/** One column of a worksheet. */
export interface ReloadWorksheetField {
  key: string;
  label: string;
  unit: string | null;
  kind: ReloadFieldKind;
  source: 'built_in' | 'custom';
}

const measurement = (key: string, label: string, unit: string): ReloadWorksheetField => ({
  key,
  label,
  unit,
  kind: 'number',
  source: 'built_in',
});

/** The measurements that every worksheet can choose from, in the order in which they are offered. */
export const BUILT_IN_RELOAD_FIELDS: readonly ReloadWorksheetField[] = [
  measurement('cbto', 'Base to Ogive (CBTO)', 'mm'),
  measurement('case_length', 'Case length', 'mm'),
  measurement('case_weight', 'Case weight', 'gr'),
  measurement('finished_round_weight', 'Finished round weight', 'gr'),
  measurement('coal', 'COAL', 'mm'),
  measurement('powder_charge', 'Powder charge', 'gr'),
];

export const BUILT_IN_RELOAD_FIELD_KEYS: readonly string[] = BUILT_IN_RELOAD_FIELDS.map(({ key }) => key);

export const builtInField = (key: string): ReloadWorksheetField | undefined =>
  BUILT_IN_RELOAD_FIELDS.find((field) => field.key === key);

/** The one form that keys of columns and cells have: "Neck tension (mm)" gives "neck_tension_mm". */
export function reloadFieldKey(value: unknown): string {
  return textOf(value)
    .trim()
    .replace(/[^A-Za-z0-9-]+/g, '_')
    .replace(/^_|_$/g, '')
    .toLowerCase();
}

export const labelWithUnit = ({ label, unit }: Pick<ReloadWorksheetField, 'label' | 'unit'>): string =>
  unit ? `${label} (${unit})` : label;
