import type { LoadProfile } from '../../records/record-types';
import { readNumber } from '../../shared/numbers';
import { localDateOnly } from '../../shared/times';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { createReloadRecordBatch } from '../batch/create-batch';
import { enterReloadBatchNumber } from '../batch/manual-entry';

import { QUICK_BATCH_TEMPLATE } from '../worksheet/own-templates';

interface QuickField {
  label: string;
  unit?: 'gr' | 'mm';
  keyboard?: 'decimal' | 'digits';
  multiline?: boolean;
  /** The worksheet's field that takes the number. */
  fieldKey?: string;
}

const measurement = (label: string, fieldKey: string): QuickField => ({
  label,
  unit: 'mm',
  keyboard: 'decimal',
  fieldKey,
});

/** The quick form, in its order: one line of values for a whole batch. */
export const QUICK_FIELDS = {
  date: { label: 'Date loaded' },
  lot: { label: 'Lot / batch' },
  rounds: { label: 'Rounds', keyboard: 'digits' },
  charge: { label: 'Powder charge', unit: 'gr', keyboard: 'decimal', fieldKey: 'powder_charge' },
  coal: measurement('COAL', 'coal'),
  cbto: measurement('CBTO', 'cbto'),
  bump: measurement('Shoulder bump', 'shoulder_bump'),
  tension: measurement('Neck tension', 'neck_tension'),
  caseLength: measurement('Case length', 'case_length'),
  anneal: { label: 'Anneal cycle', keyboard: 'digits', fieldKey: 'anneal_cycle' },
  notes: { label: 'Measurements and notes', multiline: true },
} as const satisfies Record<string, QuickField>;

export type QuickForm = Record<keyof typeof QUICK_FIELDS, string>;

const FIELDS = Object.entries(QUICK_FIELDS) as [keyof QuickForm, QuickField][];

export function emptyForm(load: LoadProfile | undefined, today = localDateOnly()): QuickForm {
  const blank = Object.fromEntries(FIELDS.map(([name]) => [name, ''])) as QuickForm;
  return { ...blank, date: today, charge: String(load?.powderChargeGrains || '') };
}

export interface Refusal {
  title: string;
  message: string;
}

/** What must be mended before the form can be saved. */
export function quickBatchRefusal(form: QuickForm, load: LoadProfile | undefined): Refusal | undefined {
  if (!load) {
    return {
      title: 'Load profile required',
      message: 'Create or select a load profile before logging a reloading batch.',
    };
  }
  if (!form.lot.trim()) {
    return { title: 'Lot required', message: 'Give this reloading batch a lot or batch name.' };
  }
  if (!form.date.trim()) return { title: 'Date required', message: 'Enter the date on which you loaded it.' };
  const unreadable = FIELDS.find(
    ([name, { keyboard }]) => keyboard && form[name].trim() && readNumber(form[name]) === null,
  );
  if (!unreadable) return undefined;
  const [name, { label }] = unreadable;
  return {
    title: `Check ${label}`,
    message: `${label} must be a valid number: "${form[name].trim()}" is none.`,
  };
}

/** The batch of a form that nothing refuses. */
export function quickBatch(
  form: QuickForm,
  { id, loadId, at }: { id: string; loadId: string; at: string },
): ReloadRecordBatch {
  const batch = createReloadRecordBatch({
    id,
    loadId,
    loadedAt: form.date,
    lot: form.lot,
    intendedRoundCount: readNumber(form.rounds),
    powderChargeGrains: readNumber(form.charge),
    notes: form.notes,
    template: QUICK_BATCH_TEMPLATE,
    createdAt: at,
  });
  const entered = FIELDS.reduce((current, [name, { fieldKey }]) => {
    const value = fieldKey ? readNumber(form[name]) : null;
    return fieldKey && value !== null ? enterReloadBatchNumber(current, fieldKey, value) : current;
  }, batch);
  return { ...entered, updatedAt: at };
}
