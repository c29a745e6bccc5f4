import { useEffect, useRef, useState } from 'react';
import type { PersonalItemRef } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import type { Dialogs } from '../../platform/dialogs';
import { errorText } from '../../shared/error-text';
import { askToDiscard } from '../../ui/form/ask-to-discard';
import { baselineOf, editorFieldsChanged, withEntry } from '../edit/edit-form';
import { withEntries } from '../edit/update-item';

export interface ItemEditing {
  data: LocalData;
  target: PersonalItemRef;
  /** Saves the change to the newest document; fails with a sentence when it isn't stored. */
  onSave(change: (current: LocalData) => LocalData): void | Promise<void>;
  onDismiss(): void;
  dialogs: Dialogs;
}

/** What the user typed into one item, from its opening until it is saved or given up. */
export function useItemEditor({ data, target, onSave, onDismiss, dialogs }: ItemEditing) {
  const [baseline] = useState(() => baselineOf(data, target));
  const [draft, setDraft] = useState(baseline);
  const [error, setError] = useState('');
  const [underWay, setUnderWay] = useState<'save' | 'action' | null>(null);
  /** Refuses a second press that comes before the first one has been drawn. */
  const running = useRef(false);
  /** An answer that comes once the editor is closed is about something that is no longer there. */
  const open = useRef(true);
  useEffect(() => {
    open.current = true;
    return () => {
      open.current = false;
    };
  }, []);
  const changed = editorFieldsChanged(baseline, draft);

  /** Runs one action at a time; its failure is told beside the form, which stays as it is. */
  async function run(
    what: 'save' | 'action',
    action: () => void | Promise<void>,
    fallback: string,
  ): Promise<boolean> {
    if (running.current) return false;
    running.current = true;
    setUnderWay(what);
    setError('');
    try {
      await action();
      return open.current;
    } catch (failure) {
      setError(errorText(failure, fallback));
      return false;
    } finally {
      running.current = false;
      setUnderWay(null);
    }
  }

  return {
    draft,
    error,
    busy: underWay !== null,
    saving: underWay === 'save',

    enter(key: string, entered: string) {
      setDraft((current) => withEntry(data, target, current, key, entered));
      setError('');
    },

    async save() {
      const change = (current: LocalData) => withEntries(current, target, baseline, draft);
      const isSaved = await run(
        'save',
        async () => {
          // An entry that can't stand is told here, before the storage is asked.
          change(data);
          await onSave(change);
        },
        'This item could not be saved.',
      );
      if (isSaved) onDismiss();
    },

    requestDismiss() {
      if (running.current) return;
      if (!changed) {
        onDismiss();
        return;
      }
      askToDiscard(dialogs, () => {
        if (open.current && !running.current) onDismiss();
      });
    },

    /** For actions that concern the record as it is stored. */
    runOnSaved(action: () => void | Promise<void>) {
      if (running.current) return;
      if (changed) {
        dialogs.show({
          title: 'Save or discard your edits first',
          message: 'These record actions apply to the saved item. Your current edits are still in this form.',
        });
        return;
      }
      run('action', action, 'This action could not be completed. Try again.');
    },
  };
}
