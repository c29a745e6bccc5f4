import type { TextInput } from 'react-native';

/** Puts the cursor behind the text, where the phone puts it by itself. */
export const focusAtEnd = (input: TextInput | null): void => input?.focus();
