// biome-ignore lint/correctness/useReactNativePlatformComponents: Android is the only phone form.
import { ToastAndroid } from 'react-native';

export interface Toast {
  /** Shows a short text for a moment, without interrupting. */
  show(text: string): void;
}

export const toast: Toast = { show: (text) => ToastAndroid.show(text, ToastAndroid.SHORT) };
