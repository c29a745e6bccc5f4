import { StyleSheet, Text, View } from 'react-native';
import { colOf, pageStyles } from '../styles/page';
import { strong } from '../styles/type';
import { outdoorColors } from '../theme';
import { FormInput } from './FormInput';
import type { FormLine } from './fields';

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
    if (!('map' in line)) return <FormInput field={line} key={line.key} />;
    return (
      <View
        key={line.map(({ key }) => key).join()}
        style={[pageStyles.twoCol, line.some(({ hint }) => hint) && styles.level]}
      >
        {line.map((field) => (
          <View key={field.key} style={colOf(field)}>
            <FormInput field={field} />
          </View>
        ))}
      </View>
    );
  });
}

const styles = StyleSheet.create({
  /** A hint above one field would push it below its neighbour. */
  level: { alignItems: 'flex-end' },
  title: { ...strong(14, 0.4, '800'), color: outdoorColors.warningText, marginTop: 6 },
});
