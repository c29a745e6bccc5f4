import type { TextInput } from 'react-native';

/** A browser puts the cursor before a text that nobody has touched yet: a digit that was missing would become its first. */
export function focusAtEnd(input: TextInput | null): void {
  const element = input as unknown as HTMLInputElement | null;
  if (!element) return;
  element.focus();
  const { selectionStart, selectionEnd, value } = element;
  // Of an e-mail address browsers tell no place.
  const isPlaced = selectionStart !== null && selectionStart === selectionEnd;
  if (isPlaced) element.setSelectionRange(value.length, value.length);
}
