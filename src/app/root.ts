/*
 * Wires the app's state and actions together without any screen. The document store and the
 * session are shared by nearly everything here: the settings in the open document name the server,
 * and the session holds the token and the sign-in phase. Sign-in, launch and sign-out swap the
 * open document through `openRecord` and `openNoRecord`, while account changes go through
 * `perform`, one at a time. `start` must run before stored records are read, since it waits for
 * the databases; `watch` adds the followers that save and synchronize.
 */
import { createStore } from 'zustand/vanilla';
import { followAccountRole } from '../account/account-role';
import {
  type Outcome,
  type SignInDetails,
  saveAiConfiguration,
  updateAccount,
} from '../account/account-settings';
import { type AccountSession, createCredentials } from '../account/credentials';
import { openVerifiedAccount } from '../account/open-account';
import { startAutomaticSync } from '../account/record-sync/automatic-sync';
import { createRecordSync } from '../account/record-sync/record-sync';
import { createSession } from '../account/session';
import { authenticate, type SignInForm } from '../account/sign-in';
import { signOut } from '../account/sign-out';
import { createServerRequest } from '../account/transport';
import { createSolutionController } from '../ballistics/screens/solution-controller';
import { normalizePersonalItemData } from '../cabinet/normalize';
import { createDefaultData } from '../document/defaults';
import { localDataForVerifiedAccount } from '../document/legacy-migration';
import type { DocumentSettings, LocalData } from '../document/local-data';
import { withOwnerAddress } from '../document/owner-addresses';
import { createRecordStore, LEGACY_LOCAL_DATA_KEY } from '../document/record-store';
import { nowIso } from '../shared/times';
import * as trace from '../shared/trace';
import { createDocumentStore } from './document-store';
import { launchSequence } from './launch';
import { createNavigation } from './navigation';
import type { Platform } from './platform';
import { createDrafts } from './use-draft';

/** The app without its screens: what it knows, and what it can do. */
export function createRoot(platform: Platform) {
  const { databases, secureStore, http, dialogs, toast, clock, timers, log } = platform;
  const alert = (title: string, message: string) => dialogs.show({ title, message });

  const records = createRecordStore({ databases, now: nowIso, trace });
  const documents = createDocumentStore({
    createDefault: createDefaultData,
    normalize: (value, accountId) => normalizePersonalItemData(value, { accountId }),
    write: records.writeLocalData,
    nowMs: clock.now,
    timers,
    alert,
    saveFailed: (error) => log.warn('Local record save failed', error),
  });

  // The address is passed as a function, so the session compares against the settings of the
  // moment and not those at start. The document store has to exist before this line.
  const session = createSession(() => documents.latest().settings.serverAddress);
  const navigation = createNavigation({
    nowMs: clock.now,
    toast: toast.show,
    closeApp: platform.backButton.exitApp,
    refuseToLeave: () => false,
  });
  const drafts = createDrafts();
  /** Outlives signing out, except for the password. */
  const signInForm = createStore<SignInForm>(() => ({
    serverAddress: '',
    email: '',
    password: '',
    displayName: '',
    invitationCode: '',
  }));
  // Acts on the step into `signedOut` and not on later changes within that phase, which would
  // overwrite an address being typed. `setState` merges, so the e-mail and the other fields stay.
  session.subscribe(({ authPhase }, before) => {
    if (authPhase === 'signedOut' && before.authPhase !== 'signedOut') {
      signInForm.setState({ serverAddress: documents.latest().settings.serverAddress });
    }
  });
  /** An account action is under way: it shows the overlay, and no second one starts. */
  const working = createStore<boolean>(() => false);

  const solution = createSolutionController({
    documents,
    dialogs,
    report: session.report,
    speech: platform.speech,
    timers,
  });

  const credentials = createCredentials(secureStore);
  // Address and token are read through functions as well: a request made after a change of server
  // or a new sign-in uses the new values without this being built again.
  const request = createServerRequest({
    serverAddress: () => documents.latest().settings.serverAddress,
    token: session.token,
    reachable: () => session.setOnline(true),
    fetcher: http,
  });

  const sync = createRecordSync({
    documents,
    session,
    request,
    values: { read: records.readRawLocalValue, write: records.writeNote },
    timers,
    monotonicMs: clock.monotonicMs,
    nowIso,
  });

  /** A protected record is announced once: it opens, but nothing will be saved over it. */
  const announced = new Set<string>();
  // Called whenever a record is opened, but speaks once for each key while this root lives.
  // Signing out and in again on the same account stays quiet; another account with a protected
  // record gets its own alert.
  function announceProtectedLocalRecord(key: string): void {
    const reason = records.protectedLocalRecords.get(key);
    if (reason === undefined || announced.has(key)) return;
    announced.add(key);
    session.report('Local record protected — recovery is required before it can be replaced.');
    alert(
      'Local record protected',
      `TallowVane could not safely read this existing local record (${reason}). The exact SQLite value has not been overwritten and automatic local writes to it are blocked.`,
    );
  }

  // The new document is in place before it is declared ready, so nobody is told to go ahead with
  // the previous one. The announcement comes last because it needs the key found by the read.
  function openRecord(account: Omit<AccountSession, 'token'>): void {
    const { key, data } = localDataForVerifiedAccount(records, account);
    documents.open({ document: data, recordKey: key, accountId: account.accountId });
    documents.setReady();
    announceProtectedLocalRecord(key);
  }

  // With null for key and account, the blank document belongs to nobody. It keeps the server
  // address, since requests and the next sign-in take the server from the settings.
  function openNoRecord(serverAddress: string): void {
    const blank = createDefaultData();
    const document = { ...blank, settings: { ...blank.settings, serverAddress } };
    documents.open({ document: normalizePersonalItemData(document), recordKey: null, accountId: null });
  }

  // The `false` marks this as no edit of the record, unlike the e-mail change in `updateAccount`,
  // which leaves it out in order to be uploaded.
  const changeSettings = (change: Partial<DocumentSettings>) =>
    documents.update((current) => ({ ...current, settings: { ...current.settings, ...change } }), false);

  const accountPorts = {
    session,
    credentials,
    record: {
      open: openRecord,
      save: documents.saveNow,
      // The address is read from the document that is about to be replaced; afterwards just the
      // blank one would be left to ask.
      close: () => openNoRecord(documents.latest().settings.serverAddress),
    },
    sync,
    startAfresh() {
      navigation.reset();
      // `true` replaces the whole state. Merging an empty object would leave the drafts of the
      // previous account standing.
      drafts.setState({}, true);
    },
  };

  /** Runs one account action at a time and shows what came of it. True: it did what was asked. */
  async function perform(action: () => Promise<Outcome | null>): Promise<boolean> {
    // No `await` stands between this check and the next line, so two quick presses cannot both get
    // through. The second gets false, the same answer as an action that failed.
    if (working.getState()) return false;
    working.setState(true);
    try {
      const outcome = await action();
      if (outcome) alert(outcome.title, outcome.message);
      // A null outcome shows no alert and counts as not done. An outcome with `done: true` shows
      // its alert and gives true, on which a form may clear its fields.
      return outcome?.done ?? false;
    } finally {
      // Runs after an error too, which still reaches the caller. If `working` stayed true, every
      // later action would be turned away.
      working.setState(false);
    }
  }

  const actions = {
    async signIn(): Promise<void> {
      const form = signInForm.getState();
      const refusal = await authenticate(
        {
          fetcher: http,
          async storeServerAddress(serverAddress) {
            // Stored first: if that fails, the settings keep the old address and the two do not
            // drift apart.
            await credentials.storeServerAddress(serverAddress);
            changeSettings({ serverAddress });
          },
          openAccount: (account) => openVerifiedAccount(accountPorts, account),
          // A failed attempt marks the session offline; `reachable` above sets it online again.
          failed: () => session.setOnline(false),
        },
        form,
        session.getState().signInMode,
      );
      // No refusal means signed in, and the password leaves the form. After a refusal it stays, so
      // a typing mistake can be corrected.
      if (refusal) alert(refusal.title, refusal.message);
      else signInForm.setState({ password: '' });
    },

    /** Like signing in, this outlasts the app's end; the session stays good for its own server only. */
    changeServerAddress(serverAddress: string): void {
      // Settings and form change at once, without waiting for secure storage. If storing fails,
      // the new address holds for this run and the failure is logged.
      changeSettings({ serverAddress });
      signInForm.setState({ serverAddress });
      credentials
        .storeServerAddress(serverAddress)
        .catch((error) => log.warn('Server address not stored', error));
    },

    restore: () => void sync.restore(),
    syncNow: () => perform(sync.syncNow),

    signOut: () => signOut({ ...accountPorts, request, alert }),

    updateAccount(details: SignInDetails): Promise<boolean> {
      // Remembered before the request goes out. If the user signs out or changes account while the
      // server answers, `emailChanged` finds a different id and leaves the stored e-mail and the
      // open document alone.
      const accountId = session.getState().verifiedAccountId;
      return perform(() =>
        updateAccount(
          {
            request,
            async emailChanged(email) {
              if (session.getState().verifiedAccountId !== accountId) return;
              await credentials.storeAccountEmail(email);
              // The server's copy must learn the new address, so this change is uploaded.
              documents.update((current) => ({
                ...current,
                settings: withOwnerAddress(current.settings, email),
              }));
            },
          },
          details,
        ),
      );
    },

    saveAiKey: (key: string) =>
      perform(() =>
        saveAiConfiguration(
          {
            request,
            // Just the flag goes into the settings here, not the key.
            configured(aiConfigured) {
              changeSettings({ aiConfigured });
              session.report('AI, voice and photos connected.');
            },
          },
          key,
        ),
      ),
  };

  return {
    platform,
    documents,
    session,
    navigation,
    solution,
    drafts,
    signInForm,
    restoreStatus: sync.restoreStatus,
    serverRevision: sync.serverRevision,
    working,
    request,
    dialogs,
    actions,
    records,

    /** A screen that failed is left: drawing it again would only fail again. */
    screenFailed(error: unknown): void {
      log.warn('QUENLARK screen error', error);
      navigation.reset();
    },

    /** Follows the app's own life; gives the function that stops it. */
    watch(): () => void {
      const stops = [
        platform.appState.add((state) => {
          // Every state other than `active` saves, since the app may not get another chance to
          // run.
          if (state !== 'active') documents.saveNow();
        }),
        followAccountRole(session, request),
        startAutomaticSync({ documents, session, timers, sync }),
      ];
      return () => {
        for (const stop of stops) stop();
      };
    },

    async start(): Promise<void> {
      // The launch reads stored records, so the databases have to be ready first.
      await databases.ready();
      await launchSequence({
        session,
        credentials,
        fetcher: http,
        record: {
          storedServerAddress: () => readLocalData().settings.serverAddress,
          openNone: openNoRecord,
          open: openRecord,
          ready: documents.setReady,
        },
      });
    },
  };

  function readLocalData(): LocalData {
    // Before a first save there is nothing under this key, and the address then comes from the
    // document now in memory.
    return records.readStoredLocalData(LEGACY_LOCAL_DATA_KEY) ?? documents.latest();
  }
}

/**
 * Derived from the returned object, so whatever is added there is at once known to `useRoot` and
 * the screens.
 */
export type Root = ReturnType<typeof createRoot>;
