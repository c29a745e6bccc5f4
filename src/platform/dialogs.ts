import { Alert } from 'react-native';
import { ignoreSecondTap, UNREAD_MS } from '../shared/second-tap';
import { isDismissable } from './dismissable';

export interface DialogButton {
  label: string;
  look?: 'cancel' | 'destructive';
  onPress?(): void;
}

export interface DialogRequest {
  title: string;
  message?: string;
  /** At most three, the phone's limit; without any, one "OK". */
  buttons?: DialogButton[];
  /** Whether the back button or a tap beside the dialog closes it without a choice; unsaid: where a button does nothing else. */
  dismissable?: boolean;
  onDismiss?(): void;
}

export interface Dialogs {
  show(request: DialogRequest): void;
}

/**
 * The phone has its main button last, and the first one where no dialog has its way on: a finger that comes down once more finds
 * what can't be undone in another place.
 */
function inOrder(buttons: readonly DialogButton[]): DialogButton[] {
  const main = buttons.find(({ look }) => look === undefined);
  const placeOf = (button: DialogButton) => (button.look === 'destructive' ? 0 : button === main ? 2 : 1);
  return [...buttons].sort((a, b) => placeOf(a) - placeOf(b));
}

export const dialogs: Dialogs = {
  show(request) {
    const { title, message, buttons, onDismiss } = request;
    const shownAt = Date.now();
    const nativeButtons = inOrder(buttons ?? [{ label: 'OK' }]).map(({ label, look, onPress }) => ({
      text: label,
      style: look,
      onPress() {
        ignoreSecondTap();
        // Nothing can lie over the phone's own dialog, so it is asked again.
        const isUnread = look === 'destructive' && Date.now() - shownAt < UNREAD_MS;
        if (isUnread) dialogs.show(request);
        else onPress?.();
      },
    }));
    Alert.alert(title, message, nativeButtons, { cancelable: isDismissable(request), onDismiss });
  },
};
