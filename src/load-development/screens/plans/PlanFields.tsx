import { View } from 'react-native';
import { FormInput } from '../../../ui/form/FormInput';
import { pageStyles } from '../../../ui/styles/page';
import type { PlanField } from '../../plan-editor/fields';

/** Two to a line where they fit. */
export const PlanFields = ({ fields }: { fields: readonly PlanField[] }) => (
  <View style={pageStyles.twoCol}>
    {fields.map((field) => (
      <View key={field.key} style={pageStyles.col}>
        <FormInput field={field} />
      </View>
    ))}
  </View>
);
