/*
 * Checks what the choice chips and the switch tell assistive technology and what they report when
 * pressed. Both are rendered with a fixed value and a mock as `onChange`, so a press changes
 * nothing on screen and only the reported calls count.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { ChoiceRow } from './ChoiceRow';
import { ToggleLine } from './ToggleLine';

test('a chip tells whether it is chosen, and can be chosen again', () => {
  const onChange = vi.fn();
  const choices = [
    { value: 'm', label: 'Metres' },
    { value: 'yd', label: 'Yards' },
  ];
  render(<ChoiceRow choices={choices} label="Distance" onChange={onChange} value="yd" />);
  expect(screen.getByRole('radio', { name: 'Distance: Metres', checked: false })).toBeTruthy();

  // Pressing the chip that is already chosen still reports its value; the row doesn't filter out
  // repeats.
  fireEvent.click(screen.getByRole('radio', { name: 'Distance: Yards', checked: true }));
  expect(onChange).toHaveBeenCalledExactlyOnceWith('yd');
});

// Each row pairs the disabled flag with the calls expected: the switch starts on, so one press
// reports `false` once, or nothing when disabled.
test.each([
  [false, [[false]]],
  [true, []],
])('a switch that is disabled: %s reports %j', (disabled, changes) => {
  const onChange = vi.fn();
  render(<ToggleLine disabled={disabled} label="Coriolis" note="" onChange={onChange} value />);
  screen.getByRole('switch', { name: 'Coriolis', checked: true }).click();
  expect(onChange.mock.calls).toEqual(changes);
});
