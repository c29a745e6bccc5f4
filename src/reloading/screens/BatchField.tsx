import { memo } from 'react';
import { Keyboard, View } from 'react-native';
import { useStore } from 'zustand';
import { Field } from '../../ui/Field';
import { useFormState } from '../../ui/form/Form';
import { readingNote } from '../../ui/form/typed-number';
import { useFormPlace } from '../../ui/form/use-form-place';
import { pageStyles } from '../../ui/styles/page';
import { useEvent } from '../../ui/use-event';
import { inputProblem, inputText } from '../editor/batch-editor';
import { type BatchInput, valueKeys } from '../editor/inputs';
import { useEditedBatch, useIsLocked } from './BatchForm';

// The phone's decimal pad has no minus key, and a shoulder may be bumped either way.
const KEYBOARDS = { decimal: 'numeric', digits: 'number-pad' } as const;

/** One input of a batch, which follows its own text only: a page of rounds has a hundred of them. */
export const BatchField = memo(function BatchField({ input }: { input: BatchInput }) {
  const { key, label, fullName, keyboard, inCapitals, multiline } = input;
  const { editor, header, placeholder } = useEditedBatch();
  const { guide } = useFormState();
  const { view, control } = useFormPlace(key);
  const text = useStore(editor, (state) => inputText(state, input));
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
        inCapitals={inCapitals}
        keyboardType={keyboard && KEYBOARDS[keyboard]}
        label={label}
        multiline={multiline}
        note={keyboard && readingNote(text)}
        onChangeText={enter}
        onNext={multiline ? undefined : goOn}
        placeholder={input.placeholder ?? placeholder}
        readOnly={useIsLocked()}
        ref={control}
        testID={`reload-${key}`}
        value={text}
      />
    </View>
  );
});

/** Two to a line where they fit; a longer text gets the whole width. */
export const BatchFields = ({ inputs }: { inputs: readonly BatchInput[] }) => (
  <View style={pageStyles.twoCol}>
    {inputs.map((input) => (
      <View key={input.key} style={[pageStyles.col, input.multiline && { flexBasis: '100%' }]}>
        <BatchField input={input} />
      </View>
    ))}
  </View>
);
