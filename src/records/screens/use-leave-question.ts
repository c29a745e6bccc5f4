import { useEffect, useRef } from 'react';
import type { Navigation } from '../../core/navigation';
import type { Dialogs } from '../../platform/dialogs';

interface LeavePorts {
  navigation: Pick<Navigation, 'guard' | 'goTo' | 'setMenuOpen'>;
  dialogs: Pick<Dialogs, 'show'>;
}

interface UnsavedEntries {
  /** Goes on only once they are stored. */
  save(then: () => void): void;
  discard(): void;
}

/** Asks whoever goes elsewhere what becomes of their entries: the rest of the app doesn't know them yet. */
export function useLeaveQuestion(
  { navigation, dialogs }: LeavePorts,
  isUnsaved: boolean,
  entries: UnsavedEntries,
): void {
  const latest = useRef(entries);
  latest.current = entries;
  useEffect(() => {
    if (!isUnsaved) return undefined;
    const stopAsking = navigation.guard((_from, to) => {
      const leave = () => {
        stopAsking();
        navigation.goTo(to);
      };
      navigation.setMenuOpen(false);
      dialogs.show({
        title: 'Save your changes?',
        message: 'What you entered here is not saved yet, so nothing else uses it.',
        buttons: [
          { label: 'KEEP EDITING', look: 'cancel' },
          {
            label: 'DISCARD CHANGES',
            look: 'destructive',
            onPress() {
              latest.current.discard();
              leave();
            },
          },
          { label: 'SAVE CHANGES', onPress: () => latest.current.save(leave) },
        ],
      });
      return false;
    });
    return stopAsking;
  }, [navigation, dialogs, isUnsaved]);
}
