import { createStore } from 'zustand/vanilla';
import { createDefaultData } from '../document/defaults';
import { createDocumentStore, type DocumentStore } from '../document/document-store';
import { normalizePersonalItemData } from '../document/normalize';
import { createDocumentStorage } from '../document/storage/document-storage';
import type { Platform } from '../platform/platform';
import type { AskServer } from '../platform/printing';
import { fetchWithTimeout } from '../shared/request-timeout';
import { normalizeConfiguredApiUrl } from '../shared/server-address';
import { createServerRequest } from '../shared/server-request';
import { nowIso } from '../shared/times';
import * as trace from '../shared/trace';
import { createNavigation } from './navigation';
import { createSession } from './session';

function createFoundation(platform: Platform) {
  const { databases, http, dialogs, toast, clock, timers, log } = platform;
  const alert = (title: string, message: string) => dialogs.show({ title, message });

  const storage = createDocumentStorage({ databases, now: nowIso, trace });
  const store = createDocumentStore({
    createDefault: createDefaultData,
    normalize: (value, accountId, before) => normalizePersonalItemData(value, { accountId, before }),
    write: storage.writeLocalData,
    writeEarly: storage.writeEarly,
    writeAhead: storage.writeAhead,
    nowMs: clock.now,
    timers,
    alert,
    saveFailed: (error) => log.warn('Local record save failed', error),
  });
  const serverAddress = () => store.latest().settings.serverAddress;
  const session = createSession(serverAddress);
  let takeDoneBack = () => {};
  const documents: DocumentStore = {
    ...store,
    commit(change) {
      const isKept = store.commit(change);
      if (isKept) takeDoneBack();
      return isKept;
    },
  };
  const request = createServerRequest({
    serverAddress,
    token: session.token,
    heard: session.heard,
    tokenProven: session.tokenProven,
    askTime: clock.ask,
    fetcher: http,
  });
  /** A plain request to the account's server, for what is no JSON. It gets a minute: printing takes its time. */
  const askServer: AskServer = (path, { headers, ...options }) =>
    fetchWithTimeout(
      `${normalizeConfiguredApiUrl(serverAddress())}${path}`,
      { ...options, headers: { ...headers, Authorization: `Bearer ${session.token()}` } },
      { operationName: 'The server’s answer', timeoutMs: 60_000, fetcher: http },
    );
  const navigation = createNavigation({
    nowMs: clock.now,
    toast: toast.show,
    closeApp: platform.backButton.exitApp,
  });
  // News is about what the user just did, and that is over when they go elsewhere.
  navigation.subscribe((now, before) => {
    if (now.tab !== before.tab || now.recordTab !== before.recordTab) session.report('');
  });

  return {
    platform,
    storage,
    documents,
    session,
    request,
    askServer,
    navigation,
    alert,
    /** Tells what the user has just done, until the next thing is done. Gives the function that takes it back before. */
    tellDone(news: string): () => void {
      takeDoneBack = session.report(news);
      return takeDoneBack;
    },
    /** The next thing is begun: nobody reads any more what was told of the last one. */
    goOn: () => takeDoneBack(),
    /** What is being done that concerns the whole app: the main screen says it over every page. */
    working: createStore<readonly string[]>(() => []),
    /** What is typed but not yet sent: it survives a look at another tab, and ends with the account. */
    drafts: createStore<Record<string, string>>(() => ({})),
  };
}

/** Makes a subject's state and actions out of what every subject is given. */
export type CreateSubject<Subject> = (core: Core) => Subject;

/** What every subject stands on: the document, the session, the server, the phone, and the way through the app. */
export interface Core extends ReturnType<typeof createFoundation> {
  /** The app's one instance of a subject, known by the function that makes it. */
  subject<Subject>(create: CreateSubject<Subject>): Subject;
}

export function createCore(platform: Platform): Core {
  const subjects = new Map<CreateSubject<unknown>, unknown>();
  const core: Core = {
    ...createFoundation(platform),
    subject<Subject>(create: CreateSubject<Subject>): Subject {
      if (!subjects.has(create)) subjects.set(create, create(core));
      return subjects.get(create) as Subject;
    },
  };
  return core;
}
