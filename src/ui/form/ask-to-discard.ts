import type { Dialogs } from '../../platform/dialogs';

/** Gives up what was typed only when the user says so. */
export function askToDiscard(dialogs: Dialogs, discard: () => void): void {
  dialogs.show({
    title: 'Discard unsaved changes?',
    message: 'Your edits have not been saved. Keep editing to retain them, or discard only these edits.',
    dismissable: true,
    buttons: [
      { label: 'KEEP EDITING', look: 'cancel' },
      { label: 'DISCARD CHANGES', look: 'destructive', onPress: discard },
    ],
  });
}
