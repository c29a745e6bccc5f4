/*
 * Drives the navigation store through its public calls and checks where the user ends up, what is
 * remembered of the way, and when the back button closes the app. Each test builds its own store
 * with a clock set by hand and mocks for the toast and for closing. Places are compared as one
 * string, tab before record tab.
 */
import { expect, test, vi } from 'vitest';
import { createNavigation, type RecordTab } from './navigation';

function navigation() {
  // Must start more than 2000 ms after zero: the store's last press starts at 0, so with a smaller
  // clock the very first press would already close the app.
  const clock = { ms: 100_000 };
  const toast = vi.fn();
  const closeApp = vi.fn();
  const nav = createNavigation({ nowMs: () => clock.ms, toast, closeApp });
  const place = () => `${nav.getState().tab}/${nav.getState().recordTab}`;
  return { nav, clock, toast, closeApp, place };
}

test('back walks through the visited places, newest first, and ends at the solution', () => {
  const { nav, place } = navigation();
  nav.goTo({ tab: 'settings' });
  nav.goTo({ tab: 'records' });
  nav.goTo({ recordTab: 'rifles' });
  nav.goTo({ recordTab: 'loads' });
  const walked = [1, 2, 3, 4].map(() => {
    nav.handleHardwareBack();
    return place();
  });
  expect(walked).toEqual(['records/rifles', 'records/cabinet', 'settings/cabinet', 'solution/cabinet']);
});

test('only the 24 newest places are kept', () => {
  const { nav, place } = navigation();
  const tabs: RecordTab[] = ['rifles', 'loads'];
  nav.goTo({ tab: 'records' });
  // 31 moves leave 31 places, of which the newest 24 stay. The oldest of these is the one left at
  // i = 6, records/loads, so 24 presses end there. One more finds an empty history and falls back
  // to solution/cabinet.
  for (let i = 0; i < 30; i += 1) nav.goTo({ recordTab: tabs[i % 2] });
  expect(nav.getState().navigationHistory).toHaveLength(24);
  for (let i = 0; i < 24; i += 1) nav.handleHardwareBack();
  expect(place()).toBe('records/loads');
  nav.handleHardwareBack();
  expect(place()).toBe('solution/cabinet');
});

test('arriving at the solution by any way forgets the places before it', () => {
  const { nav } = navigation();
  nav.goTo({ tab: 'records' });
  nav.goTo({ tab: 'settings' });
  nav.navigateToTab('solution');
  expect(nav.getState().navigationHistory).toEqual([]);
});

// The limit is inclusive: 2000 <= 2000 closes, while 2001 counts as a new first press and shows
// the toast again.
test.each([
  ['2000 ms apart close the app', 2000, 1, 1],
  ['2001 ms apart ask twice', 2001, 2, 0],
])('two back presses on the solution %s', (_, apart, toasts, closed) => {
  const { nav, clock, toast, closeApp } = navigation();
  nav.handleHardwareBack();
  clock.ms += apart;
  nav.handleHardwareBack();
  expect(toast).toHaveBeenCalledTimes(toasts);
  expect(closeApp).toHaveBeenCalledTimes(closed);
});

test('a visit elsewhere between two back presses starts the count anew', () => {
  const { nav, closeApp } = navigation();
  nav.handleHardwareBack();
  nav.goTo({ tab: 'settings' });
  // This press only leads from the settings to the solution. The clock stands still, so the last
  // press would close the app if moving hadn't set the remembered press time back to 0.
  nav.handleHardwareBack();
  nav.handleHardwareBack();
  expect(closeApp).not.toHaveBeenCalled();
});

test('unsaved input keeps the user, whichever way they try to go', () => {
  const { nav, place } = navigation();
  nav.goTo({ tab: 'records', recordTab: 'loads' });
  nav.setMenuOpen(true);
  const release = nav.guard((from) => from.recordTab !== 'loads');
  nav.navigateToTab('settings');
  nav.goTo({ recordTab: 'rifles' });
  nav.handleHardwareBack();
  expect(place()).toBe('records/loads');
  // The menu closes only on arrival, so a refused move leaves it open.
  expect(nav.getState().menuOpen).toBe(true);
  release();
  nav.handleHardwareBack();
  expect(place()).toBe('solution/cabinet');
});

test('what somebody goes for is done once they arrive, however long they are kept before', () => {
  const { nav, place } = navigation();
  nav.goTo({ tab: 'records', recordTab: 'loads' });
  let goOn = () => {};
  const release = nav.guard((_from, _to, go) => {
    goOn = go;
    return false;
  });
  const arrive = vi.fn();
  nav.goTo({ recordTab: 'rifles' }, arrive);
  expect(arrive).not.toHaveBeenCalled();
  // Going on calls goTo again, which asks the guards anew: a guard still in place would refuse a
  // second time.
  release();
  goOn();
  expect(place()).toBe('records/rifles');
  expect(arrive).toHaveBeenCalledTimes(1);
});
