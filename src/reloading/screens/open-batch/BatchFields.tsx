import { View } from 'react-native';
import { FormInput } from '../../../ui/form/FormInput';
import { colOf, pageStyles } from '../../../ui/styles/page';
import type { BatchInput } from '../../editor/inputs';

/** Two to a line where they fit; a longer text gets the whole width. */
export const BatchFields = ({ inputs }: { inputs: readonly BatchInput[] }) => (
  <View style={pageStyles.twoCol}>
    {inputs.map((input) => (
      <View key={input.key} style={[colOf(input), input.multiline && { flexBasis: '100%' }]}>
        <FormInput field={input} />
      </View>
    ))}
  </View>
);
