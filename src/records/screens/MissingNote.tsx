import { Text } from 'react-native';
import type { FormState } from '../../ui/form/Form';
import { styles } from '../../ui/styles';

/** Says what the stars beside the labels stand for, while there are any. */
export function MissingNote({ form: { marked } }: { form: FormState }) {
  return marked?.size ? <Text style={styles.smallMuted}>* Needed for the clicks.</Text> : null;
}
