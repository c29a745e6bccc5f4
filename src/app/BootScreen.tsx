import { ActivityIndicator, Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useCore } from '../core/core-context';
import { AppLogo } from '../ui/AppLogo';
import { styles } from '../ui/styles';
import { outdoorColors } from '../ui/theme';

export function BootScreen() {
  const { session } = useCore();
  const statusLine = useStore(session, (state) => state.statusLine);
  return (
    <View style={styles.boot}>
      <AppLogo />
      <ActivityIndicator color={outdoorColors.accentOnStrong} size="large" />
      <Text style={styles.bootText}>{statusLine}</Text>
    </View>
  );
}
