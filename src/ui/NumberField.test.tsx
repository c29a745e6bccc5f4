/*
 * Drives the number field through a small form that stores metres and shows yards. `type` enters a
 * text as a user would, `input` reads what the field shows and `stored` what the form holds, so
 * each test can compare the two. The form's button stands for a change from outside the field.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { expect, test } from 'vitest';
import { Button } from './Button';
import { readPlainNumber } from './form/typed-number';
import { NumberField } from './NumberField';

/** A form in yards, or another unit, whose record is kept in metres. */
function Form({ metresInOne = 0.9144, read }: { metresInOne?: number; read?: typeof readPlainNumber }) {
  // 100 m shows as 109 at first, since 109.36 is rounded.
  const [metres, setMetres] = useState<number | null>(100);
  return (
    <>
      <NumberField
        display={(value) => Math.round(value / metresInOne)}
        label="Distance"
        onChangeValue={setMetres}
        read={read}
        store={(shown) => shown * metresInOne}
        suffix="yd"
        value={metres}
      />
      <output>{String(metres)}</output>
      <Button label="From elsewhere" onPress={() => setMetres(457.2)} />
    </>
  );
}

const input = () => screen.getByLabelText<HTMLInputElement>('Distance');
/**
 * An `output` element has the role "status" by itself; an unreadable entry reads as the text
 * "null" here.
 */
const stored = () => screen.getByRole('status').textContent;

/**
 * Enters one more character at a time, so half-finished texts such as "29." or "-" must survive
 * too. The focus comes first, as it does for a user.
 */
function type(text: string) {
  fireEvent.focus(input());
  for (let end = 1; end <= text.length; end += 1) {
    fireEvent.change(input(), { target: { value: text.slice(0, end) } });
    expect(input().value).toBe(text.slice(0, end));
  }
}

test.each([
  ['29.5', 29.5],
  ['-4', -4],
  ['0,25', 0.25],
  ['1000.0', 1000],
  ['200 yards', 200],
])('keeps every character of %s while it is typed', (text, yards) => {
  render(<Form />);
  type(text);
  expect(Number(stored())).toBeCloseTo(yards * 0.9144, 10);
});

test('a thousand with a comma is told, also with the unit behind it', () => {
  render(<Form />);
  type('1,200 yd');
  screen.getByText('Counts as 1.2. Leave the comma out of thousands.');
});

// With this reader "1,200" counts as no number, so the text stays after the blur and the button
// offers 1200, which is stored as 1097.28 m.
test('a thousand that could be read in two ways is entered by one press', () => {
  render(<Form read={readPlainNumber} />);
  type('1,200');
  fireEvent.blur(input());
  fireEvent.click(screen.getByRole('button', { name: 'Change Distance to 1200' }));
  expect([input().value, Number(stored())]).toEqual(['1200', 1200 * 0.9144]);
});

// The comma is a decimal one: 600.4 yd are stored, and the rounded 600 replaces the typed text.
test('shows the stored number again once the field is left', () => {
  render(<Form />);
  type('600,40');
  fireEvent.blur(input());
  expect(input().value).toBe('600');
});

// `NumberField` puts its leaving off through `afterPress`, so the blur between mouse down and
// mouse up shows no mark yet.
test('marks it only once the press that left the field has arrived, for the mark moves the page', async () => {
  render(<Form />);
  type('6oo');
  fireEvent.mouseDown(screen.getByRole('button'));
  fireEvent.blur(input());
  expect(screen.queryByText(/must be a valid number/)).toBeNull();
  fireEvent.mouseUp(screen.getByRole('button'));
  await screen.findByText(/must be a valid number/);
});

test('keeps and marks a text that is no number, until the value changes elsewhere', () => {
  render(<Form />);
  type('6oo');
  expect(screen.queryByText(/must be a valid number/)).toBeNull();
  fireEvent.blur(input());
  expect(input().value).toBe('6oo');
  expect(screen.getByText(/must be a valid number/)).toBeTruthy();
  expect(stored()).toBe('null');

  // 457.2 m are exactly 500 yd; a new value drops the kept text and its mark.
  fireEvent.click(screen.getByText('From elsewhere'));
  expect(input().value).toBe('500');
  expect(screen.queryByText(/must be a valid number/)).toBeNull();
});

test('a value or a unit from elsewhere shows at once, also while the field has the focus', () => {
  const { rerender } = render(<Form metresInOne={1} />);
  type('800');
  // The stored 800 stays while the unit goes from metres to yards: 800 / 0.9144 rounds to 875.
  rerender(<Form />);
  expect(input().value).toBe('875');
  // One text is a number and one is none; the field decides by different conditions whether each
  // is overtaken.
  for (const text of ['875', '70.0.0']) {
    type(text);
    fireEvent.click(screen.getByRole('button', { name: 'From elsewhere' }));
    expect(input().value).toBe('500');
  }
});
