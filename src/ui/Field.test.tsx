/*
 * Renders the field and the switch row in a DOM and checks where a press on the parts around the
 * control ends up. The tests go through `tap`, then look at focus, selection or the calls that
 * were reported.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { Field } from './Field';
import { ToggleLine } from './ToggleLine';

/**
 * `fireEvent` sends just the event it is told to, so a whole press needs all three, in the order a
 * browser sends them.
 */
function tap(element: HTMLElement) {
  fireEvent.mouseDown(element);
  fireEvent.mouseUp(element);
  fireEvent.click(element);
}

test.each(['Click value', 'MOA'])('a press on %j puts the cursor into the field', (text) => {
  render(<Field label="Click value" onChangeText={() => {}} suffix="MOA" value="0.25" />);
  tap(screen.getByText(text));
  expect(document.activeElement).toBe(screen.getByLabelText('Click value'));
});

test.each([
  ['a text goes on at its end', { multiline: true }, [3, 3]],
  ['a number is typed anew', { keyboardType: 'numeric' }, [0, 3]],
] as const)('whoever is led into a field types where it makes sense: %s', (_, kind, selection) => {
  render(<Field label="Velocities" onChangeText={() => {}} value="270" {...kind} />);
  const input = screen.getByLabelText<HTMLInputElement>('Velocities');
  // Puts the cursor at the start, so that [3, 3] (behind "270") or [0, 3] (all of it) must come
  // from the tap.
  input.setSelectionRange(0, 0);
  tap(screen.getByText('Velocities'));
  expect([input.selectionStart, input.selectionEnd]).toEqual(selection);
});

test('the whole row of a switch switches it, once', () => {
  const onChange = vi.fn();
  render(<ToggleLine label="Coriolis" note="Uses latitude." onChange={onChange} value />);
  tap(screen.getByText('Uses latitude.'));
  expect(onChange.mock.calls).toEqual([[false]]);
  const control = screen.getByRole('switch');
  // `value` is never updated here, so a second press reports false again; a row and switch both
  // answering would add a call.
  tap(control);
  expect(onChange.mock.calls).toEqual([[false], [false]]);
});
