/*
 * Presses a button that removes itself from a list and checks the shared `secondTap` store: it
 * ignores taps right afterwards and takes them again a second later. The clock is fake, so the
 * test decides when the store's time is up.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { secondTap } from '../shared/second-tap';
import { Button } from './Button';

beforeEach(() => {
  vi.useFakeTimers();
});
// What is still pending runs while the clock is fake; after the switch to real timers it would
// never run, and the store outlives the test.
afterEach(() => {
  vi.runAllTimers();
  vi.useRealTimers();
});

/**
 * The name as key makes React unmount the pressed button itself. With the index as key, the first
 * button would live on under the second one's name.
 */
function Records() {
  const [names, setNames] = useState(['first', 'second']);
  return names.map((name) => (
    <Button
      key={name}
      label={name}
      onPress={() => setNames((now) => now.filter((other) => other !== name))}
    />
  ));
}

test('the second tap on a record that is put away doesn’t take the one that moves up', () => {
  render(<Records />);
  const first = screen.getByRole('button', { name: 'first' });
  fireEvent.mouseDown(first);
  act(() => {
    vi.advanceTimersByTime(80);
  });
  fireEvent.mouseUp(first);
  fireEvent.click(first);
  expect(screen.queryByRole('button', { name: 'first' })).toBeNull();
  // `expect.anything()` takes whatever is neither null nor undefined: the place of the press must
  // be known, not its numbers.
  expect(secondTap.getState()).toMatchObject({ isIgnored: true, spot: expect.anything() });
  vi.advanceTimersByTime(1000);
  expect(secondTap.getState().isIgnored).toBe(false);
});
