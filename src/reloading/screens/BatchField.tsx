import { memo } from 'react';
import { Keyboard, View } from 'react-native';
import { useStore } from 'zustand';
import { Field } from '../../ui/Field';
import { useFormState } from '../../ui/form/Form';
import { useFormPlace } from '../../ui/form/use-form-place';
import { pageStyles } from '../../ui/styles/page';
import { useEvent } from '../../ui/use-event';
import { inputProblem, inputText } from '../editor/batch-editor';
import { type BatchInput, valueKeys } from '../editor/inputs';
import { useEditedBatch, useIsLocked } from './BatchForm';

interface BatchFieldProps {
  input: BatchInput;
  placeholder?: string;
}

// The phone's decimal pad has no minus key, and a shoulder may be bumped either way.
const KEYBOARDS = { decimal: 'numeric', digits: 'number-pad' } as const;

/** One input of a batch, which follows its own text only: a page of rounds has a hundred of them. */
export const BatchField = memo(function BatchField({ input, placeholder }: BatchFieldProps) {
  const { key, label, fullName, keyboard, multiline } = input;
  const { editor, header } = useEditedBatch();
  const { guide } = useFormState();
  const { view, control } = useFormPlace(key);
  const enter = useEvent((typed: string) => editor.type(input, typed));
  /** From value to value, as they are read off the bench: references are the exception. */
  const goOn = useEvent(() => {
    const keys = [...header.map((other) => other.key), ...valueKeys(editor.getState().batch)];
    if (!keys.includes(key) || !guide.goOn(key, keys)) Keyboard.dismiss();
  });
  return (
    <View ref={view}>
      <Field
        accessibilityLabel={fullName}
        error={useStore(editor, (state) => inputProblem(state, input))}
        keyboardType={keyboard && KEYBOARDS[keyboard]}
        label={label}
        multiline={multiline}
        onChangeText={enter}
        onNext={multiline ? undefined : goOn}
        placeholder={placeholder}
        readOnly={useIsLocked()}
        ref={control}
        testID={`reload-${key}`}
        value={useStore(editor, (state) => inputText(state, input))}
      />
    </View>
  );
});

interface BatchFieldsProps {
  inputs: readonly BatchInput[];
  placeholder?: string;
}

/** Two to a line where they fit; a longer text gets the whole width. */
export const BatchFields = ({ inputs, placeholder }: BatchFieldsProps) => (
  <View style={pageStyles.twoCol}>
    {inputs.map((input) => (
      <View key={input.key} style={[pageStyles.col, input.multiline && { flexBasis: '100%' }]}>
        <BatchField input={input} placeholder={placeholder} />
      </View>
    ))}
  </View>
);
