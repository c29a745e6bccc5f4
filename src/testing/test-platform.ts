/*
 * Builds a whole platform in memory, on which a core can run without a device. What the app shows
 * is collected in `shown` and `toasts`, and what it listens to is kept in lists that the returned
 * functions set off. Whatever the phone lacks either answers with a plain no, null or nothing, or
 * rejects through `unavailable`. One manual clock drives the time and all timers except those of 0
 * ms, so a test must call `time.pass` to get any further.
 */
import type { AppStateName } from '../platform/app-state';
import type { Databases } from '../platform/database';
import type { DialogRequest } from '../platform/dialogs';
import type { Http } from '../platform/http';
import type { Platform } from '../platform/platform';
import { createRangeMediaControl } from '../platform/range-media-control';
import { createRightTime } from '../shared/right-time';
import { sha256Bytes } from '../shared/sha256';
import { systemTimers } from '../shared/timers';
import { manualTimers } from './manual-timers';
import { memoryFiles } from './memory-files';

/** The phone's secure storage as a map that survives a restart of the app under test. */
export const memorySecureStore = (entries = new Map<string, string>()) => ({
  entries,
  // A map gives undefined for an unknown key; callers get null instead.
  get: async (key: string) => entries.get(key) ?? null,
  set: async (key: string, value: string) => void entries.set(key, value),
  delete: async (key: string) => void entries.delete(key),
});

interface TestPlatformOptions {
  databases: Databases;
  http: Http;
  secureStore?: ReturnType<typeof memorySecureStore>;
}

/** A phone in the test's hands: it says what was shown, and time passes only when told to. */
export function testPlatform({ databases, http, secureStore = memorySecureStore() }: TestPlatformOptions) {
  // Starts at the present moment and then stands still, also when real time goes on.
  const time = manualTimers(Date.now());
  const shown: DialogRequest[] = [];
  const toasts: string[] = [];
  const listeners = new Set<(state: AppStateName) => void>();
  let appState: AppStateName = 'active';
  const networkListeners = new Set<() => void>();
  let backHandlers: (() => boolean)[] = [];
  // As it never returns a value, its type fits in place of any asynchronous method.
  const unavailable = async (): Promise<never> => {
    throw new Error('This phone has no such thing.');
  };
  const platform: Platform = {
    appState: {
      current: () => appState,
      add(listener) {
        listeners.add(listener);
        return () => listeners.delete(listener);
      },
    },
    backButton: {
      add(handler) {
        // The newest handler comes first: after A and then B the list is B, A. `pressBack` stops
        // at the first one that returns true, so A is asked only if B declines.
        backHandlers = [handler, ...backHandlers];
        // Makes a new list in place of changing the old one, so a handler can remove itself during
        // a press without another being skipped.
        return () => {
          backHandlers = backHandlers.filter((other) => other !== handler);
        };
      },
      exitApp: () => {},
    },
    bluetooth: {
      requestBlePermissions: async () => false,
      scan: unavailable,
      connect: unavailable,
      release: async () => {},
    },
    clock: {
      ...createRightTime({ clockMs: time.nowMs, monotonicMs: time.nowMs }),
      monotonicMs: time.nowMs,
    },
    codeScanner: {
      permission: async () => ({ granted: false, canAskAgain: true }),
      requestPermission: async () => ({ granted: false, canAskAgain: true }),
      Live: null,
      readCodes: async () => [],
      findCodes: async () => [],
    },
    databases,
    dialogs: { show: (request) => shown.push(request) },
    documentPicker: { pick: async () => null },
    files: memoryFiles(),
    http,
    links: { open: unavailable, openAppSettings: unavailable },
    log: { warn: () => {} },
    logoFile: async () => null,
    network: {
      onReturn(listener) {
        networkListeners.add(listener);
        return () => networkListeners.delete(listener);
      },
    },
    photos: { pick: async () => null, recover: async () => false, show: async () => null },
    position: {
      servicesEnabled: async () => false,
      permission: unavailable,
      requestPermission: unavailable,
      fix: unavailable,
    },
    printing: { toPdf: unavailable, openDialog: unavailable },
    rangeMedia: {
      control: createRangeMediaControl(() => {
        throw new Error('This phone has no Range Mode.');
      }),
      requestNotificationPermission: async () => false,
    },
    recorder: {
      requestPermission: async () => false,
      start: unavailable,
      status: () => ({ isRecording: false, durationMs: 0, levelDb: null }),
      stop: async () => null,
    },
    redrawPhoto: unavailable,
    secureStore,
    // A real hash, so checksums made on this phone can be compared with those made elsewhere.
    sha256: async (bytes) => sha256Bytes(bytes),
    sharing: { available: async () => false, file: unavailable, text: unavailable },
    speech: { voices: async () => [], speak: () => {}, stop: async () => {} },
    timers: {
      // No time passes in a pause, so nobody need let it pass.
      after: (ms, run) => (ms === 0 ? systemTimers : time.timers).after(ms, run),
    },
    textBody: async (parts) => parts.join(''),
    toast: { show: (text) => toasts.push(text) },
    updater: null,
  };
  return {
    platform,
    shown,
    toasts,
    time,
    secureStore,
    /** Presses a button of the dialog that was shown last. */
    answer(label: string): void {
      // With no dialog shown yet, the list of buttons is empty and the error below says that it
      // offers "nothing".
      const { buttons = [] } = shown.at(-1) ?? {};
      const button = buttons.find((candidate) => candidate.label === label);
      const offered = buttons.map((candidate) => `"${candidate.label}"`).join(', ');
      if (!button) throw new Error(`The last dialog offers no "${label}", but ${offered || 'nothing'}.`);
      // The dialog stays in `shown`, so another answer goes to the same one unless a new dialog
      // has followed.
      button.onPress?.();
    },
    /** False: nobody took the press, and the phone closes the app. */
    pressBack: () => backHandlers.some((handler) => handler()),
    returnNetwork: () => {
      for (const listener of networkListeners) listener();
    },
    setAppState: (state: AppStateName) => {
      // Set before the listeners run, so that one which asks `current` gets the state it was just
      // told.
      appState = state;
      for (const listener of listeners) listener(state);
    },
  };
}
