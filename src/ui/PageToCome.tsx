import { useEffect, useState } from 'react';
import { ActivityIndicator, Animated, StyleSheet } from 'react-native';
import { outdoorColors as colors } from './theme';

const QUICK_MS = 250;

/** Lies over the page that is left until the chosen one is drawn: a press there would still change the old one. */
export function PageToCome() {
  // The drawing goes on while it fades in: a change of state would begin that anew.
  const [opacity] = useState(() => new Animated.Value(0));
  useEffect(() => {
    const fading = Animated.timing(opacity, {
      toValue: 1,
      delay: QUICK_MS,
      duration: 100,
      useNativeDriver: true,
    });
    fading.start();
    return () => fading.stop();
  }, [opacity]);
  return (
    <Animated.View aria-label="Opening the page" style={[styles.page, { opacity }]}>
      <ActivityIndicator color={colors.accent} size="large" />
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  page: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    backgroundColor: colors.canvas,
    justifyContent: 'center',
  },
});
