import { Text } from 'react-native';
import { cardStyles } from '../../ui/styles/card';
import { solutionTabStyles as styles } from './styles';

interface OverriddenEditsProps {
  edits: readonly string[];
  /** For a dark card. */
  onStrong?: boolean;
}

/** Warns that the applied calibration still decides values that were changed in the records since. */
export function OverriddenEdits({ edits, onStrong = false }: OverriddenEditsProps) {
  if (edits.length === 0) return null;
  return (
    <Text aria-live="polite" style={onStrong ? cardStyles.warning : styles.cardNotice}>
      The applied calibration overrides your edits: {edits.join(' · ')}
    </Text>
  );
}
