/*
 * Draws the current toast near the lower edge of the page for as long as the toast store holds a
 * text. Nothing here ends a toast: it goes when the store's text becomes null.
 */
import { StyleSheet, Text, View } from 'react-native';
import { useStore } from 'zustand';
import { toastStore } from '../platform/toast.web';
import { body } from './styles/type';
import { outdoorColors as colors } from './theme';

/** The place is always there: screen readers speak only what changes in a place they know. */
export function ToastHost() {
  // Picks the text alone, so other changes in the store don't draw this again.
  const text = useStore(toastStore, (toast) => toast.text);
  return (
    <View aria-live="polite" style={styles.toastPlace}>
      {text !== null && <Text style={styles.toast}>{text}</Text>}
    </View>
  );
}

/**
 * The place spans the page's width, so without `pointerEvents: 'none'` it would catch presses
 * meant for what lies beneath.
 */
const styles = StyleSheet.create({
  toastPlace: {
    alignItems: 'center',
    bottom: 22,
    left: 20,
    pointerEvents: 'none',
    position: 'absolute',
    right: 20,
  },
  toast: {
    ...body(15, 21),
    backgroundColor: colors.surfaceStrongRaised,
    borderColor: colors.borderOnStrong,
    borderRadius: 14,
    borderWidth: 1,
    color: colors.textOnStrong,
    paddingHorizontal: 18,
    paddingVertical: 12,
    textAlign: 'center',
  },
});
