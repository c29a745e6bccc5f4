import { useState } from 'react';
import { View } from 'react-native';
import { afterPress } from './after-press';
import { Field, type FieldProps, KEYBOARDS } from './Field';
import { DoubtAnswers } from './form/DoubtAnswers';
import type { Doubt } from './form/fields';
import { notANumber, readingNote, readTypedNumber, withoutThousandsComma } from './form/typed-number';
import { inUnit, namingUnit, unitNote } from './form/typed-unit';
import { useEvent } from './use-event';

type Meant = Pick<Doubt, 'message' | 'instead'>;

interface NumberFieldProps
  extends Omit<FieldProps, 'value' | 'onChangeText' | 'multiline' | 'secureTextEntry'> {
  value: number | null;
  /** Each edit: the number in its stored unit, null while the text is none, and the text as typed. */
  onChangeValue: (value: number | null, typed: string) => void;
  /** From the stored unit to the shown one, rounded for the eye. */
  display?: (stored: number) => number;
  /** From the shown unit to the stored one. */
  store?: (shown: number) => number;
  read?: (typed: string) => number | null;
  /** A text that is no number, and stood there when the field was shown last. */
  typedBefore?: string | null;
  /** Why a value, in its stored unit, looks like a slip, and what was meant as it would stand here; told once the field is left. */
  doubt?: (stored: number) => Meant | undefined;
  /** What somebody meant who typed another measure; told in place of the general sentence. */
  otherMeasure?: (typed: string) => Meant | undefined;
  /** What is said of an empty field, once it is left. */
  missing?: string;
}

const unchanged = (value: number) => value;

/**
 * A field for a number. While it has the focus its text stays exactly as typed, so "29." or "-" can become a
 * number, until the value or its unit changes elsewhere. A text that is none stays afterwards too, marked, until it is mended
 * or the value changes.
 */
export function NumberField({
  value,
  onChangeValue,
  display = unchanged,
  store = unchanged,
  read: readNumber = readTypedNumber,
  typedBefore = null,
  doubt,
  otherMeasure,
  missing,
  keyboardType = KEYBOARDS.decimal,
  error,
  note,
  onFocus,
  onBlur,
  ...field
}: NumberFieldProps) {
  const { suffix } = field;
  const read = (text: string) => readNumber(inUnit(text, suffix));
  const noteOn = (text: string) => unitNote(text, suffix) ?? readingNote(inUnit(text, suffix), readNumber);
  const shown = value === null ? '' : numberText(display(value));
  const [typed, setTyped] = useState<string | null>(typedBefore);
  const [focused, setFocused] = useState(false);
  const [known, setKnown] = useState({ value, shown });
  if (!Object.is(value, known.value) || shown !== known.shown) {
    setKnown({ value, shown });
    const number = typed === null ? null : read(typed);
    // Another value, or another unit, came from elsewhere: the text would say something else than what counts.
    const isOvertaken =
      number === null
        ? !!typed?.trim() && value !== null && !Object.is(value, known.value)
        : !isNearly(store(number), value);
    if (focused ? isOvertaken : !Object.is(value, known.value)) setTyped(null);
  }

  const leave = useEvent(() => {
    setFocused(false);
    if (typed === null || typed.trim() === '' || read(typed) !== null) setTyped(null);
  });
  const unreadable = !focused && typed !== null;
  const other = unreadable ? otherMeasure?.(typed) : undefined;
  const fault = unreadable
    ? (other?.message ?? noteOn(typed) ?? namingUnit(notANumber(field.label), typed, suffix))
    : undefined;
  const instead = other ? other.instead : fault && withoutThousandsComma(inUnit(typed ?? '', suffix));
  const doubted = focused || value === null ? undefined : doubt?.(value);
  const problem = fault ?? error ?? (focused || value !== null ? doubted?.message : missing);
  function enter(text: string) {
    const number = read(text);
    onChangeValue(number === null ? null : store(number), text);
  }
  return (
    <View>
      <Field
        {...field}
        error={problem}
        keyboardType={keyboardType}
        note={noteOn(typed ?? '') ?? note}
        onBlur={() => {
          afterPress(leave);
          onBlur?.();
        }}
        onChangeText={(text) => {
          setTyped(text);
          enter(text);
        }}
        onFocus={() => {
          setFocused(true);
          setTyped(typed ?? shown);
          onFocus?.();
        }}
        value={typed ?? shown}
      />
      {fault && instead && (
        <DoubtAnswers
          name={field.label}
          onChange={(meant) => {
            setTyped(null);
            enter(meant);
          }}
          onConfirm={() => {}}
          problem={{ key: field.label, message: fault, instead }}
          text={typed ?? ''}
        />
      )}
      {doubted && problem === doubted.message && (
        <DoubtAnswers
          name={field.label}
          onChange={enter}
          onConfirm={() => {}}
          problem={{ key: field.label, ...doubted }}
          text={shown}
        />
      )}
    </View>
  );
}

const isNearly = (a: number, b: number | null): boolean =>
  b !== null && Math.abs(a - b) <= 1e-9 * Math.max(1, Math.abs(a));

/** Plain digits without an exponent, free of binary leftovers such as 0.30000000000000004. */
function numberText(value: number): string {
  return value.toFixed(10).replace(/\.?0+$/, '');
}
