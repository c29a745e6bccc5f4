import type { Core } from '../../core/core';
import { onOtherPage } from '../../core/navigation';
import type { Session } from '../../core/session';
import type { DocumentStore } from '../../document/document-store';
import { hasUnsentSettings } from '../../document/join/lineage';
import { awaitsReader } from '../../document/join/overruled-edits';
import type { DocumentSettings, LocalData } from '../../document/local-data';
import type { AppState } from '../../platform/app-state';
import { reached } from '../../shared/reached';
import { nextTurn, type Timers } from '../../shared/timers';
import { RECENT_MS, untilNextLook } from './last-heard';
import { isNothingEntered } from './merge';
import type { RecordSync } from './record-sync';

/** What was changed goes up once the user pauses. */
const UPLOAD_AFTER_MS = 1200;
/** The next phone is to begin with the units, and the rifle and load, that were chosen last. Whoever chooses may do so again. */
const CHOICES_AFTER_MS = 15_000;
/** Somebody who never pauses is waited for no longer than that. */
const LONGEST_PAUSE_MS = 45_000;
/** Each failure doubles the wait for the next try. */
const FIRST_RETRY_MS = 15_000;
const LONGEST_RETRY_MS = 300_000;

export interface AutomaticSyncPorts {
  appState: AppState;
  navigation: Pick<Core['navigation'], 'subscribe'>;
  documents: Pick<DocumentStore, 'getState' | 'latest' | 'subscribe'>;
  session: Pick<Session, 'getState' | 'subscribe' | 'token'>;
  timers: Timers;
  monotonicMs(): number;
  sync: Pick<RecordSync, 'begin' | 'lastHeard' | 'look' | 'restore' | 'serverRevision' | 'upload'>;
}

type Task = 'upload' | 'choices' | 'look' | 'retry';

/**
 * Keeps the phone and the server in step while somebody is signed in: uploads what was changed a little later, and
 * brings what other phones have entered. Gives the function that stops it.
 */
export function startAutomaticSync(ports: AutomaticSyncPorts) {
  const { appState, navigation, documents, session, timers, monotonicMs, sync } = ports;
  let cancelTimer = () => {};
  let armedFor: Task | null = null;
  let isBusy = false;
  let isStopped = false;
  let failures = 0;
  let restsUntilMs = 0;
  /** Since when something waits to be sent. */
  let waitsSinceMs: number | null = null;
  /** A server that forgets when they were chosen is told them once. */
  let sentSettings: DocumentSettings['changedAt'];
  /** The record when nothing waited to be sent. */
  let inStep: LocalData | null = null;

  /** Each change begins the pause anew. */
  function untilPause(pauseMs: number): number {
    waitsSinceMs ??= monotonicMs();
    return Math.max(0, Math.min(pauseMs, waitsSinceMs + LONGEST_PAUSE_MS - monotonicMs()));
  }

  const DELAY_MS: Record<Task, () => number> = {
    upload: () => Math.max(untilPause(UPLOAD_AFTER_MS), restsUntilMs - monotonicMs()),
    choices: () => untilPause(CHOICES_AFTER_MS),
    look: () => untilNextLook(monotonicMs()),
    retry: () => Math.min(FIRST_RETRY_MS * 2 ** Math.max(failures - 1, 0), LONGEST_RETRY_MS),
  };

  function news(): 'upload' | 'choices' | null {
    const document = documents.latest();
    if (awaitsReader(document)) return null;
    if (document.pendingSync) return inStep && isNothingEntered(inStep, document) ? 'choices' : 'upload';
    inStep = document;
    const isSent = document.settings.changedAt === sentSettings;
    return !isSent && hasUnsentSettings(document) ? 'choices' : null;
  }

  function nextTask(): Task | null {
    const { settings } = documents.latest();
    const { authPhase, transportOnline } = session.getState();
    const isSignedIn = authPhase === 'signedIn' && session.token() !== null;
    const isProven = documents.getState().ready;
    if (isStopped || isBusy || !isSignedIn || !isProven || !settings.autoSync) return null;
    if (failures > 0 || !transportOnline) return 'retry';
    return news() ?? 'look';
  }

  function arm(): void {
    const task = nextTask();
    if (task === 'look') waitsSinceMs = null;
    // What is to be sent waits until the user pauses.
    if (task === armedFor && task !== 'upload' && task !== 'choices') return;
    cancelTimer();
    armedFor = task;
    cancelTimer = task ? timers.after(DELAY_MS[task](), () => void run()) : () => {};
  }

  /** A record of years takes a weak signal minutes: for as long again, edits gather for the next upload. */
  async function upload(): Promise<void> {
    const beganMs = monotonicMs();
    waitsSinceMs = null;
    const { changedAt } = documents.latest().settings;
    await sync.upload();
    sentSettings = changedAt;
    const endedMs = monotonicMs();
    restsUntilMs = endedMs + (endedMs - beganMs);
  }

  async function run({ isToSend = true } = {}): Promise<void> {
    if (!nextTask()) return;
    isBusy = true;
    arm();
    try {
      if (isToSend && news()) await upload();
      else if (appState.current() === 'active') await sync.look();
      failures = 0;
    } catch {
      failures += 1;
    }
    isBusy = false;
    arm();
  }

  /** Whoever comes back finds the news at once. What has just taken long to send is not sent again for that. */
  function hurry(): void {
    if (nextTask() !== 'upload' || monotonicMs() >= restsUntilMs) run();
  }

  /** Another phone may have a new scope, or another zero. What was only chosen here goes on waiting. */
  function lookUnlessHeard(): void {
    const task = nextTask();
    const mayLook = task === 'look' || task === 'choices';
    if (mayLook && monotonicMs() - sync.lastHeard.getState().atMs > RECENT_MS) run({ isToSend: false });
  }

  /** To know again what is in a record of years takes a phone long: the first screen doesn't wait for it. */
  async function begin(): Promise<void> {
    await nextTurn(timers);
    await reached(documents, ({ ready }) => ready);
    const { authPhase, transportOnline } = session.getState();
    if (isStopped || authPhase !== 'signedIn') return;
    sync.begin();
    // Signing in has brought the record already; a session kept from the last time has not.
    if (transportOnline && sync.serverRevision() === 0) sync.restore();
  }

  const stops = [
    documents.subscribe(arm),
    session.subscribe((state, before) => {
      const isBack = state.transportOnline && !before.transportOnline;
      const hasSignedIn = state.authPhase === 'signedIn' && before.authPhase !== 'signedIn';
      if (hasSignedIn) {
        failures = 0;
        void begin();
      } else if (isBack) {
        hurry();
      }
      arm();
    }),
    appState.add((state) => {
      if (state === 'active') hurry();
    }),
    onOtherPage(navigation, lookUnlessHeard),
    documents.subscribe((now, before) => {
      if (now.document.lastSolution !== before.document.lastSolution) lookUnlessHeard();
    }),
  ];
  arm();
  return () => {
    isStopped = true;
    arm();
    for (const stop of stops) stop();
  };
}
