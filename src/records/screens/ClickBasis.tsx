import { Text, View } from 'react-native';
import { numberValue } from '../../shared/numbers';
import { ChoiceRow } from '../../ui/ChoiceRow';
import { DropdownField } from '../../ui/DropdownField';
import { styles } from '../../ui/styles';
import type { RifleForm } from '../forms/rifle-form';
import {
  chooseManualClickIncrement,
  chooseManualClickUnit,
  clickInForce,
  enterCustomManualClickIncrement,
} from '../forms/rifle-scope';
import { MANUAL_SCOPE_CLICK_CHOICES, scopeAdjustmentBasisLabel } from '../scope-click';
import { RecordField } from './RecordField';

const UNIT_CHOICES = [
  { value: 'moa', label: 'MOA' },
  { value: 'mil', label: 'MRAD / MIL' },
] as const;

interface ClickBasisProps {
  form: RifleForm;
  onChange: (form: RifleForm) => void;
}

/** How far one click of the turret moves the point of aim, by the user's word or the catalogue's. */
export function ClickBasis({ form, onChange }: ClickBasisProps) {
  if (form.scopeAdjustmentSource === 'catalog') {
    const { clickUnit, clickValue } = clickInForce(form);
    return (
      <View style={styles.lockedField}>
        <Text style={styles.fieldLabel}>DATABASE SCOPE ADJUSTMENT</Text>
        <Text style={styles.lockedFieldValue}>
          {scopeAdjustmentBasisLabel({ ...form, clickUnit, clickValue: numberValue(clickValue) })}
        </Text>
        <Text style={styles.smallMuted}>
          The selected database scope or turret supplies the active unit and increment. Your manual values
          remain saved and are restored if you return to Manual Scope.
        </Text>
      </View>
    );
  }
  return (
    <>
      <ChoiceRow
        choices={UNIT_CHOICES}
        label="Adjustment system"
        onChange={(unit) => onChange(chooseManualClickUnit(form, unit))}
        value={form.manualClickUnit}
      />
      <DropdownField
        choices={MANUAL_SCOPE_CLICK_CHOICES[form.manualClickUnit]}
        label="Click increment"
        onChange={(choice) => onChange(chooseManualClickIncrement(form, choice))}
        placeholder="Choose a common value or custom"
        value={form.manualClickChoice}
      />
      {form.manualClickChoice === 'custom' && (
        <RecordField
          field={{
            key: 'manualClickValue',
            label: 'Custom click increment',
            isNumber: true,
            suffix: form.manualClickUnit === 'mil' ? 'MRAD' : 'MOA',
          }}
          form={form}
          onEnter={(text) => onChange(enterCustomManualClickIncrement(form, text))}
        />
      )}
      <Text style={styles.smallMuted}>
        A database scope is optional. This manual adjustment system and increment are used only to convert the
        angular firing solution into clicks.
      </Text>
    </>
  );
}
