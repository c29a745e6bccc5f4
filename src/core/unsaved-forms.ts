import { membersOf } from '../shared/stored-values';
import type { Core } from './core';

const KEY_PREFIX = 'quenlark.unsaved-forms.v1.';
const SAVE_DELAY_MS = 350;

/** Forms that were begun and not saved, by name. They outlive the app's end, on this phone and for their account. */
export interface UnsavedForms {
  /** What was kept under this name: whoever reads it must expect an older release's form. */
  read(name: string): unknown;
  /** Null: there is nothing left to keep. */
  keep(name: string, form: object | null): void;
  /** The same for what nobody has to finish, such as a choice. */
  remember(name: string, choice: object | null): void;
  /** The names of the forms that wait for somebody to finish them. */
  begun(): string[];
}

/** Here lies what is only remembered. */
const REMEMBERED = '$remembered';

const isRemembered = (kept: unknown): boolean => Object.hasOwn(membersOf(kept), REMEMBERED);

export function createUnsavedForms({ storage, session, platform }: Core): UnsavedForms {
  const { timers, appState, log } = platform;
  let accountId: string | null = null;
  let forms: Readonly<Record<string, unknown>> = {};
  let isWaiting = false;
  let cancelSave = () => {};
  const key = () => KEY_PREFIX + encodeURIComponent(accountId ?? '');

  function save(): void {
    cancelSave();
    if (!isWaiting) return;
    isWaiting = false;
    try {
      storage.writeNote(key(), JSON.stringify(forms));
    } catch (error) {
      log.warn('Unsaved forms not kept', error);
    }
  }

  function stored(): Readonly<Record<string, unknown>> {
    try {
      const parsed: unknown = JSON.parse(storage.readRawLocalValue(key()) ?? '{}');
      return membersOf(parsed);
    } catch (error) {
      log.warn('Unsaved forms not read', error);
      return {};
    }
  }

  /** Leaves the forms of the account before with it. */
  function open(): boolean {
    const { verifiedAccountId } = session.getState();
    if (verifiedAccountId !== accountId) {
      save();
      accountId = verifiedAccountId;
      forms = accountId === null ? {} : stored();
    }
    return accountId !== null;
  }

  appState.add((state) => {
    if (state !== 'active') save();
  });

  function keep(name: string, form: object | null): void {
    if (!open() || (form === null && !(name in forms))) return;
    const { [name]: _, ...others } = forms;
    forms = form === null ? others : { ...others, [name]: form };
    isWaiting = true;
    cancelSave();
    cancelSave = timers.after(SAVE_DELAY_MS, save);
  }

  return {
    read(name) {
      open();
      const kept = forms[name];
      return isRemembered(kept) ? membersOf(kept)[REMEMBERED] : kept;
    },
    keep,
    remember: (name, choice) => keep(name, choice && { [REMEMBERED]: choice }),
    begun() {
      open();
      return Object.keys(forms).filter((name) => !isRemembered(forms[name]));
    },
  };
}
