import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { secondTap } from '../shared/second-tap';

/** Lies over everything that it follows while a second tap is ignored. */
export function SecondTapGuard() {
  const isIgnored = useStore(secondTap, (state) => state.isIgnored);
  return isIgnored && <View aria-hidden collapsable={false} style={StyleSheet.absoluteFill} />;
}
