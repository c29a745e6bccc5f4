import { Text, View } from 'react-native';
import type { PutAway } from '../../records/put-away';
import type { RifleProfile } from '../../records/record-types';
import { recordStyles } from '../../records/screens/styles';
import { Button } from '../../ui/Button';
import { textStyles } from '../../ui/styles/text';
import { Title } from '../../ui/Title';
import { solutionTabStyles as styles } from './styles';

interface LostRecordProps extends Pick<PutAway, 'text' | 'restore'> {
  onRestore?: () => void;
}

/** Why there is nothing to calculate with any more. */
export function LostRecord({ text, restore, onRestore }: LostRecordProps) {
  return (
    <>
      <Text aria-live="polite" style={recordStyles.warning}>
        {text}
      </Text>
      {restore && onRestore && <Button label={restore} onPress={onRestore} />}
    </>
  );
}

/** Stands where the clicks will: either no rifle is active, or it has no load chosen yet. */
export const MissingPair = ({ rifle }: { rifle: RifleProfile | undefined }) => (
  <View style={styles.heroPanel}>
    <Text style={textStyles.eyebrow}>ACTIVE RIFLE SETUP</Text>
    <Title accessibilityRole="header" style={styles.heroTitle}>
      {rifle?.name ?? 'Create or restore a rifle'}
    </Title>
    <Text style={styles.heroSub}>
      {rifle ? 'No load profile is selected for this rifle.' : 'No active rifle is selected.'}
    </Text>
  </View>
);
