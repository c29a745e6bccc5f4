import { createStore } from 'zustand/vanilla';

export const TABS = [
  ['solution', 'SOLUTION'],
  ['records', 'MY WORKSPACE'],
  ['development', 'LOAD DEVELOPMENT'],
  ['targets', 'TARGET LIBRARY'],
  ['import', 'IMPORT'],
  ['devices', 'DEVICES'],
  ['settings', 'SETTINGS'],
] as const;
export type Tab = (typeof TABS)[number][0];

export type RecordTab =
  'cabinet' | 'rifles' | 'loads' | 'components' | 'equipment' | 'reloading' | 'dope' | 'chronograph';

export interface Place {
  tab: Tab;
  recordTab: RecordTab;
}

const HOME: Place = { tab: 'solution', recordTab: 'cabinet' };
const MOST_VISITED = 24;
const CLOSING_PRESS_MS = 2000;

export interface NavigationState extends Place {
  menuOpen: boolean;
  activeSetupOpen: boolean;
  /** The places to go back to, oldest first. */
  navigationHistory: Place[];
}

export interface NavigationPorts {
  nowMs(): number;
  toast(text: string): void;
  closeApp(): void;
  /** Why the current tab can't be left yet: shown, and nothing changes. */
  refuseToLeave(tab: Tab): boolean;
}

const same = (a: Place, b: Place) => a.tab === b.tab && a.recordTab === b.recordTab;

/** Where the user is, where they came from, and what the back button does. */
export function createNavigation(ports: NavigationPorts) {
  const initial: NavigationState = {
    ...HOME,
    menuOpen: false,
    activeSetupOpen: false,
    navigationHistory: [],
  };
  const store = createStore<NavigationState>(() => initial);
  let lastBackPressAt = 0;

  const here = (): Place => {
    const { tab, recordTab } = store.getState();
    return { tab, recordTab };
  };

  /** The solution tab is the root: arriving there forgets the way. */
  function historyAfterLeaving(left: Place, next: Place): Place[] {
    const { navigationHistory } = store.getState();
    if (next.tab === 'solution') return [];
    const last = navigationHistory.at(-1);
    return last && same(last, left)
      ? navigationHistory
      : [...navigationHistory.slice(1 - MOST_VISITED), left];
  }

  function goTo(change: Partial<Place>): void {
    const left = here();
    const next = { ...left, ...change };
    if (same(left, next)) return;
    lastBackPressAt = 0;
    store.setState({ ...next, navigationHistory: historyAfterLeaving(left, next) });
  }

  return {
    ...store,
    goTo,

    /** A tab chosen in the header or the menu: refused while the current one holds unsaved input. */
    navigateToTab(tab: Tab): void {
      const current = store.getState().tab;
      if (tab !== current && ports.refuseToLeave(current)) return;
      goTo({ tab });
      store.setState({ menuOpen: false });
    },

    setMenuOpen: (menuOpen: boolean) => store.setState({ menuOpen }),

    setActiveSetupOpen: (activeSetupOpen: boolean) => store.setState({ activeSetupOpen }),

    handleHardwareBack(): void {
      const current = here();
      if (current.tab === 'solution') {
        const now = ports.nowMs();
        if (now - lastBackPressAt <= CLOSING_PRESS_MS) {
          lastBackPressAt = 0;
          ports.closeApp();
        } else {
          lastBackPressAt = now;
          ports.toast('Druk TERUG weer om TallowVane toe te maak / Press BACK again to close');
        }
        return;
      }
      const navigationHistory = [...store.getState().navigationHistory];
      let target = navigationHistory.pop();
      while (target && same(target, current)) target = navigationHistory.pop();
      lastBackPressAt = 0;
      store.setState({ ...(target ?? HOME), navigationHistory });
    },

    /** A fresh start, as after signing in or out. */
    reset(): void {
      lastBackPressAt = 0;
      store.setState(initial);
    },
  };
}

export type Navigation = ReturnType<typeof createNavigation>;
