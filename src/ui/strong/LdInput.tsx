import { Field, type FieldProps, KEYBOARDS } from '../Field';

interface LdInputProps
  extends Pick<
    FieldProps,
    'label' | 'value' | 'onChangeText' | 'placeholder' | 'multiline' | 'error' | 'note'
  > {
  /** Opens the number keypad; what is typed stays any text. */
  numeric?: boolean;
  disabled?: boolean;
}

/** A field on a dark page that stands by itself. Those of a form are drawn by its table. */
export const LdInput = ({ numeric = false, disabled = false, ...field }: LdInputProps) => (
  <Field {...field} keyboardType={numeric ? KEYBOARDS.decimal : undefined} onStrong readOnly={disabled} />
);
