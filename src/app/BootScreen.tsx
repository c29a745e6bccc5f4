import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useCore } from '../core/core-context';
import { AppLogo } from '../ui/AppLogo';
import { body } from '../ui/styles/type';
import { outdoorColors as colors } from '../ui/theme';

export function BootScreen() {
  const { session } = useCore();
  const statusLine = useStore(session, (state) => state.statusLine);
  return (
    <View style={styles.boot}>
      <AppLogo />
      <ActivityIndicator color={colors.accentOnStrong} size="large" />
      <Text style={styles.bootText}>{statusLine}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  boot: {
    alignItems: 'center',
    backgroundColor: colors.surfaceStrong,
    flex: 1,
    gap: 24,
    justifyContent: 'center',
    padding: 24,
  },
  bootText: { ...body(16, 22), color: colors.textOnStrongMuted, textAlign: 'center' },
});
