import { createStore } from 'zustand/vanilla';
import type { DevelopmentSession } from '../../../../account/development-session/development-session';
import type { LoadDevelopmentRequest } from '../../../../account/development-session/request';
import type { DevelopmentSyncState } from '../../../../account/development-session/sync-state';
import { RECENT_MS, untilNextLook } from '../../../../account/record-sync/last-heard';
import type { AppState } from '../../../../platform/app-state';
import type { Clock } from '../../../../platform/clock';
import { errorText } from '../../../../shared/error-text';
import { storageTrace } from '../../../../shared/trace';
import {
  type ConflictingVersions,
  isLoadDevelopmentSyncConflictError,
} from '../../../store/sync/conflict-error';
import type { LoadDevelopmentConflictResolutionRequest } from '../../../store/sync/conflict-resolution';
import { createExchange, type ExchangePorts } from '../../../sync/exchange';
import {
  createProjectionSyncLifecycle,
  nextSuccessfulSyncFollowUpKey,
  type SyncAttempt,
} from '../../../sync/lifecycle';
import { loadDevelopmentProjectionSyncToken } from '../../../sync/token';
import type { Workbench } from '../../workbench';
import type { PlanEditors } from '../plan-editors';
import type { OwnerRestore } from './owner-restore';
import { CONFLICT, syncReports } from './sync-reports';

export interface SyncPorts extends Omit<ExchangePorts, 'ownerUserId' | 'repository'> {
  workbench: Workbench;
  restore: Pick<OwnerRestore, 'getState' | 'subscribe' | 'isRestoring'>;
  planEditors: Pick<PlanEditors, 'showChosen'>;
  appState: AppState;
  clock: Pick<Clock, 'monotonicMs'>;
  connection: Pick<DevelopmentSession, 'getState' | 'subscribe' | 'reconnect'>;
  isOnline(): boolean;
  /** Why nothing may leave the phone yet, in a sentence; empty where it may. */
  heldBack?(): Promise<string>;
  /** Where the rest of the app reads how it stands. */
  told: Pick<DevelopmentSyncState, 'report' | 'reportAfter' | 'onAsk'>;
}

export interface SyncDeskState {
  /** Somebody waits for the attempt that is under way: it isn't a mere look. */
  isBusy: boolean;
  /** Two versions of one record that the owner has to choose between. */
  conflict: ConflictingVersions | null;
  /** Why a workspace can't go to the server yet, by its id. */
  workspaceProblems: Readonly<Record<string, string>>;
  /** What stays on this phone or on the server, and why. */
  notices: readonly string[];
  /** What other phones have for themselves: nothing is to be done about it. */
  elsewhere: readonly string[];
}

/** Somebody who can go on only after a pass. */
interface Awaited {
  since: number;
  end(failure: string | null): void;
}

const AT_REST: SyncDeskState = {
  isBusy: false,
  conflict: null,
  workspaceProblems: {},
  notices: [],
  elsewhere: [],
};

/** Each failure doubles the wait for the next try. */
const FIRST_RETRY_MS = 15_000;
const LONGEST_RETRY_MS = 300_000;

/** Keeps the workbench and the server in step for as long as there is a connection. */
export function createSyncDesk(ports: SyncPorts) {
  const { workbench, restore, timers, appState, clock, connection } = ports;
  const { ownerUserId, repository } = workbench;
  const exchange = createExchange({ ...ports, ownerUserId, repository });
  const tell = syncReports(ports.told);
  const store = createStore<SyncDeskState>(() => AT_REST);
  /** Grows with every reason to try again that neither the records nor the cursor show. */
  let occasion = 0;
  /** The one that the last attempt was made for. */
  let attempted = 0;
  let awaited: Awaited[] = [];
  let failures = 0;
  let heardMs = Number.NEGATIVE_INFINITY;
  let lastFollowUp: string | null = null;
  let isShowingPulled = false;
  let isUnderWay = false;
  /** By the owner, who may know that the server takes more by now. */
  let isAskedFor = false;
  let cancelNext = () => {};

  /** A mere look has no reason but the time that has passed. */
  const attemptAgain = (isLook = false) => {
    occasion += 1;
    attemptIfDue(isLook);
  };

  /** The same where the way to the server may have been given up. */
  const reconnectAndAttempt = (isLook = false) => {
    if (!connection.getState().loadDevelopmentRequest) connection.reconnect();
    attemptAgain(isLook);
  };

  function attemptIn(ms: number): void {
    cancelNext();
    cancelNext = timers.after(ms, () => {
      if (appState.current() === 'active') reconnectAndAttempt(true);
      else attemptIn(ms);
    });
  }

  /** Tells those who wait for a pass that began after they had asked. */
  function answerWaiting(failure: string | null): void {
    const isDue = ({ since }: Awaited) => since <= attempted;
    const due = awaited.filter(isDue);
    awaited = awaited.filter((each) => !isDue(each));
    for (const { end } of due) end(failure);
  }

  /** What was saved while a mere look is under way waits for its end, and is told like any other. */
  function tellChecking(isLook: boolean): void {
    const isBusy = !isLook || store.getState().isBusy;
    store.setState({ isBusy });
    tell.checking(!isBusy);
  }

  function endAttempt(): void {
    isUnderWay = false;
    store.setState({ isBusy: false });
  }

  function fail(error: unknown): void {
    endAttempt();
    failures += 1;
    const isConflict = isLoadDevelopmentSyncConflictError(error);
    const reason = isConflict ? CONFLICT : errorText(error, 'Connected synchronization failed.');
    if (isConflict) {
      store.setState({ conflict: error.conflict });
      tell.conflict();
      // The other phone may go on changing its version, which the owner is about to compare.
      attemptIn(untilNextLook(clock.monotonicMs()));
    } else if (connection.getState().loadDevelopmentRequest) {
      tell.interrupted(reason);
      attemptIn(Math.min(FIRST_RETRY_MS * 2 ** (failures - 1), LONGEST_RETRY_MS));
    } else {
      tellDisconnected();
    }
    answerWaiting(reason);
  }

  const lifecycle = createProjectionSyncLifecycle({
    timers,
    onStart() {
      isUnderWay = true;
      cancelNext();
    },
    onFailure: fail,
  });

  /** What was pulled is no news for the server. */
  async function showPulled(): Promise<void> {
    isShowingPulled = true;
    await workbench.refresh().finally(() => {
      isShowingPulled = false;
    });
  }

  /** What was saved while the attempt ran may have come too late for it. */
  function followUp(deviceId: string, projectionToken: string, remainingCommandCount: number): void {
    const accountId = ownerUserId;
    const lastScheduledKey = lastFollowUp;
    const key = nextSuccessfulSyncFollowUpKey({
      accountId,
      deviceId,
      projectionToken,
      remainingCommandCount,
      lastScheduledKey,
    });
    if (!key) return;
    lastFollowUp = key;
    attemptAgain();
  }

  async function work(api: LoadDevelopmentRequest, token: string, attempt: SyncAttempt): Promise<void> {
    const heldBack = await ports.heldBack?.();
    if (heldBack) {
      endAttempt();
      tell.heldBack(heldBack);
      answerWaiting(heldBack);
      return;
    }
    if (isAskedFor) await exchange.endWaits();
    isAskedFor = false;
    // Also what came before a question, which may be about it.
    const exchanged = await exchange.records(api, attempt).finally(showPulled);
    storageTrace('sync.effect.result', { attemptId: attempt.attemptId });
    const { deviceId, workspaceProblems, notices, elsewhere } = exchanged;
    store.setState({ workspaceProblems, notices, elsewhere, conflict: null });
    answerWaiting(null);
    heardMs = clock.monotonicMs();
    const moved = await attempt.untimed(() => exchange.files(api, exchanged, attempt));
    // What was entered meanwhile goes at once. The next attempt also moves the files that are left, and says how it stands.
    if (attempt.isFollowed()) return;
    const { length: commands } = await repository().listOutstandingOutbox(500);
    failures = 0;
    endAttempt();
    tell.ended({
      commands,
      moved,
      isKeptBack: notices.length + Object.keys(workspaceProblems).length > 0,
      hasRecords: workbench.getState().snapshot.profiles.length > 0,
    });
    attemptIn(untilNextLook(clock.monotonicMs()));
    followUp(deviceId, token, commands);
  }

  function tellDisconnected(): void {
    lastFollowUp = null;
    if (ports.isOnline()) tell.disconnected();
    else tell.offline();
    attemptIn(LONGEST_RETRY_MS);
  }

  /** Until there is something to keep in step, it counts what the server has for this phone. */
  function tellRestore(): void {
    const { phase, outcome } = restore.getState();
    if (!ports.isOnline()) tell.offline();
    else if (phase === 'failed') tell.failed(outcome);
    else tell.checking();
    if (phase !== 'failed') return;
    // No pass begins before the owner asks for the records again.
    attempted = occasion;
    answerWaiting(outcome);
  }

  /** Starts an attempt if there may be anything to send or to read. */
  function attemptIfDue(isLook = false): void {
    const { snapshot, phase, openFailure } = workbench.getState();
    const { loadDevelopmentRequest: api } = connection.getState();
    if (phase === 'failed') tell.failed(openFailure);
    if (phase !== 'open') return;
    // Where the server had nothing to restore, another phone may begin at any time.
    const isToRestore = snapshot.profiles.length === 0 && restore.getState().phase !== 'ended';
    if (restore.isRestoring() || isToRestore) {
      tellRestore();
      return;
    }
    if (!api) {
      tellDisconnected();
      return;
    }
    const token = loadDevelopmentProjectionSyncToken(snapshot);
    const own = occasion;
    if (isUnderWay && !isLook) tellChecking(false);
    lifecycle.request(JSON.stringify([token, own]), (attempt) => {
      attempted = own;
      tellChecking(isLook);
      return work(api, token, attempt);
    });
  }

  /** The owner asks for it, also where there is no connection yet. */
  function retry(): void {
    isAskedFor = true;
    reconnectAndAttempt();
  }

  /** Ends with the next pass that begins, and fails with a sentence when that does. */
  async function passNow(): Promise<void> {
    if (!connection.getState().loadDevelopmentRequest) {
      throw new Error('Connected workspace is not ready; local data remains stored.');
    }
    const failure = await new Promise<string | null>((end) => {
      awaited.push({ since: occasion + 1, end });
      attemptAgain();
    });
    if (failure !== null) throw new Error(failure);
  }

  const stops = [
    ports.told.onAsk(retry),
    workbench.subscribe(({ snapshot, phase }, before) => {
      const isNews = snapshot !== before.snapshot && !isShowingPulled;
      if (isNews || phase !== before.phase) attemptIfDue();
    }),
    restore.subscribe(({ phase }, before) => {
      if (phase !== before.phase) attemptIfDue();
    }),
    connection.subscribe(({ loadDevelopmentRequest, connectedDevelopmentReason }, before) => {
      if (loadDevelopmentRequest !== before.loadDevelopmentRequest) attemptAgain();
      // The server may be heard again without letting this phone in.
      else if (connectedDevelopmentReason !== before.connectedDevelopmentReason) attemptIfDue(true);
    }),
    appState.add((state) => {
      if (state === 'active') attemptAgain(true);
    }),
    lifecycle.dispose,
    () => cancelNext(),
  ];

  return {
    ...store,

    retry,

    /** Somebody may be about to load by what other phones say is published. */
    lookSoon(): void {
      const isRecent = clock.monotonicMs() - heardMs < RECENT_MS;
      if (!isRecent && !isUnderWay && failures === 0) attemptAgain(true);
    },

    passNow,

    /** Does what the owner chose, and shows it at once: the next touch would save the other version over it. */
    async resolve(request: LoadDevelopmentConflictResolutionRequest): Promise<void> {
      await repository().resolveSyncConflict(request);
      store.setState({ conflict: null });
      await workbench.refresh();
      if (request.choice === 'accept_remote') void ports.planEditors.showChosen(request.entityId);
      attemptAgain();
    },

    /** Brings records from elsewhere than this phone and the server, which hears of them at once. */
    bringRecords: (bring: () => Promise<void>): Promise<void> =>
      exchange.bringRecords(bring).finally(attemptAgain),

    /** What is under way ends unheard, so that nothing else would say that the desk is at rest. */
    close(): void {
      for (const stop of stops) stop();
      endAttempt();
    },
  };
}

export type SyncDesk = ReturnType<typeof createSyncDesk>;
