import { useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { useStore } from 'zustand';
import type { DialogButton } from '../platform/dialogs';
import { closeDialog, dialogStore } from '../platform/dialogs.web';
import { Button, type ButtonVariant } from './Button';
import { Sheet } from './Sheet';
import { textStyles } from './styles/text';

const OK: DialogButton = { label: 'OK' };

/** Draws the oldest open dialog; the next one follows when it is closed. */
export function DialogHost() {
  const request = useStore(dialogStore, ({ open }) => open[0]);
  const [answered, setAnswered] = useState(0);
  if (!request) return null;

  const { title, message, buttons = [OK], dismissable, onDismiss } = request;
  const close = (then?: () => void) => {
    closeDialog(request);
    setAnswered(answered + 1);
    then?.();
  };
  return (
    <Sheet key={answered} onClose={dismissable ? () => close(onDismiss) : undefined} title={title}>
      {message ? (
        <ScrollView>
          <Text selectable style={textStyles.cardBody}>
            {message}
          </Text>
        </ScrollView>
      ) : null}
      <View style={styles.dialogButtons}>
        {inOrder(buttons).map(({ label, variant, onPress }) => (
          <Button key={label} label={label} onPress={() => close(onPress)} variant={variant} />
        ))}
      </View>
    </Sheet>
  );
}

/** The one primary button on top, then whatever else the dialog offers; cancelling last. */
function inOrder(buttons: DialogButton[]) {
  const actions = buttons.filter(({ look }) => look !== 'cancel');
  const primary = actions.find(({ look }) => look === undefined);
  const variantOf = (button: DialogButton): ButtonVariant => {
    if (button.look === 'cancel') return 'ghost';
    if (button.look === 'destructive') return 'danger';
    return button === primary ? 'primary' : 'secondary';
  };
  const cancelling = buttons.filter(({ look }) => look === 'cancel');
  const others = actions.filter((button) => button !== primary);
  return [...(primary ? [primary] : []), ...others, ...cancelling].map((button) => ({
    ...button,
    variant: variantOf(button),
  }));
}

const styles = StyleSheet.create({
  dialogButtons: { gap: 10 },
});
