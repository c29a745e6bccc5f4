import { Pressable, Text } from 'react-native';
import { cardStyles } from '../../ui/styles/card';
import { solutionTabStyles as styles } from './styles';

interface CautionLineProps {
  text: string;
  /** Tells more of it, and what can be done. */
  onPress: () => void;
  /** For a dark card. */
  onStrong: boolean;
}

/** What the shooter must know of the rifle and load in use, where both are named. */
export const CautionLine = ({ text, onPress, onStrong }: CautionLineProps) => (
  <Pressable accessibilityRole="button" onPress={onPress}>
    <Text aria-live="polite" style={onStrong ? cardStyles.warning : styles.cardNotice}>
      {text} <Text style={styles.cautionAction}>{'CHECK\u00a0›'}</Text>
    </Text>
  </Pressable>
);
