import { createStore } from 'zustand/vanilla';

export type Tab = 'solution' | 'records' | 'development' | 'targets' | 'import' | 'devices' | 'settings';

export type RecordTab =
  'cabinet' | 'rifles' | 'loads' | 'components' | 'equipment' | 'reloading' | 'dope' | 'chronograph';

export interface AppPlace {
  tab: Tab;
  recordTab: RecordTab;
}

const HOME: AppPlace = { tab: 'solution', recordTab: 'cabinet' };
const MOST_VISITED = 24;
const CLOSING_PRESS_MS = 2000;

export interface NavigationState extends AppPlace {
  menuOpen: boolean;
  activeSetupOpen: boolean;
  /** How often a tab was chosen: one that is chosen again starts at its top. */
  tabChoices: number;
  /** The places to go back to, oldest first. */
  navigationHistory: AppPlace[];
}

export interface NavigationPorts {
  nowMs(): number;
  toast(text: string): void;
  closeApp(): void;
}

/** Answers whether the user may go; one that says no tells the user why, and goes on for them once that is settled. */
export type LeaveGuard = (from: AppPlace, to: AppPlace, goOn: () => void) => boolean;

const same = (a: AppPlace, b: AppPlace) => a.tab === b.tab && a.recordTab === b.recordTab;

/** Where the user is, where they came from, and what the back button does. */
export function createNavigation(ports: NavigationPorts) {
  const initial: NavigationState = {
    ...HOME,
    menuOpen: false,
    activeSetupOpen: false,
    tabChoices: 0,
    navigationHistory: [],
  };
  const store = createStore<NavigationState>(() => initial);
  const guards = new Set<LeaveGuard>();
  let lastBackPressAt = 0;

  const mayGo = (to: AppPlace, goOn: () => void) =>
    [...guards].every((mayLeave) => mayLeave(here(), to, goOn));

  const here = (): AppPlace => {
    const { tab, recordTab } = store.getState();
    return { tab, recordTab };
  };

  /** The solution tab is the root: arriving there forgets the way. */
  function historyAfterLeaving(left: AppPlace, next: AppPlace): AppPlace[] {
    const { navigationHistory } = store.getState();
    if (next.tab === 'solution') return [];
    const last = navigationHistory.at(-1);
    return last && same(last, left)
      ? navigationHistory
      : [...navigationHistory.slice(1 - MOST_VISITED), left];
  }

  /** False: something there must be settled first, and the user stays. What they go for is done once they arrive. */
  function goTo(change: Partial<AppPlace>, arrive = () => {}): boolean {
    const left = here();
    const next = { ...left, ...change };
    if (!same(left, next)) {
      if (!mayGo(next, () => goTo(change, arrive))) return false;
      lastBackPressAt = 0;
      store.setState({ ...next, navigationHistory: historyAfterLeaving(left, next) });
    }
    arrive();
    return true;
  }

  function handleHardwareBack(): void {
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
    if (mayGo(target ?? HOME, handleHardwareBack)) {
      store.setState({ ...(target ?? HOME), navigationHistory });
    }
  }

  return {
    ...store,
    goTo,

    /** A tab chosen in the header or the menu. */
    navigateToTab(tab: Tab): void {
      goTo({ tab }, () =>
        store.setState(({ tabChoices }) => ({ menuOpen: false, tabChoices: tabChoices + 1 })),
      );
    },

    /** Whoever holds unsaved input is asked before the user goes elsewhere, by whatever way. Gives its own end. */
    guard(mayLeave: LeaveGuard): () => void {
      guards.add(mayLeave);
      return () => void guards.delete(mayLeave);
    },

    setMenuOpen: (menuOpen: boolean) => store.setState({ menuOpen }),

    setActiveSetupOpen: (activeSetupOpen: boolean) => store.setState({ activeSetupOpen }),

    handleHardwareBack,

    /** A fresh start, as after signing in or out. */
    reset(): void {
      lastBackPressAt = 0;
      store.setState(initial);
    },
  };
}

export type Navigation = ReturnType<typeof createNavigation>;

/** Hears whenever another page comes on show. */
export const onOtherPage = (navigation: Pick<Navigation, 'subscribe'>, hear: () => void): (() => void) =>
  navigation.subscribe((now, before) => {
    if (now.tab !== before.tab || now.recordTab !== before.recordTab) hear();
  });
