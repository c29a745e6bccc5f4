import { View } from 'react-native';
import { FormInput } from '../../ui/form/FormInput';
import type { FormField } from '../../ui/form/fields';
import { pageStyles } from '../../ui/styles/page';

/** Two to a line where they fit. */
export const FieldPairs = ({ fields }: { fields: readonly FormField[] }) => (
  <View style={pageStyles.twoCol}>
    {fields.map((field) => (
      <View key={field.key} style={pageStyles.col}>
        <FormInput field={field} />
      </View>
    ))}
  </View>
);
