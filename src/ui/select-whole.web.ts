import type { TextInputProps } from 'react-native';

interface InputEvent {
  currentTarget: HTMLInputElement;
}

/** Whether the press under way is the one that gives its input the focus: a later one places the cursor. */
let isFirstPress = false;

const presses: object = {
  onMouseDown({ currentTarget }: InputEvent) {
    isFirstPress = document.activeElement !== currentTarget;
  },
  /** The press has put its cursor where the selection was. */
  onClick({ currentTarget }: InputEvent) {
    if (isFirstPress && currentTarget.selectionStart === currentTarget.selectionEnd) currentTarget.select();
    isFirstPress = false;
  },
};

/** The library selects a moment after the focus: what was typed by then is lost to the next key. */
export const selectWhole = (onFocus: () => void): TextInputProps => ({
  ...presses,
  onFocus(event) {
    (event as unknown as InputEvent).currentTarget.select();
    onFocus();
  },
});
