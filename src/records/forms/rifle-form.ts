import { mayBeBlank, numberField, textField } from '../../ui/form/fields';
import { doubtOf, plausible } from '../plausible';
import type { CatalogReferences, ClickUnit, ComponentAttachment, RifleProfile } from '../record-types';
import {
  manualScopeAdjustment,
  matchingManualClickChoice,
  type ScopeSetup,
  scopeAdjustmentSource,
  validClickValue,
} from '../scope-click';
import { parseTwist } from '../twist';
import { measure, NOTES } from './record-form';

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

export const RIFLE_NAME = textField('name', 'Profile name', {
  placeholder: 'My 6.5 Creedmoor',
  missing: 'Enter a rifle name.',
});

export const RIFLE_SETUP = [
  textField('make', 'Make'),
  textField('model', 'Model'),
  textField('caliber', 'Caliber', { missing: 'Enter the caliber.' }),
  { ...measure('barrel', 'Barrel length', 'mm'), ...plausible('barrelLengthMm') },
  mayBeBlank(
    {
      ...numberField('twist', 'Twist', { suffix: 'in' }),
      ...plausible('twistInches'),
      read: (typed) => parseTwist(typed, 'Twist'),
    },
    0,
  ),
  { ...measure('sight', 'Sight height', 'mm'), ...plausible('sightHeightMm') },
  { ...measure('zero', 'Zero', 'm'), ...plausible('zeroDistanceM') },
] as const;

export const CLICK_PROBLEM =
  'Enter a positive click increment no greater than 10, or select a common value from the list.';

/** An increment that no list has. */
export const CUSTOM_CLICK = mayBeBlank(
  {
    ...numberField('manualClickValue', 'Custom click increment'),
    // Beside a turret from the catalogue it is neither in force nor on the screen.
    doubt: (value: number, form: RifleForm) =>
      form.scopeAdjustmentSource === 'manual' ? doubtOf('clickValue', value) : undefined,
    problem: (value) => (validClickValue(value) === null ? CLICK_PROBLEM : undefined),
  },
  null,
);

export const SCOPE = textField('scope', 'Scope');

export const RIFLE_LINES = [RIFLE_NAME, RIFLE_SETUP, CUSTOM_CLICK, SCOPE, NOTES] as const;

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
