import { type StyleProp, Text, type TextStyle } from 'react-native';
import { Pressable } from '../../ui/Pressable';
import { cardStyles } from '../../ui/styles/card';
import { solutionTabStyles as styles } from './styles';

export interface CautionLineProps {
  text: string;
  /** Tells more of it, and what can be done; missing where that is done already. */
  onPress?: () => void;
  /** What a press does. */
  action?: string;
  /** For a dark card. */
  onStrong?: boolean;
  /** On a dark card, for what nobody has to do anything about now. */
  isQuiet?: boolean;
  /** Of the warnings that it stands among, where they have a look of their own. */
  style?: StyleProp<TextStyle>;
}

/** What the shooter must know of the rifle and load in use, where both are named. */
export const CautionLine = ({
  text,
  onPress,
  action = 'CHECK',
  onStrong = false,
  isQuiet = false,
  style = onStrong ? cardStyles.warning : styles.cardNotice,
}: CautionLineProps) => {
  const look = isQuiet ? styles.quietCaution : style;
  if (!onPress) {
    return (
      <Text aria-live="polite" style={look}>
        {text}
      </Text>
    );
  }
  return (
    <Pressable accessibilityRole="button" onPress={onPress}>
      <Text aria-live="polite" style={look}>
        {text} <Text style={styles.cautionAction}>{`${action}\u00a0›`}</Text>
      </Text>
    </Pressable>
  );
};
