/*
 * Opens, closes and reopens a section by rendering it with another `expanded`, and checks its
 * spoken name and its content each time.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { TextInput } from 'react-native';
import { expect, test } from 'vitest';
import { DisclosureSection } from './DisclosureSection';

test('names its state and starts its content afresh each time it opens', () => {
  const section = (expanded: boolean) => (
    <DisclosureSection eyebrow="LIVE" expanded={expanded} onToggle={() => {}} summary="600 m" title="Range">
      <TextInput accessibilityLabel="Notes" />
    </DisclosureSection>
  );
  const { rerender } = render(section(true));
  expect(screen.getByRole('button', { name: 'Hide Range. 600 m', expanded: true })).toBeTruthy();
  // The input keeps its own text, so this half-typed word lives only as long as the input stays
  // mounted. Closing unmounts it, and reopening brings a blank one.
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'half a sen' } });

  rerender(section(false));
  expect(screen.getByRole('button', { name: 'Show Range. 600 m', expanded: false })).toBeTruthy();
  expect(screen.queryByRole('textbox')).toBeNull();

  rerender(section(true));
  expect(screen.getByRole<HTMLInputElement>('textbox').value).toBe('');
});
