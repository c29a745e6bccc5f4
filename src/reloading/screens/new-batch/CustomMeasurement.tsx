import { useState } from 'react';
import { Text, View } from 'react-native';
import { Field } from '../../../ui/Field';
import { FieldLabel } from '../../../ui/FieldLabel';
import { LdButton } from '../../../ui/strong/LdButton';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { fieldStyles } from '../../../ui/styles/field';
import { pageStyles } from '../../../ui/styles/page';
import type { ReloadFieldKind } from '../../worksheet/fields';

const KINDS: readonly ReloadFieldKind[] = ['number', 'text'];

interface CustomMeasurementProps {
  disabled: boolean;
  doubtOn: (words: string) => string | undefined;
  isFull: boolean;
  /** True: it was added. */
  onAdd: (custom: { label: string; unit: string; kind: ReloadFieldKind }) => boolean;
}

/** A measurement of the user's own. */
export function CustomMeasurement({ disabled, doubtOn, isFull, onAdd }: CustomMeasurementProps) {
  const [label, setLabel] = useState('');
  const [unit, setUnit] = useState('');
  const [kind, setKind] = useState<ReloadFieldKind>('number');
  function add() {
    if (!onAdd({ label, unit, kind })) return;
    setLabel('');
    setUnit('');
  }
  return (
    <>
      <Text accessibilityRole="header" style={common.subheading}>
        ADD A CUSTOM MEASUREMENT
      </Text>
      <Field
        error={doubtOn(label)}
        label="Label"
        onChangeText={setLabel}
        onStrong
        placeholder="e.g. Neck wall thickness"
        readOnly={disabled}
        value={label}
      />
      <View style={pageStyles.twoCol}>
        <View style={pageStyles.col}>
          <Field
            label="Unit (optional)"
            onChangeText={setUnit}
            onStrong
            placeholder="mm, gr, etc."
            readOnly={disabled}
            value={unit}
          />
        </View>
        <View style={[pageStyles.col, fieldStyles.fieldWrap]}>
          <FieldLabel onStrong text="VALUE TYPE" />
          <View style={common.row}>
            {KINDS.map((value) => (
              <LdButton
                disabled={disabled}
                key={value}
                label={value.toUpperCase()}
                onPress={() => setKind(value)}
                primary={value === kind}
              />
            ))}
          </View>
        </View>
      </View>
      <LdButton
        disabled={disabled || isFull || !label.trim()}
        label="ADD MEASUREMENT"
        onPress={add}
        primary
      />
    </>
  );
}
