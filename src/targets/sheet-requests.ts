import { createStore } from 'zustand/vanilla';
import type { Core } from '../core/core';

/** Leads from other pages to where the sheets are printed whose photos are measured. */
export function createSheetRequests({ session, navigation }: Core) {
  const requests = createStore<{ isAsked: boolean }>(() => ({ isAsked: false }));
  const answered = () => requests.setState({ isAsked: false });
  session.onAccountChange(answered);
  return {
    ...requests,
    answered,

    printSheet(): void {
      if (navigation.goTo({ tab: 'records', recordTab: 'dope' })) requests.setState({ isAsked: true });
    },
  };
}
