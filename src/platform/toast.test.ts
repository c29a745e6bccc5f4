import { expect, test, vi } from 'vitest';
import { toast } from './toast';
import { toastStore } from './toast.web';

test('shows each text for its whole time, also right after another', () => {
  vi.useFakeTimers();
  toast.show('Saved');
  vi.advanceTimersByTime(2000);
  toast.show('Sent');
  vi.advanceTimersByTime(2000);
  expect(toastStore.getState().text).toBe('Sent');
  vi.advanceTimersByTime(1000);
  expect(toastStore.getState().text).toBeNull();
  vi.useRealTimers();
});
