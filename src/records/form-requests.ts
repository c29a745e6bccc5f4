import { createStore } from 'zustand/vanilla';
import type { Core } from '../core/core';
import type { PersonalItemKind } from '../document/items/kinds';
import { RIFLE_FACTS } from './forms/needed-facts';

/** A record form that another page asks for: of a new record, or of the one with this id. */
export interface FormRequest {
  kind: PersonalItemKind;
  id?: string;
  /** What a solution misses of the record: the cursor goes to the field that gives it. */
  missingFact?: string;
  /** What is known of it elsewhere: stands in the fields, and is saved only when the user does. */
  entries?: object;
}

/** Holds the request that no record screen has answered yet. */
export function createFormRequests({ session, navigation, documents }: Core) {
  const requests = createStore<{ request: FormRequest | null }>(() => ({ request: null }));
  session.onAccountChange(() => requests.setState({ request: null }));
  return {
    ...requests,
    answered: () => requests.setState({ request: null }),

    /** Opens the active rifle or load where it lacks what a solution misses. */
    complete(missingFact: string): void {
      const { activeRifleId, activeLoadId } = documents.latest();
      const isOfRifle = RIFLE_FACTS.some(({ fact }) => fact === missingFact);
      const request: FormRequest = isOfRifle
        ? { kind: 'rifle', id: activeRifleId, missingFact }
        : { kind: 'load', id: activeLoadId, missingFact };
      const isThere = navigation.goTo({ tab: 'records', recordTab: isOfRifle ? 'rifles' : 'loads' });
      if (isThere) requests.setState({ request });
    },
  };
}
