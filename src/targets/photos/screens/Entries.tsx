import { type KeyboardTypeOptions, Text, View } from 'react-native';
import { recordStyles } from '../../../records/screens/styles';
import { Field } from '../../../ui/Field';
import { pageStyles } from '../../../ui/styles/page';

interface EntriesProps<Key extends string> {
  /** A decimal keypad has no minus sign. */
  fields: readonly (readonly [key: Key, label: string, keyboard: KeyboardTypeOptions])[];
  texts: Readonly<Record<Key, string>>;
  onEnter: (key: Key, text: string) => void;
}

/** Short fields, two in a row. They read plain decimals only, unlike the forms of the app. */
export function Entries<Key extends string>({ fields, texts, onEnter }: EntriesProps<Key>) {
  const withComma = fields.map(([key]) => texts[key]).find((text) => text.includes(','));
  return (
    <>
      <View style={pageStyles.twoCol}>
        {fields.map(([key, label, keyboard]) => (
          <View key={key} style={pageStyles.col}>
            <Field
              keyboardType={keyboard}
              label={label}
              onChangeText={(text) => onEnter(key, text)}
              value={texts[key]}
            />
          </View>
        ))}
      </View>
      {withComma && (
        <Text aria-live="polite" style={recordStyles.warning}>
          Write {withComma.replace(',', '.')} with a point: a comma can’t be read here.
        </Text>
      )}
    </>
  );
}
