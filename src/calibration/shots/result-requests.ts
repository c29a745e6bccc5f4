import { createStore } from 'zustand/vanilla';
import type { Core } from '../../core/core';

/** Leads from other pages to the form for the result of a fired shot. */
export function createResultRequests({ session, navigation }: Core) {
  const requests = createStore<{ shotEventId: string | null }>(() => ({ shotEventId: null }));
  const answered = () => requests.setState({ shotEventId: null });
  session.onAccountChange(answered);
  return {
    ...requests,
    answered,

    enterResult(shotEventId: string): void {
      if (navigation.goTo({ tab: 'records', recordTab: 'dope' })) requests.setState({ shotEventId });
    },
  };
}
