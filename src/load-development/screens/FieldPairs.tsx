import { View } from 'react-native';
import type { FormField } from '../../ui/form/fields';
import { colOf, pageStyles } from '../../ui/styles/page';
import { MeasuredInput } from './MeasuredInput';

/** Two to a line where they fit. */
export const FieldPairs = ({ fields }: { fields: readonly FormField[] }) => (
  <View style={pageStyles.twoCol}>
    {fields.map((field) => (
      <View key={field.key} style={colOf(field)}>
        <MeasuredInput field={field} />
      </View>
    ))}
  </View>
);
