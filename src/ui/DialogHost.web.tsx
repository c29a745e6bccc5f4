import { useLayoutEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useStore } from 'zustand';
import type { DialogButton } from '../platform/dialogs';
import { closeDialog, dialogStore } from '../platform/dialogs.web';
import { isDismissable } from '../platform/dismissable';
import { ignoreSecondTap, UNREAD_MS } from '../shared/second-tap';
import { Button, type ButtonVariant } from './Button';
import { LongWords } from './LongWords';
import { Sheet } from './Sheet';
import { textStyles } from './styles/text';

const OK: DialogButton = { label: 'OK' };

/** Draws the oldest open dialog; the next one follows when it is closed. */
export function DialogHost() {
  const request = useStore(dialogStore, ({ open }) => open[0]);
  const [answered, setAnswered] = useState(0);
  const isDestructive = request?.buttons?.some(({ look }) => look === 'destructive');
  // After the sheet's own, shorter moment.
  useLayoutEffect(() => {
    if (request && isDestructive) ignoreSecondTap(UNREAD_MS);
  }, [request, isDestructive]);
  if (!request) return null;

  const { title, message, buttons = [OK], onDismiss } = request;
  const close = (then?: () => void) => {
    closeDialog(request);
    setAnswered(answered + 1);
    then?.();
  };
  return (
    <Sheet
      isLow
      key={answered}
      onClose={isDismissable(request) ? () => close(onDismiss) : undefined}
      title={title}
    >
      {message ? (
        <LongWords>
          <Text selectable style={textStyles.cardBody}>
            {message}
          </Text>
        </LongWords>
      ) : null}
      <View style={styles.dialogButtons}>
        {inOrder(buttons).map(({ label, variant, onPress }) => (
          <Button key={label} label={label} onPress={() => close(onPress)} variant={variant} />
        ))}
      </View>
    </Sheet>
  );
}

/**
 * The one primary button on top, then whatever else the dialog offers; cancelling last. Only what can't be undone stands beneath that:
 * whoever presses a dialog's way on once more must not find it there in the next one.
 */
function inOrder(buttons: DialogButton[]) {
  const offered = (...looks: DialogButton['look'][]) => buttons.filter(({ look }) => looks.includes(look));
  const [primary] = offered(undefined);
  const variantOf = (button: DialogButton): ButtonVariant => {
    if (button.look === 'cancel') return 'ghost';
    if (button.look === 'destructive') return 'danger';
    return button === primary ? 'primary' : 'secondary';
  };
  return [...offered(undefined), ...offered('cancel'), ...offered('destructive')].map((button) => ({
    ...button,
    variant: variantOf(button),
  }));
}

const styles = StyleSheet.create({
  dialogButtons: { gap: 10 },
});
