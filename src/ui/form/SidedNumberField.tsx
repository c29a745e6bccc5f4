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
}

/** Whoever corrects a number means the same thing with it. */
const CORRECTED = 3;

/** A number field for the size of something; which side it is on is chosen beneath, and stays until another one is named. */
export function SidedNumberField({ sides, value, onChangeValue, onFocus, ...field }: SidedNumberFieldProps) {
  // While a number is typed, its beginning may read as another side: "15 d" of "15 deg".
  const [chosen, setChosen] = useState(sidedText(sidedTextOf(value ?? 0)).sign);
  const [isTyping, setIsTyping] = useState(false);
  const sign = value ? sidedText(sidedTextOf(value)).sign : chosen;
  /** For which number the side was said. */
  const [saidFor, setSaidFor] = useState(value ?? 0);
  const isLeftOver = !!value && value < 0 && saidFor < 0 && Math.abs(value - saidFor) > CORRECTED;

  function read(typed: string): number | null {
    const named = sidedText(withNamedSide(typed, sides));
    const size = readTypedNumber(inUnit(named.size, field.suffix));
    return size && (named.sign || (isTyping ? chosen : sign)) === '-' ? -size : size;
  }

  return (
    <View>
      <NumberField
        {...field}
        display={Math.abs}
        doubt={(stored) => field.doubt?.(stored) ?? (isLeftOver ? leftOverDoubt(stored, sides) : undefined)}
        onBlur={() => {
          setChosen(value === 0 ? '' : sign);
          setIsTyping(false);
        }}
        onChangeValue={(number, typed) => {
          if (sidedText(withNamedSide(typed, sides)).sign) setSaidFor(number ?? 0);
          onChangeValue(number, typed);
        }}
        onFocus={() => {
          setChosen(sign);
          setIsTyping(true);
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
          setSaidFor(side === '-' ? -Math.abs(value ?? 0) : 0);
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
