/*
 * Checks the order in which buttons reach the phone's `Alert`, and that a destructive one pressed
 * too early asks again. The alert is replaced by a spy and the clock is faked, so presses are made
 * by calling `onPress` at a chosen time.
 */
import { Alert } from 'react-native';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
// @ts-expect-error Without its ending, the browser's form would be taken.
import { dialogs } from './dialogs.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('the main button is the one that the browser shows on top, wherever cancelling is what is advised', () => {
  const shown = vi.spyOn(Alert, 'alert').mockImplementation(() => {});
  // No button has a look here, so the first one, CANCEL, is the main one and goes last. In the
  // next dialog LATER has a look, which makes it NOW.
  dialogs.show({ title: 'Twice?', buttons: [{ label: 'CANCEL' }, { label: 'NEW' }, { label: 'ADD' }] });
  dialogs.show({
    title: 'Now?',
    buttons: [{ label: 'LATER', look: 'cancel' }, { label: 'NOW' }, { label: 'OFTEN' }],
  });
  const main = shown.mock.calls.map(([, , buttons]) => buttons!.at(-1)!.text);
  expect(main).toEqual(['CANCEL', 'NOW']);
});

test('what can’t be undone stands first, and is asked again when nobody can have read it', () => {
  const shown = vi.spyOn(Alert, 'alert').mockImplementation(() => {});
  const remove = vi.fn();
  dialogs.show({
    title: 'For good?',
    buttons: [
      { label: 'CANCEL', look: 'cancel' },
      { label: 'DELETE', look: 'destructive', onPress: remove },
    ],
  });
  // Looks up the latest alert on each call, so the second press goes to the repeated dialog, whose
  // time starts anew.
  const buttons = () => shown.mock.lastCall![2]!;
  expect(buttons().map(({ text }) => text)).toEqual(['DELETE', 'CANCEL']);
  vi.advanceTimersByTime(500);
  buttons()[0]!.onPress!();
  expect(remove).not.toHaveBeenCalled();
  expect(shown).toHaveBeenCalledTimes(2);
  vi.advanceTimersByTime(1100);
  buttons()[0]!.onPress!();
  expect(remove).toHaveBeenCalledOnce();
});
