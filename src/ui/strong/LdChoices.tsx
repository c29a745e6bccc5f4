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
}

/** One of several, side by side. */
export const LdChoices = <Value extends string | number>({
  caption,
  options,
  value,
  labelOf = (option) => inWords(String(option)),
  onChoose,
  disabled,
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
    </View>
  </>
);
