import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { Field } from './Field';
import { ToggleLine } from './ToggleLine';

function tap(element: HTMLElement) {
  fireEvent.mouseDown(element);
  fireEvent.mouseUp(element);
}

test.each(['Click value', 'MOA'])('a press on %j puts the cursor into the field', (text) => {
  render(<Field label="Click value" onChangeText={() => {}} suffix="MOA" value="0.25" />);
  tap(screen.getByText(text));
  expect(document.activeElement).toBe(screen.getByLabelText('Click value'));
});

test('the whole row of a switch switches it, once', () => {
  const onChange = vi.fn();
  render(<ToggleLine label="Coriolis" note="Uses latitude." onChange={onChange} value />);
  tap(screen.getByText('Uses latitude.'));
  expect(onChange.mock.calls).toEqual([[false]]);
  const control = screen.getByRole('switch');
  tap(control);
  fireEvent.click(control);
  expect(onChange.mock.calls).toEqual([[false], [false]]);
});
