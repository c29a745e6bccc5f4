import { useEffect, useRef } from 'react';
import type { Navigation } from '../../core/navigation';
import type { Dialogs } from '../../platform/dialogs';

interface LeavePorts {
  navigation: Pick<Navigation, 'guard' | 'setMenuOpen'>;
  dialogs: Pick<Dialogs, 'show'>;
}

interface UnsavedEntries {
  /** The name of the record that they change: a page may have two forms. */
  owner: string;
  /** Goes on only once they are stored. */
  save(then: () => void): void;
  discard(): void;
}

/** Asks what becomes of entries that would be gone: the rest of the app doesn't know them yet. */
export function askToSave(dialogs: LeavePorts['dialogs'], entries: UnsavedEntries, leave: () => void): void {
  dialogs.show({
    title: 'Save your changes?',
    message: `What you entered for “${entries.owner}” is not saved yet, so nothing else uses it.`,
    buttons: [
      { label: 'KEEP EDITING', look: 'cancel' },
      {
        label: 'DISCARD CHANGES',
        look: 'destructive',
        onPress() {
          entries.discard();
          leave();
        },
      },
      { label: 'SAVE CHANGES', onPress: () => entries.save(leave) },
    ],
  });
}

/** Asks whoever goes elsewhere. */
export function useLeaveQuestion(
  { navigation, dialogs }: LeavePorts,
  isUnsaved: boolean,
  entries: UnsavedEntries,
): void {
  const latest = useRef(entries);
  latest.current = entries;
  useEffect(() => {
    if (!isUnsaved) return undefined;
    const stopAsking = navigation.guard((_from, _to, goOn) => {
      navigation.setMenuOpen(false);
      askToSave(dialogs, latest.current, () => {
        stopAsking();
        goOn();
      });
      return false;
    });
    return stopAsking;
  }, [navigation, dialogs, isUnsaved]);
}
