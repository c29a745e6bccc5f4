import { Text, View } from 'react-native';
import { Field, KEYBOARDS } from '../../../ui/Field';
import { useFormState } from '../../../ui/form/Form';
import { useFormPlace } from '../../../ui/form/use-form-place';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import type { EditorField } from '../../run-editor/fields';
import { parseVelocityList, velocityStatistics } from '../../run-editor/velocities';
import { useRunContent, useRunEditor } from './run-context';

/** Takes what a chronograph shows, one after the other: the number keys have no blank, so "next" begins a line. */
export function VelocityInput({ field }: { field: EditorField }) {
  const { edit } = useRunEditor();
  const { readOnly } = useFormState();
  const text = useRunContent(field.shown);
  const trouble = useRunContent(field.trouble);
  const { view, control } = useFormPlace(field.key, text);
  return (
    <View ref={view} style={{ gap: 8 }}>
      <Field
        accessibilityLabel={field.fullName}
        error={trouble}
        isNumber={false}
        keyboardType={KEYBOARDS.decimal}
        label={field.label}
        multiline
        note={field.note?.(text)}
        onChangeText={(typed) => edit(field.edit(typed))}
        onNext={() => edit(field.edit(`${text.trimEnd()}\n`))}
        onStrong
        readOnly={readOnly}
        ref={control}
        value={text}
      />
      <Text aria-live="polite" style={common.accent}>
        {`Parsed ${velocityStatistics(parseVelocityList(text))}`}
      </Text>
    </View>
  );
}
