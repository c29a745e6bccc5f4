/*
 * Shows a caption above a row of chips and hands back the pressed option as the stored code, not
 * as the words on the chip. It holds no choice itself, so the caller must pass the new value in
 * again. Options serve as keys too and must differ.
 */
import { Text, View } from 'react-native';
import { LdChip } from '../../../ui/strong/LdChip';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { spaced } from '../../model/values/words';

interface ChoicesProps<Value extends string> {
  caption: string;
  options: readonly Value[];
  value: Value;
  onChoose: (value: Value) => void;
  disabled: boolean;
}

/** One of several stored codes, in words. */
export const Choices = <Value extends string>({
  caption,
  options,
  value,
  onChoose,
  disabled,
}: ChoicesProps<Value>) => (
  <>
    <Text style={common.accent}>{caption}</Text>
    <View style={common.row}>
      {options.map((option) => (
        <LdChip
          disabled={disabled}
          key={option}
          label={spaced(option).toUpperCase()}
          onPress={() => onChoose(option)}
          selected={option === value}
        />
      ))}
    </View>
  </>
);
