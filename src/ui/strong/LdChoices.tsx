import { type ReactNode, useState } from 'react';
import { Text, View } from 'react-native';
import { inWords } from '../../shared/words';
import { LdChip } from './LdChip';
import { loadDevelopmentCommonStyles as common } from './styles';

interface LdChoicesProps<Value extends string | number> {
  caption?: string;
  options: readonly Value[];
  value: Value;
  /** Unless told otherwise, a stored code's own words. */
  labelOf?: (option: Value) => string;
  onChoose: (value: Value) => void;
  disabled: boolean;
  /** What else can be pressed there. */
  children?: ReactNode;
}

/** One of several, side by side. */
export const LdChoices = <Value extends string | number>({
  caption,
  options,
  value,
  labelOf = (option) => inWords(String(option)),
  onChoose,
  disabled,
  children,
}: LdChoicesProps<Value>) => (
  <>
    {caption && <Text style={common.accent}>{caption}</Text>}
    <View style={common.row}>
      {options.map((option) => (
        <LdChip
          disabled={disabled}
          key={option}
          label={labelOf(option)}
          onPress={() => onChoose(option)}
          selected={option === value}
        />
      ))}
      {children}
    </View>
  </>
);

/** As many as need no room to be made for them. */
const FEW = 3;

/** One of what may be many: once it is chosen, the others leave their room to the page. */
export function LdOneOfMany({ options, value, onChoose, ...choices }: LdChoicesProps<string>) {
  const [isChoosing, setIsChoosing] = useState(false);
  const isFolded = !isChoosing && options.length > FEW && options.includes(value);
  return (
    <LdChoices
      {...choices}
      onChoose={(option) => {
        if (!isFolded) onChoose(option);
        setIsChoosing(isFolded);
      }}
      options={isFolded ? [value] : options}
      value={value}
    >
      {isFolded && (
        <LdChip
          disabled={choices.disabled}
          label={`OTHERS · ${options.length - 1}`}
          onPress={() => setIsChoosing(true)}
          selected={false}
        />
      )}
    </LdChoices>
  );
}
