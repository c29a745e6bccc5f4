import type { CatalogReferences, ClickUnit, ComponentAttachment, RifleProfile } from '../record-types';
import {
  manualScopeAdjustment,
  matchingManualClickChoice,
  type ScopeSetup,
  scopeAdjustmentSource,
  validClickValue,
} from '../scope-click';
import type { FormField } from './record-form';

/** A rifle as it is typed: texts, in millimetres, inches and metres whatever the display units. */
export interface RifleForm {
  name: string;
  make: string;
  model: string;
  caliber: string;
  barrel: string;
  twist: string;
  twistDirection: 'left' | 'right';
  sight: string;
  zero: string;
  scope: string;
  /** What the chosen catalogue scope or turret publishes. */
  nominalClickValue: string;
  nominalClickUnit: ClickUnit | '';
  scopeAdjustmentSource: 'manual' | 'catalog';
  /** The user's own setting, kept while the catalogue's is in force. */
  manualClickUnit: ClickUnit;
  manualClickChoice: string;
  manualClickValue: string;
  notes: string;
  catalogReferences: CatalogReferences;
  componentAttachments: ComponentAttachment[];
}

export function emptyRifleForm(): RifleForm {
  return {
    name: '',
    make: '',
    model: '',
    caliber: '',
    barrel: '',
    twist: '',
    twistDirection: 'right',
    sight: '',
    zero: '',
    scope: '',
    nominalClickValue: '',
    nominalClickUnit: '',
    scopeAdjustmentSource: 'manual',
    manualClickUnit: 'moa',
    manualClickChoice: '',
    manualClickValue: '',
    notes: '',
    catalogReferences: {},
    componentAttachments: [],
  };
}

export const RIFLE_NAME_FIELD: FormField<RifleForm> = {
  key: 'name',
  label: 'Profile name',
  placeholder: 'My 6.5 Creedmoor',
};

export const RIFLE_SETUP_FIELDS: readonly FormField<RifleForm>[] = [
  { key: 'make', label: 'Make' },
  { key: 'model', label: 'Model' },
  { key: 'caliber', label: 'Caliber' },
  { key: 'barrel', label: 'Barrel length', isNumber: true, suffix: 'mm' },
  { key: 'twist', label: 'Twist', isNumber: true, suffix: 'in' },
  { key: 'sight', label: 'Sight height', isNumber: true, suffix: 'mm' },
  { key: 'zero', label: 'Zero', isNumber: true, suffix: 'm' },
];

export function rifleFormOf(rifle: RifleProfile): RifleForm {
  const manual = enteredClick(rifle);
  return {
    name: rifle.name,
    make: rifle.make,
    model: rifle.model,
    caliber: rifle.caliber,
    barrel: String(rifle.barrelLengthMm),
    twist: String(rifle.twistInches),
    twistDirection: rifle.twistDirection,
    sight: String(rifle.sightHeightMm),
    zero: String(rifle.zeroDistanceM),
    scope: rifle.scope,
    nominalClickValue: String(rifle.scopeNominalClickValue ?? ''),
    nominalClickUnit: rifle.scopeNominalClickUnit ?? '',
    scopeAdjustmentSource: scopeAdjustmentSource(rifle),
    manualClickUnit: manual.clickUnit,
    manualClickChoice: matchingManualClickChoice(manual.clickUnit, manual.clickValue),
    manualClickValue: String(manual.clickValue),
    notes: rifle.notes,
    catalogReferences: rifle.catalogReferences ?? {},
    componentAttachments: rifle.componentAttachments,
  };
}

/** The click that the user entered. A published one in force mustn't pass for it: its unit may be another. */
function enteredClick(rifle: RifleProfile): Pick<ScopeSetup, 'clickUnit' | 'clickValue'> {
  const isEntered = validClickValue(rifle.manualClickValue) !== null;
  return scopeAdjustmentSource(rifle) === 'catalog' && !isEntered
    ? { clickUnit: rifle.manualClickUnit, clickValue: '' }
    : manualScopeAdjustment(rifle);
}
