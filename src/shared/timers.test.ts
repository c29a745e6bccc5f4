import { afterEach, expect, test, vi } from 'vitest';
import { systemTimers } from './timers';

afterEach(() => void vi.useRealTimers());

test('what is due runs once, whether the timers go on or somebody who is awake sees to it', () => {
  vi.useFakeTimers({ toFake: ['performance', 'setTimeout', 'clearTimeout'] });
  const ran: string[] = [];
  const stops = ['due', 'called off', 'later'].map((name, index) =>
    systemTimers.after(index < 2 ? 100 : 300, () => ran.push(name)),
  );
  // The screen is off: time passes, and no timer runs.
  const rest = vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 200);
  stops[1]!();
  systemTimers.wake();
  systemTimers.wake();
  expect(ran).toEqual(['due']);
  rest.mockRestore();
  vi.advanceTimersByTime(300);
  expect(ran).toEqual(['due', 'later']);
});
