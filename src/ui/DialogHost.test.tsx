/*
 * Runs the web dialog host against the real dialog store, from a request being shown to its
 * answer. Requests wait in the store's `open` list and the host draws the first of them, so a test
 * that shows two has to answer one to see the other. The store outlives a single test, which is
 * why it is emptied before each and why tests close what they opened.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { DialogRequest } from '../platform/dialogs';
import { dialogStore, dialogs } from '../platform/dialogs.web';
import { secondTap } from '../shared/second-tap';
import { DialogHost } from './DialogHost';

beforeEach(() => dialogStore.setState({ open: [] }));

/**
 * The store is changed from outside React; `act` makes sure the host has rendered the request
 * before the next line looks for it.
 */
const show = (request: DialogRequest) => act(() => dialogs.show(request));
const press = (label: string) => fireEvent.click(screen.getByRole('button', { name: label }));
/** Without the space beside the dialog, which closes it, too. */
const labels = () =>
  screen
    .getAllByRole('button')
    .map((button) => button.textContent)
    .filter(Boolean);
const pressBack = () => fireEvent.keyUp(document.body, { key: 'Escape' });

// Neither ARCHIVE nor DELETE has a look here, so both keep their given order and the cancelling
// button moves from first to last.
test('asks one question after the other and passes each answer on', () => {
  const remove = vi.fn();
  render(<DialogHost />);
  show({
    title: 'Delete the rifle?',
    buttons: [
      { label: 'CANCEL', look: 'cancel' },
      { label: 'ARCHIVE' },
      { label: 'DELETE', onPress: remove },
    ],
  });
  show({ title: 'Saved' });
  expect(labels()).toEqual(['ARCHIVE', 'DELETE', 'CANCEL']);

  press('DELETE');
  expect(remove).toHaveBeenCalledOnce();
  expect(screen.getByRole('dialog', { name: 'Saved' })).toBeTruthy();

  // A request without buttons gets a single OK.
  press('OK');
  expect(screen.queryByRole('dialog')).toBeNull();
});

// The first dialog's top button opens the second dialog. There CANCEL stands on top and DELETE
// beneath it, so a second tap on the same spot can't delete.
test('whoever presses the way on twice never hits what can’t be undone', () => {
  vi.useFakeTimers();
  render(<DialogHost />);
  const cancel = { label: 'CANCEL', look: 'cancel' } as const;
  const last = { title: 'For good?', buttons: [cancel, { label: 'DELETE', look: 'destructive' } as const] };
  show({ title: 'Review', buttons: [cancel, { label: 'CONTINUE', onPress: () => dialogs.show(last) }] });
  expect(labels()).toEqual(['CONTINUE', 'CANCEL']);
  press('CONTINUE');
  expect(labels()).toEqual(['CANCEL', 'DELETE']);
  // Taps are still ignored after 900 ms and count again after 1100 ms in all, so the moment ends
  // somewhere between the two.
  act(() => void vi.advanceTimersByTime(900));
  expect(secondTap.getState().isIgnored).toBe(true);
  act(() => void vi.advanceTimersByTime(200));
  expect(secondTap.getState().isIgnored).toBe(false);
  press('CANCEL');
  vi.useRealTimers();
});

// A cancelling button without `onPress` changes nothing, so going back may stand in for it. Once
// it has an `onPress`, even an empty one, going back would skip an answer, and the dialog stays.
test('the back button leaves a question as the button does that does nothing', () => {
  render(<DialogHost />);
  const add = { label: 'ADD A NEW ONE' };
  show({ title: 'Change it?', buttons: [{ label: 'KEEP EDITING', look: 'cancel' }, add] });
  pressBack();
  expect(screen.queryByRole('dialog')).toBeNull();
  show({ title: 'Where is it?', buttons: [{ label: 'HERE', look: 'cancel', onPress() {} }, add] });
  pressBack();
  expect(screen.queryByRole('dialog')).toBeTruthy();
  press('HERE');
});

test.each([true, false])(
  'the back button closes a dialog only when it may be dismissed: %s',
  (dismissable) => {
    const onDismiss = vi.fn();
    render(<DialogHost />);
    show({ title: 'Saved', dismissable, onDismiss });
    pressBack();
    expect(screen.queryByRole('dialog') === null).toBe(dismissable);
    expect(onDismiss).toHaveBeenCalledTimes(dismissable ? 1 : 0);
    // A question that stays open would cover the next app in the same worker.
    if (!dismissable) press('OK');
  },
);
