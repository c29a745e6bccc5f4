/*
 * Drives the dock through put, seen and used with plain numbers for heights, and reads from its
 * store which form is docked after each call.
 */
import { expect, test } from 'vitest';
import { createFormDock, visibleHeight } from './form-dock';

test('docks the button of the form worked on while it can be seen, else of the one seen most', () => {
  const dock = createFormDock();
  const docked = () => dock.getState().docked;
  for (const label of ['tool', 'setting']) dock.put(label, { save: { label, onPress: () => {} } });

  dock.seen({ tool: 300, setting: 200 });
  expect(docked()).toBe('tool');
  dock.used('setting');
  expect(docked()).toBe('setting');
  dock.seen({ tool: 500, setting: 20 });
  expect(docked()).toBe('tool');
  // A warning above the page has left no more room.
  dock.seen({ tool: -100, setting: 90 });
  // Neither height reaches 120, so the 90 counts only because setting was used last; for that form
  // anything above 0 is enough.
  expect(docked()).toBe('setting');
  dock.seen({ tool: -400, setting: -30 });
  expect(docked()).toBeNull();
});

test.each([
  ['a low form that is seen whole', { top: 300, bottom: 390 }, 'low'],
  ['no form of which only the end is seen', { top: 10, bottom: 200 }, null],
  ['no form that is hidden', { top: 0, bottom: 0 }, null],
])('docks the button of %s', (_, place, docked) => {
  const dock = createFormDock();
  dock.put('low', { save: { label: 'SAVE', onPress: () => {} } });
  // 90 of 90 is raised to 120, 100 of 190 stays too low, and the hidden one gives 0 - 100.
  dock.seen({ low: visibleHeight(place, { top: 100, bottom: 600 }) });
  expect(dock.getState().docked).toBe(docked);
});
