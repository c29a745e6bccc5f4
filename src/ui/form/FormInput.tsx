import { memo, type Ref, useSyncExternalStore } from 'react';
import { Keyboard, StyleSheet, View } from 'react-native';
import { afterPress } from '../after-press';
import { Button, buttonStyles } from '../Button';
import { Field, type Focusable, KEYBOARDS } from '../Field';
import { useEvent } from '../use-event';
import { ChoiceGroup } from './ChoiceGroup';
import { useFormState } from './Form';
import type { FieldProblem, FormField } from './fields';
import { asItCounts } from './typed-number';
import { useFormPlace } from './use-form-place';

/** One field of the form around it, drawn as its table describes it. */
export const FormInput = memo(function FormInput({ field }: { field: FormField }) {
  const form = useFormState();
  const { guide, marked } = form;
  const { key } = field;
  const text = useSyncExternalStore(form.subscribe, () => form.textOf(field));
  const message = useSyncExternalStore(form.subscribe, () => form.problemOf?.(field));
  const { view, control, problem } = useFormPlace(key, text);

  const enter = useEvent((typed: string) => form.enter(field, typed));
  const lookAhead = useEvent(() => {
    if (form.nextOpensParts) guide.lookAhead(key, form.order());
  });
  const leave = useEvent(() => form.leave(field));
  const confirm = useEvent(() => guide.confirm(key, text));
  const change = useEvent((meant: string) => {
    // The same text may stay, with another unit beside it.
    guide.forget(key);
    form.enter(field, meant);
  });
  const goOn = useEvent(() => {
    const keys = form.order();
    if (!keys.includes(key) || !guide.goOn(key, keys, form.nextOpensParts)) Keyboard.dismiss();
  });
  return (
    <View ref={view}>
      <DrawnField
        control={control}
        field={form.seen?.(field) ?? field}
        marked={field.required || marked?.has(key) || false}
        message={message}
        onChange={change}
        onConfirm={confirm}
        onEnter={enter}
        onFocus={lookAhead}
        onLeave={leave}
        onNext={goOn}
        onStrong={form.onStrong}
        placeholder={field.placeholder ?? form.placeholder}
        problem={problem}
        readOnly={form.readOnly ?? false}
        testID={`${form.name}-${key}`}
        text={text}
      />
    </View>
  );
});

interface DrawnFieldProps {
  field: FormField;
  text: string;
  /** What is wrong with the text for as long as it stands there. */
  message: string | undefined;
  problem: FieldProblem | undefined;
  marked: boolean;
  placeholder: string | undefined;
  readOnly: boolean;
  onStrong: boolean | undefined;
  testID: string;
  control: Ref<Focusable>;
  onFocus: () => void;
  onEnter: (text: string) => void;
  onLeave: () => void;
  onNext: () => void;
  onConfirm: () => void;
  /** Answers a doubt with what was meant. */
  onChange: (meant: string) => void;
}

/** Drawn again only for its own text: a key typed into one field leaves the others alone. */
const DrawnField = memo(function DrawnField(props: DrawnFieldProps) {
  const { field, text, message, problem, marked, readOnly, testID, control } = props;
  const { onFocus, onEnter, onLeave, onNext, onConfirm, onChange, onStrong, placeholder } = props;
  const { label, fullName = label, hint, suffix, keyboard, inCapitals, multiline, required, options } = field;
  if (options) {
    return (
      <ChoiceGroup
        error={message ?? problem?.message}
        label={label}
        onChange={onEnter}
        onStrong={onStrong}
        options={options}
        readOnly={readOnly}
        testID={testID}
        value={text}
      />
    );
  }
  return (
    <>
      <Field
        accessibilityLabel={required ? `${fullName}, required` : fullName}
        error={message ?? problem?.message}
        hint={hint}
        inCapitals={inCapitals}
        keyboardType={keyboard && KEYBOARDS[keyboard]}
        label={label}
        marked={marked}
        multiline={multiline}
        note={field.note?.(text)}
        onBlur={() => afterPress(onLeave)}
        onChangeText={onEnter}
        onFocus={onFocus}
        onNext={multiline ? undefined : onNext}
        onStrong={onStrong}
        placeholder={placeholder}
        readOnly={readOnly}
        ref={control}
        suffix={suffix}
        testID={testID}
        value={text}
      />
      {(problem?.mayStand || problem?.instead) && !message && !readOnly && (
        <DoubtAnswers
          answer={problem.answer}
          instead={problem.instead}
          mayStand={problem.mayStand}
          name={fullName}
          onChange={onChange}
          onConfirm={onConfirm}
          onStrong={onStrong}
          text={asItCounts(text)}
        />
      )}
    </>
  );
});

interface DoubtAnswersProps
  extends Pick<DrawnFieldProps, 'text' | 'onStrong' | 'onConfirm' | 'onChange'>,
    Pick<FieldProblem, 'instead' | 'answer' | 'mayStand'> {
  name: string;
}

/** A button has no room for more. */
const LONGEST_NAMED = 12;

const DoubtAnswers = (props: DoubtAnswersProps) => {
  const { text, instead, answer, mayStand, name, onStrong, onConfirm, onChange } = props;
  return (
    <View style={[buttonStyles.buttonRow, styles.answers]}>
      {answer && (
        <Button
          label={answer.label}
          onPress={() => onChange(answer.enters)}
          onStrong={onStrong}
          style={styles.answer}
          variant="secondary"
        />
      )}
      {instead && (
        <Button
          accessibilityLabel={`Change ${name} to ${instead}`}
          label={instead.length > LONGEST_NAMED ? 'CHANGE IT' : `CHANGE TO ${instead}`}
          onPress={() => onChange(instead)}
          onStrong={onStrong}
          style={styles.answer}
          variant="secondary"
        />
      )}
      {mayStand && (
        <Button
          accessibilityLabel={`Keep ${text} as ${name}`}
          label={text.length > LONGEST_NAMED ? 'KEEP AS TYPED' : `KEEP ${text}`}
          onPress={onConfirm}
          style={styles.answer}
          variant="ghost"
        />
      )}
    </View>
  );
};

const styles = StyleSheet.create({
  answers: { marginTop: 8 },
  answer: { flexGrow: 1, maxWidth: '100%' },
});
