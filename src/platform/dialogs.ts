import { Alert } from 'react-native';
import { ignoreSecondTap } from '../shared/second-tap';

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
  /** Whether the back button or a tap beside the dialog closes it without a choice. */
  dismissable?: boolean;
  onDismiss?(): void;
}

export interface Dialogs {
  show(request: DialogRequest): void;
}

export const dialogs: Dialogs = {
  show({ title, message, buttons, dismissable = false, onDismiss }) {
    const nativeButtons = (buttons ?? [{ label: 'OK' }]).map(({ label, look, onPress }) => ({
      text: label,
      style: look,
      onPress() {
        ignoreSecondTap();
        onPress?.();
      },
    }));
    Alert.alert(title, message, nativeButtons, { cancelable: dismissable, onDismiss });
  },
};
