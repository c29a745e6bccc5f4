import { useEffect, useRef } from 'react';
import { Text, View } from 'react-native';
import { ChoiceRow } from '../../ui/ChoiceRow';
import { DropdownField } from '../../ui/DropdownField';
import { DoubtAnswers, useDoubtAnswers } from '../../ui/form/DoubtAnswers';
import { useFormState } from '../../ui/form/Form';
import { readTypedNumber } from '../../ui/form/typed-number';
import { UsualValues } from '../../ui/form/UsualValues';
import { useFormPlace } from '../../ui/form/use-form-place';
import { LockedField } from '../../ui/LockedField';
import { textStyles } from '../../ui/styles/text';
import { useEvent } from '../../ui/use-event';
import { CUSTOM_CLICK, type RifleForm } from '../forms/rifle-form';
import { chooseManualClickIncrement, chooseManualClickUnit, clickInForce } from '../forms/rifle-scope';
import { MANUAL_SCOPE_CLICK_CHOICES, scopeAdjustmentBasisLabel, USUAL_CLICKS } from '../rifle/scope-click';
import type { RecordForm } from './use-record-form';

const UNIT_CHOICES = [
  { value: 'moa', label: 'MOA' },
  { value: 'mil', label: 'MRAD / MIL' },
] as const;

const LABEL = 'Click increment';

interface ClickBasisProps extends Pick<RecordForm<RifleForm>, 'Input'> {
  form: RifleForm;
  onChange: (form: RifleForm) => void;
}

/** How far one click of the turret moves the point of aim, by the user's word or the catalogue's. */
export function ClickBasis({ form, Input, onChange }: ClickBasisProps) {
  if (form.scopeAdjustmentSource === 'catalog') {
    const { clickUnit, clickValue } = clickInForce(form);
    return (
      <LockedField
        label="DATABASE SCOPE ADJUSTMENT"
        note="The selected database scope or turret supplies the active unit and increment. Your manual values remain saved and are restored if you return to Manual Scope."
        value={scopeAdjustmentBasisLabel({
          ...form,
          clickUnit,
          clickValue: readTypedNumber(String(clickValue)) ?? 0,
        })}
      />
    );
  }
  const suffix = form.manualClickUnit === 'mil' ? 'MRAD' : 'MOA';
  return (
    <>
      <ChoiceRow
        choices={UNIT_CHOICES}
        label="Adjustment system"
        onChange={(unit) => onChange(chooseManualClickUnit(form, unit))}
        value={form.manualClickUnit}
      />
      <ClickIncrement form={form} onChange={onChange} />
      {form.manualClickChoice === 'custom' && <Input field={{ ...CUSTOM_CLICK, suffix }} />}
      <Text style={textStyles.smallMuted}>A click of 1 cm at 100 m is 0.1 MRAD.</Text>
      <Text style={textStyles.smallMuted}>
        A database scope is optional. This manual adjustment system and increment are used only to convert the
        angular firing solution into clicks.
      </Text>
    </>
  );
}

/** The list of common increments. It answers for the value until that has a field of its own. */
function ClickIncrement({ form, onChange }: Omit<ClickBasisProps, 'Input'>) {
  const isCustom = form.manualClickChoice === 'custom';
  const key = isCustom ? 'manualClickChoice' : CUSTOM_CLICK.key;
  const { marked, leave } = useFormState();
  const { view, control, problem } = useFormPlace(key, form[key]);
  const { confirm, change } = useDoubtAnswers(CUSTOM_CLICK, form.manualClickValue);
  // Nobody leaves a list as they leave a field: a choice is looked at once it is made.
  const chosen = useRef(form.manualClickChoice);
  const look = useEvent(() => leave(CUSTOM_CLICK));
  useEffect(() => {
    if (chosen.current !== form.manualClickChoice && !isCustom) look();
    chosen.current = form.manualClickChoice;
  }, [form.manualClickChoice, isCustom, look]);
  return (
    <View ref={view}>
      <DropdownField
        choices={MANUAL_SCOPE_CLICK_CHOICES[form.manualClickUnit]}
        error={problem?.message}
        label={LABEL}
        marked={marked?.has(key)}
        onChange={(choice) => onChange(chooseManualClickIncrement(form, choice))}
        placeholder="Choose a common value or custom"
        ref={control}
        value={form.manualClickChoice}
      />
      {form.manualClickValue === '' && (
        <UsualValues name={LABEL} onChoose={change} values={USUAL_CLICKS[form.manualClickUnit]} />
      )}
      {problem && (
        <DoubtAnswers
          name={LABEL}
          onChange={change}
          onConfirm={confirm}
          problem={problem}
          text={form.manualClickValue}
        />
      )}
    </View>
  );
}
