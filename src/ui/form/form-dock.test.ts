import { expect, test } from 'vitest';
import { createFormDock } from './form-dock';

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
  dock.seen({ tool: -400, setting: -30 });
  expect(docked()).toBeNull();
});
