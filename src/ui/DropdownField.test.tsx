/*
 * Checks what the closed field shows and how its list opens, reports a choice and closes again.
 * The list counts as open while a dialog is on screen.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { DropdownField } from './DropdownField';

const units = [
  { value: 'moa', label: 'MOA' },
  { value: 'mil', label: 'MRAD' },
];

/**
 * Opens the list as a user would and hands back the mock. The pattern matches only the start of
 * the name, since the rest is the current value.
 */
function openList(value: 'moa' | '' = 'moa') {
  const onChange = vi.fn();
  render(<DropdownField choices={units} label="Angular Unit" onChange={onChange} value={value} />);
  fireEvent.click(screen.getByRole('button', { name: /^Angular Unit: / }));
  expect(isOpen()).toBe(true);
  return onChange;
}

const isOpen = () => screen.queryByRole('dialog') !== null;

// A value that none of the choices has is shown like no value at all.
test.each([
  ['moa', 'MOA'],
  ['', 'Select'],
  ['gone', 'Select'],
])('with the value "%s" it shows %s', (value, shown) => {
  render(<DropdownField choices={units} label="Unit" onChange={vi.fn()} value={value} />);
  const frame = screen.getByRole('button', { name: `Unit: ${shown}`, expanded: false });
  expect(frame.textContent).toContain(shown);
});

test('marks the chosen entry and takes another, or the same again', () => {
  const onChange = openList();
  expect(screen.getByRole('button', { name: 'MOA' }).getAttribute('aria-selected')).toBe('true');
  expect(screen.getByRole('button', { name: 'MRAD' }).getAttribute('aria-selected')).toBe('false');

  fireEvent.click(screen.getByRole('button', { name: 'MOA' }));
  expect(onChange).toHaveBeenCalledExactlyOnceWith('moa');
  expect(isOpen()).toBe(false);
});

// Each way to close is a function because the list it acts on exists only once the test has opened
// it.
test.each([
  [
    'a press beside it',
    () => fireEvent.click(screen.getByRole('button', { name: 'Close Angular Unit list' })),
  ],
  ['Escape or the back button', () => fireEvent.keyUp(document.body, { key: 'Escape' })],
])('%s closes the list without a change', (_, close) => {
  const onChange = openList();
  close();
  expect(isOpen()).toBe(false);
  expect(onChange).not.toHaveBeenCalled();
});
