import { createStore } from 'zustand/vanilla';
import type { Core } from '../core/core';

/** What other pages speak of that stands somewhere on the long DOPE page. */
export type DopePart = 'sheet' | 'range day' | 'decisions';

/** Leads from other pages to a part of the DOPE page, which is open then. */
export function createDopeParts({ session, navigation }: Core) {
  const parts = createStore<{ sought: DopePart | null }>(() => ({ sought: null }));
  const found = () => parts.setState({ sought: null });
  session.onAccountChange(found);
  return {
    ...parts,
    found,

    leadTo(sought: DopePart): void {
      if (navigation.goTo({ tab: 'records', recordTab: 'dope' })) parts.setState({ sought });
    },
  };
}
