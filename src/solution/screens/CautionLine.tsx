import { Text } from 'react-native';
import { Pressable } from '../../ui/Pressable';
import { cardStyles } from '../../ui/styles/card';
import { solutionTabStyles as styles } from './styles';

interface CautionLineProps {
  text: string;
  /** Tells more of it, and what can be done. */
  onPress: () => void;
  /** For a dark card. */
  onStrong: boolean;
  /** On a dark card, for what nobody has to do anything about now. */
  isQuiet?: boolean;
}

/** What the shooter must know of the rifle and load in use, where both are named. */
export const CautionLine = ({ text, onPress, onStrong, isQuiet = false }: CautionLineProps) => {
  const loud = onStrong ? cardStyles.warning : styles.cardNotice;
  return (
    <Pressable accessibilityRole="button" onPress={onPress}>
      <Text aria-live="polite" style={isQuiet ? styles.quietCaution : loud}>
        {text} <Text style={styles.cautionAction}>{'CHECK\u00a0›'}</Text>
      </Text>
    </Pressable>
  );
};
