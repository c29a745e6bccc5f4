import { type ComponentProps, useState } from 'react';
import { View } from 'react-native';
import { NumberField } from '../NumberField';
import { SideChoice } from './SideChoice';
import { type Sides, sidedText, sidedTextOf, withNamedSide } from './sides';
import { readTypedNumber } from './typed-number';
import { inUnit } from './typed-unit';

interface SidedNumberFieldProps
  extends Omit<ComponentProps<typeof NumberField>, 'display' | 'store' | 'read'> {
  sides: Sides;
  /** Whether the side was pressed last, and not typed with its number. */
  isSidePressed: boolean;
  onSidePressed: (isPressed: boolean) => void;
}

/** Whoever corrects a number means the same thing with it. */
const CORRECTED = 3;

/**
 * A number field for the size of something; which side it is on is chosen beneath, and stays until another one is named. Whoever
 * types signs sees them, and a number without one is on the first side.
 */
export function SidedNumberField({
  sides,
  value,
  onChangeValue,
  onFocus,
  isSidePressed,
  onSidePressed,
  ...field
}: SidedNumberFieldProps) {
  // While a number is typed, its beginning may read as another side: "15 d" of "15 deg".
  const [chosen, setChosen] = useState(sidedText(sidedTextOf(value ?? 0)).sign);
  const [isTyping, setIsTyping] = useState(false);
  const [isSideTyped, setIsSideTyped] = useState(false);
  const sign = value ? sidedText(sidedTextOf(value)).sign : chosen;
  const named = (text: string) => sidedText(withNamedSide(text, sides));
  /** For which number the side was pressed. */
  const [pressedFor, setPressedFor] = useState(value ?? 0);
  const isLeftOver =
    isSidePressed && !!value && value < 0 && pressedFor < 0 && Math.abs(value - pressedFor) > CORRECTED;

  function read(text: string): number | null {
    const { sign: side, size: written } = named(text);
    const size = readTypedNumber(inUnit(written, field.suffix));
    const kept = isTyping ? chosen : sign;
    return size && (side || (isSidePressed && kept)) === '-' ? -size : size;
  }

  return (
    <View>
      <NumberField
        {...field}
        display={isSidePressed ? Math.abs : undefined}
        doubt={(stored) => field.doubt?.(stored) ?? (isLeftOver ? leftOverDoubt(stored, sides) : undefined)}
        onBlur={() => {
          setChosen(value === 0 ? '' : sign);
          setIsTyping(false);
          if (isSideTyped) onSidePressed(false);
        }}
        onChangeValue={(number, text) => {
          setIsSideTyped(named(text).sign !== '');
          onChangeValue(number, text);
        }}
        onFocus={() => {
          setChosen(sign);
          setIsTyping(true);
          setIsSideTyped(false);
          onFocus?.();
        }}
        read={read}
        value={value}
      />
      <SideChoice
        name={field.label}
        onEnter={(text) => {
          const { sign: side } = sidedText(text);
          setChosen(side);
          setIsSideTyped(false);
          onSidePressed(true);
          setPressedFor(side === '-' ? -Math.abs(value ?? 0) : 0);
          if (value) onChangeValue(side === '-' ? -Math.abs(value) : Math.abs(value), text);
        }}
        sides={sides}
        text={sign + Math.abs(value ?? 0)}
      />
    </View>
  );
}

/** Another target may lie above: the side of the last one says nothing of it. */
const leftOverDoubt = (value: number, [positive, negative]: Sides) => ({
  message: `${negative} is still chosen from before. If that is right, press ${negative}.`,
  instead: `${Math.abs(value)} ${positive}`,
});
