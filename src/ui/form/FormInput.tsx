/*
 * Joins one field of a form's table to the `FormState` around it. `ShownInput` reads text and
 * message through the form's subscription, adds what the guide and the doubts have to say, and
 * hands it all to `DrawnField`, which draws either choices or a text field. What is entered goes
 * back through `enter` to `form.enter`, and a text field that loses focus reports to `form.leave`
 * once the press is over. A field that is only answered stays away until it has a text or the
 * guide wants it.
 */
import { memo, type Ref, useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { Keyboard, type StyleProp, View, type ViewStyle } from 'react-native';
import { useStore } from 'zustand';
import { afterPress } from '../after-press';
import { ChoiceRow } from '../ChoiceRow';
import { Field, type FieldProps, type Focusable, KEYBOARDS } from '../Field';
import { useEvent } from '../use-event';
import { ChoiceGroup } from './ChoiceGroup';
import { CountedLine } from './CountedLine';
import { DoubtAnswers, useDoubtAnswers } from './DoubtAnswers';
import { useFormState } from './Form';
import { type FieldProblem, type FormField, isAboutOther, type KeptAnswer } from './fields';
import { SideChoice } from './SideChoice';
import { sidedText, withNamedSide } from './sides';
import { unitNote } from './typed-unit';
import { UsualValues } from './UsualValues';
import { useFormPlace } from './use-form-place';
import { useSidedTyping } from './use-sided-typing';
import { useToldBeside } from './use-told-beside';

interface FormInputProps extends Pick<FieldProps, 'hintBeside'> {
  field: FormField;
  /** Its place among others. */
  style?: StyleProp<ViewStyle>;
}

/** One field of the form around it, drawn as its table describes it. */
export function FormInput(props: FormInputProps) {
  return props.field.isOnlyAnswered ? <AnsweredInput {...props} /> : <ShownInput {...props} />;
}

/**
 * Holds back a field until it is filled or wanted. Once shown, it stays for as long as this
 * component is mounted, because nothing sets `isShown` back to false.
 */
function AnsweredInput(props: FormInputProps) {
  const { field } = props;
  const form = useFormState();
  // The snapshot is a boolean, so typing "1" and then "12" changes nothing here; only going from
  // empty to filled or back does.
  const isFilled = useSyncExternalStore(form.subscribe, () => form.textOf(field) !== '');
  const isWanted = useStore(form.guide, ({ wanted }) => wanted === field.key);
  // Whoever empties it to type something else goes on typing there.
  const [isShown, setIsShown] = useState(isFilled);
  // This sets state while drawing, which React answers by drawing this component again at once.
  // Without `!isShown` it would do so without end.
  if ((isFilled || isWanted) && !isShown) setIsShown(true);
  return isShown && <ShownInput {...props} />;
}

/**
 * `memo` compares the three props by identity. Changes in the form don't come that way but through
 * the context and the subscriptions below.
 */
const ShownInput = memo(function ShownInput({ field, hintBeside, style }: FormInputProps) {
  const form = useFormState();
  const { guide, marked } = form;
  const { key } = field;
  const text = useSyncExternalStore(form.subscribe, () => form.textOf(field));
  const message = useSyncExternalStore(form.subscribe, () => form.problemOf?.(field));
  const isNote = field.multiline || field.isNote;
  const { toldOf, setIsTyping } = useToldBeside(text, isNote);
  const countedAt = () => toldOf(() => form.countedAt?.(field));
  // Another field may say something else since.
  useSyncExternalStore(form.subscribe, () => countedAt()?.message);
  // The subscription above compares the message alone, since a snapshot that is a new object at
  // each reading would have React draw again and again. The whole object is therefore read here.
  const counted = countedAt();
  const { view, control, problem } = useFormPlace(key, text);

  // A key changes nothing around it until the field is left; a choice, an accepted offer or the catalogue does at once.
  const typed = useRef(text);
  // A typed text is noted in `typed` before the form gets it, so the effect below finds both equal
  // and reviews nothing. A choice isn't noted, so the same effect takes it for a change and has
  // the form reviewed.
  const enter = useEvent((entered: string) => {
    if (!field.options) {
      typed.current = entered;
      guide.beginTyping(key);
      setIsTyping(true);
    }
    form.enter(field, entered);
  });
  const review = useEvent(() => form.review());
  // With "12" in the field, typing a 3 makes both "123" and nothing happens; an accepted offer of
  // "130" differs from the noted "12" and is reviewed after the press. The first drawing reviews
  // nothing, as the ref starts with that very text.
  useEffect(() => {
    if (text !== typed.current) afterPress(review);
    typed.current = text;
  }, [text, review]);
  const lookAhead = useEvent(() => {
    if (form.nextOpensParts) guide.lookAhead(key, form.order());
  });
  const leave = useEvent(() => {
    setIsTyping(false);
    form.leave(field);
  });
  const { confirm, change, say } = useDoubtAnswers(field, text);
  // Usual values are offered only while the field is empty. They may depend on other fields, which
  // are asked for by key; the empty label and `String` merely complete the field object that
  // `textOf` takes.
  const usual =
    text === '' ? field.usual?.((other) => form.textOf({ key: other, label: '', read: String })) : undefined;
  const goOn = useEvent(() => {
    const keys = form.order();
    // The order is asked for at the press, because it can change with the texts. The keyboard goes
    // when this field isn't in that order or the guide has nowhere to go on to.
    if (!keys.includes(key) || !guide.goOn(key, keys, form.nextOpensParts)) Keyboard.dismiss();
  });
  // A problem takes the place of the counted line, and a read-only form shows neither that line
  // nor the usual values.
  return (
    <View ref={view} style={style}>
      <DrawnField
        control={control}
        field={form.seen?.(field) ?? field}
        hintBeside={hintBeside}
        marked={field.required || marked?.has(key) || false}
        message={message}
        onChange={change}
        onConfirm={confirm}
        onEnter={enter}
        onFocus={lookAhead}
        onLeave={leave}
        onNext={goOn}
        onSay={say}
        onStrong={form.onStrong}
        placeholder={field.placeholder ?? form.placeholder}
        problem={problem}
        readOnly={form.readOnly ?? false}
        testID={`${form.name}-${key}`}
        text={text}
      />
      {usual && !form.readOnly && (
        <UsualValues name={field.fullName ?? field.label} onChoose={change} values={usual} />
      )}
      {counted && !problem && !form.readOnly && (
        // Beneath a name, it is gone with the press on a button.
        <CountedLine counted={counted} onSay={isNote ? say : undefined} onStrong={form.onStrong} />
      )}
    </View>
  );
});

interface DrawnFieldProps extends Pick<FieldProps, 'hintBeside'> {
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
  onSay: (answer: KeptAnswer) => void;
}

/** Drawn again only for its own text: a key typed into one field leaves the others alone. */
const DrawnField = memo(function DrawnField(props: DrawnFieldProps) {
  const { field, text, message, problem, marked, readOnly, testID, control } = props;
  const { onFocus, onEnter, onLeave, onNext, onConfirm, onChange, onSay, onStrong, placeholder } = props;
  const {
    label,
    fullName = label,
    hint,
    suffix,
    keyboard,
    inCapitals,
    multiline,
    required,
    options,
    sides,
  } = field;
  // Called for fields without sides too, as a hook can't depend on a condition; its result is used
  // only where there are `sides`.
  const sided = useSidedTyping(text, onEnter);
  // A message that stands with the text leaves no doubt to answer, unless the problem offers
  // readings to choose from.
  const answers = problem && (!message || problem.readings) && !readOnly && (
    <DoubtAnswers
      name={fullName}
      onChange={onChange}
      onConfirm={onConfirm}
      onSay={onSay}
      onStrong={onStrong}
      problem={problem}
      sides={sides}
      text={sides ? withNamedSide(text, sides) : text}
    />
  );
  // A problem that is about another field isn't shown as this one's error, though its answers are
  // still drawn beneath. A message comes before either.
  const isAsked = problem !== undefined && isAboutOther(problem);
  const error = message ?? (isAsked ? undefined : problem?.message);
  if (options) {
    // A choice goes straight to `onEnter`, without the focus, leaving and going on that a text
    // field has.
    const choice = { error, label, onChange: onEnter, value: text };
    return (
      <>
        {field.inRow ? (
          <ChoiceRow {...choice} choices={options} />
        ) : (
          <ChoiceGroup
            {...choice}
            onStrong={onStrong}
            options={options}
            readOnly={readOnly}
            testID={testID}
          />
        )}
        {answers}
      </>
    );
  }
  // The note and the unit are worked out from the size alone, without the side named in the text.
  // For a field without sides that is the whole text.
  const withoutSide = sides ? sidedText(withNamedSide(text, sides)).size : text;
  return (
    <>
      <Field
        accessibilityLabel={required ? `${fullName}, required` : fullName}
        error={error}
        hint={hint}
        hintBeside={props.hintBeside}
        inCapitals={inCapitals}
        keyboardType={keyboard && KEYBOARDS[keyboard]}
        label={label}
        marked={marked}
        multiline={multiline}
        note={field.note?.(withoutSide)}
        onBlur={() => afterPress(onLeave)}
        onChangeText={sides ? sided.type : onEnter}
        onFocus={onFocus}
        onNext={multiline ? undefined : onNext}
        onStrong={onStrong}
        placeholder={placeholder}
        readOnly={readOnly}
        ref={control}
        // Beside "24 in" it would contradict that.
        suffix={unitNote(withoutSide, suffix, field) ? undefined : suffix}
        testID={testID}
        value={sides ? sided.shown : text}
      />
      {sides && (
        <SideChoice
          name={fullName}
          onEnter={sided.press}
          onStrong={onStrong}
          readOnly={readOnly}
          sides={sides}
          text={text}
        />
      )}
      {answers}
    </>
  );
});
