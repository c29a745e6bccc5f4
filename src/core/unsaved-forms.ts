import { listOf, membersOf, textOf } from '../shared/stored-values';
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

/** Under this name stand those of the forms to finish. What an older release kept may be either: nothing is said of it. */
const BEGUN = '$begun';

export function createUnsavedForms({ storage, session, platform, goOn }: Core): UnsavedForms {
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
      const parsed: unknown = JSON.parse(storage.readNote(key()) ?? '{}');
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

  const begun = () => listOf(forms[BEGUN]).map(textOf);

  function put(name: string, form: object | null, isToFinish: boolean): void {
    if (!open() || (form === null && !(name in forms))) return;
    const { [name]: _, ...others } = forms;
    const left = begun().filter((other) => other !== name);
    forms = {
      ...others,
      ...(form && { [name]: form }),
      [BEGUN]: form && isToFinish ? [...left, name] : left,
    };
    isWaiting = true;
    cancelSave();
    cancelSave = timers.after(SAVE_DELAY_MS, save);
  }

  return {
    read(name) {
      open();
      return forms[name];
    },
    keep(name, form) {
      put(name, form, true);
      if (form) goOn();
    },
    remember: (name, choice) => put(name, choice, false),
    begun() {
      open();
      return begun();
    },
  };
}
