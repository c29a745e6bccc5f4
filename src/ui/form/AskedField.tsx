import { Text, View } from 'react-native';
import { FieldLabel } from '../FieldLabel';
import { fieldStyles } from '../styles/field';
import { DoubtAnswers, useDoubtAnswers } from './DoubtAnswers';
import { useFormState } from './Form';
import type { FormField } from './fields';
import { useFormPlace } from './use-form-place';

/** What there is to ask of something that is chosen in no field; nothing else of it is drawn. */
export function AskedField({ field }: { field: FormField }) {
  const text = useFormState().textOf(field);
  const { view, problem } = useFormPlace(field.key, text);
  const { confirm, change } = useDoubtAnswers(field, text);
  if (!problem) return null;
  return (
    <View ref={view}>
      <FieldLabel text={field.label} />
      <Text accessibilityRole="alert" aria-live="assertive" style={fieldStyles.fieldError}>
        {problem.message}
      </Text>
      <DoubtAnswers name={field.label} onChange={change} onConfirm={confirm} problem={problem} text={text} />
    </View>
  );
}
