/*
 * Draws a warning as one button, with a sign at its right edge that is hidden from screen readers,
 * so they read just the text.
 */
import { StyleSheet, Text } from 'react-native';
import { Pressable } from './Pressable';
import { cardStyles } from './styles/card';
import { strong } from './styles/type';
import { outdoorColors as colors, outdoorLayout } from './theme';

/** A notice that leads to where it can be settled. */
export function NoticeLink({ text, onPress }: { text: string; onPress: () => void }) {
  return (
    <Pressable accessibilityRole="button" onPress={onPress}>
      <Text style={[cardStyles.warning, styles.link]}>{text}</Text>
      <Text aria-hidden style={styles.linkSign}>
        ›
      </Text>
    </Pressable>
  );
}

/**
 * The sign is placed absolutely and takes no room itself; `paddingRight` of 34 keeps long text
 * from running beneath it.
 */
const styles = StyleSheet.create({
  link: { minHeight: outdoorLayout.minimumTouchTarget, paddingRight: 34, paddingVertical: 14 },
  linkSign: {
    ...strong(24, 0, '700'),
    color: colors.warningOnStrong,
    lineHeight: 26,
    position: 'absolute',
    right: 14,
    top: 9,
  },
});
