import { Text } from 'react-native';
import { cardStyles } from '../../ui/styles/card';
import { solutionTabStyles as styles } from './styles';

interface LapsedCalibrationProps {
  sentences: readonly string[];
  /** For a dark card. */
  onStrong?: boolean;
}

/** Tells that a calibrated value is no longer used, since the record it was found for has changed. */
export function LapsedCalibration({ sentences, onStrong = false }: LapsedCalibrationProps) {
  if (sentences.length === 0) return null;
  return (
    <Text aria-live="polite" style={onStrong ? cardStyles.warning : styles.cardNotice}>
      {sentences.join(' ')}
    </Text>
  );
}
