import { View } from 'react-native';
import { afterPress } from '../after-press';
import { Field, type FieldProps, KEYBOARDS } from '../Field';
import { CountedLine } from '../form/CountedLine';
import type { Counted } from '../form/fields';
import { useToldBeside } from '../form/use-told-beside';

interface LdInputProps
  extends Pick<
    FieldProps,
    'label' | 'value' | 'onChangeText' | 'placeholder' | 'multiline' | 'error' | 'note'
  > {
  /** Opens the number keypad; what is typed stays any text. */
  numeric?: boolean;
  disabled?: boolean;
  /** What counts whatever is written there. */
  counted?: Counted;
}

/** A field on a dark page that stands by itself. Those of a form are drawn by its table. */
export function LdInput({
  numeric = false,
  disabled = false,
  counted,
  onChangeText,
  ...field
}: LdInputProps) {
  const { toldOf, setIsTyping } = useToldBeside(field.value, field.multiline);
  const told = field.error ? undefined : toldOf(() => counted);
  return (
    <View>
      <Field
        {...field}
        keyboardType={numeric ? KEYBOARDS.decimal : undefined}
        onBlur={() => afterPress(() => setIsTyping(false))}
        onChangeText={(text) => {
          setIsTyping(true);
          onChangeText(text);
        }}
        onStrong
        readOnly={disabled}
      />
      {told && <CountedLine counted={told} onStrong />}
    </View>
  );
}
