import { Text } from 'react-native';
import { Pressable } from '../../ui/Pressable';
import { recordStyles } from './styles';

const tones = {
  primary: {
    rest: recordStyles.choicePrimary,
    pressed: recordStyles.choicePrimaryPressed,
    isQuiet: false,
  },
  secondary: {
    rest: recordStyles.choiceSecondary,
    pressed: recordStyles.choiceSecondaryPressed,
    isQuiet: false,
  },
  quiet: { rest: recordStyles.choiceQuiet, pressed: recordStyles.choiceQuietPressed, isQuiet: true },
};

interface ChoiceButtonProps {
  label: string;
  /** What pressing it leads to. */
  hint?: string;
  onPress: () => void;
  tone?: keyof typeof tones;
}

/** A large choice that explains itself. */
export function ChoiceButton({ label, hint, onPress, tone = 'primary' }: ChoiceButtonProps) {
  const { rest, pressed: whilePressed, isQuiet } = tones[tone];
  return (
    <Pressable
      accessibilityHint={hint}
      accessibilityLabel={label}
      accessibilityRole="button"
      onPress={onPress}
      style={({ pressed }) => [recordStyles.choice, rest, pressed && whilePressed]}
    >
      <Text style={[recordStyles.choiceLabel, isQuiet && recordStyles.choiceLabelQuiet]}>{label}</Text>
      {hint && <Text style={[recordStyles.choiceHint, isQuiet && recordStyles.choiceHintQuiet]}>{hint}</Text>}
    </Pressable>
  );
}
