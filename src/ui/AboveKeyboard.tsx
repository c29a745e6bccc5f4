import type { ReactNode } from 'react';
import { KeyboardAvoidingView } from 'react-native';
import { pageStyles } from './styles/page';
import { useKeyboardShown } from './use-keyboard-shown';

/**
 * The phone lays its keyboard over the app and leaves it to the app to make room. When the keyboard goes, the phone
 * reports the visible area once more, and the view would take what the status bar covers for a keyboard.
 */
export function AboveKeyboard({ children }: { children: ReactNode }) {
  return (
    <KeyboardAvoidingView behavior="padding" enabled={useKeyboardShown()} style={pageStyles.flex}>
      {children}
    </KeyboardAvoidingView>
  );
}
