import { createStore } from 'zustand/vanilla';
import type { Core } from '../../../core/core';

interface ResultRequest {
  shotEventId: string;
  /** Its result is to be read in the history, not entered. */
  isToRead: boolean;
}

/** Leads from other pages to the result of a fired shot. */
export function createResultRequests({ session, navigation }: Core) {
  const requests = createStore<{ request: ResultRequest | null }>(() => ({ request: null }));
  const answered = () => requests.setState({ request: null });
  session.onAccountChange(answered);

  function ask(request: ResultRequest): void {
    if (navigation.goTo({ tab: 'records', recordTab: 'dope' })) requests.setState({ request });
  }

  return {
    ...requests,
    answered,
    /** Opens its form; a shot that has its result gets that corrected. */
    enterResult: (shotEventId: string) => ask({ shotEventId, isToRead: false }),
    showResult: (shotEventId: string) => ask({ shotEventId, isToRead: true }),
  };
}
