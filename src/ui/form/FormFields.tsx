/*
 * Draws a form's table in its own order: a string becomes a heading, a single field one
 * `FormInput`, and an array of fields a row in two columns.
 */
import { StyleSheet, Text, View } from 'react-native';
import { colOf, pageStyles } from '../styles/page';
import { strong } from '../styles/type';
import { outdoorColors } from '../theme';
import { FormInput } from './FormInput';
import type { FormLine } from './fields';

/** Two fields stand side by side. */
const besideInPair = (i: number): number => (i % 2 === 0 ? i + 1 : i - 1);

/** The lines of a form's table from the top down. */
export function FormFields({ lines }: { lines: readonly FormLine[] }) {
  return lines.map((line) => {
    if (typeof line === 'string') {
      return (
        <Text accessibilityRole="header" key={line} style={styles.title}>
          {line}
        </Text>
      );
    }
    // Strings have to be gone by now, since `in` throws on one. Only an array has `map`, which
    // tells a pair from a single field.
    if (!('map' in line)) return <FormInput field={line} key={line.key} />;
    // Each field also gets its neighbour's hint: place 0 takes that of 1, and 1 that of 0. Without
    // a neighbour it is undefined.
    return (
      <View key={line.map(({ key }) => key).join()} style={pageStyles.twoCol}>
        {line.map((field, i) => (
          <FormInput
            field={field}
            hintBeside={line[besideInPair(i)]?.hint}
            key={field.key}
            style={colOf(field)}
          />
        ))}
      </View>
    );
  });
}

const styles = StyleSheet.create({
  title: { ...strong(14, 0.4, '800'), color: outdoorColors.warningText, marginTop: 6 },
});
