import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { DialogRequest } from '../platform/dialogs';
import { dialogStore, dialogs } from '../platform/dialogs.web';
import { DialogHost } from './DialogHost';

beforeEach(() => dialogStore.setState({ open: [] }));

const show = (request: DialogRequest) => act(() => dialogs.show(request));
const press = (label: string) => fireEvent.click(screen.getByRole('button', { name: label }));
const pressBack = () => fireEvent.keyUp(document.body, { key: 'Escape' });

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
  const labels = screen.getAllByRole('button').map((button) => button.textContent);
  expect(labels).toEqual(['ARCHIVE', 'DELETE', 'CANCEL']);

  press('DELETE');
  expect(remove).toHaveBeenCalledOnce();
  expect(screen.getByRole('dialog', { name: 'Saved' })).toBeTruthy();

  press('OK');
  expect(screen.queryByRole('dialog')).toBeNull();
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
