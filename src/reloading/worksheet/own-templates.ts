import { createReloadWorksheetTemplate, type ReloadWorksheetSpecification } from './template';

// The forms that the app brings along. Batches and printed sheets refer to them for ever, so none of them changes:
// another form takes another id.

const MORE_MEASUREMENTS: ReloadWorksheetSpecification['customFields'] = [
  { key: 'shoulder_bump', label: 'Shoulder bump', unit: 'mm' },
  { key: 'neck_tension', label: 'Neck tension', unit: 'mm' },
  { key: 'anneal_cycle', label: 'Anneal cycle' },
];

/** The form that a new account begins with. */
export const INDIVIDUAL_ROUNDS_RELOAD_TEMPLATE = createReloadWorksheetTemplate({
  id: 'quenlark-individual-rounds-v1',
  name: 'Individual rounds',
  layout: 'individual_rounds',
});

/** What a batch of an older release measured. */
export const LEGACY_BATCH_TEMPLATE = createReloadWorksheetTemplate({
  id: 'legacy-reload-batch-v1',
  name: 'Legacy reload batch',
  layout: 'basic_summary',
  builtInFieldKeys: ['coal', 'cbto', 'case_length', 'powder_charge'],
  customFields: MORE_MEASUREMENTS,
});

/** A photographed table with the fixed columns of older forms. */
export const PHOTO_TABLE_TEMPLATE = createReloadWorksheetTemplate({
  id: 'quenlark-legacy-photo-table-v2',
  name: 'Imported reloading table',
  layout: 'individual_rounds',
  builtInFieldKeys: ['powder_charge', 'coal', 'cbto', 'case_length'],
  customFields: [...MORE_MEASUREMENTS, { key: 'notes', label: 'Notes', kind: 'text' }],
});

/** The quick form of the batch book. */
export const QUICK_BATCH_TEMPLATE = createReloadWorksheetTemplate({
  id: 'quenlark-basic-reload-v2',
  name: 'Basic reloading specification',
  layout: 'basic_summary',
  builtInFieldKeys: ['powder_charge', 'coal', 'cbto', 'case_length'],
  customFields: MORE_MEASUREMENTS,
});
