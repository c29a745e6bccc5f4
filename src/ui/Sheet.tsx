import type { ReactNode } from 'react';
import { Platform, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { Overlay } from './Overlay';
import { Pressable } from './Pressable';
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
  /** It stands near the lower edge, so that what ends it lies in the same place however long it is. */
  isLow?: boolean;
  children: ReactNode;
}

/** A white sheet over everything else. */
export function Sheet({ eyebrow, title, onClose, closeLabel = 'Close', isLow, children }: SheetProps) {
  return (
    <Overlay accessibilityLabel={title} animationType="fade" onRequestClose={onClose} transparent>
      <View style={[styles.dropdownOverlay, isLow && styles.low]}>
        {/* Before the scrim that lies under it, so that it is read, and takes the focus, first. */}
        <View style={[styles.dropdownSheet, isLow && styles.lowSheet]} tabIndex={-1}>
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
    </Overlay>
  );
}

const browserFadeIn = Platform.select({
  web: { animationDuration: '200ms', animationKeyframes: { '0%': { opacity: 0 } } } as ViewStyle,
});

const styles = StyleSheet.create({
  dropdownOverlay: { ...browserFadeIn, alignItems: 'center', flex: 1, justifyContent: 'center', padding: 20 },
  /** Above the bar in which a form is saved or given up. */
  low: { justifyContent: 'flex-end', paddingBottom: 92 },
  /** A question is read whole before it is answered. */
  lowSheet: { maxHeight: '100%' },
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
