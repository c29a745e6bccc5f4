/*
 * Lays out labelled text fields in two columns and leaves their texts to the caller, who reads and
 * stores them by key.
 */
import { type KeyboardTypeOptions, View } from 'react-native';
import { Field } from '../../../ui/Field';
import { unitNote } from '../../../ui/form/typed-unit';
import { pageStyles } from '../../../ui/styles/page';

/**
 * The key type ties the fields to both callbacks, so a caller's handlers accept just the keys it
 * listed.
 */
interface EntriesProps<Key extends string> {
  /** A decimal keypad has no minus sign. */
  fields: readonly (readonly [key: Key, label: string, keyboard: KeyboardTypeOptions])[];
  /**
   * Asked twice per field on a render, for the value and for its unit note, so it should be cheap
   * and give the same text both times.
   */
  textOf: (key: Key) => string;
  onEnter: (key: Key, text: string) => void;
  unit: string;
}

/** Short fields, two in a row. */
export const Entries = <Key extends string>({ fields, textOf, onEnter, unit }: EntriesProps<Key>) => (
  <View style={pageStyles.twoCol}>
    {fields.map(([key, label, keyboard]) => (
      <View key={key} style={pageStyles.col}>
        <Field
          keyboardType={keyboard}
          label={label}
          note={unitNote(textOf(key), unit)}
          onChangeText={(text) => onEnter(key, text)}
          value={textOf(key)}
        />
      </View>
    ))}
  </View>
);
