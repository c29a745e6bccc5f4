import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { secondTap } from '../shared/second-tap';

/** How far from the first tap the second one of a thick finger may land. */
const REACH = 48;

/** Lies over what it follows, where a second tap is ignored. */
export function SecondTapGuard() {
  const { isIgnored, spot } = useStore(secondTap);
  const place = spot && [styles.spot, { left: spot.x - REACH, top: spot.y - REACH }];
  return isIgnored && <View aria-hidden collapsable={false} style={place ?? StyleSheet.absoluteFill} />;
}

const styles = StyleSheet.create({ spot: { height: 2 * REACH, position: 'absolute', width: 2 * REACH } });
