/*
 * Draws a bordered text button with a minimum touch size, passing the press handling and other
 * props on to Pressable.
 */
import { StyleSheet, Text } from 'react-native';
import { Pressable, type PressableProps } from '../ui/Pressable';
import { LARGEST_SCALE, strong } from '../ui/styles/type';
import { outdoorColors as colors, outdoorLayout } from '../ui/theme';

/** A small button of the dark frame around the content. */
export function ShortcutButton({ text, ...button }: { text: string } & PressableProps) {
  // The caller's props are spread last, so a style given there replaces this one entirely instead
  // of being merged with it, and the role can be replaced too.
  return (
    <Pressable accessibilityRole="button" style={styles.navigationGarageToggle} {...button}>
      <Text maxFontSizeMultiplier={LARGEST_SCALE} style={styles.navigationGarageToggleText}>
        {text}
      </Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  navigationGarageToggle: {
    alignItems: 'center',
    borderColor: colors.border,
    borderRadius: 8,
    borderWidth: 1,
    justifyContent: 'center',
    minHeight: outdoorLayout.minimumTouchTarget,
    minWidth: 64,
    paddingHorizontal: 10,
  },
  navigationGarageToggleText: { ...strong(13, 0.8), color: colors.textOnStrong },
});
