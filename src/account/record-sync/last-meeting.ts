import { COLLECTION_OF_KIND, personalItemKinds } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { CURRENT_ANDROID_VERSION_CODE } from '../../shared/build-settings';
import { isSameContent } from '../../shared/same-content';
import { membersOf } from '../../shared/stored-values';
import { type BetaStateEnvelope, revisionIn } from './envelope';
import { lostCollection } from './retention';
import type { StateAccountContext } from './state-owner';

const KEY_PREFIX = 'quenlark.server-record.v1.';

/** Short texts that the phone keeps beside the document. */
export interface Notes {
  read(key: string): string | null;
  write(key: string, value: string): void;
}

export interface LastMeetingPorts {
  notes: Notes;
  accountId: string;
  server: string | null;
  context(): StateAccountContext;
}

/**
 * Remembers over the app's end which record of the server the phone's document goes on from: asking whether that is
 * still the one costs little, fetching it again may take longer than the reception lasts.
 */
export function createLastMeeting({ notes, accountId, server, context }: LastMeetingPorts) {
  const key = KEY_PREFIX + encodeURIComponent(accountId);

  /** The note holds for this server, for what this release makes of its record, and for documents of this descent. */
  const holdsFor = ({ lineage }: LocalData) => ({
    server,
    release: CURRENT_ANDROID_VERSION_CODE,
    upload: lineage?.upload ?? null,
  });

  return {
    note({ revision, updatedAt, state }: BetaStateEnvelope, document: LocalData): void {
      const lists = personalItemKinds().map((kind) => COLLECTION_OF_KIND[kind]);
      const ids = Object.fromEntries(lists.map((list) => [list, state[list].map(({ id }) => ({ id }))]));
      try {
        notes.write(key, JSON.stringify({ holdsFor: holdsFor(document), revision, updatedAt, ids }));
      } catch {
        // Without it, the next start fetches the record.
      }
    },

    /** The server's record as far as the document tells it; null when that has to be fetched. */
    recall(document: LocalData): BetaStateEnvelope | null {
      try {
        const noted = membersOf(JSON.parse(notes.read(key) ?? '{}'));
        if (!document.lineage?.upload || !isSameContent(noted.holdsFor, holdsFor(document))) return null;
        // What got lost on the phone is to come back from the server.
        if (lostCollection({ ...document, ...membersOf(noted.ids) }, document, context())) return null;
        return { ...revisionIn(noted), state: document, mayLackEdits: true };
      } catch {
        return null;
      }
    },
  };
}

export type LastMeeting = ReturnType<typeof createLastMeeting>;
