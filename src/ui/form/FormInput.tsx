import { memo, type Ref } from 'react';
import { Keyboard, View } from 'react-native';
import { Field, type Focusable } from '../Field';
import { useEvent } from '../use-event';
import { ChoiceGroup } from './ChoiceGroup';
import { useFormState } from './Form';
import { type FormField, fieldProblem, fieldsIn, typedIn } from './fields';
import { useFormPlace } from './use-form-place';

/** One field of the form around it, drawn as its table describes it. */
export function FormInput({ field }: { field: FormField }) {
  const form = useFormState();
  const { guide, marked, readOnly = false } = form;
  const { key } = field;
  const text = typedIn(form.texts, key);
  const { view, control, problem } = useFormPlace(key);

  const enter = useEvent((typed: string) => form.onEnter(key, typed));
  const leave = useEvent(() => guide.tell(key, text.trim() ? fieldProblem(field, text) : undefined));
  const goOn = useEvent(() => {
    const typed = fieldsIn(form.lines).filter(({ options }) => !options);
    const keys = typed.map((other) => other.key);
    if (!guide.goOn(key, keys)) Keyboard.dismiss();
  });
  return (
    <View ref={view}>
      <DrawnField
        control={control}
        field={field}
        marked={field.required || marked?.has(key) || false}
        onEnter={enter}
        onLeave={leave}
        onNext={goOn}
        problem={problem}
        readOnly={readOnly}
        testID={`${form.name}-${key}`}
        text={text}
      />
    </View>
  );
}

interface DrawnFieldProps {
  field: FormField;
  text: string;
  problem: string | undefined;
  marked: boolean;
  readOnly: boolean;
  testID: string;
  control: Ref<Focusable>;
  onEnter: (text: string) => void;
  onLeave: () => void;
  onNext: () => void;
}

// The phone's decimal pad has no minus key, and it freezes in places where people shoot.
const KEYBOARDS = { decimal: 'numeric', digits: 'number-pad' } as const;

/** Drawn again only for its own text: a key typed into one field leaves the others alone. */
const DrawnField = memo(function DrawnField(props: DrawnFieldProps) {
  const { field, text, problem, marked, readOnly, testID, control, onEnter, onLeave, onNext } = props;
  const { label, hint, placeholder, suffix, keyboard, multiline, required, options, note } = field;
  if (options) {
    return (
      <ChoiceGroup
        label={label}
        onChange={onEnter}
        options={options}
        readOnly={readOnly}
        testID={testID}
        value={text}
      />
    );
  }
  return (
    <Field
      accessibilityLabel={required ? `${label}, required` : label}
      error={problem}
      hint={hint}
      keyboardType={keyboard && KEYBOARDS[keyboard]}
      label={label}
      marked={marked}
      multiline={multiline}
      note={note?.(text)}
      onBlur={onLeave}
      onChangeText={onEnter}
      onNext={multiline ? undefined : onNext}
      placeholder={placeholder}
      readOnly={readOnly}
      ref={control}
      suffix={suffix}
      testID={testID}
      value={text}
    />
  );
});
