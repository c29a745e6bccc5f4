import { createStore } from 'zustand/vanilla';
import { ask, type Question } from '../core/asking';
import type { DocumentStore } from '../document/document-store';
import type { LocalData } from '../document/local-data';
import { proofOf } from '../document/normalize';
import { ownerName, ownerNames } from '../document/owner-addresses';
import type { OtherAccount } from '../document/storage/accounts-on-phone';
import type { DocumentStorage } from '../document/storage/document-storage';
import { accountLocalDataKey } from '../document/storage/stored-keys';
import type { Dialogs } from '../platform/dialogs';
import { errorText } from '../shared/error-text';
import { inTurns } from '../shared/in-turns';
import { normalizeConfiguredApiUrl } from '../shared/server-address';
import { membersOf, textOf } from '../shared/stored-values';
import type { Timers } from '../shared/timers';
import { counted } from '../shared/words';
import { countOf, lacksNothing, withFormer } from './former-document';

export interface FormerAccountsPorts {
  storage: Pick<
    DocumentStorage,
    'isUnsent' | 'otherAccounts' | 'ownerOf' | 'readBesideOpen' | 'readNote' | 'writeNote'
  >;
  documents: Pick<DocumentStore, 'latest' | 'recordKey' | 'commit' | 'subscribe'>;
  dialogs: Dialogs;
  timers: Timers;
  /** Whose document is open. */
  accountId(): string;
  report(news: string): void;
  /** Goes on under the id of a former account, where the server can: then its own document is open. */
  goOnAs(accountId: string): Promise<void>;
}

interface Former extends OtherAccount {
  isOfThisServer: boolean;
  /** The owner has said no to it. */
  isDeclined: boolean;
}

interface Left extends Former {
  document: LocalData;
}

/** The open document has everything of the other one; the owner doesn't want it now; or it is somebody else's. */
type Answer = 'settled' | 'declined' | 'foreign';

/**
 * What this phone still holds of accounts that had the same e-mail address, and the open one lacks. A server that has lost
 * its data begins with new accounts, and one that was put back knows nothing of those that came later.
 */
export function createFormerAccounts(ports: FormerAccountsPorts) {
  const { storage, documents, dialogs, timers } = ports;
  /** As long as something is left behind on this phone, the record is not in step. */
  const { setState, ...store } = createStore(() => ({
    isLeft: false,
    isDevelopmentLeft: false,
    /** In which account load development said that somebody else's waits. */
    othersWaitBeside: null as string | null,
  }));
  let isBringing = false;

  const noteKey = (recordKey = documents.recordKey()) => `quenlark.former-documents.${recordKey}`;

  function answers(key = noteKey()): Record<string, unknown> {
    try {
      return membersOf(JSON.parse(storage.readNote(key) ?? '{}'));
    } catch {
      return {};
    }
  }

  /** Reading years of records takes a phone long: it is done once for each time that they were written. */
  function note(accounts: readonly OtherAccount[], answer: Answer): void {
    const added = accounts.map(({ key, accountId, writtenAt }) => [key, { accountId, writtenAt, answer }]);
    storage.writeNote(noteKey(), JSON.stringify({ ...answers(), ...Object.fromEntries(added) }));
  }

  function unsettled(): Former[] {
    const ownKey = documents.recordKey();
    const { ownerUserId, serverAddress } = documents.latest().settings;
    if (!ownKey || !ownerUserId) return [];
    const known = answers();
    return storage.otherAccounts(ownKey).flatMap((account) => {
      const { writtenAt, answer } = membersOf(known[account.key]);
      if (writtenAt === account.writtenAt && answer !== 'declined') return [];
      const owner = storage.ownerOf(account.key);
      if (!owner.emails.includes(ownerName(ownerUserId))) {
        note([account], 'foreign');
        return [];
      }
      const isOfThisServer = owner.serverAddress === normalizeConfiguredApiUrl(serverAddress);
      return [{ ...account, isOfThisServer, isDeclined: answer === 'declined' }];
    });
  }

  const withAll = (current: LocalData, left: readonly Pick<Left, 'document'>[]): LocalData =>
    left.reduce((joined, { document }) => withFormer(joined, document, ports.accountId()), current);

  /** Null when the open document lacks nothing of it, or when it can't be read: then it stays where it is. */
  async function read(former: Former): Promise<Left | null> {
    try {
      const document = await inTurns(storage.readBesideOpen(former.key), timers);
      if (!document) return null;
      await inTurns(proofOf(document), timers);
      const current = documents.latest();
      if (!lacksNothing(current, withAll(current, [{ document }]))) return { ...former, document };
      note([former], 'settled');
    } catch {}
    return null;
  }

  function questionAbout(left: readonly Left[]): Question {
    const current = documents.latest();
    const { ownerUserId } = current.settings;
    const own = countOf(current);
    const count = countOf(withAll(current, left)) - own;
    const what = count > 0 ? counted(count, 'record') : 'entries';
    const facts =
      own === 0
        ? `This account is new and empty, but this phone still holds ${what} of an earlier one of ${ownerUserId}.`
        : `This phone still holds ${what} of an earlier account of ${ownerUserId} that this one lacks.`;
    return {
      title: 'Keep your earlier record?',
      message: `${facts} They can go on here, together with your load development, and are sent to this server then.`,
      confirm: 'KEEP THEM',
      cancel: 'NOT NOW',
    };
  }

  async function bring(left: readonly Left[]): Promise<void> {
    const openBefore = { key: documents.recordKey(), document: documents.latest() };
    // It may still be written in until the other one is read.
    const stop = documents.subscribe(({ document }) => {
      if (documents.recordKey() === openBefore.key) openBefore.document = document;
    });
    isBringing = true;
    try {
      await ports.goOnAs(left[0]!.accountId);
      const ownKey = documents.recordKey();
      const others = [openBefore, ...left].filter(({ key }) => key !== ownKey);
      if (!documents.commit((current) => withAll(current, others))) return;
      note(
        storage.otherAccounts(ownKey).filter(({ key }) => others.some((other) => other.key === key)),
        'settled',
      );
      setState({ isLeft: false });
      ports.report('Your earlier record is in this account now.');
    } catch (error) {
      const message = `Nothing is lost, and you will be asked again. ${errorText(error, '')}`.trim();
      dialogs.show({ title: 'Your earlier record waits', message });
    } finally {
      stop();
      isBringing = false;
    }
  }

  /** The accounts of which this one has everything. */
  const settledIn = (accountId: string): string[] =>
    Object.values(answers(noteKey(accountLocalDataKey(accountId))))
      .map(membersOf)
      .filter(({ answer }) => answer === 'settled')
      .map(({ accountId }) => textOf(accountId));

  /** The accounts of other people, but for those that live on in another one. */
  function strangers(): OtherAccount[] {
    const others = storage.otherAccounts(documents.recordKey());
    const settled = new Set(others.flatMap(({ accountId }) => settledIn(accountId)));
    const own = ownerNames(documents.latest().settings);
    return others.filter(
      ({ key, accountId }) =>
        !settled.has(accountId) && !storage.ownerOf(key).emails.some((email) => own.includes(email)),
    );
  }

  return {
    ...store,
    settledIn,

    /** Whether this phone holds what somebody else's server lacks: given away with it, that would be lost. */
    doOthersWait: (): boolean =>
      (documents.recordKey() !== null && store.getState().othersWaitBeside === documents.recordKey()) ||
      strangers().some(({ key }) => storage.isUnsent(key)),

    strangerIds: (): string[] => strangers().map(({ accountId }) => accountId),

    tellOthersDevelopment(doesWait: boolean): void {
      const othersWaitBeside = doesWait ? documents.recordKey() : null;
      if (store.getState().othersWaitBeside !== othersWaitBeside) setState({ othersWaitBeside });
    },

    /** Load development follows by itself, where it is open. */
    tellDevelopment(isDevelopmentLeft: boolean): void {
      if (store.getState().isDevelopmentLeft !== isDevelopmentLeft) setState({ isDevelopmentLeft });
    },

    /**
     * Asks about what was left behind. What the owner didn't want is asked about again when they have signed in, unless it
     * may well be the record of another server.
     */
    async look(hasSignedIn: boolean): Promise<void> {
      const ownKey = documents.recordKey();
      const isOpen = () => documents.recordKey() === ownKey && !isBringing;
      if (!isOpen()) return;
      const formers = unsettled();
      const isEmpty = countOf(documents.latest()) === 0;
      const isAsked = (former: Former) =>
        !former.isDeclined || (hasSignedIn && (former.isOfThisServer || isEmpty));
      const isMissed = (former: Former) => former.isOfThisServer || !former.isDeclined;
      setState({ isLeft: formers.some(isMissed) });

      const left: Left[] = [];
      for (const former of formers.filter(isAsked)) {
        const found = await read(former);
        if (!isOpen()) return;
        if (found) left.push(found);
      }
      const declined = formers.filter((former) => !isAsked(former));
      setState({ isLeft: [...left, ...declined].some(isMissed) });
      if (left.length === 0) return;
      ask(
        dialogs,
        questionAbout(left),
        () => isOpen() && void bring(left),
        () => {
          if (!isOpen()) return;
          note(left, 'declined');
          setState({ isLeft: [...left, ...declined].some(({ isOfThisServer }) => isOfThisServer) });
        },
      );
    },
  };
}
