import type { ReactNode } from 'react';
import { View } from 'react-native';
import { styles } from '../../ui/styles';
import type { FormField } from '../forms/record-form';
import { RecordField } from './RecordField';
import { recordStyles } from './styles';

interface FieldColumnsProps<Form, Field extends FormField<Form>> {
  fields: readonly Field[];
  form: Form;
  onEnter: (text: string, key: Field['key']) => void;
  /** What stands beneath a field. */
  below?: (field: Field) => ReactNode;
  /** Stands before the first field. */
  children?: ReactNode;
}

/** Fields side by side where there is room for two. */
export function FieldColumns<Form, Field extends FormField<Form>>({
  fields,
  form,
  onEnter,
  below,
  children,
}: FieldColumnsProps<Form, Field>) {
  return (
    <View style={styles.twoCol}>
      {children}
      {fields.map((field) => (
        <View
          key={field.key}
          style={[styles.col, recordStyles.fieldStack, field.isWide && recordStyles.wide]}
        >
          <RecordField field={field} form={form} onEnter={onEnter} />
          {below?.(field)}
        </View>
      ))}
    </View>
  );
}
