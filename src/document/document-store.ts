import { createStore } from 'zustand/vanilla';
import { errorText } from '../shared/error-text';
import { inTurns, type Steps } from '../shared/in-turns';
import { isReadLater } from '../shared/read-later';
import type { Timers } from '../shared/timers';
import { withReplacedMarks } from './join/lineage';
import type { DocumentSettings, LocalData } from './local-data';
import { settingsChangedAt } from './settings';

const SAVE_DELAY_MS = 350;
/** Somebody who never stops typing still gets a save this often. */
const LONGEST_UNSAVED_MS = 5000;
/** Further than by so much, no burst of changes runs ahead of the time. */
const PUT_RIGHT_MS = 60_000;
/** The screen stands still while years of records are written: so many times as long, it may be used in between. */
const REST_AFTER_SAVE = 5;

export type DocumentChange = (current: LocalData) => LocalData;

export interface DocumentPorts {
  createDefault(): LocalData;
  /** The sound document that `before` was changed into. */
  normalize(value: LocalData, accountId: string | null, before: LocalData): LocalData;
  /** Fails with a sentence when there is no open record or it is protected. */
  write(document: LocalData, recordKey: string | null): void;
  /** The same beside the record: before the opened one is proven, and while another part of the app is just writing. */
  writeEarly?: DocumentPorts['write'];
  /** Does beforehand, a little at a time, what would take `write` long. */
  writeAhead?(document: LocalData, recordKey: string): Steps<void>;
  nowMs(): number;
  timers: Timers;
  alert(title: string, message: string): void;
  /** A save in the background failed. */
  saveFailed(error: unknown): void;
}

export interface DocumentState {
  document: LocalData;
  /** False while long lists of the document that was opened are still read: to look into them would take long. */
  isRead: boolean;
  /** False until the document that was opened is proven: nothing is saved by itself before. */
  ready: boolean;
  /** Why the phone doesn't hold the newest changes; null once it does. */
  saveProblem: string | null;
}

/** Another part of the app is just writing. */
const isBusy = (error: unknown) => (error as { code?: unknown } | null)?.code === 'SQLITE_BUSY';

/** Holds the one document of the open account. Every change of it passes here. */
export function createDocumentStore(ports: DocumentPorts) {
  const store = createStore<DocumentState>(() => ({
    document: ports.createDefault(),
    isRead: true,
    ready: false,
    saveProblem: null,
  }));
  let recordKey: string | null = null;
  let accountId: string | null = null;
  let opened: LocalData | null = null;
  let saved: LocalData | null = null;
  let unsavedSince: number | null = null;
  let lastStampMs = 0;
  let saveTookMs = 0;
  let cancelSave = () => {};
  /** The record whose next save is being prepared. */
  let preparedKey: string | null = null;

  const latest = () => store.getState().document;

  /** The acknowledgement of an upload compares this stamp, so no two changes may share one. */
  function nextStamp(): string {
    const now = ports.nowMs();
    // Once a clock that was ahead is put right, its stamps have ended.
    const isPutRight = lastStampMs - now > PUT_RIGHT_MS;
    lastStampMs = isPutRight ? now : Math.max(now, lastStampMs + 1);
    return new Date(lastStampMs).toISOString();
  }

  function changed(change: DocumentChange, markPending: boolean): LocalData {
    const before = latest();
    const next = ports.normalize(change(before), accountId, before);
    const updatedAt = nextStamp();
    const settings = settingsChangedAt(before.settings, next.settings, updatedAt);
    const pendingSync = markPending || next.pendingSync;
    return withReplacedMarks({ ...next, settings, updatedAt, pendingSync }, before);
  }

  function setSaveProblem(saveProblem: string | null): void {
    if (saveProblem !== store.getState().saveProblem) store.setState({ saveProblem });
  }

  /** Fails when the phone's storage refuses. */
  function write(document: LocalData): void {
    const began = ports.nowMs();
    const { write, writeEarly = write } = ports;
    let isInPlace = true;
    try {
      (store.getState().ready ? write : writeEarly)(document, recordKey);
    } catch (error) {
      if (!isBusy(error) || writeEarly === write) throw error;
      writeEarly(document, recordKey);
      isInPlace = false;
      cancelSave = ports.timers.after(SAVE_DELAY_MS, saveNow);
    }
    saveTookMs = ports.nowMs() - began;
    saved = isInPlace ? document : null;
    unsavedSince = null;
  }

  /** Stores the document, then puts it in place. Fails, and changes nothing, when it can't be stored. */
  function keep(document: LocalData): void {
    write(document);
    store.setState({ document, saveProblem: null });
  }

  /** Writes what isn't written yet, without waiting for the timer. True: the phone's storage holds it all. */
  function saveNow(): boolean {
    cancelSave();
    cancelSave = () => {};
    unsavedSince = null;
    const document = latest();
    if (document === saved) return true;
    if (recordKey === null) return false;
    try {
      write(document);
    } catch (error) {
      ports.saveFailed(error);
      setSaveProblem(`Your last changes are not saved on this device yet. ${errorText(error, '')}`.trim());
      if (isBusy(error)) cancelSave = ports.timers.after(SAVE_DELAY_MS, saveNow);
      return false;
    }
    setSaveProblem(null);
    return true;
  }

  /** The save that nobody waits for: the screen stays in motion, however much there is to write. */
  function saveInTurns(): void {
    const key = recordKey;
    // What is being prepared already saves the newest changes, too.
    if (key === null || key === preparedKey) return;
    const ahead = ports.writeAhead?.(latest(), key);
    if (!ahead || ahead.next().done) {
      saveNow();
      return;
    }
    preparedKey = key;
    const save = () => {
      if (preparedKey === key) preparedKey = null;
      if (recordKey === key && store.getState().ready) saveNow();
    };
    void inTurns(ahead, ports.timers).then(save, save);
  }

  function scheduleSave(state: DocumentState, before: DocumentState): void {
    const { document, ready } = state;
    if (document === before.document && ready === before.ready) return;
    cancelSave();
    cancelSave = () => {};
    if (!ready || recordKey === null || document === saved) return;
    const now = ports.nowMs();
    unsavedSince ??= now;
    const longest = Math.max(0, unsavedSince + LONGEST_UNSAVED_MS - now);
    const pause = Math.max(SAVE_DELAY_MS, REST_AFTER_SAVE * saveTookMs);
    cancelSave = ports.timers.after(Math.min(pause, longest), saveInTurns);
  }

  /** The ordinary change: it counts from this moment on and is saved a little later. */
  function update(change: DocumentChange, markPending = true): void {
    let next: LocalData;
    try {
      next = changed(change, markPending);
    } catch (error) {
      ports.alert(
        'Change not applied',
        `Your record stays as it was. ${errorText(error, 'The change could not be applied safely.')}`,
      );
      return;
    }
    store.setState({ document: next });
  }

  store.subscribe(scheduleSave);

  return {
    ...store,
    latest,
    keep,
    saveNow,

    /** Does beforehand what would take `keep` long, and the screen stays in motion. */
    async prepare(document: LocalData): Promise<void> {
      const { ready } = store.getState();
      const ahead = ready && recordKey !== null ? ports.writeAhead?.(document, recordKey) : null;
      if (ahead) await inTurns(ahead, ports.timers);
    },

    update,

    /** The confirmed change: true only when the phone's storage holds it. */
    commit(change: DocumentChange): boolean {
      try {
        keep(changed(change, true));
        return true;
      } catch (error) {
        ports.alert(
          'Save not confirmed',
          `Your form is retained. Check the existing record before repeating this action. ${errorText(error, 'Local storage could not confirm the record.')}`,
        );
        return false;
      }
    },

    /** A preference is no edit of the records, and doesn't queue an upload. */
    changeSettings(change: Partial<DocumentSettings>): void {
      update((current) => ({ ...current, settings: { ...current.settings, ...change } }), false);
    },

    /** Puts a document that is already whole in place, as it is: a restored or acknowledged one. */
    adopt(document: LocalData): void {
      store.setState({ document });
    },

    /**
     * Opens an account's record, or none; what the last one still had to save is saved first. Whoever reads the same one
     * anew sees to what was entered in it.
     */
    open(next: { document: LocalData; recordKey: string | null; accountId: string | null }): void {
      if (latest() !== opened && recordKey !== next.recordKey) saveNow();
      recordKey = next.recordKey;
      accountId = next.accountId;
      opened = next.document;
      saved = null;
      const isRead = !Object.values(next.document).some(isReadLater);
      store.setState({ document: next.document, isRead, ready: false, saveProblem: null });
    },

    recordKey: () => recordKey,
    setRead: () => store.setState({ isRead: true }),
    setReady(): void {
      // What was written before lies beside the record.
      saved = null;
      store.setState({ ready: true });
    },
  };
}

export type DocumentStore = ReturnType<typeof createDocumentStore>;
