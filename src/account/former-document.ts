import { ask } from '../core/asking';
import type { DocumentStore } from '../document/document-store';
import { listedItems } from '../document/items/items';
import { personalItemKinds } from '../document/items/kinds';
import type { LocalData } from '../document/local-data';
import { ownerName, ownerNames, withOwnerAddress } from '../document/owner-addresses';
import type { DocumentStorage } from '../document/storage/document-storage';
import type { Dialogs } from '../platform/dialogs';
import { withOwnerAccount } from './record-sync/state-owner';

const countOf = (document: LocalData): number =>
  personalItemKinds().reduce((count, kind) => count + listedItems(document, kind).length, 0);

/**
 * What this phone still holds of an account that had the same e-mail address. A server that lost its data begins with
 * new accounts, and their documents are empty.
 */
function formerDocument(
  storage: Pick<DocumentStorage, 'accountKeys' | 'readStoredLocalData'>,
  { ownKey, accountEmail }: { ownKey: string | null; accountEmail: string },
): LocalData | null {
  for (const key of storage.accountKeys()) {
    const document = key === ownKey ? null : storage.readStoredLocalData(key);
    const isOwn = document && ownerNames(document.settings).includes(ownerName(accountEmail));
    if (isOwn && countOf(document) > 0) return document;
  }
  return null;
}

/** The former document as the new account's own. Its deletions were the former account's: what they named is gone. */
export function takenOver(former: LocalData, current: LocalData): LocalData {
  const { serverAddress, ownerUserId } = current.settings;
  const settings = withOwnerAddress(
    { ...former.settings, serverAddress, lastSyncAt: null },
    ownerUserId ?? '',
  );
  return withOwnerAccount({ ...former, settings, personalItemTombstones: [] }, undefined);
}

const NOT_COPIED =
  'Load development can’t be copied: it stays on this phone with the earlier account, and opens there again once that account’s server is put back from a backup.';

interface OfferPorts {
  storage: Pick<DocumentStorage, 'accountKeys' | 'readStoredLocalData'>;
  documents: Pick<DocumentStore, 'latest' | 'recordKey' | 'commit'>;
  dialogs: Dialogs;
  report(news: string): void;
}

/**
 * Offers a new, empty account what the phone kept of the former one. The former document stays where it is. So does load
 * development, which can't be copied: a phone holds a record's id once, whichever account it belongs to.
 */
export function offerFormerDocument({ storage, documents, dialogs, report }: OfferPorts): void {
  const accountEmail = documents.latest().settings.ownerUserId;
  if (!accountEmail || countOf(documents.latest()) > 0) return;
  const ownKey = documents.recordKey();
  const former = formerDocument(storage, { ownKey, accountEmail });
  if (!former) return;
  const { rifles, loads } = former;
  const take = () => {
    // Somebody may have signed out, or entered something, while the question stood there.
    if (documents.recordKey() !== ownKey || countOf(documents.latest()) > 0) return;
    if (documents.commit((current) => takenOver(former, current))) {
      report(`${countOf(former)} record(s) of your earlier account are in this one now.`);
    }
  };
  const question = {
    title: 'Keep your earlier record?',
    message: `This account is new and empty, but this phone still holds what ${accountEmail} kept before: ${rifles.length} rifle(s), ${loads.length} load(s), ${countOf(former)} record(s) in all. They can be copied into this account and sent to its server. ${NOT_COPIED}`,
    confirm: 'COPY THEM',
    cancel: 'NOT NOW',
  };
  ask(dialogs, question, take);
}
