import { Text } from 'react-native';
import { cardStyles } from '../../ui/styles/card';
import { solutionTabStyles as styles } from './styles';

interface CalibrationCautionsProps {
  sentences: readonly string[];
  /** For a dark card. */
  onStrong?: boolean;
}

/** Tells which calibrated values are no longer used, or in doubt, since the records have changed. */
export function CalibrationCautions({ sentences, onStrong = false }: CalibrationCautionsProps) {
  if (sentences.length === 0) return null;
  return (
    <Text aria-live="polite" style={onStrong ? cardStyles.warning : styles.cardNotice}>
      {sentences.join(' ')}
    </Text>
  );
}
