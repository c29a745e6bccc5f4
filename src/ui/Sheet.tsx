import type { ReactNode } from 'react';
import { Modal, Platform, Pressable, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { textStyles } from './styles/text';
import { title } from './styles/type';
import { Title } from './Title';
import { outdoorColors as colors } from './theme';

interface SheetProps {
  /** What is asked, where the title alone doesn't say it. */
  eyebrow?: string;
  title: string;
  /** Closes it on the back button, Escape or a press beside it; without this it stays until it is answered. */
  onClose?: () => void;
  /** The name of the space beside the sheet, for screen readers. */
  closeLabel?: string;
  children: ReactNode;
}

/** The browser's modal takes Escape and the focus only after its own animation, so its style fades instead. */
const animationType = Platform.OS === 'web' ? 'none' : 'fade';

/** A white sheet over everything else: nothing behind it can be pressed, read out or reached with Tab. */
export function Sheet({ eyebrow, title, onClose, closeLabel = 'Close', children }: SheetProps) {
  return (
    <Modal
      accessibilityLabel={title}
      animationType={animationType}
      onRequestClose={onClose}
      transparent
      visible
    >
      <View style={styles.dropdownOverlay}>
        {/* Before the scrim that lies under it, so that it is read, and takes the focus, first. */}
        <View style={styles.dropdownSheet} tabIndex={-1}>
          <View>
            {eyebrow !== undefined && (
              <Text style={[textStyles.eyebrow, textStyles.eyebrowOnLight]}>{eyebrow}</Text>
            )}
            <Title accessibilityRole="header" style={styles.sheetTitle}>
              {title}
            </Title>
          </View>
          {children}
        </View>
        {onClose ? (
          <Pressable
            accessibilityLabel={closeLabel}
            accessibilityRole="button"
            onPress={onClose}
            style={styles.dropdownScrim}
          />
        ) : (
          <View style={styles.dropdownScrim} />
        )}
      </View>
    </Modal>
  );
}

/** Deaf at first: the second tap of a double one must not answer a question that nobody has read. */
const browserFadeIn = Platform.select({
  web: {
    animationDuration: '300ms',
    animationKeyframes: {
      '0%': { opacity: 0, pointerEvents: 'none' },
      '70%': { opacity: 1 },
      '99%': { pointerEvents: 'none' },
    },
  } as ViewStyle,
});

const styles = StyleSheet.create({
  dropdownOverlay: { ...browserFadeIn, alignItems: 'center', flex: 1, justifyContent: 'center', padding: 20 },
  dropdownScrim: { ...StyleSheet.absoluteFill, backgroundColor: colors.overlayScrim },
  dropdownSheet: {
    backgroundColor: colors.surface,
    borderColor: colors.borderSubtle,
    borderRadius: 16,
    borderWidth: 1,
    gap: 12,
    maxHeight: '70%',
    maxWidth: 520,
    padding: 16,
    width: '100%',
    zIndex: 1,
  },
  sheetTitle: { ...title(21, 25), color: colors.surfaceStrong },
});
