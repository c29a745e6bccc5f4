import type { TextInputProps } from 'react-native';

/** For a text input whose text is replaced rather than mended: the focus selects all of it. */
export const selectWhole = (onFocus: () => void): TextInputProps => ({ onFocus, selectTextOnFocus: true });
