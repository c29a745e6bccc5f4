import { Text } from 'react-native';
import type { FormState } from '../../ui/form/form-state';
import { textStyles } from '../../ui/styles/text';

/** Says what the stars beside the labels stand for, while there are any. */
export function MissingNote({ form: { marked } }: { form: FormState }) {
  return marked?.size ? <Text style={textStyles.smallMuted}>* Needed for the clicks.</Text> : null;
}
