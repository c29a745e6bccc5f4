import { Pressable, Text } from 'react-native';
import { useDocument, useSubject } from '../../core/core-context';
import { cardStyles } from '../../ui/styles/card';
import { calibrationCautions } from '../calibration-cautions';
import { firingContext } from '../firing-context';
import { createSolution } from '../solution';
import { solutionTabStyles as styles } from './styles';

/** Tells which calibrated values are no longer used, or in doubt, since the records have changed. */
export function CalibrationCautions({ onStrong = false }: { /** For a dark card. */ onStrong?: boolean }) {
  const { checkCalibration } = useSubject(createSolution);
  const context = useDocument(firingContext);
  const settings = useDocument((document) => document.settings);
  const cautions = calibrationCautions(context, settings);
  if (cautions.length === 0) return null;
  return (
    <Pressable accessibilityRole="button" onPress={checkCalibration}>
      <Text aria-live="polite" style={onStrong ? cardStyles.warning : styles.cardNotice}>
        {cautions.map(({ text }) => text).join(' ')} <Text style={styles.cautionAction}>CHECK ›</Text>
      </Text>
    </Pressable>
  );
}
