import { View } from 'react-native';
import { FormInput } from '../../../ui/form/FormInput';
import { colOf, pageStyles } from '../../../ui/styles/page';
import type { BatchInput } from '../../editor/inputs';

const WHOLE_LINE = [pageStyles.colOfText, { flexBasis: '100%' as const }];

/** Two to a line where they fit; a longer text gets the whole width. */
export const BatchFields = ({ inputs }: { inputs: readonly BatchInput[] }) => (
  <View style={pageStyles.twoCol}>
    {inputs.map((input) => (
      <FormInput field={input} key={input.key} style={input.multiline ? WHOLE_LINE : colOf(input)} />
    ))}
  </View>
);
