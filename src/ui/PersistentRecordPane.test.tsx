/*
 * Switches one pane off and on again through `rerender`, which keeps the mounted tree, and looks
 * for the typed text afterwards.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { TextInput } from 'react-native';
import { expect, test } from 'vitest';
import { PersistentRecordPane } from './PersistentRecordPane';

test('hides a half-filled form and brings it back as it was left', () => {
  const pane = (active: boolean) => (
    <PersistentRecordPane active={active} renderContent={() => <TextInput accessibilityLabel="Notes" />} />
  );
  const { rerender } = render(pane(true));
  // The input is given no `value`, so the text lives in its element alone and would be lost if
  // that were unmounted.
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'half a sen' } });

  rerender(pane(false));
  // Role queries pass over what is hidden, so this doesn't mean that the input is gone.
  expect(screen.queryByRole('textbox')).toBeNull();

  rerender(pane(true));
  expect(screen.getByRole<HTMLInputElement>('textbox').value).toBe('half a sen');
});
