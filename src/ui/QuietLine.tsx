import { StyleSheet, Text } from 'react-native';
import { Pressable } from './Pressable';
import { textStyles } from './styles/text';
import { outdoorLayout } from './theme';
import { useFold } from './use-fold';

interface QuietLineProps {
  texts: readonly string[];
  /** The same in fewer words, until they are touched. */
  gist?: readonly string[];
  /** Stands for them until they are read. */
  title?: string;
  /** They are to be read now. */
  isDue?: boolean;
  /** What somebody has to read in passing takes more than one line. */
  lines?: number;
  /** On a dark page. */
  onStrong?: boolean;
}

/** Fingerprints, how the app works, and what else nobody has to read now: one line in passing, whole when touched. */
export function QuietLine({
  texts,
  gist = texts,
  title,
  isDue = false,
  lines = 1,
  onStrong = false,
}: QuietLineProps) {
  const [isWhole, toggle] = useFold(isDue);
  const whole = title ? [`${title} ▲`, ...texts] : texts;
  const inPassing = title ? `${title} ▼` : gist.join(' · ');
  return (
    <Pressable accessibilityRole="button" aria-expanded={isWhole} onPress={toggle} style={styles.area}>
      <Text
        numberOfLines={isWhole ? undefined : lines}
        style={onStrong ? textStyles.smallMutedOnDark : textStyles.smallMuted}
      >
        {isWhole ? whole.join('\n') : inPassing}
      </Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  /** Reaches into the gaps around the line, so that a finger finds it. */
  area: { marginVertical: -3, minHeight: outdoorLayout.minimumTouchTarget, paddingVertical: 15 },
});
