import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { localDateOnly, nowIso } from '../../shared/times';
import { textField } from '../../ui/form/fields';
import { RECORD_FIELDS } from '../record-fields';
import type { EquipmentRecord, EquipmentSettingRecord } from '../record-types';
import { NOTES, type RecordSaving, withRecord } from './record-form';

interface EquipmentForm {
  category: string;
  name: string;
  makeModel: string;
  serialNumber: string;
  notes: string;
}

export const EQUIPMENT_CATEGORIES = [
  'Press',
  'Die',
  'Scale',
  'Powder measure',
  'Chronograph',
  'Measuring tool',
  'Other',
] as const;

export const EQUIPMENT_FIELDS = [
  textField('name', 'Name', { placeholder: 'Forster Co-Ax press', missing: 'Enter the name of the tool.' }),
  textField('makeModel', 'Make / model'),
  textField('serialNumber', 'Serial number'),
  NOTES,
];

export function emptyEquipmentForm(): EquipmentForm {
  return { category: EQUIPMENT_CATEGORIES[0], name: '', makeModel: '', serialNumber: '', notes: '' };
}

export const equipmentSaving: RecordSaving<EquipmentForm, EquipmentRecord> = {
  kind: 'equipment',
  fields: RECORD_FIELDS.equipment,
  formOf: ({ category, name, makeModel, serialNumber, notes }) => ({
    category,
    name,
    makeModel,
    serialNumber,
    notes,
  }),
  idPrefix: 'equipment',
  lines: EQUIPMENT_FIELDS,
  nameOf: (form) => form.name,
  refusal: (form) =>
    form.name.trim()
      ? undefined
      : {
          title: 'Equipment name required',
          message: 'Enter the item you use to produce or measure this load.',
        },
  find: findEquipment,
  change: (form, id) => (document) => {
    const now = nowIso();
    const record = {
      id,
      category: form.category,
      name: form.name.trim(),
      makeModel: form.makeModel.trim(),
      serialNumber: form.serialNumber.trim(),
      notes: form.notes.trim(),
      createdAt: findEquipment(document, id)?.createdAt ?? now,
      updatedAt: now,
    };
    return { ...document, reloadingEquipment: withRecord(document.reloadingEquipment, record) };
  },
};

function findEquipment({ reloadingEquipment }: LocalData, id: string) {
  return reloadingEquipment.find((tool) => tool.id === id);
}

interface EquipmentSettingForm {
  equipmentId: string;
  /** "general", or what the setting is for: "rifle:" or "load:" and its id. */
  appliesTo: string;
  title: string;
  value: string;
  unit: string;
  recordedAt: string;
  notes: string;
}

export const SETTING_FIELDS = [
  textField('title', 'Setting name', {
    placeholder: 'Seating die position',
    missing: 'Enter the setting name.',
  }),
  textField('value', 'Value', { missing: 'Enter the value.' }),
  textField('unit', 'Unit'),
  textField('recordedAt', 'Recorded date'),
  NOTES,
];

export function emptySettingForm(equipmentId = '', appliesTo = 'general'): EquipmentSettingForm {
  const recordedAt = localDateOnly();
  return { equipmentId, appliesTo, title: '', value: '', unit: '', recordedAt, notes: '' };
}

export const settingSaving: RecordSaving<EquipmentSettingForm, EquipmentSettingRecord> = {
  kind: 'equipmentSetting',
  fields: { ...RECORD_FIELDS.equipmentSetting, appliesTo: 'use' },
  formOf: ({ equipmentId, rifleId, loadId, title, value, unit, recordedAt, notes }) => ({
    equipmentId,
    appliesTo: loadId ? `load:${loadId}` : rifleId ? `rifle:${rifleId}` : 'general',
    title,
    value,
    unit,
    recordedAt,
    notes,
  }),
  idPrefix: 'equipment-setting',
  lines: SETTING_FIELDS,
  nameOf: (form) => form.title,
  refusal(form, document) {
    const tool = findEquipment(document, form.equipmentId);
    // A tool put away since it was chosen no longer shows as chosen.
    const isComplete = tool && isPersonalItemVisible(tool) && form.title.trim() && form.value.trim();
    return isComplete
      ? undefined
      : { title: 'Incomplete setting', message: 'Select equipment and enter a setting name and value.' };
  },
  find: findSetting,
  change: (form, id) => (document) => {
    const stored = findSetting(document, id);
    const record = settingRecord(form, id, stored?.createdAt);
    const { equipmentSettings } = document;
    return {
      ...document,
      equipmentSettings: stored ? withRecord(equipmentSettings, record) : [record, ...equipmentSettings],
    };
  },
};

function findSetting({ equipmentSettings }: LocalData, id: string) {
  return equipmentSettings.find((setting) => setting.id === id);
}

function settingRecord(form: EquipmentSettingForm, id: string, createdAt?: string): EquipmentSettingRecord {
  const now = nowIso();
  const [, kind, linkedId = null] = /^(rifle|load):(.*)$/.exec(form.appliesTo) ?? [];
  return {
    id,
    equipmentId: form.equipmentId,
    rifleId: kind === 'rifle' ? linkedId : null,
    loadId: kind === 'load' ? linkedId : null,
    recordedAt: form.recordedAt,
    title: form.title.trim(),
    value: form.value.trim(),
    unit: form.unit.trim(),
    notes: form.notes.trim(),
    createdAt: createdAt ?? now,
    updatedAt: now,
  };
}

/** What a setting can be recorded for. */
export function settingLinkChoices({ rifles, loads }: LocalData): { value: string; label: string }[] {
  const visibleRifles = rifles.filter(isPersonalItemVisible);
  const rifleName = (rifleId: string) => visibleRifles.find(({ id }) => id === rifleId)?.name ?? 'Rifle';
  return [
    { value: 'general', label: 'General' },
    ...visibleRifles.map(({ id, name }) => ({ value: `rifle:${id}`, label: `Rifle - ${name}` })),
    ...loads.filter(isPersonalItemVisible).map(({ id, name, rifleId }) => ({
      value: `load:${id}`,
      label: `Load - ${name} / ${rifleName(rifleId)}`,
    })),
  ];
}
