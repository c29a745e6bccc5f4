import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { toastStore } from '../platform/toast.web';
import { styles } from './styles';

/** The place is always there: screen readers speak only what changes in a place they know. */
export function ToastHost() {
  const text = useStore(toastStore, (toast) => toast.text);
  return (
    <View aria-live="polite" style={styles.toastPlace}>
      {text !== null && <Text style={styles.toast}>{text}</Text>}
    </View>
  );
}
